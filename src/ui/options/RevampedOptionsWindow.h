#pragma once

#include "ui/basicwindow/BasicWindow.h"

class Slider;

// The player's settings on this device. Each change counts and is kept at once.
class OptionsWindow : public GameSprite {
 public:
  // Where it was opened.
  enum Type { TYPE_LANDING, TYPE_MENU, TYPE_BATTLE };

  explicit OptionsWindow(Type type);

  // Not in TYPE_MENU. In a battle its caption and its click are the battle screen's.
  StateButton& supportBtn() const { return child<StateButton>("supportBtn"); }

 private:
  void addVolumes();
  void addGraphics();
  void addCheckBoxes(Type type);
  void addButtons(Type type);

  Ref<Slider> music_, sound_;
};

class RevampedOptionsWindow : public BasicWindow {
 public:
  explicit RevampedOptionsWindow(OptionsWindow::Type type);

  OptionsWindow& optionsWindow() const { return *options_; }

 private:
  const Ref<OptionsWindow> options_;
};
