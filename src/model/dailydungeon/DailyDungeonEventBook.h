#pragma once

#include "model/battle/BattleRef.h"
#include "model/battle/IBattleSize.h"
#include "model/event/EventRef.h"
#include "model/item/LootBook.h"

// A difficulty level of a daily dungeon.
class DailyDungeonChallengeRef {
 public:
  explicit DailyDungeonChallengeRef(const pugi::xml_node& challenge);

  int id() const { return id_; }              // starts at 1
  int minStars() const { return minStars_; }  // campaign stars needed to unlock it
  const std::vector<ZoneNodePetRef>& battlePets() const { return battlePets_; }
  int maxWaveNumber() const { return ZoneNodePetRef::getMaxWave(battlePets_); }
  const std::vector<Record<LootRef>>& loot() const { return loot_; }

 private:
  int id_, minStars_;
  std::vector<ZoneNodePetRef> battlePets_;
  std::vector<Record<LootRef>> loot_;
};

// The battle for one difficulty level.
class DailyDungeonBattleRef : public BattleRef, public IBattleSize {
 public:
  DailyDungeonBattleRef(int eventID, const DailyDungeonChallengeRef& challenge, int teamSize)
      : BattleRef("", challenge.battlePets(), challenge.maxWaveNumber()),
        eventID_(eventID),
        teamSize_(teamSize) {}

  int eventID() const { return eventID_; }  // id of the dungeon, not of its current run
  int teamSize() const override { return teamSize_; }

 private:
  int eventID_, teamSize_;
};

// A dungeon that is open on certain weekdays and allows a limited number of attempts.
class DailyDungeonEventRef : public EventRef {
 public:
  explicit DailyDungeonEventRef(const pugi::xml_node& event);

  int maxAttempts() const { return maxAttempts_; }  // number of attempts in each run
  const RecordList<DailyDungeonChallengeRef>& challenges() const { return challenges_; }
  // Returns null if the dungeon has no such level or isn't in the schedule.
  Record<DailyDungeonBattleRef> getBattleRef(int challengeID) const;

 private:
  int maxAttempts_;
  RecordList<DailyDungeonChallengeRef> challenges_;
};

class DailyDungeonEventBook : public EventBook<DailyDungeonEventRef> {
 public:
  static void init();
};
