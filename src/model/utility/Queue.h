#pragma once

#include <deque>
#include <functional>

#include "runtime/core/Dispatcher.h"

// A step in a queue. The next step starts `duration` seconds later.
struct QueueObject {
  std::function<void()> func;
  double duration = 0;
};

// Runs steps one after another. Dispatches event::complete when the last step has finished. If a
// step throws, the error is reported and the queue continues.
class Queue : public Dispatcher {
 public:
  // Starts immediately if any steps are given.
  explicit Queue(std::deque<QueueObject> steps = {});

  void insert(QueueObject step, bool start = false);
  // Starts the next step, unless a step is running or the queue is paused.
  void startMovement();
  void clear() { movementQueue_.clear(); }  // doesn't interrupt the current step

  bool paused() const { return paused_; }
  void setPaused(bool paused);  // doesn't interrupt the current step
  bool isEmpty() const { return movementQueue_.empty(); }
  const std::deque<QueueObject>& movementQueue() const { return movementQueue_; }
  bool movementInProgress() const { return movementInProgress_; }

 private:
  void runNextStep();
  void endStep();

  std::deque<QueueObject> movementQueue_;
  bool movementInProgress_ = false, paused_ = false;
};
