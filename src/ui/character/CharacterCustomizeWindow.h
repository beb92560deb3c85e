#pragma once

#include "ui/character/LoginWindows.h"

// Asks a new player for their name. It raises `select` when the server has taken one.
class CharacterCustomizeWindow : public AccountForm {
 public:
  CharacterCustomizeWindow();

 private:
  void submit() override;

  bool taken_ = false;  // the server has a name
};

// It can't be closed, and goes when the tutorial moves on.
class RevampedCharacterCustomizeWindow : public BasicWindow {
 public:
  RevampedCharacterCustomizeWindow();
};
