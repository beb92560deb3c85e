#pragma once

#include "model/battle/BattleRef.h"
#include "model/battle/IBattleSize.h"
#include "model/event/EventRef.h"
#include "model/item/LootBook.h"

// One of the levels on which a daily dungeon can be played.
class DailyDungeonChallengeRef {
 public:
  explicit DailyDungeonChallengeRef(const pugi::xml_node& challenge);

  int id() const { return id_; }              // from 1 on
  int minStars() const { return minStars_; }  // of the campaign, that open it
  const std::vector<ZoneNodePetRef>& battlePets() const { return battlePets_; }
  int maxWaveNumber() const { return ZoneNodePetRef::getMaxWave(battlePets_); }
  const std::vector<Record<LootRef>>& loot() const { return loot_; }

 private:
  int id_, minStars_;
  std::vector<ZoneNodePetRef> battlePets_;
  std::vector<Record<LootRef>> loot_;
};

// The battle of one level.
class DailyDungeonBattleRef : public BattleRef, public IBattleSize {
 public:
  DailyDungeonBattleRef(int eventID, const DailyDungeonChallengeRef& challenge, int teamSize)
      : BattleRef("", challenge.battlePets(), challenge.maxWaveNumber()),
        eventID_(eventID),
        teamSize_(teamSize) {}

  int eventID() const { return eventID_; }  // of the dungeon, not of its run
  int teamSize() const override { return teamSize_; }

 private:
  int eventID_, teamSize_;
};

// A dungeon that is open on some weekdays, for some attempts.
class DailyDungeonEventRef : public EventRef {
 public:
  explicit DailyDungeonEventRef(const pugi::xml_node& event);

  int maxAttempts() const { return maxAttempts_; }  // in one run
  const RecordList<DailyDungeonChallengeRef>& challenges() const { return challenges_; }
  // None for a level that the dungeon lacks, or for one that is not in the schedule.
  Record<DailyDungeonBattleRef> getBattleRef(int challengeID) const;

 private:
  int maxAttempts_;
  RecordList<DailyDungeonChallengeRef> challenges_;
};

class DailyDungeonEventBook : public EventBook<DailyDungeonEventRef> {
 public:
  static void init();
};
