#pragma once

#include "model/assets/AssetPath.h"
#include "model/assets/IBattleAsset.h"
#include "model/battle/BattleRef.h"
#include "model/event/EventRewards.h"

class ZoneWorldRef;

// The battle for one difficulty level of a raid.
class RevampedGuildRaidBattleRef : public BattleRef, public IBattleAsset {
 public:
  RevampedGuildRaidBattleRef(int raidID, int id, const pugi::xml_node& battle);

  int id() const { return id_; }  // index in battles()
  int raidID() const { return raidID_; }
  int raidHealthMod() const { return raidHealthMod_; }  // damage that a victory does to the raid
  int honorCost() const { return honorCost_; }
  int exp() const { return exp_; }
  std::string battleBGAssetName() const override { return battleBG_; }

 private:
  int id_, raidID_, raidHealthMod_, honorCost_, exp_;
  std::string battleBG_;
};

// A boss or spirit well that the members of a guild fight together.
class RevampedGuildRaidRef : public BaseRef {
 public:
  enum { TYPE_RAID, TYPE_HOLD };

  RevampedGuildRaidRef(int zoneID, const pugi::xml_node& raid);

  int type() const { return type_; }
  double health() const { return health_; }
  double duration() const { return duration_; }                // time limit in minutes
  double cooldown() const { return cooldown_; }                // minutes between two raids
  const std::string& loreLink() const { return loreLink_; }    // dialogue that tells its story
  const std::string& bossImage() const { return bossImage_; }  // path, may be empty
  const std::string& backgroundImage() const { return background_; }
  const std::vector<Record<RevampedGuildRaidBattleRef>>& battles() const { return battles_; }
  // Returns the rewards, which depend on the damage done or, for a spirit well, on its health.
  const EventRewards& rewards() const { return rewards_; }

  static int typeFromString(std::string_view text);

 private:
  int type_;
  double health_, duration_, cooldown_;
  std::string loreLink_, bossImage_, background_;
  std::vector<Record<RevampedGuildRaidBattleRef>> battles_;
  EventRewards rewards_;
};

// A tier of a raid. Guilds unlock the next tier with upgrade stones.
struct RevampedGuildRaidUpgradeRef {
  RevampedGuildRaidUpgradeRef(int zoneID, const pugi::xml_node& upgrade);

  Record<RevampedGuildRaidRef> raidRef;
  std::string name, desc;
  int tier, stoneCost;
};

// A place on the guild's map, with its raid or spirit well.
class RevampedGuildZoneRef : public BaseRef {
 public:
  // `entry` is from the list of all zones, and `zone` is the root of the file that the entry refers
  // to.
  RevampedGuildZoneRef(const pugi::xml_node& entry, const pugi::xml_node& zone);

  int xPos() const { return xPos_; }
  int yPos() const { return yPos_; }
  double scale() const { return scale_; }
  const Rect& hitbox() const { return hitbox_; }
  const std::vector<int>& requiredZones() const { return requiredZones_; }
  bool isLocked(const std::vector<int>& completedRaids) const;

  const std::vector<Record<RevampedGuildRaidUpgradeRef>>& upgrades() const { return upgrades_; }
  // Returns null if there is no such tier.
  Record<RevampedGuildRaidUpgradeRef> getUpgradeRefAtTier(int tier) const;
  const Record<RevampedGuildRaidRef>& raidRef() const { return upgrades_.front()->raidRef; }

  AssetPath getAsset() const;
  // Returns the picture of a spirit well, which depends on its health.
  AssetPath getSpiritWellAsset(int healthPercent, bool locked = false) const;

 private:
  int xPos_, yPos_;
  double scale_;
  Rect hitbox_;
  std::string asset_, lockedAsset_, blueAsset_, purpleAsset_, redAsset_;
  std::vector<int> requiredZones_;
  std::vector<Record<RevampedGuildRaidUpgradeRef>> upgrades_;
};

class GuildZoneBook : public Catalogue<RevampedGuildZoneRef> {
 public:
  static void init();
  static const Record<ZoneWorldRef>& worldRef() { return world_; }
  static Record<RevampedGuildRaidUpgradeRef> lookupUpgradeRef(int raidID, int tier);

 private:
  static inline Record<ZoneWorldRef> world_;
};
