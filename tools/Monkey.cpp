#include <cmath>
#include <deque>
#include <random>
#include <set>

#include "model/character/Character.h"
#include "runtime/core/Text.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "tools/Driver.h"
#include "tools/Script.h"
#include "tools/Sight.h"
#include "ui/dialog/DialogManager.h"

namespace {

constexpr double timeout = 90'000;  // longer than the game waits for an answer
constexpr int maxTries = 200;       // steps without reaching a new screen
constexpr std::size_t screensToRemember = 3;
constexpr int maxStepsPerBattle = 3000;

// Returns how many different objects a random game of this length must find, or it fails.
int minSeen(int steps) { return static_cast<int>(std::sqrt(steps)); }

std::string wordsOf(const Driver::Parameters& launch) {
  std::string words;
  for (const auto& [name, value] : launch) words += " " + name + "=" + value;
  return words;
}

// The objects that can be clicked now.
struct Choices {
  struct Place {
    Point at;
    std::string path;
  };
  std::vector<Place> places, fields;
  std::string names;  // names of all objects, which identify the screen

  explicit Choices(Stage& stage) {
    Sight::eachVisible(stage, [&](DisplayObject& object) {
      if (&object != &stage && reactsToClicks(object)) add(object);
    });
  }

 private:
  static bool reactsToClicks(const DisplayObject& object) {
    if (const auto* field = dynamic_cast<const TextField*>(&object)) return field->editable();
    return object.has(event::click) || object.has(event::press) ||
           dynamic_cast<const StateButton*>(&object);
  }

  void add(DisplayObject& object) {
    const std::optional<Point> at = Sight::reach(object);
    if (!at) return;

    const Place place{*at, Sight::pathOf(object)};
    places.push_back(place);
    if (dynamic_cast<TextField*>(&object)) fields.push_back(place);
    names += place.path + " ";
  }
};

// The screens and objects that the monkey has seen.
class Memory {
 public:
  void note(const Choices& choices) {
    for (const Choices::Place& place : choices.places) seen.insert(place.path);
    if (DisplayObject* top = DialogManager::getLastDialog()) windows.insert(Sight::className(*top));

    const bool isKnown = std::ranges::count(lastScreens_, choices.names) > 0;
    tries_ = isKnown ? tries_ + 1 : 0;

    // Move the current screen to the end of the list.
    std::erase(lastScreens_, choices.names);
    lastScreens_.push_back(choices.names);
    if (lastScreens_.size() > screensToRemember) lastScreens_.pop_front();
  }
  bool goesInCircles() const { return tries_ > maxTries; }

  std::set<std::string> seen, windows;

 private:
  std::deque<std::string> lastScreens_;  // the current screen is the last
  int tries_ = 0;                        // steps since a screen appeared that isn't in the list
};

// Chooses the monkey's steps. The same seed leads to the same game.
class Dice {
 public:
  using Commands = std::vector<std::string>;

  Dice(unsigned seed, Driver& game) : random_(seed), game_(game) {}

  // Returns the commands of the next step.
  Commands step(const Stage& stage, const Choices& choices) {
    if (!choices.fields.empty() && below(6) == 0) return fillIn(choices);

    // Disconnect now and then, so that login replies are garbled too.
    if (game_.line().garbler && below(150) == 0) return {"server drop"};

    // Let the server reject some requests.
    if (below(10) == 0) return {"server refuse 26", move(stage, choices)};
    return {move(stage, choices)};
  }

  // Returns a random pause. Short ones imitate players who don't wait for the screen to react.
  std::string pause() { return "wait " + pick<std::string>({"0", "100", "400", "700", "700"}); }

 private:
  // Returns a single command. Most of them click something.
  std::string move(const Stage& stage, const Choices& choices) {
    const auto place = [&] { return words(pick(choices.places).at); };
    const auto anywhere = [&] {
      return words({double(below(stage.stageWidth())), double(below(stage.stageHeight()))});
    };

    if (stage.wantsText() && below(3) == 0) {
      const std::string tooLong(70, 'W');
      return "type " +
             pick<std::string>({"a", "Fern", "0", "99999999999", "-1", "<b>&", "üé 水", tooLong});
    }

    const int roll = below(100);  // each limit below is the sum of the percentages so far
    if (roll < 40) return "click " + words(leastTried(choices));
    if (roll < 62) return "click " + place();
    if (roll < 66) return "click " + anywhere();
    if (roll < 71) return "hold " + place();
    if (roll < 81) {
      const std::string from = place();
      const std::string to = roll < 77 ? place() : anywhere();
      return "drag " + from + " " + to;
    }
    if (roll < 84) return "wheel " + place() + " -6";
    if (roll < 85) return "wheel " + place() + " 6";
    if (roll < 89) return "key F1";
    if (roll < 91) return "key " + pick<std::string>({"ENTER", "ENTER", "F11", "F12"});
    if (roll < 93)
      return "size " + pick<std::string>({"800 480", "1024 768", "1280 600", "960 540"});
    return "wait " + pick<std::string>({"1000", "3000", "10000"});
  }

  // Fills in all fields with sensible values, because random ones would never be accepted.
  Commands fillIn(const Choices& choices) {
    Commands commands;
    for (const Choices::Place& field : choices.fields)
      commands.push_back("fill " + words(field.at) + " " + answerFor(lowerCase(field.path)));

    const bool pressEnter = below(2);
    if (pressEnter)
      commands.push_back("key ENTER");
    else
      commands.push_back("click " + words(pick(choices.places).at));
    return commands;
  }

  // Returns a plausible value for a field. Names contain digits, because some fields accept nothing
  // else.
  std::string answerFor(const std::string& field) {
    const auto nameContains = [&](const char* kind) {
      return field.find(kind, field.rfind('/')) != field.npos;
    };
    if (nameContains("password")) return password();
    if (nameContains("mail")) return "monkey@local.test";

    const bool inventName = below(2);
    return inventName ? "Momo" + std::to_string(below(99) + 1) : nameOrIdOfSomebody();
  }

  // The staff console has a password of its own.
  std::string password() const {
    const Character* player = Character::current();
    return player && player->admin() ? game_.server().settings.adminPassword : "pets";
  }

  std::string nameOrIdOfSomebody() {
    const auto& players = game_.server().accounts.players;
    const localserver::Player& player = std::next(players.begin(), below(players.size()))->second;
    const bool useName = below(2);
    return player.state().at(useName ? EsConstants::CHARACTER_NAME
                                     : EsConstants::CHARACTER_PLAYER_ID);
  }

  // Returns the point as it is written in a command.
  static std::string words(Point at) {
    return std::to_string(std::lround(at.x)) + " " + std::to_string(std::lround(at.y));
  }

  // Returns the object that was tried least often. With a random choice, it could take very long to
  // find the close button among many tiles.
  Point leastTried(const Choices& choices) {
    Choices::Place best = pick(choices.places);
    for (const Choices::Place& each : choices.places)
      if (tried_[each.path] < tried_[best.path]) best = each;
    ++tried_[best.path];
    return best.at;
  }

  // Returns a random number from 0 to count - 1.
  int below(std::size_t count) { return static_cast<int>(random_() % count); }

  template <class T>
  T pick(const std::vector<T>& all) {
    return all[below(all.size())];
  }

  std::mt19937 random_;
  Driver& game_;
  std::map<std::string, int> tried_;  // number of clicks for each path
};

}  // namespace

void Driver::monkey(unsigned seed, int steps, std::ostream& log) {
  Script script(*this);
  const auto take = [&](const std::string& command) {
    log << command << std::endl;
    script.run(command);
  };

  // The game quits at the player's request, or after an unreadable log-in reply.
  bool hasQuit = false;
  const auto listener = make<Object>();
  stage_->on(event::close, listener.get(), [&] { hasQuit = true; });
  const auto returnToGame = [&] {
    if (hasQuit) {
      hasQuit = false;
      take("restart" + wordsOf(launch_));
    }
    if (has("CharacterLoginWindow") && withinReach("loginBtn")) {
      take("server refuse 0");  // the log-in must succeed
      take("wait 600");         // avoids an accidental double click
      take("login " + account_ + " keep");
    }
  };

  const auto waitForChoices = [&] {
    Choices choices(*stage_);
    for (double waited = 0; choices.places.empty(); waited += 1000) {
      if (waited > timeout) fail("there is nothing to click");
      take("wait 1000");
      choices = Choices(*stage_);
    }
    return choices;
  };

  Dice dice(seed, *this);
  Memory memory;
  const auto step = [&] {
    returnToGame();
    const Choices choices = waitForChoices();
    memory.note(choices);
    if (memory.goesInCircles()) fail("there is no way out of " + choices.names);

    for (const std::string& command : dice.step(*stage_, choices)) take(command);
    take(dice.pause());
    if (pressed_) take("release");

    const std::vector<std::string> flaws = unseenFlaws();
    const bool flawsAreExpected = line_->garbler.has_value();
    if (!flawsAreExpected) failOn(flaws);
  };

  for (int i = 0; i < steps; ++i) step();

  log << "# " << memory.seen.size() << " things to click, in these windows:";
  for (const std::string& window : memory.windows) log << " " << window;
  log << std::endl;
  if (std::ssize(memory.seen) < minSeen(steps)) fail("the monkey has seen next to nothing");
  if (line_->garbler) return;  // the game may show wrong values now, so an audit would fail

  // Finish the current battle, because the player receives its rewards only at the end.
  for (int i = 0; has("BattleScreen") || !has("MenuScreen"); ++i) {
    if (i > maxStepsPerBattle) {
      if (has("BattleScreen")) fail("the battle doesn't end");
      fail("nothing leads back to the main screen");
    }
    step();
    if (!has("BattleScreen")) take("wait 5000");
  }

  take("server refuse 0");  // a rejected request would change the result of the audit
  take("wait 5000");
  take("audit");
}
