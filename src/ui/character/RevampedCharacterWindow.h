#pragma once

#include "ui/basicwindow/BasicWindow.h"

class ServiceRef;

// Changes the player's name, for a price that rises each time, and their public id, for free.
class RevampedCharacterWindow : public BasicWindow {
 public:
  static constexpr int INPUT_MAX_CHARS = 45;

  RevampedCharacterWindow();

 private:
  TextField& field(const char* name) const { return content().child<TextField>(name); }
  void askToRename();
  void rename(const ServiceRef& service, const std::string& name);
  void changeID();

  int earlierNames_ = 0;
};
