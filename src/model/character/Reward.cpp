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

  // Set each amount before its clock, because the clock refills it.
  if (message.has(CHARACTER_ENERGY)) player->setEnergy(message.getInteger(CHARACTER_ENERGY));
  if (message.has(CHARACTER_ENERGY_MILLISECONDS))
    player->setEnergyMilliseconds(message.getNumber(CHARACTER_ENERGY_MILLISECONDS));

  if (message.has(CHARACTER_TOKENS)) player->setTokens(message.getInteger(CHARACTER_TOKENS));
  if (message.has(CHARACTER_TOKEN_MILLISECONDS))
    player->setTokenMilliseconds(message.getNumber(CHARACTER_TOKEN_MILLISECONDS));

  if (message.has(CHARACTER_TICKETS)) player->setTickets(message.getInteger(CHARACTER_TICKETS));
  if (message.has(CHARACTER_TICKET_MILLISECONDS))
    player->setTicketMilliseconds(message.getNumber(CHARACTER_TICKET_MILLISECONDS));

  if (message.has(CHARACTER_BOSS_TICKETS))
    player->setBossTickets(message.getInteger(CHARACTER_BOSS_TICKETS));
  if (message.has(CHARACTER_BOSS_TICKET_MILLISECONDS))
    player->setBossTicketMilliseconds(message.getNumber(CHARACTER_BOSS_TICKET_MILLISECONDS));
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
