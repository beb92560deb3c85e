#pragma once

#include "es/ServerObject.h"
#include "model/battle/BattleType.h"
#include "model/book/BaseBook.h"

class BattleRef;
class EventRef;
class IBattleAsset;
class ZoneNodeBattleRef;

// The catalogue entries that describe a battle. A field is null if this kind of battle doesn't use
// it, or if the entry is missing.
struct BattleDefinition {
  Record<BattleRef> battle = {};  // defines the enemies
  Record<EventRef> event = {};
  Record<IBattleAsset> scenery = {};

  const ZoneNodeBattleRef* nodeBattle() const;  // null outside the campaign
};

// Describes how a type of battle differs from the others.
struct BattleKind {
  enum class Waves { one, counted, endless };
  enum class Victory { noWindow, window, node, raid, arena };
  enum Trait {
    POINTS = 1,   // shows the points of the player's team
    BANNER = 2,   // starts with the banner of the first wave
    TEAMS = 4,    // the player's pets also fight in waves
    PRELOAD = 8,  // loads the later waves at the start
  };
  static constexpr int NO_WAVE_NUMBER = -1;  // result of maxWave() for endless battles

  // Returns the description of a battle type. Treats unknown types as battles between two players.
  static const BattleKind& of(int type);

  bool has(Trait trait) const { return traits & trait; }
  // Returns true if added pets join the battle at the start of the next wave.
  bool comesInWaves() const { return waves != Waves::one; }
  // Returns the number of waves, NO_WAVE_NUMBER if there is no last one, or 0 if it is unknown.
  int maxWave(const BattleDefinition& definition) const;

  int type;
  // Looks up the battle in the catalogues. `message` is the message that starts the battle.
  BattleDefinition (*find)(const ServerObject& message);
  Waves waves;
  Victory victory;
  // The team that fights and receives the experience, as a PetTeam constant.
  int team;
  int traits = 0;
  const char* participation = nullptr;  // analytics event, or null
};
