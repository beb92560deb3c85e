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
  using C = Character;
  if (!C::current()) return;
  for (const auto& [amount, setAmount, clock, setClock] :
       {std::tuple(CHARACTER_ENERGY, &C::setEnergy, CHARACTER_ENERGY_MILLISECONDS,
                   &C::setEnergyMilliseconds),
        {CHARACTER_TOKENS, &C::setTokens, CHARACTER_TOKEN_MILLISECONDS, &C::setTokenMilliseconds},
        {CHARACTER_TICKETS, &C::setTickets, CHARACTER_TICKET_MILLISECONDS,
         &C::setTicketMilliseconds},
        {CHARACTER_BOSS_TICKETS, &C::setBossTickets, CHARACTER_BOSS_TICKET_MILLISECONDS,
         &C::setBossTicketMilliseconds}}) {
    if (message.has(amount)) (C::current()->*setAmount)(message.getInteger(amount));
    if (message.has(clock)) (C::current()->*setClock)(message.getNumber(clock));
  }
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
