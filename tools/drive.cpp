#include <fstream>
#include <iostream>
#include <thread>

#include "Droskans.h"
#include "runtime/storage/Files.h"
#include "tools/FrameWatch.h"
#include "tools/Script.h"
#include "tools/Sight.h"
#include "ui/game/GameSprite.h"
#include "ui/utility/Memory.h"

namespace {

constexpr const char* usage = R"(
Usage: drive [W H] [--tour FILE] [--pictures FOLDER] [--lag MS] [--frames MS] [--touch] [NAME=VALUE…]

Plays the game by the commands in tests/README.md, one per line. Reads them from a tour or, without
one, from standard input, and then answers each. NAME=VALUE is a launch parameter of the game. Stops
at the first command that fails. Exits with 1 if a command has failed, a screenshot has shown a flaw,
or a closed window is still in memory.
)";

struct Options {
  std::vector<int> size;
  std::string tour, pictures;
  double lag = 0, limit = 0;
  bool touch = false;
  Driver::Parameters launch;

  explicit Options(const std::vector<std::string>& words) try {
    for (std::size_t i = 0; i < words.size(); ++i) {
      const std::string& word = words[i];
      if (word == "--tour")
        tour = words.at(++i);
      else if (word == "--pictures")
        pictures = words.at(++i);
      else if (word == "--lag")
        lag = std::stod(words.at(++i));
      else if (word == "--frames")
        limit = std::stod(words.at(++i));
      else if (word == "--touch")
        touch = true;
      else if (const auto sign = word.find('='); sign != word.npos && !word.starts_with('-'))
        launch[word.substr(0, sign)] = word.substr(sign + 1);
      else
        size.push_back(std::stoi(word));
    }
    if (size.empty()) size = {800, 480};
    if (size.size() != 2) throw std::out_of_range("W H");
  } catch (const std::logic_error&) {  // a word is missing or not a number
    std::cerr << usage;
    std::exit(2);
  }
};

bool play(Driver& game, std::istream& lines, const Options& options) {
  Script script(game, options.pictures);
  std::map<GameSprite*, Weak<GameSprite>> shown;
  const bool isTour = !options.tour.empty();
  bool ok = true;
  int number = 0;
  const auto watch = options.limit ? make<FrameWatch>(options.limit) : nullptr;
  std::filesystem::path failed;
  if (isTour) failed = Files::project("build/screens") / std::filesystem::path(options.tour).stem();
  if (!options.pictures.empty()) failed = options.pictures + "/failed";
  const auto report = [&](const std::string& what) {
    std::cout << "failed: " << options.tour << ":" << number << ": " << what << std::endl;
    ok = false;
    if (failed.empty()) return;
    const std::string picture = failed.string() + "-" + std::to_string(number) + ".png";
    game.shot(picture);
    std::cout << "  picture: " << picture << std::endl;
  };
  for (std::string line; std::getline(lines, line);) {
    ++number;
    if (line.empty() || line.front() == '#') continue;
    try {
      std::cout << script.run(line) << (isTour ? "" : "ok\n") << std::flush;
    } catch (const std::exception& error) {
      report(line + ": " + error.what());
      return false;
    }
    for (const std::string& flaw : std::exchange(script.flaws, {})) report(flaw);
    if (const std::string slow = watch ? watch->takeSlowFrames() : ""; !slow.empty())
      std::cout << "slow:" << slow << " ms: " << options.tour << ":" << number << ": " << line
                << std::endl;
    Sight::eachVisible(*Droskans::STAGE(), [&](DisplayObject& each) {
      if (auto* window = dynamic_cast<GameSprite*>(&each)) shown[window] = window;
    });
  }
  game.wait(2000);  // transitions continue even after the game has quit
  for (const auto& [any, window] : shown)
    if (window && window->isRemoved() && !Droskans::DISCONNECTED())  // kept after disconnecting
      report(Sight::className(*window.get()) + " was removed, but is still in memory");
  if (isTour)
    for (const std::string& flaw : game.unseenFlaws()) report(flaw);
  return ok;
}

}  // namespace

int main(int count, char** arguments) try {
  const Options options({arguments + 1, arguments + count});
  std::ifstream tour(options.tour);
  if (!options.tour.empty() && !tour) throw std::runtime_error("there is no " + options.tour);
  if (options.limit) {
    Util::tuneMemory();
    setenv("LP_NUM_THREADS", std::to_string(std::thread::hardware_concurrency()).c_str(), 0);
  }
  Driver game(options.size[0], options.size[1], {.launch = options.launch});
  game.line().lag = options.lag;
  game.mapsTouch = options.touch;
  game.live = options.limit > 0;
  return play(game, tour ? tour : std::cin, options) ? 0 : 1;
} catch (const std::exception& error) {
  std::cout << "failed: " << error.what() << std::endl;
  return 1;
}
