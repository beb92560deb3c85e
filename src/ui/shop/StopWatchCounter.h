#pragma once

#include "ui/game/GameSprite.h"

class CountDownTimer;

// Shows the remaining time of an offer. Only counts down if less than two days are left.
class StopWatchCounter : public GameSprite {
 public:
  explicit StopWatchCounter(int seconds);
  ~StopWatchCounter() override;

  int timeRemaining() const;

 private:
  const Ref<CountDownTimer> countdown_;
};
