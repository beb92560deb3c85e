/*
 * Builds the waiting window and runs the time limit for the server's answer.
 */
#include "ui/dialog/LoadingWindow.h"

#include "plugins/ServerPlugin.h"
#include "runtime/art/Art.h"
#include "ui/utility/Effects.h"

LoadingWindow::LoadingWindow() {
  standAtCenter();
  addBG();
  add(Art::create("LoadingCircle"));
  Util::fadeInAfterMoment(this);
}

void LoadingWindow::setTimeout() {
  if (timeout_) return timeout_->restart();
  timeout_ = Timer::once(ServerPlugin::TIMEOUT, this, [this] {
    // A window that has been hidden or replaced no longer counts as waiting.
    if (this == shared()) ServerPlugin::timeOut();
  });
}

Ref<LoadingWindow>& LoadingWindow::shared() {
  static auto* window = new Ref<LoadingWindow>;
  return *window;
}
