#pragma once

#include "ui/character/LoginWindows.h"

// Asks a new player for a name. Dispatches `select` once the server has accepted it.
class CharacterCustomizeWindow : public AccountForm {
 public:
  CharacterCustomizeWindow();

 private:
  void submit() override;
  void sendName(const std::string& name);

  bool nameAccepted_ = false;
};

// The player can't close this window without choosing a name.
class RevampedCharacterCustomizeWindow : public BasicWindow {
 public:
  RevampedCharacterCustomizeWindow();
};
