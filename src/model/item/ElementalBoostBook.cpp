/*
 * Reads the boosts from their data file and the player's active boosts from server replies. A
 * boost keeps the battle types it works in as numbers, which its constructor gets from names in
 * the data. An active boost pairs a catalogue record with an expiry time, and is compared with the
 * server's clock.
 */
#include "model/item/ElementalBoostBook.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "es/ServerObject.h"
#include "model/assets/AssetURL.h"
#include "model/rarity/RarityBook.h"
#include "plugins/ServerPlugin.h"

using namespace XMLReader;

namespace {

// Names used in the data files, starting with battle type 1.
constexpr std::string_view battleTypes[] = {
    "node",      "pvp",   "pvplive",    "gvg",          "pve",     "fvf",        "gve",
    "guildraid", "arena", "arenaguild", "dailydungeon", "bosspvp", "battlefield"};
// By default, boosts work in the campaign, in guild raids and in the daily dungeon, where players
// don't compete with each other.
constexpr int defaultTypes[] = {1, 8, 11};

// The name must match exactly, including case and spaces.
int battleType(std::string_view key) {
  // The position in the table gives the number: "pve" is at index 4, so it returns 5. An unknown
  // name returns 0, which no name in the table has. Reordering the table would therefore change
  // the meaning of the data.
  const auto found = std::ranges::find(battleTypes, key);
  if (found == std::end(battleTypes)) return 0;
  return static_cast<int>(found - std::begin(battleTypes)) + 1;
}

}  // namespace

ElementalBoostRef::ElementalBoostRef(const pugi::xml_node& boost)
    : ItemRef(ITEM_TYPE_ELEMENTAL_BOOST,
              BaseRef(integer(boost, "id"), text(boost, "name"), text(boost, "desc"),
                      std::string(AssetURL::ELEMENTAL_BOOST_THUMBNAIL) + text(boost, "thumbnail"),
                      std::string(AssetURL::ELEMENTAL_BOOST_ICON) + text(boost, "icon")),
              RarityBook::lookup("1star")),
      type_(text(boost, "type")),
      perc_(real(boost, "perc")),
      duration_(integer(boost, "duration")) {
  // A list in the data replaces the defaults and isn't added to them.
  if (has(boost, "battleTypeRestrictions")) {
    for (const std::string& key : texts(boost, "battleTypeRestrictions"))
      battleTypes_.push_back(battleType(key));
  } else {
    battleTypes_.assign(std::begin(defaultTypes), std::end(defaultTypes));
  }
}

bool ElementalBoostRef::isValidForBattle(int battleType) const {
  return std::ranges::count(battleTypes_, battleType) > 0;
}

void ElementalBoostBook::init() {
  build(elements(XMLBook::getXML("ElementalBoostBook.xml"), "boosts", "boost"));
}

double ElementalBoostData::getSecondsRemaining() const {
  // The expiry is a double, so fractions survive: 1500 milliseconds left gives 1.5.
  return (expiration_ - ServerPlugin::getDate()) / 1000;
}

// Sorts the boost that lasts longest first: expiries of 5000 and 3000 give -1. The result is a
// sign and not a bool, so a standard sort must test whether it is below 0.
int ElementalBoostData::compareExpire(const ElementalBoostData& a, const ElementalBoostData& b) {
  if (a.expiration_ > b.expiration_) return -1;
  if (a.expiration_ < b.expiration_) return 1;
  return 0;
}

std::vector<ElementalBoostData> ElementalBoostData::listFromEsObject(const ServerObject& object) {
  std::vector<ElementalBoostData> list;
  if (!object.has(EsConstants::ELEMENTAL_BOOSTS)) return list;

  for (const ServerObject& entry : object.getObjects(EsConstants::ELEMENTAL_BOOSTS)) {
    const int id = entry.getInteger(EsConstants::ELEMENTAL_BOOST_REF_ID);
    const double expiration = entry.getNumber(EsConstants::ELEMENTAL_BOOST_MILLISECONDS);
    // The record is moved only in the branch where it was found. An unknown id is reported and the
    // loop goes on, so one bad entry doesn't lose the others.
    if (Record<ElementalBoostRef> record = ElementalBoostBook::lookup(id))
      list.emplace_back(std::move(record), expiration);
    else
      ItemRef::warnMissing(id, ItemRef::ITEM_TYPE_ELEMENTAL_BOOST);
  }
  return list;
}
