#pragma once

#include <functional>
#include <vector>

#include "es/ServerObject.h"
#include "model/book/BaseBook.h"
#include "runtime/core/Dispatcher.h"

class ZoneDifficultyRef;
class ZoneNodeRef;

// The player's progress in one difficulty of a zone. It raises event::change when it changes, but
// for the stars.
class ZoneData : public Dispatcher {
 public:
  static constexpr int maxStarsAllowedOnLevel = 3, noDataExists = -1;

  explicit ZoneData(const ZoneDifficultyRef& difficulty);  // nothing done yet
  explicit ZoneData(const ServerObject& object);
  static Ref<ZoneData> fromEsObject(const ServerObject& object) { return make<ZoneData>(object); }

  int zoneID() const { return zoneID_; }
  int difficulty() const { return difficulty_; }
  Record<ZoneDifficultyRef> zoneDifficultyRef() const;
  int completes() const { return completes_; }  // a reset does not lower it
  void setCompletes(int completes);
  double resetStamp() const { return resetStamp_; }  // when it may be reset again; 0 for now
  void setResetStamp(double stamp) { resetStamp_ = stamp; }

  // Victories on a node since the last reset.
  const std::vector<int>& nodeCompletes() const { return nodeCompletes_; }
  int getNodeCompleteCount(int node) const;
  void setNodeCompleteCount(int node, int count);
  bool getIfOneNodeIsComplete() const;  // whether the player has won anything here
  // Whether there is anything to begin anew: the first node was won since the last reset.
  bool getIfResettable() const { return getNodeCompleteCount(1) > 0; }
  void clearNodes();  // after a reset

  int getStarsForNode(int node) const;  // or noDataExists
  void setStarsForNode(int node, int stars);
  int getStarCount() const;

  // Runs after the stars of a node have changed. The main screen sets it.
  static inline std::function<void()> starsChanged;

 private:
  int zoneID_, difficulty_, completes_ = 0;
  double resetStamp_ = 0;
  std::vector<int> nodeCompletes_, stars_;  // by node id
};

// The player's progress in the campaign, and what it opens.
class Zones {
 public:
  explicit Zones(std::vector<Ref<ZoneData>> zones) : zones_(std::move(zones)) {}

  const std::vector<Ref<ZoneData>>& zones() const { return zones_; }
  Ref<ZoneData> getZoneData(int zoneID, int difficulty) const;
  // Does nothing where there already is progress.
  void addZoneData(const Ref<ZoneData>& zone);

  int getStarCount() const;
  int getStarCountByZoneAndDifficulty(int zoneID, int difficulty) const;
  // Victories on a node since the last reset; 0 where the player has not been yet.
  int wins(const ZoneNodeRef& node) const;
  int storyWins(int zoneID, int node) const;
  bool wasCompleted(int zoneID, int difficulty) const;  // at some time

  // Each is false for none.
  bool zoneIsUnlocked(const Record<ZoneDifficultyRef>& difficulty) const;
  bool zoneIsCompleted(const Record<ZoneDifficultyRef>& difficulty) const;
  bool nodeIsUnlocked(const Record<ZoneNodeRef>& node) const;  // once its difficulty is open
  bool nodeIsCompleted(const Record<ZoneNodeRef>& node) const;

 private:
  std::vector<Ref<ZoneData>> zones_;
};
