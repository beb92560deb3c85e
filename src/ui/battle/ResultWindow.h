#pragma once

#include "ui/game/GameSprite.h"

// What the windows of victory and defeat have in common: one button that goes on, and one that goes
// home as well.
class ResultWindow : public GameSprite {
 public:
  void hideHome() { child("homeBtn").setVisible(false); }
  void close();

 protected:
  ResultWindow(const char* symbol, const char* sound);
  virtual void onClosing() {}

  bool canComplete_ = true;  // whether the buttons act
};
