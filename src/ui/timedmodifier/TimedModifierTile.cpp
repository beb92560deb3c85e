/*
 * Counts down an active boost on a tile, checking once a second whether it has run out.
 */
#include "ui/timedmodifier/TimedModifierTile.h"

#include "model/item/TimedModifierBook.h"
#include "ui/dialog/DialogManager.h"

TimedModifierTile::TimedModifierTile(Record<TimedModifierData> boost)
    : boost_(std::move(boost)), timer_(Timer::every(1000, this, [this] { update(); })) {
  setAsset(boost_->timedModifierRef()->icon());
  update();
}

void TimedModifierTile::update() {
  if (boost_->isActive())
    return setTime(boost_->getMillisecondsRemaining(), boost_->timedModifierRef()->milliseconds());
  // Without this, the next tick would dispatch `change` again.
  timer_->stop();
  dispatch(event::change);
}

void TimedModifierTile::onClick() { DialogManager::showItem(boost_->timedModifierRef()); }
