#pragma once

#include "dalcs/DataAccess.h"
#include "model/mail/InboxMessageData.h"
#include "ui/basicwindow/BasicWindow.h"

class ServerContent;
class RowList;

// The inbox. Requests the list of messages when it opens and after each change.
class MailWindow : public BasicWindow {
 public:
  MailWindow();

  void refresh(bool keepScrollPosition = false, AskOptions options = {});
  static void refreshOpen(bool keepScrollPosition, AskOptions options = {});

  // Returns true if any message is unread.
  static bool determineVisibilityOfIndicator(const InboxMessageData::List& messages);
  static void showIndicator(bool on);

 private:
  void setMail(InboxMessageData::List messages);

  RowList* list_;
  ServerContent* serverContent_;
  bool keepScrollPosition_ = false;
};
