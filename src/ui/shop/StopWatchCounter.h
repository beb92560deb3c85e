#pragma once

#include "ui/game/GameSprite.h"

class CountDownTimer;

// The time that an offer has left, beside a stopwatch. Two days and more stand still.
class StopWatchCounter : public GameSprite {
 public:
  explicit StopWatchCounter(int seconds);
  ~StopWatchCounter() override;

  int timeRemaining() const;

 private:
  const Ref<CountDownTimer> countdown_;
};
