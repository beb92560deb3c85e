#pragma once

#include <vector>

#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "ui/basicwindow/BasicWindow.h"

// A form of text fields with a main button: Enter in any field presses it, Tab goes on to the next.
class AccountForm : public GameSprite {
 protected:
  AccountForm(const char* symbol, const char* button, const std::vector<const char*>& fields);

  TextField& field(const char* name) const { return child<TextField>(name); }
  std::string value(const char* name) const { return field(name).text(); }
  virtual void submit() = 0;

  void restrict(const char* name, const char* characters, bool hidden);
};

// Logs in by e-mail. A remembered log-in is used at once.
class CharacterLoginWindow : public AccountForm {
 public:
  CharacterLoginWindow();
  void remove() override;

 private:
  void created() override;
  void submit() override;
  void showCreation();

  Weak<BasicWindow> creation_;
};

class RevampedCharacterLoginWindow : public BasicWindow {
 public:
  RevampedCharacterLoginWindow();
};

// Creates an account.
class CharacterCreateWindow : public AccountForm {
 public:
  CharacterCreateWindow();

 private:
  std::string problem() const;  // what is missing or wrong; empty when all is well
  void submit() override;
};

class RevampedCharacterCreateWindow : public BasicWindow {
 public:
  RevampedCharacterCreateWindow();
};

// For what stands in the middle of the screen before the main screen does: a picture of the game,
// darkened by a window's own shade.
void addLoginBackground(Sprite& window);
