#pragma once

#include <functional>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "runtime/device/Device.h"

namespace localserver {

// A phone, web page, portal or desktop around the game, for playing every platform on this machine.
// It is in force with the launch parameter device=simulated. Its player signs in and pays at once,
// unless a switch says otherwise.
class Simulation {
 public:
  // Takes a line and gives one back, "ok" or what is wrong:
  //   SERVICE MODE   how a service answers from now on
  //   heard TEXT     whether the game has asked for something with this text since the last "heard"
  //                  that found it
  //   pick FILE      what the player picks in the next file dialog, a file of the project; else it
  //                  is cancelled. That takes the launch parameter files=simulated (or: none)
  // The services are billing (the store's start and lists), store (paying, also on the web), video,
  // games, advertising and social. The modes are ok, cancel, fail, garbage, slow (two minutes) and
  // silent (a store still takes the money); games and social can be absent from the next start on.
  // The launch parameter switches=store:cancel,video:silent sets them as well.
  static std::string control(const std::string& line);
  // All switches back to ok, and nothing heard.
  static void reset();

  // What the game has asked of the device, a line each, such as: payment ["buy","gems_80"]
  static std::vector<std::string>& journal();
  // How often the player has really paid on this installation.
  static int payments();
};

// For the pieces of the simulation.
namespace simulation {

using Json = nlohmann::json;

enum class Mode { ok, cancel, fail, garbage, slow, silent, absent };
Mode modeOf(const std::string& service);

// Runs `work` when the service would get to it. A silent one never does.
void whenDue(const std::string& service, const Object* owner, std::function<void(Mode)> work);
std::string& pickedFile();
void note(const std::string& function, const Json& arguments);

// What the device's services remember between runs.
Json memory();
void remember(const std::function<void(Json& memory)>& change);

// Takes the player's money and gives the store's signed record of it.
struct Receipt {
  std::string orderID, text, signature;
};
Receipt charge(Json purchase);

Ref<NativeLayer> makePhone();

}  // namespace simulation

}  // namespace localserver
