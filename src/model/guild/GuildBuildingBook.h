#pragma once

#include "model/book/LevelValues.h"
#include "model/item/ItemData.h"

// One level of a building.
struct GuildBuildingUpgradeRef {
  int level = 0;
  int frame = 0;                      // frame of the building's artwork
  double resources = 0;               // total resources needed to reach this level
  std::vector<std::string> messages;  // descriptions of the benefits of this level
};

// A type of building in the guild's headquarters.
class GuildBuildingRef {
 public:
  enum {
    GUILD_BUILDING_HALL,
    GUILD_BUILDING_TRAINING,
    GUILD_BUILDING_TRADING,
    GUILD_BUILDING_TREASURY,
    GUILD_BUILDING_BATTLEFIELD,
    GUILD_BUILDING_PORTAL,
    GUILD_BUILDING_ANNOUNCEMENTS,
    GUILD_BUILDING_APPLICATIONS,
    GUILD_FOUNTAIN
  };

  // If `building` is empty, the building can't be upgraded.
  explicit GuildBuildingRef(int type, const pugi::xml_node& building = {});
  virtual ~GuildBuildingRef() = default;

  int type() const { return type_; }
  const IdTable<GuildBuildingUpgradeRef>& upgradeLevels() const { return upgradeLevels_; }
  bool canUpgrade() const { return upgradeLevels_.size() > 0; }
  int maxLevel() const { return std::max(0, upgradeLevels_.size() - 1); }
  // Returns the total resources needed to reach a level, or 0 if it doesn't exist.
  double resourcesFor(int level) const;
  // Returns the resources needed to get from this level to the next, or 0 at the last level.
  double resourcesWithin(int level) const;

 private:
  int type_;
  IdTable<GuildBuildingUpgradeRef> upgradeLevels_;
};

// A building that sells items. The number of slots increases with its level.
class GuildBuildingStoreRef : public GuildBuildingRef {
 public:
  GuildBuildingStoreRef(int type, const pugi::xml_node& building);

  int getSlotsUnlockedAtLevel(int level) const { return slotSizes_.at(level); }
  // Slots are numbered from 0. Returns 0 if the slot is never unlocked.
  int getLevelRequiredToUnlockSlot(int slot) const { return slotSizes_.firstLevelAbove(slot); }
  int getMaxSlotSize() const { return std::max(1, slotSizes_.highest()); }
  ItemList items(int level) const;  // items that this level adds
  // Returns the number of diamonds that restocking costs. The price rises each time the player
  // restocks on the same day.
  static int refreshCost(int refreshes) { return 10 << std::clamp(refreshes, 0, 4); }

 private:
  LevelValues slotSizes_;
  std::map<int, ItemList> items_;
};

// A building that pays gold to every member once a day.
class GuildBuildingTreasuryRef : public GuildBuildingRef {
 public:
  explicit GuildBuildingTreasuryRef(const pugi::xml_node& building)
      : GuildBuildingRef(GUILD_BUILDING_TREASURY, building),
        payouts_(XMLReader::elements(building, "payout", "upgrade"), "payout", "gold") {}

  int getPayoutForLevel(int level) const { return payouts_.nonZeroAt(level, 1); }

 private:
  LevelValues payouts_;
};

class GuildBuildingBook {
 public:
  static void init();
  // If there is no data for the type, returns a building that can't be upgraded.
  static Record<GuildBuildingRef> lookup(int type);
  static int maxGuildSize() { return maxGuildSize_; }

 private:
  static inline IdTable<GuildBuildingRef> buildings_;
  static inline int maxGuildSize_ = 0;
};

// The level of one of the guild's buildings, and the resources donated to it.
class GuildBuildingData : public Dispatcher {
 public:
  static constexpr Name BUILDING_UPDATE_EVENT{"GUILD_BUILDING_UPGRADE"};

  explicit GuildBuildingData(Record<GuildBuildingRef> ref) : ref_(std::move(ref)) {}

  const Record<GuildBuildingRef>& ref() const { return ref_; }
  int type() const { return ref_->type(); }
  int level() const { return level_; }
  double resources() const { return resources_; }
  double resourcesToNextLevel() const;  // -1 at the highest level

  void update(int level, double resources);
  // Updates a building in the player's record with data from the server.
  static void updateFromEsObject(const ServerObject& building);

 private:
  Record<GuildBuildingRef> ref_;
  int level_ = 1;
  double resources_ = 0;
};
