#pragma once

#include <functional>

#include "ui/dialog/DialogManager.h"

// Shows the loading window until the returned function is called with the answer. That function
// also calls `done` if the owner still exists. The caller must make sure that the returned function
// is always called, because this loading window has no time limit. For requests to the game server,
// use ask() instead.
template <class Answer>
std::function<void(Answer&)> behindLoading(const Object* owner, std::function<void(Answer&)> done) {
  DialogManager::showLoadingWithoutTimeout();
  return [owner = Bond(owner), done = std::move(done)](Answer& answer) {
    DialogManager::hideLoading();
    if (owner.alive()) done(answer);
  };
}
