#pragma once

#include <functional>
#include <vector>

#include "es/ServerObject.h"
#include "model/book/BaseBook.h"
#include "runtime/core/Dispatcher.h"

class ZoneDifficultyRef;
class ZoneNodeRef;

// The player's progress in one difficulty of a zone. Dispatches event::change when the player wins
// a battle or resets the zone.
class ZoneData : public Dispatcher {
 public:
  static constexpr int maxStarsAllowedOnLevel = 3, noDataExists = -1;

  explicit ZoneData(const ZoneDifficultyRef& difficulty);  // starts without progress
  explicit ZoneData(const ServerObject& object);
  static Ref<ZoneData> fromEsObject(const ServerObject& object) { return make<ZoneData>(object); }

  int zoneID() const { return zoneID_; }
  int difficulty() const { return difficulty_; }
  Record<ZoneDifficultyRef> zoneDifficultyRef() const;
  int completes() const { return completes_; }  // not affected by a reset
  void setCompletes(int completes);
  double resetStamp() const { return resetStamp_; }  // time of the next possible reset; 0 means now
  void setResetStamp(double stamp) { resetStamp_ = stamp; }

  // The number of victories in each node since the last reset, indexed by node id.
  const std::vector<int>& nodeCompletes() const { return nodeCompletes_; }
  int getNodeCompleteCount(int node) const;
  void setNodeCompleteCount(int node, int count);
  bool getIfOneNodeIsComplete() const;  // true if the player has won any battle here
  // Returns true if the player has made progress since the last reset.
  bool getIfResettable() const { return getNodeCompleteCount(1) > 0; }
  void clearNodes();  // called after a reset

  int getStarsForNode(int node) const;  // noDataExists if there are no stars
  void setStarsForNode(int node, int stars);
  int getStarCount() const;

  // Called when the stars of a node have changed. Set by the main screen.
  static inline std::function<void()> starsChanged;

 private:
  int zoneID_, difficulty_, completes_ = 0;
  double resetStamp_ = 0;
  std::vector<int> nodeCompletes_, stars_;  // indexed by node id
};

// The player's progress in the campaign, which determines what is unlocked.
class Zones {
 public:
  explicit Zones(std::vector<Ref<ZoneData>> zones) : zones_(std::move(zones)) {}

  const std::vector<Ref<ZoneData>>& zones() const { return zones_; }
  Ref<ZoneData> getZoneData(int zoneID, int difficulty) const;
  // Does nothing if there already is data for the same difficulty.
  void addZoneData(const Ref<ZoneData>& zone);

  int getStarCount() const;
  int getStarCountByZoneAndDifficulty(int zoneID, int difficulty) const;
  // Returns the number of victories in a node since the last reset.
  int wins(const ZoneNodeRef& node) const;
  int storyWins(int zoneID, int node) const;
  bool wasCompleted(int zoneID, int difficulty) const;  // true even after a reset

  // These functions return false if the argument is null.
  bool zoneIsUnlocked(const Record<ZoneDifficultyRef>& difficulty) const;
  bool zoneIsCompleted(const Record<ZoneDifficultyRef>& difficulty) const;
  // Doesn't check whether the difficulty is unlocked.
  bool nodeIsUnlocked(const Record<ZoneNodeRef>& node) const;
  bool nodeIsCompleted(const Record<ZoneNodeRef>& node) const;

 private:
  std::vector<Ref<ZoneData>> zones_;
};
