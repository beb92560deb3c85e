#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Shows frequently asked questions by topic, with one answer open at a time. The questions are
// loaded from the content host each time, so they can change without a new release.
class RevampedSupportFAQWindow : public BasicWindow {
 public:
  RevampedSupportFAQWindow();
};
