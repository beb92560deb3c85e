#pragma once

#include <functional>

#include "ui/dialog/DialogManager.h"

// Shows the loading window, and returns the function to call with the answer. That function hides
// the window, and calls `done` if the owner still exists. The caller needs its own time limit. For
// requests to the game server, use ask() instead.
template <class Answer>
std::function<void(Answer&)> behindLoading(const Object* owner, std::function<void(Answer&)> done) {
  DialogManager::showLoading(false);
  return [owner = Bond(owner), done = std::move(done)](Answer& answer) {
    DialogManager::hideLoading();
    if (owner.alive()) done(answer);
  };
}
