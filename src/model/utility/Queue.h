#pragma once

#include <deque>
#include <functional>

#include "runtime/core/Dispatcher.h"

// One step of a queue, and how many seconds the next one waits after it began.
struct QueueObject {
  std::function<void()> func;
  double duration = 0;
};

// Runs steps one after another. It raises event::complete when the last one's time has passed. A
// step that fails is reported and does not hold up the others.
class Queue : public Dispatcher {
 public:
  // Steps that are given at once begin at once.
  explicit Queue(std::deque<QueueObject> steps = {});

  void insert(QueueObject step, bool start = false);
  // Begins the first waiting step unless one is running or the queue is paused.
  void startMovement();
  void clear() { movementQueue_.clear(); }  // the running step still takes its time

  bool paused() const { return paused_; }
  void setPaused(bool paused);  // lets the running step end
  bool isEmpty() const { return movementQueue_.empty(); }
  const std::deque<QueueObject>& movementQueue() const { return movementQueue_; }
  bool movementInProgress() const { return movementInProgress_; }

 private:
  void endStep();

  std::deque<QueueObject> movementQueue_;
  bool movementInProgress_ = false, paused_ = false;
};
