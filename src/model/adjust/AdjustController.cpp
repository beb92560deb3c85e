/*
 * Forwards events and revenue to the device's attribution library, which init() looks up and
 * starts. The library is held by a weak reference that is tested before each use, so a device
 * without one makes the calls do nothing.
 */
#include "model/adjust/AdjustController.h"

#include <utility>

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "model/utility/SaveState.h"
#include "runtime/device/Device.h"

namespace {

Weak<AttributionLibrary> started;

}  // namespace

std::string AdjustActions::token(const std::string& name) {
  return AppInfo::setting("adjust" + name);
}

std::string AdjustActions::getZoneNodeAdjustActions(int zone, int node) {
  // Pairs of zone and node. Zone 1, node 4 reads the setting "adjustZone1Node4", while zone 1,
  // node 2 isn't listed and gives an empty token, which trackEvent() ignores.
  constexpr std::pair<int, int> milestones[] = {{1, 1}, {1, 4}, {1, 7}, {2, 8}, {3, 9}};
  for (const auto& milestone : milestones) {
    if (milestone == std::pair(zone, node))
      return token("Zone" + std::to_string(zone) + "Node" + std::to_string(node));
  }
  return "";
}

// Needs the launch parameters, since the platform selects the token and the live flag selects the
// environment.
void AdjustController::init() {
  started = Device::current().attribution;
  if (!started) return;

  const std::string token = AppInfo::deviceSetting("adjustToken");
  if (AppInfo::live())
    started->start(token, "production", "info");
  else
    started->start(token, "sandbox", "verbose");
}

void AdjustController::trackEvent(const std::string& token) {
  if (!started || token.empty()) return;

  const std::string key = SAVE_PREFIX + token;
  const bool wasTracked = Droskans::SAVE_STATE().load(key, false);
  if (wasTracked) return;

  // Send first, then save the mark, so that an event whose sending throws isn't recorded as
  // tracked.
  started->trackEvent(token);
  Droskans::SAVE_STATE().save(key, true);
}

void AdjustController::trackRevenue(double dollars) {
  if (started) started->trackRevenue(AdjustActions::REVENUE(), dollars, "USD");
}
