#include "localserver/game/Record.h"

#include "es/EsConstants.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

const Refill ENERGY{CHARACTER_ENERGY, CHARACTER_ENERGY_MILLISECONDS, "energyMax", "energyCooldown",
                    25},
    TOKENS{CHARACTER_TOKENS, CHARACTER_TOKEN_MILLISECONDS, "tokenMax", "tokenCooldown", 69},
    TICKETS{CHARACTER_TICKETS, CHARACTER_TICKET_MILLISECONDS, "ticketMax", "ticketCooldown", 34},
    BOSS_TICKETS{CHARACTER_BOSS_TICKETS, CHARACTER_BOSS_TICKET_MILLISECONDS, "bossTicketMax",
                 "ticketCooldown", 34};

Json newPlayer(const Server& server, int id, const Json& changes) {
  Json player = server.readAccountFile("newcomer.json").at("state");
  player.merge_patch(changes);
  player[CHARACTER_ID] = id;
  player[CHARACTER_USERNAME] = "keeper" + std::to_string(id);
  player[CHARACTER_PLAYER_ID] = "K" + std::to_string(100'000 + id);
  player[CHARACTER_CREATE_TIME] = player[CHARACTER_LAST_LOGIN] = dateText(Loop::wallClock());
  return player;
}

Json playerRecord(const Server& server, Player& player) {
  Json record;
  for (const Refill* kind : {&ENERGY, &TOKENS, &TICKETS, &BOSS_TICKETS})
    record.update(refill(server, player, *kind));
  for (const auto& [key, value] : player.state.items()) {
    if (!key.starts_with('_')) record.emplace(key, value);
  }
  player.state[CHARACTER_LAST_LOGIN] = dateText(Loop::wallClock());
  return record;
}

Json refill(const Server& server, Player& player, const Refill& refill, int spent) {
  const pugi::xml_node variables = server.data.root("VariableBook.xml").child("variables");
  const int maximum = variables.child(refill.maximum).text().as_int();
  const double interval = std::max(variables.child(refill.interval).text().as_double(), 1000.0);

  const double now = Loop::wallClock();
  int amount = player.state.at(refill.amount);
  Json& dues = player.state.emplace("_due", Json::object()).first.value();
  double due = dues.value(refill.amount, now + interval);  // of the next point
  for (; amount < maximum && due <= now; due += interval) ++amount;
  if (amount >= maximum) due = now + interval;  // counts from the moment when one is missing
  if (amount < spent) throw Refusal{refill.error};

  player.state[refill.amount] = amount - spent;
  dues[refill.amount] = due;
  return {{refill.amount, amount - spent}, {refill.clock, now - due}};
}

}  // namespace localserver
