/*
 * Builds the campaign from XML and answers lookups in it. ZoneBook::init goes through the list of
 * zones, opens the file that an entry names and makes a ZoneRef from both. Its constructor creates
 * the difficulties, these create their nodes, and the nodes create their battles. The lower levels
 * keep the ids of the levels above them instead of pointers, and find them through ZoneBook when
 * asked. Such lookups therefore depend on init having stored the zone and can't be used inside the
 * constructors.
 */
#include "model/zone/ZoneBook.h"

#include <algorithm>

#include "model/assets/AssetURL.h"
#include "model/dialog/DialogBook.h"
#include "model/utility/Conversions.h"
#include "runtime/core/Numbers.h"

using namespace XMLReader;

namespace {

// The position of a name is its type number, so the order must match TYPE_STORY, TYPE_HARD and
// TYPE_HEROIC.
constexpr std::string_view typeNames[] = {"Story", "Hard", "Heroic"};

// Shared by the zone pictures, the sparkle and the world map, so a change here affects all three.
constexpr AssetPath::Folders mapFolders{AssetURL::ZONE_IMAGE, AssetURL::ZONE_SWF};

// Combines the pictures from the list of all zones with the text from the zone's own file.
BaseRef readZone(const pugi::xml_node& entry, const pugi::xml_node& zone) {
  // Only the id, the thumbnail and the loadLocal flag are taken from this temporary record.
  const BaseRef looks = readRef(integer(entry, "id"), entry, {AssetURL::ZONE_THUMBNAIL, {}});
  return BaseRef(looks.id(), text(zone, "name"), text(zone, "desc"), looks.thumbnail(), "",
                 looks.loadLocal());
}

// Adds the names that aren't in the list yet.
void addMissing(std::vector<std::string>& list, const std::vector<std::string>& names) {
  // Keeps the order of first appearance: adding {b, c} to {a, b} gives {a, b, c}.
  for (const std::string& name : names)
    if (!std::ranges::count(list, name)) list.push_back(name);
}

}  // namespace

// Negative health becomes 0, which means that the battle can be repeated forever. The dialogs are
// looked up once, here, whereas the zone and the node are looked up again on each call.
ZoneNodeBattleRef::ZoneNodeBattleRef(const ZoneNodeRef& node, int index,
                                     const pugi::xml_node& battle)
    : BattleRef(battle),
      index_(index),
      zoneID_(node.zoneID()),
      difficulty_(node.difficulty()),
      nodeID_(node.id()),
      desc_(text(battle, "desc")),
      thumbnail_(picturePath(battle, "thumbnail", AssetURL::DIALOG_IMAGE)),
      loadLocal_(flag(battle, "loadLocal")),
      health_(std::max(0, integer(battle, "health"))),
      dialogEnter_(DialogBook::lookup(text(battle, "dialogEnter"))),
      dialogVictory_(DialogBook::lookup(text(battle, "dialogVictory"))),
      dialogDefeat_(DialogBook::lookup(text(battle, "dialogDefeat"))),
      restrictions_(BattleRestriction::parseXML(battle)),
      enterEvent_(text(battle, "deltadnaEnterEvent")),
      completeEvent_(text(battle, "deltadnaCompleteEvent")) {}

Record<ZoneDifficultyRef> ZoneNodeBattleRef::zoneDifficultyRef() const {
  return ZoneBook::lookupDifficulty(zoneID_, difficulty_);
}

// Goes down from the zone to the difficulty to the node, and returns null if the difficulty isn't
// found.
Record<ZoneNodeRef> ZoneNodeBattleRef::nodeRef() const {
  const Record<ZoneDifficultyRef> difficulty = zoneDifficultyRef();
  return difficulty ? difficulty->getNode(nodeID_) : nullptr;
}

AssetPath ZoneNodeBattleRef::getThumbnailAsset() const { return {thumbnail_, loadLocal_}; }

ZoneNodeRef::ZoneNodeRef(int zoneID, int difficulty, const pugi::xml_node& node)
    : BaseRef(readRef(integer(node, "id"), node, {})),
      zoneID_(zoneID),
      difficulty_(difficulty),
      energy_(integer(node, "energy")),
      exp_(integer(node, "exp")),
      asset_(text(node, "asset")),
      battleBG_(text(node, "battleBG")),
      completeZone_(flag(node, "completeZone")),
      requiredNodes_(ids(node, "requiredNodes")),
      unlockNodes_(ids(node, "unlockNodes")),
      lockNodes_(ids(node, "lockNodes")),
      selectEvent_(text(node, "deltadnaSelectEvent")),
      lossEvent_(text(node, "deltadnaLossEvent")),
      concedeEvent_(text(node, "deltadnaConcedeEvent")) {
  double victoriesNeeded = 0;  // the sum may be too large for an int
  for (const pugi::xml_node& battle : elements(node, "battles", "battle")) {
    // The size before the battle is added, so the first battle gets index 0 and getBattleRef finds
    // it under the same number.
    const int index = static_cast<int>(battles_.size());
    // The battle only copies the ids of this node, which are already set.
    battles_.push_back(std::make_shared<const ZoneNodeBattleRef>(*this, index, battle));
    const int victories = battles_.back()->health();
    victoriesNeeded += victories;
    // Without this check, a battle without loot would add an empty name, because `texts` returns
    // one empty element for a missing list.
    if (has(battle, "loot")) addMissing(loot_, texts(battle, "loot"));
  }
  // Battles with health 3, 0 and 2 give 5. The minimum of 1 matters for a node without battles or
  // with only repeatable ones: at 0, it would count as completed before the first victory.
  totalHealth_ = std::max(1, toInt(victoriesNeeded));
}

bool ZoneNodeRef::hasLockNode(int node) const { return std::ranges::count(lockNodes_, node) > 0; }

Record<ZoneDifficultyRef> ZoneNodeRef::zoneDifficultyRef() const {
  return ZoneBook::lookupDifficulty(zoneID_, difficulty_);
}

Record<ZoneNodeBattleRef> ZoneNodeRef::getCurrentBattleRef(int completeCount) const {
  // Victories that complete this battle and all battles before it. The sum may be too large for an
  // int.
  double victoriesNeeded = 0;
  // With health 2 and 3, counts 0 and 1 return the first battle, 2 to 4 the second, and 5 returns
  // null. A battle with health 0 is returned for any count that gets as far as it, so the battles
  // behind it are never reached.
  for (const Record<ZoneNodeBattleRef>& battle : battles_) {
    const int victories = battle->health();
    victoriesNeeded += victories;
    const bool canBeRepeatedForever = victories == 0;
    if (canBeRepeatedForever || completeCount < victoriesNeeded) return battle;
  }
  return nullptr;
}

// One boss in any wave of any battle is enough.
bool ZoneNodeRef::isBossNode() const {
  const auto hasBoss = [](const Record<ZoneNodeBattleRef>& battle) {
    return std::ranges::any_of(battle->pets(), &ZoneNodePetRef::isBoss);
  };
  return std::ranges::any_of(battles_, hasBoss);
}

AssetPath ZoneNodeRef::getAsset() const {
  return AssetPath::in({AssetURL::ZONE_NODE_IMAGE, AssetURL::ZONE_NODE_SWF}, asset_, loadLocal());
}

// The type must be known before the nodes are built, because they store it for their own lookups.
ZoneDifficultyRef::ZoneDifficultyRef(int zoneID, const pugi::xml_node& difficulty)
    : zoneID_(zoneID),
      type_(getType(text(difficulty, "type"))),
      resetTimer_(real(difficulty, "resetTimer")) {
  // A missing list arrives as one empty string. Without the check, it would go through getType and
  // add a requirement that the data doesn't contain.
  for (const std::string& keyword : texts(difficulty, "requiredDifficulties"))
    if (!keyword.empty()) requiredDifficulties_.push_back(getType(keyword));
  nodes_.build(elements(difficulty, "nodes", "node"), zoneID, type_);
}

Record<ZoneRef> ZoneDifficultyRef::zoneRef() const { return ZoneBook::lookup(zoneID_); }

Record<ZoneNodeRef> ZoneDifficultyRef::getCompleteNode() const {
  // The table can have gaps, hence the null check. If several nodes complete the zone, the first
  // one in the table is used.
  for (const Record<ZoneNodeRef>& node : nodes_)
    if (node && node->completeZone()) return node;
  return nullptr;
}

int ZoneDifficultyRef::getType(std::string_view keyword) {
  // Must come before the search: "any" isn't in typeNames, so it would end up as TYPE_STORY. For
  // example, "any" gives -1, "hard" gives 1 and a misspelt name gives 0.
  if (sameIgnoringCase(keyword, "any")) return TYPE_ANY;

  const int index = indexOfWord(typeNames, keyword);
  const bool isUnknown = index < 0;
  return isUnknown ? TYPE_STORY : index;
}

// The range check keeps TYPE_ANY, which is -1, from being used as an index into typeNames.
std::string ZoneDifficultyRef::getTypeName(int type) {
  const bool isKnown = type >= TYPE_STORY && type <= TYPE_HEROIC;
  return isKnown ? std::string(typeNames[type]) : "";
}

// The map position, the requirements and the flags come from `entry`; the name, the description
// and the difficulties come from `zone`.
ZoneRef::ZoneRef(const pugi::xml_node& entry, const pugi::xml_node& zone)
    : BaseRef(readZone(entry, zone)),
      xPos_(integer(entry, "xPos")),
      yPos_(integer(entry, "yPos")),
      layer_(integer(entry, "layer")),
      hitbox_(Util::getHitboxFromXML(entry, Rect{-70, -70, 140, 140})),
      asset_(text(entry, "asset")),
      starLevelAsset_(text(entry, "starLevelBKG")),
      requiredZones_(ids(entry, "requiredZones")),
      locked_(flag(entry, "locked")),
      starter_(flag(entry, "starter")) {
  for (const pugi::xml_node& element : elements(zone, "difficulty")) {
    // The id comes from the base class, which is already set up. The difficulties pass it on to
    // their nodes.
    auto difficulty = std::make_shared<const ZoneDifficultyRef>(id(), element);
    difficulties_.put(difficulty->type(), difficulty);
  }
}

AssetPath ZoneRef::getAsset() const { return AssetPath::in(mapFolders, asset_, loadLocal()); }

// The picture is the same for all zones; only loadLocal depends on the zone.
AssetPath ZoneRef::getSparkleAsset() const {
  return AssetPath::in(mapFolders, "zonestars.svg", loadLocal());
}

// Each book has only one world, so its id doesn't matter.
ZoneWorldRef::ZoneWorldRef(const pugi::xml_node& world)
    : BaseRef(readRef(0, world, {AssetURL::ZONE_THUMBNAIL, {}})),
      asset_(text(world, "asset")),
      width_(integer(world, "width")),
      height_(integer(world, "height")) {}

AssetPath ZoneWorldRef::getAsset() const { return AssetPath::in(mapFolders, asset_, loadLocal()); }

// Only the last world counts. Without any, the game uses an empty one.
static Record<ZoneWorldRef> readWorld(const pugi::xml_node& book) {
  const Elements worlds = elements(book, "world");
  // Calling back() on an empty list is undefined. A default xml_node has no attributes or
  // children, so the width and height of the world become 0.
  const pugi::xml_node world = worlds.empty() ? pugi::xml_node() : worlds.back();
  return std::make_shared<const ZoneWorldRef>(world);
}

void ZoneBook::init() {
  const pugi::xml_node book = XMLBook::needXML("ZoneBook.xml");
  world_ = readWorld(book);

  // Drops the zones of an earlier call, which would otherwise remain if the new list no longer has
  // them.
  records_.clear();
  for (const pugi::xml_node& entry : elements(book, "zones", "zone")) {
    const std::string file = text(entry, "xml");
    const Elements zones = elements(XMLBook::getXML(file), "zone");
    // Only a warning: the loop below then does nothing, the zone is left out of the book, and the
    // remaining entries are still read.
    if (zones.empty()) warnStaff("The zone file " + file + " is missing");
    // If the file contains several zones, the last one replaces the others.
    for (const pugi::xml_node& zone : zones)
      records_.put(integer(entry, "id"), std::make_shared<const ZoneRef>(entry, zone));
  }
}

Record<ZoneDifficultyRef> ZoneBook::lookupDifficulty(int zoneID, int type) {
  const Record<ZoneRef> zone = lookup(zoneID);
  return zone ? zone->getDifficulty(type) : nullptr;
}

Record<ZoneRef> ZoneBook::getStarterZone() {
  // If several zones are marked as starter, the first one in the table wins.
  for (const Record<ZoneRef>& zone : records_)
    if (zone && zone->starter()) return zone;
  return nullptr;
}
