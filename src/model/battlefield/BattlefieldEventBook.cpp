/*
 * Builds the battlefield events, their nodes and the prices of the grab bags from a single XML
 * file. Each event constructs its own nodes, and each node looks up its areas in
 * BattlefieldAreaBook, so that catalogue has to be filled first. Events and prices are kept in
 * static tables that init() replaces together.
 */
#include "model/battlefield/BattlefieldEventBook.h"

#include "model/assets/AssetURL.h"

using namespace XMLReader;

namespace {

// Returns the name and description that all battlefield events share. They have no pictures.
BaseRef describe(int id) {
  const std::string noThumbnail, noIcon;
  constexpr bool loadLocal = true;
  return BaseRef(id, EventRef::getEventName(EventRef::EVENT_TYPE_BATTLEFIELD),
                 EventRef::getEventDesc(EventRef::EVENT_TYPE_BATTLEFIELD), noThumbnail, noIcon,
                 loadLocal);
}

}  // namespace

// The empty folders make picturePath() return an empty path, so a node has no thumbnail or icon
// even if its element names one.
BattlefieldNodeRef::BattlefieldNodeRef(const pugi::xml_node& node)
    : BaseRef(readRef(integer(node, "id"), node, {})),
      battleAsset_(text(node, "asset")),
      xPos_(integer(node, "xPos")),
      yPos_(integer(node, "yPos")),
      rewards_(ItemData::fromXMLList(elements(node, "reward", "item"))) {
  for (const pugi::xml_node& area : elements(node, "area")) {
    const int id = integer(area, "id");
    const auto record = BattlefieldAreaBook::lookup(id);
    if (!record) warnStaff("There is no battlefield area " + std::to_string(id));
    areas_.push_back(record);  // even if it is null, so that the others keep their places
  }
}

BattlefieldEventRef::BattlefieldEventRef(const pugi::xml_node& event)
    : EventRef(EVENT_TYPE_BATTLEFIELD, describe(integer(event, "id")), event),
      map_(text(event, "mapAsset")),
      points_(elements(event, "rewards", "points")),
      personal_(elements(event, "rewards", "personal")) {
  nodes_.build(elements(event, "nodes", "node"));
}

std::string BattlefieldEventRef::mapAsset() const { return AssetURL::BATTLEFIELD_MAP + map_; }

void BattlefieldEventBook::init() {
  const pugi::xml_node book = XMLBook::getXML("BattlefieldEventBook.xml");
  build(elements(book, "events", "event"));
  // build() clears only the table of events. Without this line, bags that a newer file no longer
  // lists would keep their price.
  bags_.clear();
  for (const pugi::xml_node& bag : elements(book, "bags", "bag"))
    bags_[integer(bag, "id")] = {integer(bag, "battlefieldTokenCost")};
}

// The result points into the map, so it must not be kept beyond the next init().
const BattlefieldBundleRef* BattlefieldEventBook::lookupBattlefieldBundleCost(int bag) {
  const auto found = bags_.find(bag);
  return found == bags_.end() ? nullptr : &found->second;
}
