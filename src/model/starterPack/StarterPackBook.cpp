/*
 * Reads starter packs from XML and picks the contents that apply to the current player. A pack
 * holds at most one pool for each of the two groups of players, and BundleBook::isEven() decides
 * which one starterPack() returns.
 */
#include "model/starterPack/StarterPackBook.h"

#include "model/bundles/BundleBook.h"
#include "model/rarity/RarityBook.h"

using namespace XMLReader;

StarterPackItemRef::StarterPackItemRef(const pugi::xml_node& item)
    : type(ItemRef::getItemType(text(item, "type"))),
      id(integer(item, "id")),
      qty(integer(item, "qty")),
      icon(text(item, "icon")),
      iconOffset(point(item, "iconOffset")),
      iconScale(real(item, "iconScale", 1)),
      caption(text(item, "text")) {}

StarterPackPoolRef::StarterPackPoolRef(const pugi::xml_node& pool)
    : productID(text(pool, "productID")),
      price(text(pool, "price")),
      kongPrice(text(pool, "kongPrice")),
      vipExp(integer(pool, "vipExp")),
      specialBannerSrc(text(pool, "specialBannerSrc")),
      specialBannerSrcKong(text(pool, "specialBannerSrcKong")) {
  // Missing values keep their defaults.
  scratchPrice = real(pool, "scratchPrice", scratchPrice);
  // The member already holds its default of 6 from the header, because the constructor's body runs
  // after all members are initialised.
  valueMultiplier = real(pool, "valueMultiplier", valueMultiplier);
  for (const pugi::xml_node& item : elements(pool, "view", "item")) items.emplace_back(item);
}

StarterPackRef::StarterPackRef(const pugi::xml_node& pack)
    : ItemRef(ITEM_TYPE_STARTERPACK, BaseRef(integer(pack, "id"), text(pack, "name", BLANK)),
              RarityBook::lookup(text(pack, "rarity"))) {
  // The id of a pool says whether it is for players with even or with odd ids. As in BundleBook, a
  // misspelt id counts as odd.
  for (const pugi::xml_node& pool : elements(pack, "pools", "pool")) {
    // If several pools fall into the same group, the last one replaces those before it.
    if (text(pool, "id") == "even")
      even_.emplace(pool);
    else
      odd_.emplace(pool);
  }
}

// The reference points into this pack, so it must not outlive it.
const std::optional<StarterPackPoolRef>& StarterPackRef::starterPack() const {
  return BundleBook::isEven() ? even_ : odd_;
}

void StarterPackBook::init() {
  build(elements(XMLBook::needXML("StarterPackBook.xml"), "starterPack"));
}
