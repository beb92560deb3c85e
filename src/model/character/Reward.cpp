#include "model/character/Reward.h"

#include "es/EsConstants.h"
#include "model/character/Character.h"

ItemList creditReward(const ServerObject& message) {
  Character& player = *Character::current();
  const ItemList items = ItemData::listFromEsObject(message).value_or(ItemList{});
  player.addItems(items);
  player.setGold(message.getInteger(EsConstants::CHARACTER_GOLD, player.gold()));
  player.setCredits(message.getInteger(EsConstants::CHARACTER_CREDITS, player.credits()));
  return items;
}
