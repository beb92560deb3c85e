#include "model/character/Reward.h"

#include "es/EsConstants.h"
#include "model/character/Character.h"

ItemList itemsOf(const ServerObject& message) {
  return ItemData::listFromEsObject(message).value_or(ItemList{});
}

void creditTotals(const ServerObject& message) {
  Character& player = *Character::current();
  player.setGold(message.getInteger(EsConstants::CHARACTER_GOLD, player.gold()));
  player.setCredits(message.getInteger(EsConstants::CHARACTER_CREDITS, player.credits()));
}

void creditRefills(const ServerObject& message) {
  using namespace EsConstants;
  Character* player = Character::current();
  if (!player) return;

  // Sets an amount or a clock, unless the message doesn't contain it.
  const auto setAmount = [&](std::string_view key, void (Character::*set)(int)) {
    if (message.has(key)) (player->*set)(message.getInteger(key));
  };
  const auto setClock = [&](std::string_view key, void (Character::*set)(double)) {
    if (message.has(key)) (player->*set)(message.getNumber(key));
  };

  // Set each amount before its clock, because the clock refills it.
  setAmount(CHARACTER_ENERGY, &Character::setEnergy);
  setClock(CHARACTER_ENERGY_MILLISECONDS, &Character::setEnergyMilliseconds);
  setAmount(CHARACTER_TOKENS, &Character::setTokens);
  setClock(CHARACTER_TOKEN_MILLISECONDS, &Character::setTokenMilliseconds);
  setAmount(CHARACTER_TICKETS, &Character::setTickets);
  setClock(CHARACTER_TICKET_MILLISECONDS, &Character::setTicketMilliseconds);
  setAmount(CHARACTER_BOSS_TICKETS, &Character::setBossTickets);
  setClock(CHARACTER_BOSS_TICKET_MILLISECONDS, &Character::setBossTicketMilliseconds);
}

ItemList creditReward(const ServerObject& message, bool withTotals) {
  const ItemList items = itemsOf(message);
  Character::current()->addItems(items);
  if (withTotals) creditTotals(message);
  Character::current()->checkAutoAssignPet(message);
  return items;
}

std::optional<ItemList> creditPurchase(const ServerObject& reply, bool withTotals) {
  if (!reply.has(EsConstants::ITEM_LIST)) return std::nullopt;
  return creditReward(reply, withTotals);
}
