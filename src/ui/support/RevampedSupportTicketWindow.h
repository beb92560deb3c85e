#pragma once

#include "ui/basicwindow/BasicWindow.h"

struct WebReply;

// The form of a ticket. It goes to the game's web site, so it works before the log-in too, and
// raises `complete` when that has taken it. What was typed stays after every failure.
class SupportTicketWindowContent : public GameSprite {
 public:
  enum { TYPE_OTHER, TYPE_TRANSFER, TYPE_PURCHASE, MAX_TYPE = TYPE_PURCHASE };
  static std::string getTypeName(int type);

  explicit SupportTicketWindowContent(int type);
  void sendTicket();

 private:
  TextField& field(const char* name) const { return child<TextField>(name); }
  void onReply(const WebReply& reply);

  const int type_;
};

class RevampedSupportTicketWindow : public BasicWindow {
 public:
  explicit RevampedSupportTicketWindow(int type = SupportTicketWindowContent::TYPE_OTHER);
};
