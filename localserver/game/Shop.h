#pragma once

#include "localserver/Server.h"
#include "localserver/game/Holdings.h"

namespace localserver {

// Something that players can buy: a <bundle> in BundleBook.xml, or a <pool> of a starter pack.
struct Offer {
  // The offer id of a starter pack is its own id plus this number.
  static constexpr int FIRST_PACK = 9000;

  bool isPack() const { return record.name() == std::string_view("pool"); }
  // True if the offer is in the player's variant of the shop. One variant is for players with even
  // ids, the other for odd ids.
  bool isFor(const Player& player) const;
  pugi::xml_node cost() const { return isPack() ? record : record.child("cost"); }
  bool costsMoney() const { return isPack() || !productID().empty(); }
  std::string productID() const { return cost().attribute("productID").value(); }
  std::string price() const { return cost().attribute("price").value(); }

  int id;
  pugi::xml_node record;
  std::vector<int> bags{};  // ids of the grab bags that contain this offer
};

// Returns the offer in the player's variant of the shop. Throws a Refusal if there is no such
// offer.
Offer findOffer(const Server& server, const Player& player, int id);

// True if the offer is on sale for the player now, and within their purchase limit.
bool mayBuy(const Server& server, Player& player, const Offer& offer, int count = 1);

// True if the data files contain everything in the offer. For a grab bag, one of the possible items
// is enough.
bool canDeliver(const Server& server, const Player& player, const Offer& offer);

// Gives the player what they have paid for, counts the purchase, and adds VIP points. Returns the
// reply.
Json deliver(const Server& server, Player& player, const Offer& offer, int count = 1);

// Gives the contents of the offer once, without counting a purchase.
Json giveContents(const Server& server, Player& player, const Offer& offer);

// Gives the items as a reward, and returns a list of what the player received. Grab bags are opened
// immediately, and pets that the player already has turn into badges. Invalidates references to the
// player's pets and equipment.
Json giveRewards(const Server& server, Player& player, const pugi::xml_node& items);
Json giveRewards(const Server& server, Player& player, const std::vector<Item>& items);

// Resets purchase counters whose period is over, and closes starter packs that have expired.
void renewShop(const Server& server, Player& player);

// Offers the starter packs whose level the player has reached, and notifies the player if they are
// logged in.
void offerStarterPacks(const Server& server, Player& player);

// Returns the bonus of the player's VIP level for the "gold" or "exp" of a battle, such as 0.05 for
// 5%.
double vipBonus(const Server& server, const Player& player, const char* type);

}  // namespace localserver
