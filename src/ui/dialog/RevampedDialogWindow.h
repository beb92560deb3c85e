#pragma once

#include <any>
#include <string>

#include "ui/basicwindow/BasicWindow.h"

// What the player answered.
namespace DialogEvent {
inline constexpr Name DIALOG_CLOSE{"DIALOG_CLOSE"}, DIALOG_YES{"DIALOG_YES"},
    DIALOG_NO{"DIALOG_NO"};
}

// The standard message (one button) or question (two buttons). It raises the answer and closes.
class RevampedDialogWindow : public BasicWindow {
 public:
  enum Type { TYPE_OK = 1, TYPE_YES_NO = 2 };

  // With closeApp, dismissing it ends the application. Without closeWindow it stays open until its
  // owner removes it.
  RevampedDialogWindow(Type type, const std::string& title, const std::string& body,
                       std::any data = {}, bool closeApp = false, bool closeWindow = true);

  const std::any& data() const { return data_; }
  StateButton& yesBtn() const { return *yes_; }
  StateButton& noBtn() const { return *no_; }
  StateButton& closeBtn() const { return *ok_; }  // of a message; the frame shows none of its own

  // For a question whose buttons both do something: the cross does what the back key does.
  void showCloseButton();

 protected:
  void closeWindow() override;

 private:
  void answer(Name event);

  Type type_;
  std::any data_;
  bool closeApp_, closeWindow_;
  Ref<StateButton> yes_, no_, ok_;
};
