#pragma once

#include <any>
#include <string>

#include "ui/basicwindow/BasicWindow.h"

// The player's answers to a dialog.
namespace DialogEvent {
inline constexpr Name DIALOG_CLOSE{"DIALOG_CLOSE"}, DIALOG_YES{"DIALOG_YES"},
    DIALOG_NO{"DIALOG_NO"};
}

struct RevampedDialogOptions {
  std::any data = {};       // for the caller
  bool closeApp = false;    // dismissing the dialog exits the program
  bool closeWindow = true;  // otherwise, the dialog stays open until its owner removes it
};

// The standard dialog: a message with one button, or a question with two. Dispatches the player's
// answer and closes.
class RevampedDialogWindow : public BasicWindow {
 public:
  enum Type { TYPE_OK = 1, TYPE_YES_NO = 2 };

  RevampedDialogWindow(Type type, const std::string& title, const std::string& body,
                       RevampedDialogOptions options = {});

  const std::any& data() const { return options_.data; }
  StateButton& yesBtn() const { return *yes_; }
  StateButton& noBtn() const { return *no_; }
  // Returns the button below a message, not the close button of the frame.
  StateButton& closeBtn() const { return *ok_; }

  // Shows the close button of the frame, which acts like the back key.
  void showCloseButton();

 protected:
  void closeWindow() override;

 private:
  Ref<StateButton> makeButton(Sprite& artwork, const char* name, const char* caption, Name event);
  void answer(Name event);

  const Type type_;
  const RevampedDialogOptions options_;
  Ref<StateButton> yes_, no_, ok_;
};
