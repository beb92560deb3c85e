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

  enum Scroll { KEEP_POSITION, SCROLL_TO_TOP };
  // `options` mustn't contain `failed`, because the inbox uses it itself.
  void refresh(Scroll scroll = SCROLL_TO_TOP, AskOptions options = {});
  // Does nothing if the inbox isn't open.
  static void refreshOpen(Scroll scroll, AskOptions options = {});

  // Returns true if any message is unread.
  static bool determineVisibilityOfIndicator(const InboxMessageData::List& messages);
  static void showIndicator(bool on);

 private:
  void setMail(InboxMessageData::List messages);

  RowList* list_;
  ServerContent* serverContent_;
  Scroll scroll_ = SCROLL_TO_TOP;
};
