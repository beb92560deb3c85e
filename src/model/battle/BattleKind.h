#pragma once

#include "es/ServerObject.h"
#include "model/battle/BattleType.h"
#include "model/book/BaseBook.h"

class BattleRef;
class EventRef;
class IBattleAsset;
class ZoneNodeBattleRef;

// What a battle is fought for. Each is none where its kind has none, or the catalogues lack it.
struct BattleDefinition {
  Record<BattleRef> battle = {};  // the enemies, wave by wave
  Record<EventRef> event = {};
  Record<IBattleAsset> scenery = {};

  const ZoneNodeBattleRef* nodeBattle() const;  // in the campaign
};

// All that differs from one type of battle to the next.
struct BattleKind {
  enum class Waves { one, counted, endless };
  enum class Victory { noWindow, window, node, raid, arena };
  enum Trait {
    POINTS = 1,   // shows the points that the player's side has made
    BANNER = 2,   // opens with the banner of the first wave
    TEAMS = 4,    // the player's pets come in waves too
    PRELOAD = 8,  // the later waves are loaded from the start
  };
  static constexpr int NO_WAVE_NUMBER = -1;  // the last wave of an endless battle

  // A type that nobody knows is like a battle between two players.
  static const BattleKind& of(int type);

  bool has(Trait trait) const { return traits & trait; }
  // Pets that the server announces wait for the next wave.
  bool comesInWaves() const { return waves != Waves::one; }
  int maxWave(const BattleDefinition& definition) const;

  int type;
  // From the message with which the battle begins.
  BattleDefinition (*find)(const ServerObject& message);
  Waves waves;
  Victory victory;
  int team;  // of PetTeam: who fights, and shares the experience
  int traits = 0;
  const char* participation = nullptr;  // the analytics event of taking part
};
