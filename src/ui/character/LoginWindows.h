#pragma once

#include <vector>

#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "ui/basicwindow/BasicWindow.h"

class DALCEvent;

// A form with text fields and a main button. Pressing Enter in a field submits it.
class AccountForm : public GameSprite {
 protected:
  AccountForm(const char* symbol, const char* button, const std::vector<const char*>& fields);

  TextField& field(const char* name) const { return child<TextField>(name); }
  std::string value(const char* name) const { return field(name).text(); }
  virtual void submit() = 0;

  // Sets which characters the player may type into a field. restrictPassword() also hides them.
  void restrict(const char* name, const char* characters);
  void restrictPassword(const char* name);

 private:
  void selectFirstEmpty(const std::vector<const char*>& fields);
};

// Logs in with an e-mail address and a password. If both have been saved, the login starts
// automatically.
class CharacterLoginWindow : public AccountForm {
 public:
  CharacterLoginWindow();
  void remove() override;

 private:
  void created() override;
  void submit() override;
  void onRefused(const DALCEvent& reply);
  void showCreation();

  Weak<BasicWindow> creation_;
};

class RevampedCharacterLoginWindow : public BasicWindow {
 public:
  RevampedCharacterLoginWindow();
};

class CharacterCreateWindow : public AccountForm {
 public:
  CharacterCreateWindow();

 private:
  std::string problem() const;  // error message, empty if the input is valid
  void submit() override;
};

class RevampedCharacterCreateWindow : public BasicWindow {
 public:
  RevampedCharacterCreateWindow();
};

// Adds a full-screen picture behind a window that opens before the main screen. The window must be
// centred on the screen.
void addLoginBackground(Sprite& window);
