#pragma once

#include "ui/game/GameSprite.h"

// Base class of the victory and defeat windows, with one button to continue and one to go to the
// home page.
class ResultWindow : public GameSprite {
 public:
  void hideHome() { child("homeBtn").setVisible(false); }
  void close();

 protected:
  ResultWindow(const char* symbol, const char* sound);
  virtual void onClosing() {}

  bool canComplete_ = true;  // whether the buttons respond

 private:
  void onNextClick();
  void onHomeClick();
};
