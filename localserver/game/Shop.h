#pragma once

#include "localserver/Server.h"
#include "localserver/game/Holdings.h"

namespace localserver {

// What a player can buy: a <bundle> of BundleBook.xml, or the player's <pool> of a starter pack.
struct Offer {
  // A pack is sold under its number with this added, before a bundle that has that number.
  static constexpr int FIRST_PACK = 9000;

  bool isPack() const { return record.name() == std::string_view("pool"); }
  // Players with an even number have one variant of the shop, all others the other.
  bool isFor(const Player& player) const;
  pugi::xml_node cost() const { return isPack() ? record : record.child("cost"); }
  bool costsMoney() const { return isPack() || !productID().empty(); }
  std::string productID() const { return cost().attribute("productID").value(); }
  std::string price() const { return cost().attribute("price").value(); }

  int id;
  pugi::xml_node record;
  std::vector<int> bags{};  // that were opened to get at it
};

// From the player's variant of the shop. Refused when that has none.
Offer findOffer(const Server& server, const Player& player, int id);

// Whether it is on sale for the player now, and within its limit.
bool mayBuy(const Server& server, Player& player, const Offer& offer, int count = 1);

// Whether the data have all that it holds, or anything at all of what a grab bag may hold.
bool canDeliver(const Server& server, const Player& player, const Offer& offer);

// Hands over what was paid for, counts the purchase and adds its VIP points. Gives the reply.
Json deliver(const Server& server, Player& player, const Offer& offer, int count = 1);

// The contents of one unit, drawn by chance for a grab bag, without counting as a purchase.
Json giveContents(const Server& server, Player& player, const Offer& offer);

// Gives the items of an element as a reward and lists what came. No screen opens a bag, so it is
// opened here; a pet that the player has comes as its badges. A new pet or piece moves the
// others: look up again what you hold of them.
Json giveRewards(const Server& server, Player& player, const pugi::xml_node& items);
Json giveRewards(const Server& server, Player& player, const std::vector<Item>& items);

// Begins the new periods of the player's purchase counters and closes the packs that have run out.
void renewShop(const Server& server, Player& player);

// Opens the starter packs whose level the player has reached, and tells a player who is in the
// game.
void offerStarterPacks(const Server& server, Player& player);

// What the player's VIP level adds to the "gold" or "exp" of a battle: 0.05 is five in a hundred.
double vipBonus(const Server& server, const Player& player, const char* type);

}  // namespace localserver
