#pragma once

#include <functional>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "runtime/device/Device.h"

namespace localserver {

// Simulates a phone, web page, portal or desktop around the game, so that every platform can be
// played on this machine. It is used with the launch parameter device=simulated. The simulated
// player signs in and pays immediately, unless control() changes that.
class Simulation {
 public:
  // Runs a command and returns "ok" or an error message:
  //
  //   SERVICE MODE   sets how a service responds
  //   heard TEXT     checks that the game has called the device with this text, and removes the
  //                  call from the journal
  //   pick FILE      chooses this file of the project in the next file dialog. Otherwise file
  //                  dialogs are cancelled. Requires the launch parameter files=simulated
  //
  // The services are billing (starting the store and listing products), store (payments, also on
  // the web), video, games, advertising and social. The modes are ok, cancel, fail, garbage, slow
  // (two minutes) and silent (no response, but a store still takes the money). The services games
  // and social can also be absent, which takes effect at the next start. The launch parameter
  // switches=store:cancel,video:silent sets modes, too.
  static std::string control(const std::string& line);
  // Sets all services to ok, and clears the journal.
  static void reset();

  // Returns the calls that the game has made to the device, such as: payment ["buy","gems_80"]
  static std::vector<std::string>& journal();
  // Returns how often the player has paid on this installation.
  static int payments();
};

// Functions shared by the parts of the simulation.
namespace simulation {

using Json = nlohmann::json;

enum class Mode { ok, cancel, fail, garbage, slow, silent, absent };
Mode modeOf(const std::string& service);

// Simulates the time that a service needs. Then calls `respond` with the mode in which it has to
// respond, which is never `slow`. Doesn't call it at all if the service is silent.
void respondLater(const std::string& service, const Object* owner,
                  std::function<void(Mode)> respond);
std::string& pickedFile();
void note(const std::string& function, const Json& arguments);

// Returns the data that the simulated device has stored, including data from earlier runs.
Json memory();
void remember(const std::function<void(Json& memory)>& change);

// A payment, signed by the store.
struct Receipt {
  std::string orderID, text, signature;
};
// Records a payment by the player.
Receipt charge(Json purchase);

Ref<NativeLayer> makePhone();

}  // namespace simulation

}  // namespace localserver
