#include "ui/shop/StopWatchCounter.h"

#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/TextField.h"
#include "ui/utility/CountDownTimer.h"

StopWatchCounter::StopWatchCounter(int seconds)
    : countdown_(make<CountDownTimer>(nullptr, Util::prettyTimeFormat)) {
  Art::fill(*this, "StopWatchCounter");
  countdown_->setTextField(&child<TextField>("timeTxt"));
  countdown_->setCountDown(seconds);

  // Longer times are shown in whole days, so there is nothing to count down.
  constexpr int twoDays = 2 * 24 * 60 * 60;
  if (seconds >= twoDays) countdown_->stop();
}

StopWatchCounter::~StopWatchCounter() = default;

int StopWatchCounter::timeRemaining() const { return toInt(countdown_->remaining()); }
