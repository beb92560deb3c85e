#include "ui/shop/StopWatchCounter.h"

#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/TextField.h"
#include "ui/utility/CountDownTimer.h"

StopWatchCounter::StopWatchCounter(int seconds)
    : countdown_(make<CountDownTimer>(nullptr, Util::prettyTimeFormat)) {
  constexpr int twoDays = 172'800;
  Art::fill(*this, "StopWatchCounter");
  countdown_->setTextField(&child<TextField>("timeTxt"));
  countdown_->setCountDown(seconds);
  if (seconds >= twoDays) countdown_->stop();
}

StopWatchCounter::~StopWatchCounter() = default;

int StopWatchCounter::timeRemaining() const { return toInt(countdown_->remaining()); }
