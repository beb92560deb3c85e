#pragma once

#include "ui/basicwindow/BasicWindow.h"

// The questions that players often ask, by topic, with one answer open at a time. They are fetched
// from the content host each time, so that they can change without a release.
class RevampedSupportFAQWindow : public BasicWindow {
 public:
  RevampedSupportFAQWindow();
};
