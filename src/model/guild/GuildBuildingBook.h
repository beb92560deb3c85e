#pragma once

#include "model/book/LevelValues.h"
#include "model/item/ItemData.h"

// What a building becomes at one of its levels.
struct GuildBuildingUpgradeRef {
  int level = 0;
  int frame = 0;                      // of the building's picture
  double resources = 0;               // that it takes in all
  std::vector<std::string> messages;  // what the level brings
};

// A kind of building at the guild's headquarters.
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

  // Without an element it is one that can't be upgraded.
  explicit GuildBuildingRef(int type, const pugi::xml_node& building = {});
  virtual ~GuildBuildingRef() = default;

  int type() const { return type_; }
  const IdTable<GuildBuildingUpgradeRef>& upgradeLevels() const { return upgradeLevels_; }
  bool canUpgrade() const { return upgradeLevels_.size() > 0; }
  int maxLevel() const { return std::max(0, upgradeLevels_.size() - 1); }
  // What it takes in all to reach a level, and from there to the next one; 0 where there is none.
  double resourcesFor(int level) const;
  double resourcesWithin(int level) const;

 private:
  int type_;
  IdTable<GuildBuildingUpgradeRef> upgradeLevels_;
};

// One that sells something in a growing number of slots.
class GuildBuildingStoreRef : public GuildBuildingRef {
 public:
  GuildBuildingStoreRef(int type, const pugi::xml_node& building);

  int getSlotsUnlockedAtLevel(int level) const { return slotSizes_.at(level); }
  // Slots count from 0. 0 for one that never opens.
  int getLevelRequiredToUnlockSlot(int slot) const { return slotSizes_.firstLevelAbove(slot); }
  int getMaxSlotSize() const { return std::max(1, slotSizes_.highest()); }
  ItemList items(int level) const;  // the goods that come with a level
  // The diamonds for new goods, after so many paid ones on the same day.
  static int refreshCost(int refreshes) { return 10 << std::clamp(refreshes, 0, 4); }

 private:
  LevelValues slotSizes_;
  std::map<int, ItemList> items_;
};

// The one that pays every member each day.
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
  // A type without data gives a building that can't be upgraded.
  static Record<GuildBuildingRef> lookup(int type);
  static int maxGuildSize() { return maxGuildSize_; }

 private:
  static inline IdTable<GuildBuildingRef> buildings_;
  static inline int maxGuildSize_ = 0;
};

// How far the guild has brought one of its buildings.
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
  // Brings the player's record up to date with a building that the server describes.
  static void updateFromEsObject(const ServerObject& building);

 private:
  Record<GuildBuildingRef> ref_;
  int level_ = 1;
  double resources_ = 0;
};
