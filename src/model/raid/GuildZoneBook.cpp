/*
 * Builds guild zones from XML and tells which are locked, what they look like and what each tier
 * contains. init() goes through the list of zones, opens the file that each entry names, and keeps
 * the zone only if all its tiers pass isPlayable(). The constructors then read the file from zone
 * to tier to raid to battle. A file can hold several tiers or be a single tier itself, and
 * tiersOf() hides the difference from the rest of the code. Each tier has its own raid, but all of
 * them share the zone's id.
 */
#include "model/raid/GuildZoneBook.h"

#include <algorithm>
#include <limits>

#include "model/assets/AssetURL.h"
#include "model/utility/Conversions.h"
#include "model/zone/ZoneBook.h"

using namespace XMLReader;

namespace {

constexpr AssetPath::Folders figures{AssetURL::PET_IMAGE, AssetURL::PET_SWF, AssetURL::PET_SPINE};
constexpr const char *NO_DESCRIPTION = "", *NO_ICON = "";

// Returns the tiers in a zone's file. If there are none, the whole file is a single tier, so this
// returns its root.
Elements tiersOf(const pugi::xml_node& zone) {
  const Elements tiers = elements(zone, "upgrade");
  return tiers.empty() ? Elements{zone} : tiers;
}

// Returns the name of the raid in the zone's first tier.
std::string nameOf(const pugi::xml_node& zone) {
  // tiersOf() returns at least one node, so front() is valid even if the file has no tiers.
  return text(tiersOf(zone).front().child("raid"), "name");
}

// Returns the tier's element, or an empty node if the tier is the root of the file.
pugi::xml_node ownValues(const pugi::xml_node& tier) {
  // The parent of a root element is the document, which isn't a node_element. The empty node makes
  // the readers fall back to their defaults, so a single-tier zone takes its name from the raid.
  return tier.parent().type() == pugi::node_element ? tier : pugi::xml_node();
}

// True if the tier has a raid whose battles all have pets.
bool isPlayable(const pugi::xml_node& tier) {
  // In pugixml, a child of an empty node is another empty node, so a file that couldn't be loaded
  // fails this test without a special case.
  const pugi::xml_node raid = tier.child("raid");
  // Here empty() means that the element doesn't exist. A pets element with nothing in it still
  // counts.
  const auto hasPets = [](const pugi::xml_node& battle) { return !battle.child("pets").empty(); };
  // all_of() is true for an empty list, so a raid without battles passes.
  return raid && std::ranges::all_of(elements(raid, "battles", "battle"), hasPets);
}

}  // namespace

// `id` is the battle's index in its raid.
RevampedGuildRaidBattleRef::RevampedGuildRaidBattleRef(int raidID, int id,
                                                       const pugi::xml_node& battle)
    : BattleRef(battle),
      id_(id),
      raidID_(raidID),
      raidHealthMod_(integer(battle, "raidDamage")),
      honorCost_(integer(battle, "honor")),
      exp_(integer(battle, "exp")),
      battleBG_(text(battle, "battleBG")) {}

RevampedGuildRaidRef::RevampedGuildRaidRef(int zoneID, const pugi::xml_node& raid)
    : BaseRef(zoneID, text(raid, "name")),
      type_(typeFromString(text(raid, "type"))),
      health_(real(raid, "health")),
      duration_(real(raid, "duration")),
      cooldown_(real(raid, "cooldown")),
      loreLink_(text(raid, "loreLink")),
      bossImage_(picturePath(raid, "bossImage", AssetURL::PET_THUMBNAIL)),
      background_(picturePath(raid, "backgroundImage", AssetURL::BATTLE_IMAGE)),
      rewards_(elements(raid, "points"), {.max = std::numeric_limits<int>::max()}) {
  const int raidID = zoneID;  // each zone has a single raid
  for (const pugi::xml_node& battle : elements(raid, "battles", "battle")) {
    // The number of battles so far is the index of the next one, so the first battle gets 0.
    const int index = std::ssize(battles_);
    battles_.push_back(std::make_shared<const RevampedGuildRaidBattleRef>(raidID, index, battle));
  }
}

int RevampedGuildRaidRef::typeFromString(std::string_view text) {
  const std::string type = lowerCase(text);
  // "HoldPoint" gives TYPE_HOLD. A text that also contains "raid", or an empty one, gives
  // TYPE_RAID.
  const bool isSpiritWell = type.find("raid") == type.npos && type.find("holdpoint") != type.npos;
  return isSpiritWell ? TYPE_HOLD : TYPE_RAID;
}

// The name falls back to that of the raid, so raidRef must be declared before name in the class:
// members are initialised in the order of their declaration.
RevampedGuildRaidUpgradeRef::RevampedGuildRaidUpgradeRef(int zoneID, const pugi::xml_node& upgrade)
    : raidRef(std::make_shared<const RevampedGuildRaidRef>(zoneID, upgrade.child("raid"))),
      name(text(ownValues(upgrade), "name", raidRef->name())),
      desc(text(ownValues(upgrade), "desc")),
      tier(integer(ownValues(upgrade), "tier")),
      stoneCost(integer(ownValues(upgrade), "stoneCost")) {}

RevampedGuildZoneRef::RevampedGuildZoneRef(const pugi::xml_node& entry, const pugi::xml_node& zone)
    : BaseRef(integer(entry, "id"), nameOf(zone), NO_DESCRIPTION,
              picturePath(entry, "thumbnail", AssetURL::ZONE_THUMBNAIL), NO_ICON,
              flag(entry, "loadLocal")),
      xPos_(integer(entry, "xPos")),
      yPos_(integer(entry, "yPos")),
      scale_(real(entry, "scale", 0.2)),
      hitbox_(Util::getHitboxFromXML(entry, Rect{-70, -70, 140, 140})),
      asset_(text(entry, "asset")),
      lockedAsset_(text(entry, "lockedAsset")),
      blueAsset_(text(entry, "blueAsset")),
      purpleAsset_(text(entry, "purpleAsset")),
      redAsset_(text(entry, "redAsset")),
      requiredZones_(ids(entry, "requiredZones")) {
  for (const pugi::xml_node& tier : tiersOf(zone))
    upgrades_.push_back(std::make_shared<const RevampedGuildRaidUpgradeRef>(id(), tier));
}

bool RevampedGuildZoneRef::isLocked(const std::vector<int>& completedRaids) const {
  constexpr int none = 0;  // stands for "no required zone" in the data file
  // With required zones 1 and 2 and only 1 completed, zone 2 keeps this one locked. A zone without
  // requirements is open.
  return std::ranges::any_of(requiredZones_, [&](int zone) {
    const bool isCompleted = std::ranges::count(completedRaids, zone) > 0;
    return zone != none && !isCompleted;
  });
}

Record<RevampedGuildRaidUpgradeRef> RevampedGuildZoneRef::getUpgradeRefAtTier(int tier) const {
  // If two tiers have the same number, the first one in the file is returned.
  for (const Record<RevampedGuildRaidUpgradeRef>& upgrade : upgrades_)
    if (upgrade->tier == tier) return upgrade;
  return nullptr;
}

AssetPath RevampedGuildZoneRef::getAsset() const {
  return AssetPath::in(figures, asset_, loadLocal());
}

AssetPath RevampedGuildZoneRef::getSpiritWellAsset(int healthPercent, bool locked) const {
  if (locked)
    return AssetPath::in({AssetURL::GUILD_ZONE_SWF, AssetURL::GUILD_ZONE_SWF}, lockedAsset_,
                         loadLocal());
  // Blue covers 40 per cent and above, purple 21 to 39, and red 20 and below.
  if (healthPercent >= 40) return AssetPath::in(figures, blueAsset_, loadLocal());
  if (healthPercent > 20) return AssetPath::in(figures, purpleAsset_, loadLocal());
  return AssetPath::in(figures, redAsset_, loadLocal());
}

void GuildZoneBook::init() {
  const pugi::xml_node book = XMLBook::needXML("GuildZoneBook.xml");
  pugi::xml_node world;  // the last one counts if the file contains several
  for (const pugi::xml_node& guild : elements(book, "guild")) world = guild;
  world_ = std::make_shared<const ZoneWorldRef>(world);

  // Zones from an earlier call are dropped, so that init() can be repeated.
  records_.clear();
  for (const pugi::xml_node& entry : elements(book, "guildZones", "zone")) {
    const std::string file = text(entry, "xml");
    const pugi::xml_node zone = XMLBook::getXML(file);
    // One unplayable tier rejects the whole zone, so a lookup won't find its id. The other zones
    // are still loaded.
    if (std::ranges::all_of(tiersOf(zone), isPlayable))
      records_.put(integer(entry, "id"), std::make_shared<const RevampedGuildZoneRef>(entry, zone));
    else
      warnStaff("The guild zone file " + file + " is missing or incomplete");
  }
}

Record<RevampedGuildRaidUpgradeRef> GuildZoneBook::lookupUpgradeRef(int raidID, int tier) {
  // A raid has the id of its zone, so it can be used to look up the zone.
  const Record<RevampedGuildZoneRef> zone = lookup(raidID);
  return zone ? zone->getUpgradeRefAtTier(tier) : nullptr;
}
