#pragma once

#include <vector>

#include "ui/menu/MenuPushes.h"

class HomePageIcon;

// The lines that arrive, whether or not the chat window is open.
class ChatPushes : public MenuPushes {
 public:
  explicit ChatPushes(MenuScreen& menu);

  // Lines of the world chat that came before there was a chat window, and while it was closed.
  std::vector<ServerObject> persistentChatMessages, chatMessagesOnHold;

 private:
  void onGlobalMessage(Message news);
  void onPrivateMessage(Message news);
  void onOneToOneMessage(Message news);
  void onNotification(Message news);
  HomePageIcon& chat() const;
};
