#include "ui/dialog/LoadingWindow.h"

#include "plugins/ServerPlugin.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"

LoadingWindow::LoadingWindow(bool armTimeout) {
  standAtCenter();
  addBG();
  add(Art::create("LoadingCircle"));
  if (armTimeout) setTimeout();
}

void LoadingWindow::setTimeout() {
  if (patience_) patience_->restart();
  ServerPlugin::startTimeoutTimer();
}

void LoadingWindow::showForRequest() {
  DialogManager::showLoading();
  LoadingWindow* window = shared();
  if (!window || window->patience_) return;
  window->patience_ = Timer::once(ServerPlugin::TIMEOUT, window, [window] {
    if (window == shared()) ServerPlugin::timeOut();
  });
}

Ref<LoadingWindow>& LoadingWindow::shared() {
  static auto* window = new Ref<LoadingWindow>;
  return *window;
}
