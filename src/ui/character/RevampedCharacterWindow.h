#pragma once

#include "ui/basicwindow/BasicWindow.h"

class ServiceRef;

// Lets the player change their name, which costs more each time, and their public id, which is
// free.
class RevampedCharacterWindow : public BasicWindow {
 public:
  static constexpr int INPUT_MAX_CHARS = 45;

  RevampedCharacterWindow();

 private:
  TextField& field(const char* name) const { return content().child<TextField>(name); }
  void fillField(const char* name, const std::string& text);
  void askToRename();
  void rename(const ServiceRef& service, const std::string& name);
  void onRenamed();
  void changeID();

  int earlierNames_ = 0;
};
