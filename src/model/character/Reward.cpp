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

ItemList creditReward(const ServerObject& message) {
  const ItemList items = itemsOf(message);
  Character::current()->addItems(items);
  creditTotals(message);
  return items;
}
