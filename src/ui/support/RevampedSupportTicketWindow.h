#pragma once

#include "runtime/net/WebRequest.h"
#include "ui/basicwindow/BasicWindow.h"

// A form for support tickets. The ticket is sent to the game's website, so the form also works
// before login. Dispatches `complete` after a success.
class SupportTicketWindowContent : public GameSprite {
 public:
  enum { TYPE_OTHER, TYPE_TRANSFER, TYPE_PURCHASE, MAX_TYPE = TYPE_PURCHASE };
  static std::string getTypeName(int type);

  explicit SupportTicketWindowContent(int type);
  void sendTicket();

 private:
  TextField& field(const char* name) const { return child<TextField>(name); }
  void fillFields();
  WebRequest::Form createForm() const;
  void onReply(const WebReply& reply);

  const int type_;
};

class RevampedSupportTicketWindow : public BasicWindow {
 public:
  explicit RevampedSupportTicketWindow(int type = SupportTicketWindowContent::TYPE_OTHER);
};
