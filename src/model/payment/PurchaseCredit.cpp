#include "model/payment/PurchaseCredit.h"

#include "es/EsConstants.h"
#include "model/character/Character.h"

std::optional<ItemList> creditPurchase(const ServerObject& reply, bool withTotals) {
  std::optional<ItemList> items = ItemData::listFromEsObject(reply);
  if (!items) return items;
  Character& player = *Character::current();
  player.addItems(*items);
  if (withTotals) {
    player.setGold(reply.getInteger(EsConstants::CHARACTER_GOLD, player.gold()));
    player.setCredits(reply.getInteger(EsConstants::CHARACTER_CREDITS, player.credits()));
  }
  player.checkAutoAssignPet(reply);
  return items;
}
