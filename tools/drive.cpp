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
  double lag = 0;
  double limit = 0;  // milliseconds for a frame, 0 if frames aren't measured
  bool touch = false;
  Driver::Parameters launch;

  // Prints the usage and exits if a word is missing or not a number.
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
      else if (isLaunchParameter(word))
        addLaunchParameter(word);
      else
        size.push_back(std::stoi(word));
    }
    if (size.empty()) size = {800, 480};
    if (size.size() != 2) throw std::out_of_range("W H");
  } catch (const std::logic_error&) {  // thrown by at() and the conversions, too
    std::cerr << usage;
    std::exit(2);
  }

 private:
  static bool isLaunchParameter(const std::string& word) {
    return word.find('=') != word.npos && !word.starts_with('-');
  }

  void addLaunchParameter(const std::string& word) {
    const std::size_t sign = word.find('=');
    launch[word.substr(0, sign)] = word.substr(sign + 1);
  }
};

// Runs the commands of a tour or of standard input, and prints what fails.
class Run {
 public:
  Run(Driver& game, const Options& options)
      : game_(game),
        options_(options),
        isTour_(!options.tour.empty()),
        script_(game, options.pictures) {
    if (options.limit) frameWatch_ = make<FrameWatch>(options.limit);
  }

  // Returns true if nothing has failed.
  bool play(std::istream& lines) {
    for (std::string line; std::getline(lines, line);) {
      ++lineNumber_;
      if (line.empty() || line.front() == '#') continue;
      if (!run(line)) return false;
      reportSlowFrames(line);
      rememberWindows();
    }

    game_.wait(2000);  // transitions continue even after the game has quit
    reportLeaks();
    if (isTour_)
      for (const std::string& flaw : game_.unseenFlaws()) report(flaw);
    return ok_;
  }

 private:
  // Returns false if the command fails. Flaws in a screenshot are reported, but don't stop the run.
  bool run(const std::string& line) {
    try {
      std::cout << script_.run(line) << (isTour_ ? "" : "ok\n") << std::flush;
    } catch (const std::exception& error) {
      report(line + ": " + error.what());
      return false;
    }
    for (const std::string& flaw : std::exchange(script_.flaws, {})) report(flaw);
    return true;
  }

  // Prints a failure and saves a picture of the screen.
  void report(const std::string& what) {
    ok_ = false;
    std::cout << "failed: " << options_.tour << ":" << lineNumber_ << ": " << what << std::endl;

    std::filesystem::path picture;
    if (!options_.pictures.empty())
      picture = options_.pictures + "/failed";
    else if (isTour_)
      picture = Files::project("build/screens") / std::filesystem::path(options_.tour).stem();
    else
      return;
    picture += "-" + std::to_string(lineNumber_) + ".png";
    game_.shot(picture.string());
    std::cout << "  picture: " << picture.string() << std::endl;
  }

  void reportSlowFrames(const std::string& line) {
    if (!frameWatch_) return;
    const std::string slow = frameWatch_->takeSlowFrames();
    if (slow.empty()) return;
    std::cout << "slow:" << slow << " ms: " << options_.tour << ":" << lineNumber_ << ": " << line
              << std::endl;
  }

  void rememberWindows() {
    Sight::eachVisible(*Droskans::STAGE(), [&](DisplayObject& object) {
      if (auto* window = dynamic_cast<GameSprite*>(&object)) shown_[window] = window;
    });
  }

  void reportLeaks() {
    for (const auto& [address, window] : shown_) {
      // The game keeps its windows after disconnecting.
      if (window && window->isRemoved() && !Droskans::DISCONNECTED())
        report(Sight::className(*window.get()) + " was removed, but is still in memory");
    }
  }

  Driver& game_;
  const Options& options_;
  const bool isTour_;
  Script script_;
  Ref<FrameWatch> frameWatch_;  // null if frames aren't measured
  // All windows and parts of windows that were visible after a command.
  std::map<GameSprite*, Weak<GameSprite>> shown_;
  int lineNumber_ = 0;
  bool ok_ = true;
};

}  // namespace

int main(int count, char** arguments) try {
  const Options options({arguments + 1, arguments + count});
  std::ifstream tour;
  const bool hasTour = !options.tour.empty();
  if (hasTour) {
    tour.open(options.tour);
    if (!tour) throw std::runtime_error("there is no " + options.tour);
  }

  const bool measuresFrames = options.limit > 0;
  if (measuresFrames) {
    Util::tuneMemory();
    // Let the software renderer use all cores, unless the caller has chosen a number.
    setenv("LP_NUM_THREADS", std::to_string(std::thread::hardware_concurrency()).c_str(), 0);
  }

  Driver game(options.size[0], options.size[1], {.launch = options.launch});
  game.line().lag = options.lag;
  game.mapsTouch = options.touch;
  game.live = measuresFrames;

  std::istream& commands = hasTour ? tour : std::cin;
  const bool ok = Run(game, options).play(commands);
  return ok ? 0 : 1;
} catch (const std::exception& error) {
  std::cout << "failed: " << error.what() << std::endl;
  return 1;
}
