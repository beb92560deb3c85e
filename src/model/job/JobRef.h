#pragma once

#include <functional>

#include "model/assets/AssetPath.h"
#include "model/item/ItemData.h"

class DialogRef;
class PetTypeRef;

// Base class for records that reward the player.
class IRewards {
 public:
  explicit IRewards(ItemList rewards = {}) : rewards_(std::move(rewards)) {}

  const ItemList& getRewards() const { return rewards_; }
  void setRewards(ItemList rewards) { rewards_ = std::move(rewards); }

 private:
  ItemList rewards_;
};

// A quest, a step of a questline or a daily task. The server keeps track of the progress.
class JobRef : public BaseRef, public IRewards {
 public:
  enum Objective {
    OBJ_NONE,
    OBJ_DEFEAT,
    OBJ_LEVEL,
    OBJ_FEED,
    OBJ_PLINKO,
    OBJ_CRAFT,
    OBJ_OBTAIN,
    OBJ_FIGHT,
    OBJ_EQUIP,
    OBJ_UPGRADE,
    OBJ_REFER,
    OBJ_FRIEND,
    OBJ_TRAIN,
    OBJ_FUSION,
    OBJ_SPEND,
    OBJ_FACEBOOK,
    OBJ_EQUIP_OR_UPGRADE
  };
  enum Target {
    TARGET_NONE,
    TARGET_SELF,
    TARGET_PET,
    TARGET_NODE,
    TARGET_PVP,
    TARGET_GUILD,
    TARGET_ENCHANT,
    TARGET_NODE_IN_ZONE,
    TARGET_TEAM_TYPE,
    TARGET_TEAM_HAS_TYPE,
    TARGET_JOB_ID,
    TARGET_TOTAL_STARS,
    TARGET_STAR_REWARDS,
    TARGET_CURRENCY,
    TARGET_BUNDLE,
    TARGET_RAID,
    TARGET_BUILDING,
    TARGET_STORY_GUILD,
    TARGET_FB_LOGIN,
    TARGET_FB_LIKE,
    TARGET_RAID_OR_HOLDPOINT
  };

  explicit JobRef(const pugi::xml_node& job);

  // Returns the constant for a word in the data files, ignoring case, or 0 if it is unknown.
  static int getObjective(std::string_view name);
  static int getTarget(std::string_view name);
  static bool isJobABattle(const JobRef& job) { return job.objective() == OBJ_DEFEAT; }
  static bool isJobATrainEquipOrFuse(const JobRef& job);
  // Returns the id of the daily task that requires all the others.
  static int getCompleteAllTasksJobID();

  const std::string& lore() const { return lore_; }
  const std::string& background() const { return background_; }
  int objective() const { return objective_; }
  int count() const { return count_; }  // progress needed to complete the job
  int target() const { return target_; }
  int zoneID() const { return zoneID_; }
  int nodeID() const { return nodeID_; }
  int difficulty() const { return difficulty_; }  // a ZoneDifficultyRef constant, or -1 for any
  int petID() const { return petID_; }
  int bundleID() const { return bundleID_; }
  int buildingID() const { return buildingID_; }
  const Record<PetTypeRef>& petType() const { return petType_; }
  const Record<DialogRef>& startDialog() const { return startDialog_; }
  const Record<DialogRef>& completeDialog() const { return completeDialog_; }
  const std::vector<int>& jobsRequired() const { return jobsRequired_; }

  AssetPath getBackgroundAsset() const;

  // Opens the screen where the job can be done. Set by ui/job/JobNavigator.cpp.
  static inline std::function<void(const JobRef&)> navigator;
  void gotoObjective() const {
    if (navigator) navigator(*this);
  }

 protected:
  // For subclasses that only use gotoObjective(). Reads only the attributes that determine the
  // screen, from an element that needn't be a job.
  JobRef(BaseRef base, const pugi::xml_node& element, int count);

 private:
  int objective_, count_, target_;
  int zoneID_, nodeID_, difficulty_, petID_, bundleID_, buildingID_;
  std::string lore_, background_;
  Record<PetTypeRef> petType_;
  Record<DialogRef> startDialog_, completeDialog_;
  std::vector<int> jobsRequired_;
};
