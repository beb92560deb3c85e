#pragma once

#include <optional>

#include "es/ServerObject.h"
#include "ui/game/GameSprite.h"

class ArenaVictoryData;
class BattlePlayer;
class BattleScreen;
class RevampedVictoryWindow;

// The end of a battle: who has won, what the player's record gains by it, and the windows that tell
// of it. When the last of them closes, the battle screen completes.
class BattleOutcome : public Object {
 public:
  // The window after the victory window of an arena battle, which raises `close`. The arena sets
  // it.
  static inline std::function<Ref<GameSprite>(const ArenaVictoryData&)> arenaVictoryWindow;

  explicit BattleOutcome(BattleScreen& screen) : screen_(screen) {}

  void concede() { conceded_ = true; }
  void onComplete(const BattlePlayer* winner);
  // When they arrive, long before they are replayed: a total that the server names next has them in
  // it.
  void takeResults(const ServerObject& results);
  void onResults(const ServerObject& results);

  bool battleComplete() const { return complete_; }
  bool conceded() const { return conceded_; }
  bool defeated() const { return defeated_; }

  // For a victory whose window has not come: whether it is overdue, and another try at it. That
  // counts nothing twice, and is false when there is nothing to show.
  bool windowShouldBeCreated() const;
  bool createVictoryScreen(bool bossDelay = true);

 private:
  void showDefeat();
  void countNodeVictory();
  void completeBattleWithVictoryScreen();
  RevampedVictoryWindow& generateVictoryWindow(int stars);
  void onArenaVictoryClose();
  void watch(GameSprite& window, Name closed);

  BattleScreen& screen_;  // outlives its bonds
  bool complete_ = false, conceded_ = false, defeated_ = false;
  bool credited_ = false, victoryFinished_ = false, expSplit_ = false;
  std::optional<ServerObject> results_;
  double windowCreateTime_ = 0;
};
