#pragma once

#include "dalcs/DataAccess.h"
#include "model/mail/InboxMessageData.h"
#include "ui/basicwindow/BasicWindow.h"

// One message of the inbox, with the one or two buttons that its type asks for.
class SpecificInboxMessageWindow : public BasicWindow {
 public:
  explicit SpecificInboxMessageWindow(std::shared_ptr<InboxMessageData> message);

 private:
  using Action = void (SpecificInboxMessageWindow::*)();
  struct Choice {
    const char* caption = nullptr;  // none for a button that is not there
    Action action = nullptr;
  };

  std::pair<Choice, Choice> choices() const;  // the green button and the red one
  void showButtons();

  void claim();
  void accept() { answer(true); }
  void decline() { answer(false); }
  void answer(bool accept);
  void onClaimed(DALCEvent& reply);
  void onRefused(DALCEvent& reply);
  void goNow();
  void readMore();
  void openSupport();
  void deleteMessage();

  const std::shared_ptr<InboxMessageData> message_;
};
