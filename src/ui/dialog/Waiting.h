#pragma once

#include <functional>

#include "ui/dialog/DialogManager.h"

// For waiting on anything but the game server, which has ask(). Shows the loading window and gives
// the function to call with the answer. That hides the window again whatever has become of the
// owner, and calls `done` if it is still there. Whoever answers has to keep a time-out of its own.
template <class Answer>
std::function<void(Answer&)> behindLoading(const Object* owner, std::function<void(Answer&)> done) {
  DialogManager::showLoading(false);
  return [owner = Bond(owner), done = std::move(done)](Answer& answer) {
    DialogManager::hideLoading();
    if (owner.alive()) done(answer);
  };
}
