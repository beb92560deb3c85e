/*
 * Adds the items of a server reply to the current character, which must exist as soon as the reply
 * has a list.
 */
#include "model/payment/PurchaseCredit.h"

#include "model/character/Character.h"
#include "model/character/Reward.h"

std::optional<ItemList> creditPurchase(const ServerObject& reply, bool withTotals) {
  std::optional<ItemList> items = ItemData::listFromEsObject(reply);
  if (!items) return items;
  Character& player = *Character::current();
  player.addItems(*items);
  if (withTotals) creditTotals(reply);
  player.checkAutoAssignPet(reply);
  return items;
}
