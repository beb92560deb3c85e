/*
 * Builds the part that all catalogue items share and translates between type numbers, data file
 * names and display names. Both constructors end in the same checks, which warn staff about
 * suspicious data but still create the item. The type functions search one table from top to
 * bottom, so a type needs a row there to be read from the data or shown by name.
 */
#include "model/item/ItemRef.h"

#include "model/app/AppInfo.h"
#include "model/rarity/RarityBook.h"

using namespace XMLReader;

namespace {

// `key` is the name in the data files, and the other two are for display. They can differ widely:
// "timedmodifier" is shown as "Potion". Changing a key breaks the data that uses it, while
// changing a display name only changes text. Types with empty names can be read from the data but
// have no name to show.
constexpr struct {
  int type;
  const char *key, *name, *plural;
} types[] = {{ItemRef::ITEM_TYPE_PET, "pet", "Pet", "Pets"},
             {ItemRef::ITEM_TYPE_MATERIAL, "material", "Training", "Training"},
             {ItemRef::ITEM_TYPE_CURRENCY, "currency", "Currency", "Currencies"},
             {ItemRef::ITEM_TYPE_SERVICE, "service", "Service", "Services"},
             {ItemRef::ITEM_TYPE_CONSUMABLE, "consumable", "Consumable", "Consumables"},
             {ItemRef::ITEM_TYPE_GRABBAG, "grabbag", "Bag", "Bags"},
             {ItemRef::ITEM_TYPE_SKIN, "skin", "Skin", "Skins"},
             {ItemRef::ITEM_TYPE_STARTERPACK, "starterpack", "Starter Pack", "Starter Packs"},
             {ItemRef::ITEM_TYPE_WELCOMEPACK, "welcomepack", "Welcome Pack", "Welcome Packs"},
             {ItemRef::ITEM_TYPE_TIMED_MODIFIER, "timedmodifier", "Potion", "Potions"},
             {ItemRef::ITEM_TYPE_EQUIPMENT, "equipment", "Equipment", "Equipment"},
             {ItemRef::ITEM_TYPE_GEM, "gem", "Stone", "Stones"},
             {ItemRef::ITEM_TYPE_RANK, "rank", "Rank", "Ranks"},
             {ItemRef::ITEM_TYPE_SHARD, "shard", "Badge", "Badges"},
             {ItemRef::ITEM_TYPE_ELEMENTAL_BOOST, "boost", "", ""},
             {ItemRef::ITEM_TYPE_BATTLEFIELD_UNIT, "battlefieldunit", "", ""}};

// The type is printed as a number, so this also works for types that aren't in the table,
// including 0.
void warn(int id, int itemType, const std::string& what) {
  warnStaff("Item ID " + std::to_string(id) + " / Type '" + std::to_string(itemType) + "' " + what);
}

// Returns the word for pets from AppInfo, or `usual` for other items and if there is none.
std::string word(int itemType, bool plural, const char* usual) {
  if (itemType != ItemRef::ITEM_TYPE_PET) return usual;
  // AppInfo has separate words for one pet and for several, so each form falls back to its usual
  // word on its own.
  const std::string petWord = AppInfo::PET_WORD(plural);
  return petWord.empty() ? usual : petWord;
}

// Lists the types whose cost in the item data is expected. Add a type here when its items get
// prices of their own, or each priced item will cause a warning.
bool soldByPrice(int itemType) {
  return itemType == ItemRef::ITEM_TYPE_GRABBAG || itemType == ItemRef::ITEM_TYPE_STARTERPACK ||
         itemType == ItemRef::ITEM_TYPE_SERVICE || itemType == ItemRef::ITEM_TYPE_PET;
}

}  // namespace

ItemRef::ItemRef(int itemType, BaseRef base, Record<RarityRef> rarity, const ItemPrices& prices)
    : BaseRef(std::move(base)), itemType_(itemType), rarity_(std::move(rarity)), prices_(prices) {
  // `base` has already been moved from, so the name is read from the new object. BLANK counts as
  // missing because the XML constructor passes it as the replacement for absent text.
  const bool hasName = !name().empty() && name() != BLANK;
  if (!hasName) warn(id(), itemType_, "has no name");

  // Prices of other items have no effect, so they are probably a mistake in the data.
  if (soldByPrice(itemType_)) return;
  // For example, a gem with a gold cost of 50 warns with "costGold = 50". The price is kept all
  // the same, and sell prices aren't checked for any type.
  if (costGold() > 0) warn(id(), itemType_, "costGold = " + std::to_string(costGold()));
  if (costCredits() > 0) warn(id(), itemType_, "costCredits = " + std::to_string(costCredits()));
}

// Hands over to the constructor above, so items read from XML get the same checks. An unknown
// rarity isn't reported here. It stays null, and rarityID() and coloredName() allow for that.
ItemRef::ItemRef(int itemType, const pugi::xml_node& element, const PictureFolders& folders)
    : ItemRef(itemType, readRef(integer(element, "id"), element, folders, BLANK),
              RarityBook::lookup(text(element, "rarity")),
              {.costGold = integer(element, "costGold"),
               .costCredits = integer(element, "costCredits"),
               .sellGold = integer(element, "sellGold"),
               .sellCredits = integer(element, "sellCredits")}) {}

int ItemRef::rarityID() const { return rarity_ ? rarity_->id() : 0; }

std::string ItemRef::coloredName() const {
  return rarity_ ? rarity_->convertString(name()) : name();
}

// The 0 for an unknown key is not the number of any type, so a later catalogue lookup with it
// finds nothing.
int ItemRef::getItemType(std::string_view key) {
  for (const auto& type : types)
    if (sameIgnoringCase(key, type.key)) return type.type;
  return 0;
}

// The type is matched first and the wording chosen after, so only pets can get a word that isn't
// in the table.
std::string ItemRef::getItemName(int itemType) {
  constexpr bool plural = false;
  for (const auto& type : types)
    if (type.type == itemType) return word(itemType, plural, type.name);
  return "";
}

std::string ItemRef::getItemNamePlural(int itemType) {
  constexpr bool plural = true;
  for (const auto& type : types)
    if (type.type == itemType) return word(itemType, plural, type.plural);
  return "";
}

// Only reports the problem. The caller must leave the item out itself, as find() does by returning
// null.
void ItemRef::warnMissing(int id, int itemType) {
  warn(id, itemType, "does not exist and was left out");
}
