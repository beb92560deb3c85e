/*
 * Loads the guild's buildings from XML and tracks how far the player's guild has upgraded them.
 * GuildBuildingBook::init fills a static table keyed by building type, and lookup serves the
 * shared, read-only records from it. Each record holds its levels with the total resources they
 * need, and stores add slot sizes and items. GuildBuildingData pairs such a record with the
 * current level and donations, and tells its listeners when server data changes them.
 */
#include "model/guild/GuildBuildingBook.h"

#include "es/EsConstants.h"
#include "model/character/Character.h"
#include "model/item/ItemBook.h"

using namespace XMLReader;

namespace {

// Reads a list of items. Skips unknown items and consecutive duplicates.
ItemList readItems(const Elements& slotItems) {
  ItemList items;
  for (const pugi::xml_node& slotItem : slotItems) {
    const int id = integer(slotItem, "itemID");
    const int type = ItemRef::getItemType(text(slotItem, "itemType"));
    const Record<ItemRef> item = ItemBook::lookup(id, type);
    // The comparison is only with the last item kept, so a list A, A, B, A becomes A, B, A. The
    // quantity of a dropped repeat is not added to the first.
    if (!item)
      ItemRef::warnMissing(id, type);
    else if (items.empty() || items.back()->itemRef() != item)
      items.push_back(make<ItemData>(item, integer(slotItem, "itemQty")));
  }
  return items;
}

// Reads the texts that describe each level. If a level is listed twice, the last texts count.
std::map<int, std::vector<std::string>> readMessages(const pugi::xml_node& building) {
  std::map<int, std::vector<std::string>> messages;
  for (const pugi::xml_node& upgrade : elements(building, "messages", "upgrade")) {
    std::vector<std::string> lines;
    for (const pugi::xml_node& message : elements(upgrade, "message"))
      lines.push_back(text(message, "desc"));
    messages[integer(upgrade, "level")] = lines;
  }
  return messages;
}

}  // namespace

GuildBuildingRef::GuildBuildingRef(int type, const pugi::xml_node& building) : type_(type) {
  // This map can't be const, because operator[] below adds an empty list for a level that has no
  // texts.
  std::map<int, std::vector<std::string>> messages = readMessages(building);
  for (const pugi::xml_node& upgrade : elements(building, "upgrades", "upgrade")) {
    const int level = integer(upgrade, "level");
    const GuildBuildingUpgradeRef record{.level = level,
                                         .frame = integer(upgrade, "frame"),
                                         .resources = real(upgrade, "resources"),
                                         .messages = messages[level]};
    upgradeLevels_.put(level, std::make_shared<const GuildBuildingUpgradeRef>(record));
  }
}

double GuildBuildingRef::resourcesFor(int level) const {
  if (level <= 1) return 0;  // every building starts at level 1
  const auto upgrade = upgradeLevels_.lookup(level);
  // resourcesWithin relies on the 0 for a missing level.
  return upgrade ? upgrade->resources : 0;
}

// Totals are cumulative, so the step is a difference. With totals of 300 for level 2 and 800 for
// level 3, level 2 gives 500. If 3 is the last level, level 4 counts as 0, and the maximum turns 0
// - 800 into 0.
double GuildBuildingRef::resourcesWithin(int level) const {
  return std::max(0.0, resourcesFor(level + 1) - resourcesFor(level));
}

GuildBuildingStoreRef::GuildBuildingStoreRef(int type, const pugi::xml_node& building)
    : GuildBuildingRef(type, building),
      slotSizes_(elements(building, "slotSizes", "upgrade"), "slotSize", "size") {
  // Each list is stored under its own level and isn't merged with those of lower levels. A level
  // that is listed twice keeps the last list.
  for (const pugi::xml_node& upgrade : elements(building, "slotItems", "upgrade"))
    items_[integer(upgrade, "level")] = readItems(elements(upgrade, "slotItem"));
}

ItemList GuildBuildingStoreRef::items(int level) const {
  const auto found = items_.find(level);
  return found == items_.end() ? ItemList() : found->second;
}

void GuildBuildingBook::init() {
  const auto load = [](const char* file, const char* element) {
    return XMLBook::needXML(file).child(element);
  };
  const auto add = [](const Record<GuildBuildingRef>& building) {
    buildings_.put(building->type(), building);
  };

  // Clearing first keeps buildings from an earlier load out of the table if init runs again.
  buildings_.clear();
  const pugi::xml_node hall = load("GuildHallBook.xml", "hall");
  add(std::make_shared<const GuildBuildingRef>(GuildBuildingRef::GUILD_BUILDING_HALL, hall));
  add(std::make_shared<const GuildBuildingStoreRef>(
      GuildBuildingRef::GUILD_BUILDING_TRAINING, load("GuildTrainingGroundBook.xml", "training")));
  add(std::make_shared<const GuildBuildingStoreRef>(GuildBuildingRef::GUILD_BUILDING_TRADING,
                                                    load("GuildTradingPostBook.xml", "trading")));
  add(std::make_shared<const GuildBuildingTreasuryRef>(load("GuildTreasuryBook.xml", "treasury")));

  // The last entry is the highest level of the hall, which has room for most members.
  const Elements sizes = elements(hall, "guildSizes", "upgrade");
  // Calling back() on an empty list is undefined, hence the check.
  maxGuildSize_ = sizes.empty() ? 0 : integer(sizes.back().child("guildSize"), "max");
}

Record<GuildBuildingRef> GuildBuildingBook::lookup(int type) {
  const Record<GuildBuildingRef> building = buildings_.lookup(type);
  // The fallback is created anew for each call and isn't stored, so don't compare the results for
  // an unknown type by pointer.
  return building ? building : std::make_shared<const GuildBuildingRef>(type);
}

double GuildBuildingData::resourcesToNextLevel() const {
  // The table can hold null entries, and level numbers may have gaps, so this looks for the first
  // higher level rather than level_ + 1. If that level needs 800 in total and 650 have been
  // donated, the result is 150.
  for (const Record<GuildBuildingUpgradeRef>& next : ref_->upgradeLevels())
    if (next && next->level > level_) return next->resources - resources_;
  return -1;
}

void GuildBuildingData::update(int level, double resources) {
  // Repeated server data causes no event. Otherwise both fields are set before the dispatch, so
  // that listeners read the new state.
  if (level == level_ && resources == resources_) return;
  level_ = level;
  resources_ = resources;
  dispatch(BUILDING_UPDATE_EVENT);
}

void GuildBuildingData::updateFromEsObject(const ServerObject& building) {
  const Ref<GuildBuildingData> known = Character::current()->getGuildBuildingData(
      building.getInteger(EsConstants::GUILD_BUILDING_TYPE));
  // Data for a building that the character has no record of is ignored.
  if (known)
    known->update(building.getInteger(EsConstants::GUILD_BUILDING_LEVEL),
                  building.getNumber(EsConstants::GUILD_BUILDING_RESOURCES));
}
