#pragma once

#include <map>

#include "model/battlefield/BattlefieldAreaBook.h"
#include "model/event/EventRef.h"

// A place on the map of a battlefield. It consists of several areas.
class BattlefieldNodeRef : public BaseRef {
 public:
  explicit BattlefieldNodeRef(const pugi::xml_node& node);

  const std::string& battleAsset() const { return battleAsset_; }  // file name
  int xPos() const { return xPos_; }
  int yPos() const { return yPos_; }
  // Returns the areas in the order of the file, with null for unknown areas.
  const std::vector<Record<BattlefieldAreaRef>>& areas() const { return areas_; }
  const ItemList& rewards() const { return rewards_; }

 private:
  std::string battleAsset_;
  int xPos_, yPos_;
  std::vector<Record<BattlefieldAreaRef>> areas_;
  ItemList rewards_;
};

// A battlefield event, with rewards for the points of the guild and of the player.
class BattlefieldEventRef : public EventRef {
 public:
  explicit BattlefieldEventRef(const pugi::xml_node& event);

  std::string mapAsset() const;  // path of the map
  const RecordList<BattlefieldNodeRef>& nodes() const { return nodes_; }
  Record<BattlefieldNodeRef> lookupNode(int id) const { return nodes_.lookup(id); }
  const EventRewards& points() const { return points_; }
  const EventRewards& personal() const { return personal_; }

 private:
  std::string map_;
  RecordList<BattlefieldNodeRef> nodes_;
  EventRewards points_, personal_;
};

// The price of a grab bag for the battlefield.
struct BattlefieldBundleRef {
  enum { TITAN = 1, TROOP, ELIXIR };

  int tokenCost = 0;  // in battlefield tokens
};

class BattlefieldEventBook : public EventBook<BattlefieldEventRef> {
 public:
  static void init();
  // Returns null if the bag isn't for sale.
  static const BattlefieldBundleRef* lookupBattlefieldBundleCost(int bag);

 private:
  static inline std::map<int, BattlefieldBundleRef> bags_;
};
