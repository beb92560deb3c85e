#pragma once

#include <deque>
#include <string>

#include "ui/game/GameSprite.h"
#include "ui/utility/ScrolledText.h"

// The log of a battle. It is detached from the display while it is closed.
class BattleLog : public GameSprite {
 public:
  static constexpr int MAX_LINES = 150;  // number of older lines to keep

  BattleLog();

  void addText(std::string html) { text_.addLine(std::move(html)); }
  const std::deque<std::string>& lines() const { return text_.lines(); }

 private:
  ScrolledText& text_;
};

// Shows which of the player's teams is fighting.
class PlayerWaves : public Sprite {
 public:
  explicit PlayerWaves(int maxWave);

  int maxWave() const { return maxWave_; }
  int currWave() const { return currWave_; }
  void setCurrWave(int wave);

 private:
  const int maxWave_;
  int currWave_ = 1;
};

// A banner that announces a wave or the player's turn.
class BattleNotification : public GameSprite {
 public:
  BattleNotification();

  void show(const std::string& text, double fadeSeconds = 1.25);
  void hide();
};
