#include "ui/dialog/LoadingWindow.h"

#include "plugins/ServerPlugin.h"
#include "runtime/art/Art.h"

LoadingWindow::LoadingWindow(bool armTimeout) {
  standAtCenter();
  addBG();
  add(Art::create("LoadingCircle"));
  if (armTimeout) setTimeout();
}

void LoadingWindow::setTimeout() { ServerPlugin::startTimeoutTimer(); }
