/*
 * Asks the native bridge for the advertising id and turns whichever comes first, its reply or a
 * time limit, into one event.
 */
#include "model/advertising/Advertising.h"

#include "extensions/DroskansNative.h"
#include "runtime/core/Loop.h"
#include "utility/UntrustedJson.h"

void Advertising::getID() {
  constexpr double timeout = 3;  // seconds
  DroskansNative& bridge = DroskansNative::instance();
  // Listen before sending the request, so that an immediate reply isn't missed.
  bridge.once(DroskansNativeEvent::ADVERTISING, this,
              [this](DroskansNativeEvent& event) { answer(event.params); });
  // Without a device there is nothing to wait for, so the delay is 0.
  Loop::later(bridge.hasDevice() ? timeout : 0, this, [this] { answer(""); });
  bridge.advertisingInfo();
}

void Advertising::answer(const std::string& json) {
  endBonds();  // a late answer or the time limit would dispatch the event again

  const UntrustedJson data = UntrustedJson::parse(json);
  CharacterEvent event(CharacterEvent::ADVERTISING);
  event.id = data["id"].text();
  event.optout = data["optout"].boolean();
  dispatch(event);
}
