#pragma once

#include "dalcs/DataAccess.h"
#include "model/mail/InboxMessageData.h"
#include "ui/basicwindow/BasicWindow.h"

// Shows a message from the inbox, with one or two buttons that depend on its type.
class SpecificInboxMessageWindow : public BasicWindow {
 public:
  explicit SpecificInboxMessageWindow(std::shared_ptr<InboxMessageData> message);

 private:
  using Action = void (SpecificInboxMessageWindow::*)();
  struct Choice {
    const char* caption = nullptr;  // null if there is no button
    Action action = nullptr;
  };

  struct Choices {
    Choice green{}, red{};
  };
  Choices choices() const;
  void showButtons();
  void showButton(StateButton& button, const Choice& choice);

  void claim();
  void accept() { answerInvitation(true); }
  void decline() { answerInvitation(false); }
  void answerInvitation(bool accept);
  void onClaimed(DALCEvent& reply);
  void onRefused(DALCEvent& reply);
  void goNow();
  void goToPage(int page);
  void readMore();
  void openSupport();
  void deleteMessage();

  const std::shared_ptr<InboxMessageData> message_;
};
