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

// One of the battles of a node.
class ZoneNodeBattleRef : public BattleRef {
 public:
  ZoneNodeBattleRef(const ZoneNodeRef& node, int index, const pugi::xml_node& battle);

  int index() const { return index_; }  // its place in the node
  const std::string& desc() const { return desc_; }
  const std::string& thumbnail() const { return thumbnail_; }
  int zoneID() const { return zoneID_; }
  int difficulty() const { return difficulty_; }
  int nodeID() const { return nodeID_; }
  // How many victories it takes to get past it; 0 for a battle that is never over.
  int health() const { return health_; }
  // The conversations around it; none where there is none.
  const Record<DialogRef>& dialogEnter() const { return dialogEnter_; }
  const Record<DialogRef>& dialogVictory() const { return dialogVictory_; }
  const Record<DialogRef>& dialogDefeat() const { return dialogDefeat_; }
  const std::vector<BattleRestriction>& restrictions() const { return restrictions_; }
  // Names of analytics events; empty for none.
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

// A stop on the way through a zone, with its battles.
class ZoneNodeRef : public BaseRef, public IBattleAsset {
 public:
  ZoneNodeRef(int zoneID, int difficulty, const pugi::xml_node& node);

  int zoneID() const { return zoneID_; }
  int difficulty() const { return difficulty_; }
  int energy() const { return energy_; }  // that a battle costs
  int exp() const { return exp_; }
  std::string battleBGAssetName() const override { return battleBG_; }
  int totalHealth() const { return totalHealth_; }     // the victories that complete it
  bool completeZone() const { return completeZone_; }  // completing it completes the difficulty
  const std::vector<int>& requiredNodes() const { return requiredNodes_; }  // all before this one
  const std::vector<int>& unlockNodes() const { return unlockNodes_; }      // one of them before
  // Whether a victory here closes the other node.
  bool hasLockNode(int node) const;
  const std::vector<Record<ZoneNodeBattleRef>>& battles() const { return battles_; }
  const std::vector<std::string>& loot() const { return loot_; }  // names of loot tables
  // Names of analytics events; empty for none.
  const std::string& deltadnaSelectEvent() const { return selectEvent_; }
  const std::string& deltadnaLossEvent() const { return lossEvent_; }
  const std::string& deltadnaConcedeEvent() const { return concedeEvent_; }

  Record<ZoneDifficultyRef> zoneDifficultyRef() const;
  Record<ZoneNodeBattleRef> getBattleRef(int index) const { return valueAt(battles_, index); }
  // The battle that comes after so many victories; none when all are done.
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

// One of the ways to play a zone.
class ZoneDifficultyRef {
 public:
  enum { TYPE_ANY = -1, TYPE_STORY, TYPE_HARD, TYPE_HEROIC };

  ZoneDifficultyRef(int zoneID, const pugi::xml_node& difficulty);

  int zoneID() const { return zoneID_; }
  int type() const { return type_; }
  Record<ZoneRef> zoneRef() const;
  const IdTable<ZoneNodeRef>& nodes() const { return nodes_; }
  // Others of the same zone that the player must have completed before.
  const std::vector<int>& requiredDifficulties() const { return requiredDifficulties_; }
  double resetTimer() const { return resetTimer_; }  // hours between two resets
  bool canReset() const { return resetTimer_ > 0; }

  Record<ZoneNodeRef> getNode(int id) const { return nodes_.lookup(id); }
  Record<ZoneNodeRef> getLastNode() const { return nodes_.lookup(nodes_.size() - 1); }
  Record<ZoneNodeRef> getCompleteNode() const;  // the one that completes it, or none
  int getNodeSize() const { return nodes_.count(); }

  // The type that a data file means, in any letter case; story for other words.
  static int getType(std::string_view keyword);
  static std::string getTypeName(int type);  // empty for other numbers

 private:
  int zoneID_, type_;
  std::vector<int> requiredDifficulties_;
  double resetTimer_;
  IdTable<ZoneNodeRef> nodes_;
};

class ZoneRef : public BaseRef {
 public:
  // From its entry in the list of all zones and the element in the file that the entry names.
  ZoneRef(const pugi::xml_node& entry, const pugi::xml_node& zone);

  // The place of its tile on the map, and the area around it that takes clicks.
  int xPos() const { return xPos_; }
  int yPos() const { return yPos_; }
  int layer() const { return layer_; }
  const Rect& hitbox() const { return hitbox_; }
  const IdTable<ZoneDifficultyRef>& difficulties() const { return difficulties_; }
  Record<ZoneDifficultyRef> getDifficulty(int type) const { return difficulties_.lookup(type); }
  // Zones of which the player must have completed the story before.
  const std::vector<int>& requiredZones() const { return requiredZones_; }
  bool locked() const { return locked_; }    // it never opens
  bool starter() const { return starter_; }  // the one with a player's first battles
  const std::string& starLevelAsset() const { return starLevelAsset_; }

  AssetPath getAsset() const;
  AssetPath getSparkleAsset() const;  // for the moment in which a zone opens

 private:
  int xPos_, yPos_, layer_;
  Rect hitbox_;
  std::string asset_, starLevelAsset_;
  std::vector<int> requiredZones_;
  bool locked_, starter_;
  IdTable<ZoneDifficultyRef> difficulties_;
};

// The map on which zones lie.
class ZoneWorldRef : public BaseRef {
 public:
  explicit ZoneWorldRef(const pugi::xml_node& world);

  // In pixels; 0 where the map does not say.
  int width() const { return width_; }
  int height() const { return height_; }
  AssetPath getAsset() const;

 private:
  std::string asset_;
  int width_, height_;
};

// The campaign.
class ZoneBook : public Catalogue<ZoneRef> {
 public:
  static void init();
  static const Record<ZoneWorldRef>& worldRef() { return world_; }
  static Record<ZoneDifficultyRef> lookupDifficulty(int zoneID, int type);
  static Record<ZoneRef> getStarterZone();

 private:
  static inline Record<ZoneWorldRef> world_;
};
