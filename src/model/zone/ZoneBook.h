#pragma once

#include "model/assets/AssetPath.h"
#include "model/assets/IBattleAsset.h"
#include "model/battle/BattleRef.h"
#include "model/battle/BattleRestriction.h"
#include "model/book/Catalogue.h"

class DialogRef;
class ZoneDifficultyRef;
class ZoneNodeRef;
class ZoneRef;

// A battle in a node of the campaign.
class ZoneNodeBattleRef : public BattleRef {
 public:
  ZoneNodeBattleRef(const ZoneNodeRef& node, int index, const pugi::xml_node& battle);

  int index() const { return index_; }  // index within the node
  const std::string& desc() const { return desc_; }
  const std::string& thumbnail() const { return thumbnail_; }
  int zoneID() const { return zoneID_; }
  int difficulty() const { return difficulty_; }
  int nodeID() const { return nodeID_; }
  // The number of victories needed to complete the battle, or 0 if it can be repeated forever.
  int health() const { return health_; }
  // Conversations before and after the battle. Null if there are none.
  const Record<DialogRef>& dialogEnter() const { return dialogEnter_; }
  const Record<DialogRef>& dialogVictory() const { return dialogVictory_; }
  const Record<DialogRef>& dialogDefeat() const { return dialogDefeat_; }
  const std::vector<BattleRestriction>& restrictions() const { return restrictions_; }
  // Names of analytics events. Empty if there are none.
  const std::string& deltadnaEnterEvent() const { return enterEvent_; }
  const std::string& deltadnaCompleteEvent() const { return completeEvent_; }

  Record<ZoneDifficultyRef> zoneDifficultyRef() const;
  Record<ZoneNodeRef> nodeRef() const;
  AssetPath getThumbnailAsset() const;

 private:
  int index_, zoneID_, difficulty_, nodeID_;
  std::string desc_, thumbnail_;
  bool loadLocal_;
  int health_;
  Record<DialogRef> dialogEnter_, dialogVictory_, dialogDefeat_;
  std::vector<BattleRestriction> restrictions_;
  std::string enterEvent_, completeEvent_;
};

// A node on the path through a zone, with one or more battles.
class ZoneNodeRef : public BaseRef, public IBattleAsset {
 public:
  ZoneNodeRef(int zoneID, int difficulty, const pugi::xml_node& node);

  int zoneID() const { return zoneID_; }
  int difficulty() const { return difficulty_; }
  int energy() const { return energy_; }  // energy that a battle costs
  int exp() const { return exp_; }
  std::string battleBGAssetName() const override { return battleBG_; }
  int totalHealth() const { return totalHealth_; }     // victories needed to complete the node
  bool completeZone() const { return completeZone_; }  // whether the node completes the zone
  const std::vector<int>& requiredNodes() const { return requiredNodes_; }  // all must be completed
  const std::vector<int>& unlockNodes() const { return unlockNodes_; }      // one must be completed
  // Returns true if a victory in this node locks the other node.
  bool hasLockNode(int node) const;
  const std::vector<Record<ZoneNodeBattleRef>>& battles() const { return battles_; }
  const std::vector<std::string>& loot() const { return loot_; }  // names of loot tables
  // Names of analytics events. Empty if there are none.
  const std::string& deltadnaSelectEvent() const { return selectEvent_; }
  const std::string& deltadnaLossEvent() const { return lossEvent_; }
  const std::string& deltadnaConcedeEvent() const { return concedeEvent_; }

  Record<ZoneDifficultyRef> zoneDifficultyRef() const;
  Record<ZoneNodeBattleRef> getBattleRef(int index) const { return valueAt(battles_, index); }
  // Returns the next battle after `completeCount` victories, or null if all battles are completed.
  Record<ZoneNodeBattleRef> getCurrentBattleRef(int completeCount) const;
  bool isBossNode() const;
  AssetPath getAsset() const;

 private:
  bool battleBGIsLocal() const override { return loadLocal(); }

  int zoneID_, difficulty_, energy_, exp_;
  std::string asset_, battleBG_;
  bool completeZone_;
  std::vector<int> requiredNodes_, unlockNodes_, lockNodes_;
  std::string selectEvent_, lossEvent_, concedeEvent_;
  std::vector<Record<ZoneNodeBattleRef>> battles_;
  std::vector<std::string> loot_;
  int totalHealth_;
};

// A difficulty level of a zone. Each level has its own nodes.
class ZoneDifficultyRef {
 public:
  enum { TYPE_ANY = -1, TYPE_STORY, TYPE_HARD, TYPE_HEROIC };

  ZoneDifficultyRef(int zoneID, const pugi::xml_node& difficulty);

  int zoneID() const { return zoneID_; }
  int type() const { return type_; }
  Record<ZoneRef> zoneRef() const;
  const IdTable<ZoneNodeRef>& nodes() const { return nodes_; }
  // Other difficulties of the same zone that must be completed first.
  const std::vector<int>& requiredDifficulties() const { return requiredDifficulties_; }
  double resetTimer() const { return resetTimer_; }  // hours between resets
  bool canReset() const { return resetTimer_ > 0; }

  Record<ZoneNodeRef> getNode(int id) const { return nodes_.lookup(id); }
  Record<ZoneNodeRef> getLastNode() const { return nodes_.lookup(nodes_.size() - 1); }
  Record<ZoneNodeRef> getCompleteNode() const;  // null if no node completes the zone
  int getNodeSize() const { return nodes_.count(); }

  // Returns the type with this name in the data files, ignoring case, or TYPE_STORY if it is
  // unknown.
  static int getType(std::string_view keyword);
  static std::string getTypeName(int type);  // empty for unknown types

 private:
  int zoneID_, type_;
  std::vector<int> requiredDifficulties_;
  double resetTimer_;
  IdTable<ZoneNodeRef> nodes_;
};

class ZoneRef : public BaseRef {
 public:
  // `entry` is from the list of all zones, and `zone` is from the file that the entry refers to.
  ZoneRef(const pugi::xml_node& entry, const pugi::xml_node& zone);

  // The zone's position on the map, and the area around it that can be clicked.
  int xPos() const { return xPos_; }
  int yPos() const { return yPos_; }
  int layer() const { return layer_; }
  const Rect& hitbox() const { return hitbox_; }
  const IdTable<ZoneDifficultyRef>& difficulties() const { return difficulties_; }
  Record<ZoneDifficultyRef> getDifficulty(int type) const { return difficulties_.lookup(type); }
  // Zones whose story must be completed first.
  const std::vector<int>& requiredZones() const { return requiredZones_; }
  bool locked() const { return locked_; }    // true if the zone never opens
  bool starter() const { return starter_; }  // true if new players start here
  const std::string& starLevelAsset() const { return starLevelAsset_; }

  AssetPath getAsset() const;
  AssetPath getSparkleAsset() const;  // shown when the zone is unlocked

 private:
  int xPos_, yPos_, layer_;
  Rect hitbox_;
  std::string asset_, starLevelAsset_;
  std::vector<int> requiredZones_;
  bool locked_, starter_;
  IdTable<ZoneDifficultyRef> difficulties_;
};

// The map that shows all zones.
class ZoneWorldRef : public BaseRef {
 public:
  explicit ZoneWorldRef(const pugi::xml_node& world);

  // Size in pixels, or 0 if the file doesn't specify it.
  int width() const { return width_; }
  int height() const { return height_; }
  AssetPath getAsset() const;

 private:
  std::string asset_;
  int width_, height_;
};

class ZoneBook : public Catalogue<ZoneRef> {
 public:
  static void init();
  static const Record<ZoneWorldRef>& worldRef() { return world_; }
  static Record<ZoneDifficultyRef> lookupDifficulty(int zoneID, int type);
  static Record<ZoneRef> getStarterZone();

 private:
  static inline Record<ZoneWorldRef> world_;
};
