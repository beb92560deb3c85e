#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "es/ServerObject.h"
#include "runtime/core/Object.h"

class PetData;

// A player whose team can be fought in the arena.
struct ArenaOpponentInfo {
  enum Difficulty { DIFFICULTY_EASY, DIFFICULTY_MEDIUM, DIFFICULTY_HARD };

  int charID = 0;
  std::string name;
  std::vector<Ref<PetData>> pets;  // copies of the opponent's pets
  int powerLevel = 0;

  static ArenaOpponentInfo fromEsob(const ServerObject& object);
  static std::vector<ArenaOpponentInfo> fromEsobList(const ServerObject& answer);

  // Returns the difficulty of beating this opponent. It is medium if the power of the teams differs
  // by less than 20%.
  Difficulty difficultyFor(int teamPower) const;
  double pointsFor(int teamPower, double multiplier) const;  // points for a victory
};

// The player's progress in an arena event.
class ArenaPlayerInfo {
 public:
  // Returns null if the answer contains no arena data.
  static std::shared_ptr<ArenaPlayerInfo> fromEsob(const ServerObject& answer);

  int points = 0, streak = 0;
  int repick = 0;  // number of times the player asked for other opponents
  double multiplier = 1;
  std::vector<ArenaOpponentInfo> opponents;

  bool hasOpponents() const { return !opponents.empty(); }
  // Returns the end of the pet's cooldown in seconds since 1970, or 0 if it has none.
  double getCooldownEndTime(int petUID) const;
  void resetCooldownEndTime(int petUID) { cooldowns_.erase(petUID); }

 private:
  std::map<int, double> cooldowns_;
};
