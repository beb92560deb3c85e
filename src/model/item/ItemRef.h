#pragma once

#include "model/book/Catalogue.h"

class RarityRef;

struct ItemPrices {
  int costGold = 0, costCredits = 0, sellGold = 0, sellCredits = 0;
};

// A catalogue record of something that a player can own, win or buy. Numbers are unique only within
// one item type.
class ItemRef : public BaseRef {
 public:
  enum {
    ITEM_TYPE_PET = 1,
    ITEM_TYPE_MATERIAL = 2,
    ITEM_TYPE_CURRENCY = 3,
    ITEM_TYPE_SERVICE = 4,
    ITEM_TYPE_CONSUMABLE = 5,
    ITEM_TYPE_GRABBAG = 6,
    ITEM_TYPE_SKIN = 7,
    ITEM_TYPE_STARTERPACK = 8,
    ITEM_TYPE_WELCOMEPACK = 9,
    ITEM_TYPE_TIMED_MODIFIER = 10,
    ITEM_TYPE_EQUIPMENT = 11,
    ITEM_TYPE_GEM = 12,
    ITEM_TYPE_RANK = 13,
    ITEM_TYPE_SHARD = 14,
    ITEM_TYPE_TRAINING_UPGRADE = 15,
    ITEM_TYPE_ELEMENTAL_BOOST = 17,
    ITEM_TYPE_BATTLEFIELD_UNIT = 18
  };

  ItemRef(int itemType, BaseRef base, Record<RarityRef> rarity, const ItemPrices& prices = {});
  // From the attributes that all item elements share. Without folders the item has no pictures.
  ItemRef(int itemType, const pugi::xml_node& element, const PictureFolders& folders = {});

  int itemType() const { return itemType_; }
  const Record<RarityRef>& rarityRef() const { return rarity_; }  // none when its link names none
  int rarityID() const;                                           // 0 without a grade
  int costGold() const { return prices_.costGold; }
  int costCredits() const { return prices_.costCredits; }
  int sellGold() const { return prices_.sellGold; }
  int sellCredits() const { return prices_.sellCredits; }

  // The tint of tiles and badges; white unless the kind of item says otherwise.
  virtual Color getItemColor() const { return 0xFFFFFF; }
  bool usable() const { return itemType_ == ITEM_TYPE_TIMED_MODIFIER; }
  // The name marked up in the color of its grade.
  std::string coloredName() const;

  // The type that a data file means, in any letter case; 0 for none.
  static int getItemType(std::string_view key);
  // Empty for types that are never named to players.
  static std::string getItemName(int itemType);
  static std::string getItemNamePlural(int itemType);
  // For whoever leaves out an item that no catalogue has.
  static void warnMissing(int id, int itemType);

 private:
  int itemType_;
  Record<RarityRef> rarity_;
  ItemPrices prices_;
};
