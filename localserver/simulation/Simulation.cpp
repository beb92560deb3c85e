/*
 * Keeps the state behind the simulated device and lets text commands steer it. Modes, journal and
 * picked file live in the process, while payments and whatever else remember() stores are in a
 * JSON file. control() sets a service's mode, which respondLater() reads at the next request to
 * decide when and how to reply. reset() clears only what is in the process, so purchases survive
 * it.
 */
#include "localserver/simulation/Simulation.h"

#include <map>
#include <sstream>

#include "runtime/core/Loop.h"
#include "runtime/core/Text.h"
#include "runtime/net/Hash.h"
#include "runtime/storage/Files.h"

namespace localserver {

using namespace simulation;

namespace {

constexpr std::string_view services[] = {"billing", "store",       "video",
                                         "games",   "advertising", "social"};
// The order must match the enum Mode, because control() casts the index of a name to it.
constexpr std::string_view modeNames[] = {"ok",   "cancel", "fail",  "garbage",
                                          "slow", "silent", "absent"};

// The map is never deleted, so it remains usable while the program exits.
std::map<std::string, Mode>& switches() {
  static auto* switches = new std::map<std::string, Mode>;
  return *switches;
}

std::filesystem::path memoryFile() { return Files::storage("simulated-device.json"); }

// Removes the calls that contain this text from the journal. Returns an error message if there are
// none.
std::string takeCall(const std::string& text) {
  // Removes all matching calls, so asking again succeeds only after another such call. An empty
  // text matches every call and empties the journal.
  const auto removed = std::erase_if(
      Simulation::journal(), [&](const std::string& call) { return call.find(text) != call.npos; });
  return removed > 0 ? "ok" : "the game hasn't called the device with " + text;
}

}  // namespace

std::string Simulation::control(const std::string& line) {
  std::istringstream words(line);
  std::string command, rest;
  // Takes the rest of the line with its inner spaces, so a picked path may contain some. If
  // nothing follows the command, `rest` stays empty, and "pick" alone clears the path.
  std::getline(words >> command >> std::ws, rest);
  if (command == "heard") return takeCall(rest);
  if (command == "pick") {
    pickedFile() = rest;
    return "ok";
  }

  // All other commands are the name of a service and its new mode.
  const int mode = indexOfWord(modeNames, rest);
  const bool isService = indexOfWord(services, command) >= 0;
  if (!isService || mode < 0) return "invalid command: " + line;
  switches()[command] = static_cast<Mode>(mode);
  return "ok";
}

void Simulation::reset() {
  switches().clear();
  journal().clear();
  pickedFile().clear();
}

std::vector<std::string>& Simulation::journal() {
  static auto* journal = new std::vector<std::string>;
  return *journal;
}

int Simulation::payments() { return memory().value("payments", 0); }

std::string& simulation::pickedFile() {
  static auto* path = new std::string;
  return *path;
}

// A service that was never switched gets the value 0, which is "ok" in modeNames.
Mode simulation::modeOf(const std::string& service) { return switches()[service]; }

void simulation::respondLater(const std::string& service, const Object* owner,
                              std::function<void(Mode)> respond) {
  constexpr double SECONDS = 0.3, SECONDS_IF_SLOW = 120;
  // The mode is fixed at the time of the request, so switching it during the wait doesn't affect
  // this reply. Callers never see silent or slow: the first drops the reply, and the second
  // becomes ok after 120 seconds.
  const Mode mode = modeOf(service);
  if (mode == Mode::silent) return;

  if (mode == Mode::slow)
    Loop::later(SECONDS_IF_SLOW, owner, [respond = std::move(respond)] { respond(Mode::ok); });
  else
    Loop::later(SECONDS, owner, [mode, respond = std::move(respond)] { respond(mode); });
}

void simulation::note(const std::string& function, const Json& arguments) {
  constexpr std::size_t kept = 1000;
  auto& journal = Simulation::journal();
  // Drops the oldest call, so the journal never exceeds 1000 entries.
  if (journal.size() == kept) journal.erase(journal.begin());
  journal.push_back(function + " " + arguments.dump());
}

Json simulation::memory() {
  if (!std::filesystem::exists(memoryFile())) return Json::object();
  // With `false`, a damaged file doesn't throw but gives a value that isn't an object, so it
  // counts as empty memory.
  const Json stored = Json::parse(Files::read(memoryFile()), nullptr, false);
  return stored.is_object() ? stored : Json::object();
}

// Reads, changes and rewrites the whole file. `change` must not call remember() itself, because
// the outer write would undo the inner one. If it throws, the file stays as it was.
void simulation::remember(const std::function<void(Json& memory)>& change) {
  Json changed = memory();
  change(changed);
  Files::write(memoryFile(), changed.dump());
}

Receipt simulation::charge(Json purchase) {
  remember([](Json& memory) { memory["payments"] = memory.value("payments", 0) + 1; });
  const Json settings = Json::parse(Files::read(Files::resource("localserver/settings.json")));
  // The order ID has to be added before the text is made, so that the signature covers it too.
  purchase["orderId"] = randomUUID();
  const std::string text = purchase.dump();
  return {purchase["orderId"], text, sign(settings.at("storeKey").get<std::string>(), text)};
}

}  // namespace localserver
