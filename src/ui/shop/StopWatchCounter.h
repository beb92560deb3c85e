#pragma once

#include "ui/game/GameSprite.h"

class CountDownTimer;

// Shows the time that an offer has left. The time doesn't count down if it is two days or more.
class StopWatchCounter : public GameSprite {
 public:
  explicit StopWatchCounter(int seconds);
  ~StopWatchCounter() override;

  int timeRemaining() const;

 private:
  const Ref<CountDownTimer> countdown_;
};
