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

// It goes when the tutorial moves on. Where the title screen offers other accounts, closing it
// leads back there; elsewhere it can't be closed.
class RevampedCharacterCustomizeWindow : public BasicWindow {
 public:
  RevampedCharacterCustomizeWindow();

 private:
  void closeWindow() override;
};
