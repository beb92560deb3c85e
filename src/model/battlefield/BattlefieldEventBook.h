#pragma once

#include <map>

#include "model/battlefield/BattlefieldAreaBook.h"
#include "model/event/EventRef.h"

// A place on the map of a battlefield, with the areas that belong to it.
class BattlefieldNodeRef : public BaseRef {
 public:
  explicit BattlefieldNodeRef(const pugi::xml_node& node);

  const std::string& battleAsset() const { return battleAsset_; }  // a file name
  int xPos() const { return xPos_; }
  int yPos() const { return yPos_; }
  // In the order of the file, with none in the place of an unknown one.
  const std::vector<Record<BattlefieldAreaRef>>& areas() const { return areas_; }
  const ItemList& rewards() const { return rewards_; }

 private:
  std::string battleAsset_;
  int xPos_, yPos_;
  std::vector<Record<BattlefieldAreaRef>> areas_;
  ItemList rewards_;
};

// A battlefield. Its rewards go by the points of the guild and by the player's own.
class BattlefieldEventRef : public EventRef {
 public:
  explicit BattlefieldEventRef(const pugi::xml_node& event);

  std::string mapAsset() const;  // a path
  const RecordList<BattlefieldNodeRef>& nodes() const { return nodes_; }
  Record<BattlefieldNodeRef> lookupNode(int id) const { return nodes_.lookup(id); }
  const EventRewards& points() const { return points_; }
  const EventRewards& personal() const { return personal_; }

 private:
  std::string map_;
  RecordList<BattlefieldNodeRef> nodes_;
  EventRewards points_, personal_;
};

// What is for sale on the battlefield.
struct BattlefieldBundleRef {
  enum { TITAN = 1, TROOP, ELIXIR };

  int tokenCost = 0;  // in battlefield tokens
};

class BattlefieldEventBook : public EventBook<BattlefieldEventRef> {
 public:
  static void init();
  // None for a bag that is not for sale.
  static const BattlefieldBundleRef* lookupBattlefieldBundleCost(int bag);

 private:
  static inline std::map<int, BattlefieldBundleRef> bags_;
};
