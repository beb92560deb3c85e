#include "model/utility/Queue.h"

#include "runtime/core/Errors.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Events.h"

Queue::Queue(std::deque<QueueObject> steps) : movementQueue_(std::move(steps)) { startMovement(); }

void Queue::insert(QueueObject step, bool start) {
  movementQueue_.push_back(std::move(step));
  if (start) startMovement();
}

void Queue::startMovement() {
  // A step may remove the screen that owns this queue. `self` is then null at once, but the memory
  // stays valid until `keep` is gone.
  const KeepAlive keep;
  const Weak<Queue> self(this);

  while (!movementInProgress_ && !paused_ && !isEmpty()) {
    runNextStep();
    if (!self || movementInProgress_) return;

    if (isEmpty()) {
      dispatch(event::complete);
      return;
    }
  }
}

// Afterwards, `movementInProgress_` says whether the step takes some time.
void Queue::runNextStep() {
  const QueueObject step = std::move(movementQueue_.front());
  movementQueue_.pop_front();

  const Weak<Queue> self(this);
  movementInProgress_ = true;
  guarded(step.func);
  if (!self) return;

  movementInProgress_ = step.duration > 0;
  if (movementInProgress_) Loop::later(step.duration, this, [this] { endStep(); });
}

void Queue::endStep() {
  movementInProgress_ = false;
  if (isEmpty())
    dispatch(event::complete);
  else
    startMovement();
}

void Queue::setPaused(bool paused) {
  if (paused == paused_) return;
  paused_ = paused;
  if (!paused) startMovement();
}
