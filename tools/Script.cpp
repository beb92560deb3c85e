/*
 * Runs script lines. A line is split into a command and its arguments, and the command is either
 * handled by Script itself, because it has an output or takes numbered pictures, or looked up in a
 * table whose entries mostly read arguments and call the Driver. Failures are reported as
 * exceptions, but flaws found while taking a picture are collected so that the script can go on.
 * The commands share one Words object, so arguments must be read in the order in which they are
 * written.
 */
#include "tools/Script.h"

#include <cmath>
#include <iostream>

#include "Droskans.h"
#include "localserver/simulation/Simulation.h"
#include "runtime/core/Loop.h"
#include "runtime/render/Pixels.h"
#include "tools/Others.h"
#include "tools/Words.h"
#include "ui/dialog/DialogManager.h"

namespace {

// A leading number means that two coordinates follow. Anything else is taken as a path, which the
// Driver turns into a point.
Point place(Driver& game, Words& words) {
  return words.atNumber() ? words.point() : game.aim(words.word());
}

// There are three forms of the command:
//   drag X Y X Y      from one point to another
//   drag PATH PATH    from one object to another
//   drag PATH DX DY   from an object by this distance, in design units
void drag(Driver& game, Words& words) {
  const bool startsAtPoint = words.atNumber();
  if (startsAtPoint) {
    // Read in a statement of its own, because C++ doesn't fix the order in which the arguments of
    // a call are evaluated. The two points could otherwise be swapped.
    const Point from = words.point();
    game.drag(from, words.point());
    return;
  }

  const std::string path = words.word();
  const bool endsAtObject = !words.atNumber();
  if (endsAtObject) {
    game.drag(path, words.word());
    return;
  }

  const Point from = game.aim(path);
  const Point distance = words.point();
  // Converts the distance from design units to the units of the aimed point. With a scale of 1.5,
  // a DX of 100 moves the pointer by 150.
  const double scale = Droskans::STAGE_SCALE();
  game.drag(from, {from.x + distance.x * scale, from.y + distance.y * scale});
}

// Returns the milliseconds to skip. "midnight -2000" means two seconds before midnight.
double timeToSkip(Words& words) {
  constexpr double day = 24 * 3600'000;
  if (words.atNumber()) return words.number();
  if (const std::string word = words.word(); word != "midnight")
    throw std::runtime_error(word + " is neither a time nor \"midnight\"");
  // The remainder is the time since the last midnight of this clock. At 23:00 it is 82,800,000,
  // which leaves 3,600,000 ms, and "midnight -2000" gives 3,598,000. Exactly at midnight, the
  // result is a whole day rather than 0.
  return day - std::fmod(Loop::wallClock(), day) + (words.ended() ? 0 : words.number());
}

// Returns the text to type. "$adminPassword" is replaced with the password from the server's
// settings.
std::string typedText(Driver& game, Words& words) {
  const std::string text = words.rest();
  // The placeholder only counts if it is the whole text. Within a longer text it is typed as it
  // stands.
  return text == "$adminPassword" ? game.server().settings.adminPassword : text;
}

void waitUntil(Driver& game, Words& words) {
  const std::string path = words.word();
  // "gone" is a keyword here, so the word after it is the path. Otherwise the first word is the
  // path and the rest is the text to wait for.
  path == "gone" ? game.untilGone(words.word()) : game.until(path, words.text());
}

// Turns any answer other than "ok" into an exception with that answer as its message, so that a
// rejected switch stops the script.
void expectOk(const std::string& answer) {
  if (answer != "ok") throw std::runtime_error(answer);
}

// Commands that only call the Driver.
const std::map<std::string, void (*)(Driver& game, Words& words)> commands = {
    {"login",
     [](Driver& game, Words& words) {
       const std::string account = words.word();
       game.login(account, {.keepWindows = words.rest() == "keep"});
     }},
    {"restart", [](Driver& game, Words& words) { game.restart(words.parameters()); }},
    {"wait", [](Driver& game, Words& words) { game.wait(words.number()); }},
    {"skip", [](Driver& game, Words& words) { game.skip(timeToSkip(words)); }},
    {"until", waitUntil},
    {"expect",
     [](Driver& game, Words& words) {
       const std::string path = words.word();
       game.expect(path, words.text());
     }},
    {"gone", [](Driver& game, Words& words) { game.gone(words.word()); }},
    {"greyed", [](Driver& game, Words& words) { game.expectGreyed(words.word()); }},
    {"click", [](Driver& game, Words& words) { game.click(place(game, words)); }},
    {"double",
     [](Driver& game, Words& words) {
       // Aims only once, so the second click hits the same point even if the first one has moved
       // or removed the object.
       const Point at = place(game, words);
       game.click(at);
       game.click(at);
     }},
    {"hold", [](Driver& game, Words& words) { game.hold(place(game, words)); }},
    {"move",
     [](Driver& game, Words& words) {
       words.atNumber() ? game.move(words.point()) : game.move(words.word());
     }},
    {"release", [](Driver& game, Words&) { game.release(); }},
    {"drag", drag},
    {"wheel",
     [](Driver& game, Words& words) {
       const Point at = place(game, words);
       game.wheel(at, words.number());
     }},
    {"scroll",
     [](Driver& game, Words& words) {
       const std::string list = words.word();
       game.scroll(list, words.word());
     }},
    {"repeat",
     [](Driver& game, Words& words) {
       const std::string list = words.word();
       game.clickUntil(list, words.word());
     }},
    {"link",
     [](Driver& game, Words& words) {
       const std::string text = words.word();
       game.click(game.aimAtWords(text, words.rest()));
     }},
    {"type", [](Driver& game, Words& words) { game.type(typedText(game, words)); }},
    {"fill",
     [](Driver& game, Words& words) {
       // The place has to be read first, because the text takes up the whole rest of the line.
       const Point at = place(game, words);
       game.fill(at, typedText(game, words));
     }},
    {"key", [](Driver& game, Words& words) { game.key(words.word()); }},
    {"size",
     [](Driver& game, Words& words) {
       const int width = words.integer();
       game.setSize(width, words.integer());
     }},
    {"check", [](Driver& game, Words&) { game.check(); }},
    {"audit", [](Driver& game, Words&) { game.audit(); }},
    {"allow", [](Driver& game, Words& words) { game.allow(words.text()); }},
    {"monkey",
     [](Driver& game, Words& words) {
       // The seed comes before the number of steps. A negative seed wraps around when it is passed
       // on as unsigned.
       const int seed = words.integer();
       game.monkey(seed, words.integer(), std::cout);
     }},
    {"server", [](Driver& game, Words& words) { expectOk(game.server().control(words.rest())); }},
    {"device",
     [](Driver&, Words& words) { expectOk(localserver::Simulation::control(words.rest())); }},
    {"profile",
     [](Driver&, Words& words) { DialogManager::showPublicProfileByPlayerID(words.word()); }},
    {"leave", [](Driver&, Words&) { Droskans::STAGE()->setActive(false); }},
    {"return", [](Driver&, Words&) { Droskans::STAGE()->setActive(true); }},
};

// Pads to at least two digits, so that pictures sort by name in the order they were taken: 7
// becomes "07", 12 stays "12", and 100 becomes "100".
std::string twoDigits(int number) {
  const char* const leadingZero = number < 10 ? "0" : "";
  return leadingZero + std::to_string(number);
}

}  // namespace

std::string Script::run(const std::string& line) {
  Words words(line);
  const std::string command = words.word();
  const std::string output = run(command, words);
  // Checked only after the command has run, so its effects have already taken place when surplus
  // words make the line fail.
  if (!words.ended())
    throw std::runtime_error("unexpected words at the end of this line: " + words.rest());
  return output;
}

std::string Script::run(const std::string& command, Words& words) {
  // These commands have an output.
  if (command == "tree") return game_.tree(words.rest());
  if (command == "holdings") return game_.holdings();
  if (command == "as") return playAsAnother(game_, words);

  // These two commands need the picture counter and folder of this object, which the functions in
  // the table can't reach.
  if (command == "shot") {
    shot(words.word());
  } else if (command == "frames") {
    const std::string name = words.word();
    const int count = words.integer();
    frames(name, count, words.number());
  } else {
    const auto found = commands.find(command);
    if (found == commands.end()) throw std::runtime_error("unknown command");
    found->second(game_, words);
  }
  return "";
}

void Script::shot(const std::string& name) {
  // A name with this ending goes straight to the Driver. It uses up no number, and the flaws
  // aren't collected here.
  if (name.ends_with(".png")) return game_.shot(name);
  // Comes before both the picture and the search for flaws, so that they show the same settled
  // state.
  game_.comeToRest();
  keepPicture(twoDigits(++shots_) + "-" + name);
  for (const std::string& flaw : game_.flaws()) flaws.push_back(name + ": " + flaw);
}

void Script::frames(const std::string& name, int count, double pause) {
  // The whole series uses up one number. If it is the fourth, "walk" gives "04-walk-01",
  // "04-walk-02" and so on.
  const std::string series = twoDigits(++shots_) + "-" + name + "-";
  // A count of 0 takes no picture but still uses up the number. The pause also follows the last
  // picture.
  for (int i = 1; i <= count; ++i) {
    keepPicture(series + twoDigits(i));
    game_.wait(pause);
  }
}

void Script::keepPicture(const std::string& name) {
  // Without a folder for pictures, the name is unused and no path is passed to the Driver.
  if (pictures_.empty())
    game_.screenshot();
  else
    game_.shot(pictures_ / (name + ".png"));
}
