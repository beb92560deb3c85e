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
    if (!item)
      ItemRef::warnMissing(id, type);
    else if (items.empty() || items.back()->itemRef() != item)
      items.push_back(make<ItemData>(item, integer(slotItem, "itemQty")));
  }
  return items;
}

}  // namespace

GuildBuildingRef::GuildBuildingRef(int type, const pugi::xml_node& building) : type_(type) {
  std::map<int, std::vector<std::string>> messages;
  for (const pugi::xml_node& upgrade : elements(building, "messages", "upgrade")) {
    std::vector<std::string>& lines = messages[integer(upgrade, "level")];
    lines.clear();
    for (const pugi::xml_node& message : elements(upgrade, "message"))
      lines.push_back(text(message, "desc"));
  }
  for (const pugi::xml_node& upgrade : elements(building, "upgrades", "upgrade")) {
    const int level = integer(upgrade, "level");
    upgradeLevels_.put(
        level, std::make_shared<const GuildBuildingUpgradeRef>(GuildBuildingUpgradeRef{
                   level, integer(upgrade, "frame"), real(upgrade, "resources"), messages[level]}));
  }
}

double GuildBuildingRef::resourcesFor(int level) const {
  const auto upgrade = upgradeLevels_.lookup(level);
  return upgrade && level > 1 ? upgrade->resources : 0;
}

double GuildBuildingRef::resourcesWithin(int level) const {
  return std::max(0.0, resourcesFor(level + 1) - resourcesFor(level));
}

GuildBuildingStoreRef::GuildBuildingStoreRef(int type, const pugi::xml_node& building)
    : GuildBuildingRef(type, building),
      slotSizes_(elements(building, "slotSizes", "upgrade"), "slotSize", "size") {
  for (const pugi::xml_node& upgrade : elements(building, "slotItems", "upgrade"))
    items_[integer(upgrade, "level")] = readItems(elements(upgrade, "slotItem"));
}

ItemList GuildBuildingStoreRef::items(int level) const {
  const auto found = items_.find(level);
  return found == items_.end() ? ItemList() : found->second;
}

void GuildBuildingBook::init() {
  const auto building = [](const char* file, const char* name) {
    return XMLBook::needXML(file).child(name);
  };
  const auto put = [](const Record<GuildBuildingRef>& record) {
    buildings_.put(record->type(), record);
  };
  const auto putStore = [=](int type, const pugi::xml_node& store) {
    put(std::make_shared<const GuildBuildingStoreRef>(type, store));
  };

  buildings_.clear();
  const pugi::xml_node hall = building("GuildHallBook.xml", "hall");
  put(std::make_shared<const GuildBuildingRef>(GuildBuildingRef::GUILD_BUILDING_HALL, hall));
  putStore(GuildBuildingRef::GUILD_BUILDING_TRAINING,
           building("GuildTrainingGroundBook.xml", "training"));
  putStore(GuildBuildingRef::GUILD_BUILDING_TRADING,
           building("GuildTradingPostBook.xml", "trading"));
  put(std::make_shared<const GuildBuildingTreasuryRef>(
      building("GuildTreasuryBook.xml", "treasury")));

  const Elements sizes = elements(hall, "guildSizes", "upgrade");
  maxGuildSize_ = sizes.empty() ? 0 : integer(sizes.back().child("guildSize"), "max");
}

Record<GuildBuildingRef> GuildBuildingBook::lookup(int type) {
  const Record<GuildBuildingRef> building = buildings_.lookup(type);
  return building ? building : std::make_shared<const GuildBuildingRef>(type);
}

double GuildBuildingData::resourcesToNextLevel() const {
  for (const Record<GuildBuildingUpgradeRef>& next : ref_->upgradeLevels())
    if (next && next->level > level_) return next->resources - resources_;
  return -1;
}

void GuildBuildingData::update(int level, double resources) {
  if (level == level_ && resources == resources_) return;
  level_ = level;
  resources_ = resources;
  dispatch(BUILDING_UPDATE_EVENT);
}

void GuildBuildingData::updateFromEsObject(const ServerObject& building) {
  const Ref<GuildBuildingData> known = Character::current()->getGuildBuildingData(
      building.getInteger(EsConstants::GUILD_BUILDING_TYPE));
  if (known)
    known->update(building.getInteger(EsConstants::GUILD_BUILDING_LEVEL),
                  building.getNumber(EsConstants::GUILD_BUILDING_RESOURCES));
}
