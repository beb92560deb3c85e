#pragma once

#include <deque>
#include <map>
#include <set>

#include "model/chat/ChatLine.h"
#include "runtime/core/AtStartup.h"
#include "ui/menu/MenuPushes.h"

class Conversation;
class PersistentChatScroller;
class RevampedChatWindow;

// Manages the chat from login to logout. Receives the messages, owns the chat window, and updates
// the ticker and the badge on the chat button.
class ChatPushes : public MenuPushes {
 public:
  explicit ChatPushes(MenuScreen& menu);
  ~ChatPushes() override;

  RevampedChatWindow* window() const { return window_; }  // null until it is first opened
  // Returns the character id of a friend, or of anyone who has written since login. Returns 0 if
  // nobody has this name.
  int findByName(const std::string& name) const;
  // Shows a message in the ticker, unless the chat window is open.
  void offerToTicker(const ChatLine& line);

 private:
  void open();
  void createWindow();
  void showUnseenWhispers();
  PersistentChatScroller& ticker();
  void updateBadge();

  void addToWorldChat(const ChatLine& line);
  void announceWhisper(const Ref<Conversation>& conversation, const ChatLine& line);

  void onGlobalMessage(Message message);
  void onPrivateMessage(Message message);
  void onOneToOneMessage(Message message);
  void onNotification(Message message);

  static const AtStartup registration;
  Ref<RevampedChatWindow> window_;
  // World messages received before the window was created.
  std::deque<ChatLine> persistentChatMessages_;
  std::map<std::string, int> writers_;  // character ids by lower-case name
  // Senders whose whispers don't open a window, because the player ignores them or hasn't agreed to
  // the chat's terms yet.
  std::set<int> unseenWhispers_;
};
