#pragma once

#include "model/book/Catalogue.h"

class RarityRef;

struct ItemPrices {
  int costGold = 0, costCredits = 0, sellGold = 0, sellCredits = 0;
};

// An item in a catalogue, which players can own, win or buy. Its id is only unique among items of
// the same type.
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
  // Reads the attributes that all items share. If `folders` is empty, the item has no pictures.
  ItemRef(int itemType, const pugi::xml_node& element, const PictureFolders& folders = {});

  int itemType() const { return itemType_; }
  const Record<RarityRef>& rarityRef() const { return rarity_; }  // null if the link is unknown
  int rarityID() const;                                           // 0 if there is no rarity
  int costGold() const { return prices_.costGold; }
  int costCredits() const { return prices_.costCredits; }
  int sellGold() const { return prices_.sellGold; }
  int sellCredits() const { return prices_.sellCredits; }

  // Returns the colour for tiles and badges, which is white by default.
  virtual Color getItemColor() const { return 0xFFFFFF; }
  bool usable() const { return itemType_ == ITEM_TYPE_TIMED_MODIFIER; }
  // Returns the name in the colour of the item's rarity.
  std::string coloredName() const;

  // Returns the type with this name in the data files, ignoring case, or 0 if it is unknown.
  static int getItemType(std::string_view key);
  // These functions return an empty string if the type has no display name.
  static std::string getItemName(int itemType);
  static std::string getItemNamePlural(int itemType);
  // Warns staff that an item was skipped because it isn't in any catalogue.
  static void warnMissing(int id, int itemType);

 private:
  int itemType_;
  Record<RarityRef> rarity_;
  ItemPrices prices_;
};
