#pragma once

#include "ui/basicwindow/BasicWindow.h"

class CheckBox;
class RevampedDropdown;
class Slider;

// The player's settings on this device. Each change counts and is kept at once.
class OptionsWindow : public GameSprite {
 public:
  // Where it was opened.
  enum Type { TYPE_LANDING, TYPE_MENU, TYPE_BATTLE };

  explicit OptionsWindow(Type type);

 private:
  void addVolumes();
  void addGraphics();
  void addCheckBoxes(Type type);

  Ref<Slider> music_, sound_;
  Ref<RevampedDropdown> graphics_;
};

class RevampedOptionsWindow : public BasicWindow {
 public:
  explicit RevampedOptionsWindow(OptionsWindow::Type type);
};
