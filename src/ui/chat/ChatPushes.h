#pragma once

#include <deque>
#include <map>
#include <set>

#include "model/chat/ChatLine.h"
#include "ui/menu/MenuPushes.h"

class PersistentChatScroller;
class RevampedChatWindow;

// The chat of one log-in: it takes the lines that arrive, keeps the window from its first opening
// on, feeds the ticker and lights the badge of the chat's icon.
class ChatPushes : public MenuPushes {
 public:
  explicit ChatPushes(MenuScreen& menu);
  ~ChatPushes() override;

  RevampedChatWindow* window() const { return window_; }  // none before its first opening
  // The character id of the friend of that name, or of somebody who has written since the log-in; 0
  // for nobody.
  int findByName(const std::string& name) const;
  // The line runs beside the chat's icon, unless the window is open.
  void offerToTicker(const ChatLine& line);

 private:
  void open();
  PersistentChatScroller& ticker();
  void updateBadge();

  void onGlobalMessage(Message message);
  void onPrivateMessage(Message message);
  void onOneToOneMessage(Message message);
  void onNotification(Message message);

  static const bool registered;
  Ref<RevampedChatWindow> window_;
  std::deque<ChatLine> persistentChatMessages_;  // the world's lines before there is a window
  std::map<std::string, int> writers_;           // by their names in lower case
  std::set<int> unseenWhispers_;  // from those who open no window: all, before the player has
                                  // agreed to the chat, and later whoever is ignored
};
