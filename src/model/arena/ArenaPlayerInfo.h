#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "es/ServerObject.h"
#include "runtime/core/Object.h"

class PetData;

// Somebody whose team the player may fight in the arena.
struct ArenaOpponentInfo {
  enum Difficulty { DIFFICULTY_EASY, DIFFICULTY_MEDIUM, DIFFICULTY_HARD };

  int charID = 0;
  std::string name;
  std::vector<Ref<PetData>> pets;  // copies that are no pets of the player
  int powerLevel = 0;

  static ArenaOpponentInfo fromEsob(const ServerObject& object);
  static std::vector<ArenaOpponentInfo> fromEsobList(const ServerObject& answer);

  // For a team of that power: a fifth of it more or less makes the difference.
  Difficulty difficultyFor(int teamPower) const;
  double pointsFor(int teamPower, double multiplier) const;  // that beating them brings
};

// How the player stands in one arena.
class ArenaPlayerInfo {
 public:
  // None when the answer holds no arena.
  static std::shared_ptr<ArenaPlayerInfo> fromEsob(const ServerObject& answer);

  int points = 0, streak = 0;
  int repick = 0;  // how often the player has asked for other opponents
  double multiplier = 1;
  std::vector<ArenaOpponentInfo> opponents;

  bool hasOpponents() const { return !opponents.empty(); }
  // Until when a pet rests, in seconds of the server's clock; 0 when it does not.
  double getCooldownEndTime(int petUID) const;
  void resetCooldownEndTime(int petUID) { cooldowns_.erase(petUID); }

 private:
  std::map<int, double> cooldowns_;
};
