#pragma once

#include <functional>
#include <vector>

#include "es/ServerObject.h"
#include "model/book/BaseBook.h"
#include "runtime/core/Object.h"

class AchievementRef;

// The player's progress on one achievement.
class AchievementData : public Object {
 public:
  AchievementData(int id, int progress, int rank) : id_(id), progress_(progress), rank_(rank) {}
  static Ref<AchievementData> fromEsObject(const ServerObject& object);

  int id() const { return id_; }
  int progress() const { return progress_; }
  void setProgress(int progress) { progress_ = progress; }
  int rank() const { return rank_; }  // number of ranks reached
  void setRank(int rank) { rank_ = rank; }

  Record<AchievementRef> achievementRef() const;  // null if it isn't in the catalogue
  int viewID() const;
  bool isComplete() const;
  std::string getRankNumerals() const;  // such as "IV", or empty if the rank isn't 1 to 5

 private:
  int id_, progress_, rank_;
};

class Achievements {
 public:
  using List = std::vector<Ref<AchievementData>>;

  explicit Achievements(List achieves) : achieves_(std::move(achieves)) {}
  static List achievesFromEsObject(const ServerObject& answer);

  const List& allCurrentAchieves() const { return achieves_; }
  List currAchievements() const;  // achievements still to be completed
  List completeAchievements() const;

  // These functions return null if the player doesn't have the achievement.
  Ref<AchievementData> getAchievement(int id) const;
  Ref<AchievementData> getAchieveByGoogID(std::string_view id) const;
  Ref<AchievementData> getAchieveByiOSID(std::string_view id) const;
  Ref<AchievementData> getAchieveBySteamD(std::string_view id) const;

  // Does nothing if the player doesn't have the achievement.
  void updateAchievementProgress(const AchievementData& update);

 private:
  // Returns the first achievement in the catalogue that matches, or null.
  Ref<AchievementData> find(const std::function<bool(const AchievementRef&)>& matches) const;

  List achieves_;
};
