#include "model/character/Reward.h"

#include "es/EsConstants.h"
#include "model/character/Character.h"

namespace {

// A key in a message, and the function that stores its value in the player's record.
struct Amount {
  std::string_view key;
  void (Character::*store)(int);
};
struct Clock {
  std::string_view key;
  void (Character::*store)(double milliseconds);
};

// Stores a resource that refills over time. The message may contain only one of the two values, or
// neither.
void creditRefill(const ServerObject& message, const Amount& amount, const Clock& clock) {
  Character& player = *Character::current();
  // Set the amount before the clock, because the clock refills it.
  if (message.has(amount.key)) (player.*amount.store)(message.getInteger(amount.key));
  if (message.has(clock.key)) (player.*clock.store)(message.getNumber(clock.key));
}

}  // namespace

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
  if (!Character::current()) return;

  creditRefill(message, {CHARACTER_ENERGY, &Character::setEnergy},
               {CHARACTER_ENERGY_MILLISECONDS, &Character::setEnergyMilliseconds});
  creditRefill(message, {CHARACTER_TOKENS, &Character::setTokens},
               {CHARACTER_TOKEN_MILLISECONDS, &Character::setTokenMilliseconds});
  creditRefill(message, {CHARACTER_TICKETS, &Character::setTickets},
               {CHARACTER_TICKET_MILLISECONDS, &Character::setTicketMilliseconds});
  creditRefill(message, {CHARACTER_BOSS_TICKETS, &Character::setBossTickets},
               {CHARACTER_BOSS_TICKET_MILLISECONDS, &Character::setBossTicketMilliseconds});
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
