/*
 * Counts down a live turn by storing its end on the server's clock and polling that, so late ticks
 * don't add up to an error.
 */
#include "ui/battle/BattleTurnClock.h"

#include <cmath>

#include "es/EsConstants.h"
#include "model/variable/VariableBook.h"
#include "plugins/ServerPlugin.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/TextField.h"
#include "runtime/net/ServerConnection.h"

namespace {

constexpr int HURRY = 5;  // seconds

double endOfTurn() { return ServerPlugin::getDate() + VariableBook::liveTurnSeconds() * 1000.0; }

}  // namespace

BattleTurnClock::BattleTurnClock() : end_(endOfTurn()) {
  Art::fill(*this, "BattleTurnClock");
  ServerPlugin::engine().on(event::pluginMessage, this, &BattleTurnClock::onMessage);
  Timer::every(200, this, [this] { update(); });
  update();
}

void BattleTurnClock::onMessage(PluginMessageEvent& event) {
  // Battle messages without a list leave the countdown running.
  if (event.plugin == EsPlugins::BATTLE_PLUGIN && event.parameters.has(EsConstants::MESSAGE_LIST))
    end_ = endOfTurn();
}

void BattleTurnClock::update() {
  // Rounds up, so 4.2 seconds show as 5, and stays at 0 once the end has passed.
  const int left = std::max(toInt(std::ceil((end_ - ServerPlugin::getDate()) / 1000)), 0);
  for (const auto& [name, urgent] : {std::pair("timeTxt", false), {"hurryTxt", true}}) {
    child<TextField>(name).setText(std::to_string(left));
    // Exactly one field is visible: timeTxt at 6, hurryTxt from 5 down.
    child(name).setVisible(urgent == (left <= HURRY));
  }
}
