#pragma once

#include <any>
#include <string>

#include "ui/basicwindow/BasicWindow.h"

// The player's answers to a dialog.
namespace DialogEvent {
inline constexpr Name DIALOG_CLOSE{"DIALOG_CLOSE"}, DIALOG_YES{"DIALOG_YES"},
    DIALOG_NO{"DIALOG_NO"};
}

// The standard dialog: a message with one button, or a question with two. Dispatches the player's
// answer and closes.
class RevampedDialogWindow : public BasicWindow {
 public:
  enum Type { TYPE_OK = 1, TYPE_YES_NO = 2 };

  // If `closeApp` is true, dismissing the dialog exits the program. If `closeWindow` is false, the
  // dialog stays open until its owner removes it.
  RevampedDialogWindow(Type type, const std::string& title, const std::string& body,
                       std::any data = {}, bool closeApp = false, bool closeWindow = true);

  const std::any& data() const { return data_; }
  StateButton& yesBtn() const { return *yes_; }
  StateButton& noBtn() const { return *no_; }
  // Returns the button below a message, not the close button of the frame.
  StateButton& closeBtn() const { return *ok_; }

  // Shows the close button of the frame, which acts like the back key.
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
