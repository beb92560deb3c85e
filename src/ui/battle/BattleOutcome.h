#pragma once

#include <optional>

#include "es/ServerObject.h"
#include "ui/game/GameSprite.h"

class ArenaVictoryData;
class BattlePlayer;
class BattleScreen;
class RevampedVictoryWindow;

// Options for BattleOutcome::createVictoryScreen().
struct VictoryTiming {
  bool bossDelay = true;  // first gives a fallen boss some time
};

// Handles the end of a battle. Adds the rewards to the player's record, shows the result windows,
// and finally completes the battle screen.
class BattleOutcome : public Object {
 public:
  // Creates the window shown after the victory window of an arena battle. The arena sets this
  // function at startup.
  static inline std::function<Ref<GameSprite>(const ArenaVictoryData&)> arenaVictoryWindow;

  explicit BattleOutcome(BattleScreen& screen) : screen_(screen) {}

  void concede() { conceded_ = true; }
  void onComplete(const BattlePlayer* winner);
  // Adds the rewards to the player's record. Call it as soon as the results arrive, because later
  // updates from the server already include the rewards.
  void takeResults(const ServerObject& results);
  void onResults(const ServerObject& results);

  bool battleComplete() const { return complete_; }
  bool conceded() const { return conceded_; }
  bool defeated() const { return defeated_; }

  // True if the victory window hasn't been requested in the last three seconds.
  bool windowShouldBeCreated() const;
  // Shows the victory window. Returns false if there is nothing to show.
  bool createVictoryScreen(VictoryTiming timing = {});

 private:
  void stopBattle();
  void onWinnerKnown(const BattlePlayer& winner);
  void showDefeat();
  void onInvalidResults(bool refused);
  void showVictory();
  void showArenaVictory();
  void recordNodeVictory();
  void recordStars(int stars);
  void completeBattleWithVictoryScreen();
  RevampedVictoryWindow& generateVictoryWindow(int stars);
  int takeExpForPets(int exp);
  void onArenaVictoryClose();
  void completeAfter(GameSprite& window, Name closed);

  BattleScreen& screen_;  // outlives all callbacks of this object
  bool complete_ = false, conceded_ = false, defeated_ = false;
  bool credited_ = false;       // the rewards are in the player's record
  bool starsRecorded_ = false;  // the stars are in the player's record
  bool expSplit_ = false;       // the pets have received the experience
  std::optional<ServerObject> results_;
  double windowCreateTime_ = 0;
};
