#pragma once

#include "dalcs/DataAccess.h"
#include "model/mail/InboxMessageData.h"
#include "ui/basicwindow/BasicWindow.h"

class ServerContent;
class RowList;

// The inbox. It asks the server for the list when it opens and whenever a message has changed.
class MailWindow : public BasicWindow {
 public:
  MailWindow();

  void refresh(bool keepScrollPosition = false, AskOptions options = {});
  // The same for the one that is open, if there is one.
  static void refreshOpen(bool keepScrollPosition, AskOptions options = {});

  // The badge of the main screen's mail icon.
  static bool determineVisibilityOfIndicator(const InboxMessageData::List& messages);
  static void showIndicator(bool on);

 private:
  void setMail(InboxMessageData::List messages);

  RowList* list_;
  ServerContent* serverContent_;
  bool keepScrollPosition_ = false;
};
