#pragma once

#include "model/item/ItemData.h"

struct AchieveRankData {
  int id = 0;
  std::string desc;  // description with the amount filled in
  int amtNeeded = 0;
  ItemList rewards;
  int minRank = 0, maxRank = 0;
};

// A long-term goal that a player reaches in several ranks.
class AchievementRef : public BaseRef {
 public:
  enum Objective { OBJ_NONE, OBJ_DAMAGE, OBJ_COLLECT, OBJ_DEFEAT, OBJ_UPGRADE };
  enum Target { TARGET_NONE, TARGET_PET, TARGET_ITEM, TARGET_UNIQUE_PET = 5 };

  explicit AchievementRef(const pugi::xml_node& achievement);

  int viewID() const { return viewID_; }  // position in the list of achievements
  int objective() const { return objective_; }
  int target() const { return target_; }
  const std::vector<AchieveRankData>& ranks() const { return ranks_; }
  int getMaxRank() const { return static_cast<int>(ranks_.size()); }
  const AchieveRankData* getRankByID(int rank) const;  // null if there is no such rank

  // Returns the achievement's id on the platform, or an empty string.
  const std::string& googAchieveID() const { return googleID_; }
  const std::string& iosAchieveID() const { return iosID_; }
  const std::string& steamAchieveID() const { return steamID_; }

  static int getTarget(std::string_view keyword);  // TARGET_NONE if unknown

 private:
  int viewID_, objective_, target_;
  std::vector<AchieveRankData> ranks_;
  std::string googleID_, iosID_, steamID_;
};

class AchievementBook : public Catalogue<AchievementRef> {
 public:
  static void init();
};
