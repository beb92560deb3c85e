#pragma once

#include "ui/basicwindow/BasicWindow.h"

// The settings of this device. Changes take effect and are saved immediately.
class OptionsWindow : public GameSprite {
 public:
  // The screen from which the window was opened.
  enum Type { TYPE_LANDING, TYPE_MENU, TYPE_BATTLE };

  explicit OptionsWindow(Type type);

  // The button doesn't exist in TYPE_MENU. In TYPE_BATTLE, the battle screen sets its caption and
  // handles its clicks.
  StateButton& supportBtn() const { return child<StateButton>("supportBtn"); }

 private:
  void addVolumes();
  void addGraphics();
  void addCheckBoxes(Type type);
  void addFullscreen();
  void addButtons(Type type);
};

class RevampedOptionsWindow : public BasicWindow {
 public:
  explicit RevampedOptionsWindow(OptionsWindow::Type type);

  OptionsWindow& optionsWindow() const { return *options_; }

 private:
  const Ref<OptionsWindow> options_;
};
