#pragma once

#include <functional>

#include "ui/dialog/DialogManager.h"

// Shows the loading window while waiting for anything except the game server, for which there is
// ask(). Call the returned function with the answer. It hides the loading window, and calls `done`
// if the owner still exists. There is no time limit, so the caller needs its own.
template <class Answer>
std::function<void(Answer&)> behindLoading(const Object* owner, std::function<void(Answer&)> done) {
  DialogManager::showLoading(false);
  return [owner = Bond(owner), done = std::move(done)](Answer& answer) {
    DialogManager::hideLoading();
    if (owner.alive()) done(answer);
  };
}
