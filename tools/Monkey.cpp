#include <cmath>
#include <random>
#include <set>

#include "runtime/display/TextField.h"
#include "tools/Driver.h"
#include "tools/Script.h"
#include "tools/Sight.h"
#include "ui/dialog/DialogManager.h"

namespace {

constexpr double patience = 90'000;  // longer than the game waits for a silent server
constexpr int mostTries = 200;       // steps on one screen that change nothing

// What the pointer can press now.
struct Choices {
  struct Place {
    Point at;
    std::string path;
  };
  std::vector<Place> places;
  std::string names;  // tell one screen from another

  explicit Choices(Stage& stage) {
    Sight::eachVisible(stage, [&](DisplayObject& object) {
      const auto* field = dynamic_cast<TextField*>(&object);
      const bool listens =
          field ? field->editable() : object.has(event::click) || object.has(event::press);
      if (const auto at = listens && &object != &stage ? Sight::reach(object) : std::nullopt) {
        places.push_back({*at, Sight::pathOf(object)});
        names += places.back().path + " ";
      }
    });
  }
};

class Dice {
 public:
  explicit Dice(unsigned seed) : random_(seed) {}

  // The next thing to do, as a command.
  std::string step(const Stage& stage, const Choices& choices) {
    const auto place = [&] { return words(pick(choices.places).at); };
    const auto anywhere = [&] {
      return words({double(below(stage.stageWidth())), double(below(stage.stageHeight()))});
    };
    if (stage.wantsText() && below(2))
      return "type " + pick<std::string>({"a", "Fern", "0", "99999999999", "-1", "<b>&", "üé 水",
                                          std::string(70, 'W')});
    const int roll = below(100);
    if (roll < 40) return "click " + words(leastTried(choices));
    if (roll < 62) return "click " + place();
    if (roll < 66) return "click " + anywhere();
    if (roll < 71) return "hold " + place();
    if (roll < 81) {
      const std::string from = place();
      return "drag " + from + " " + (roll < 77 ? place() : anywhere());
    }
    if (roll < 85) return "wheel " + place() + (roll < 84 ? " -6" : " 6");
    if (roll < 90) return "key F1";
    if (roll < 91) return "key ENTER";
    if (roll < 93)
      return "size " + pick<std::string>({"800 480", "1024 768", "1280 600", "960 540"});
    return "wait " + pick<std::string>({"1000", "3000", "10000"});
  }

  // A hasty player presses again before the screen has answered.
  std::string pause() { return "wait " + pick<std::string>({"0", "100", "400", "700", "700"}); }

 private:
  static std::string words(Point at) {
    return std::to_string(std::lround(at.x)) + " " + std::to_string(std::lround(at.y));
  }
  // Curiosity leads out of screens with many tiles.
  Point leastTried(const Choices& choices) {
    Choices::Place best = pick(choices.places);
    for (const Choices::Place& each : choices.places)
      if (tried_[each.path] < tried_[best.path]) best = each;
    ++tried_[best.path];
    return best.at;
  }
  int below(std::size_t count) { return static_cast<int>(random_() % count); }
  template <class T>
  T pick(const std::vector<T>& all) {
    return all[below(all.size())];
  }

  std::mt19937 random_;
  std::map<std::string, int> tried_;
};

}  // namespace

void Driver::monkey(unsigned seed, int steps, std::ostream& log) {
  Script script(*this);
  const auto take = [&](const std::string& command) {
    log << command << std::endl;
    script.run(command);
  };
  Dice dice(seed);
  std::string screen;
  std::set<std::string> windows;
  int tries = 0;
  for (int i = 0; i < steps; ++i) {
    if (has("CharacterLoginWindow") && withinReach("loginBtn")) take("login " + account_);
    Choices choices(*stage_);
    for (double waited = 0; choices.places.empty(); waited += 1000) {
      if (waited > patience) fail("there is nothing to press");
      take("wait 1000");
      choices = Choices(*stage_);
    }
    tries = std::exchange(screen, choices.names) == choices.names ? tries + 1 : 0;
    if (tries > mostTries) fail("nothing leads on from " + screen);
    take(dice.step(*stage_, choices));
    take(dice.pause());
    if (pressed_) take("release");
    failOn(unseenFlaws());
    if (DisplayObject* top = DialogManager::getLastDialog()) windows.insert(Sight::className(*top));
  }
  log << "# windows seen:";
  for (const std::string& window : windows) log << " " << window;
  log << std::endl;
}
