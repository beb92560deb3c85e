#pragma once

#include <map>

#include "runtime/core/Loop.h"
#include "ui/chat/ChatPane.h"

class ServerObject;
class FriendList;
struct ChatLine;

// A pane with the rules of the chat: no blank line, none twice and none too fast.
class ChatBox : public ChatPane {
 public:
  static constexpr int MAX_LINES = 51;

 protected:
  explicit ChatBox(std::string_view symbol);
  // It has not arrived, or the next one goes to somebody else: it may be written again.
  void forgetLine() { previousMessage_.clear(); }
  virtual void sendLine(const std::string& text) = 0;

  void send(const std::string& text) override;

 private:
  void countMessage();

  std::string previousMessage_;
  int messageCount_ = 0;  // lines that the timer has not freed yet
  Ref<Timer> messageTimer_;
};

// The World tab.
class WorldChat : public ChatBox {
 public:
  WorldChat();

 private:
  void sendLine(const std::string& text) override;
  void addChannels();
  void addCheckBoxes();
};

// The Guild tab.
Ref<ChatPane> makeGuildChat();

// The Messaging tab: the friends, and the lines exchanged with one of them.
class OneToOneChat : public ChatBox {
 public:
  OneToOneChat();

  int charIDToSend() const { return charIDToSend_; }  // 0 until a friend's history has come
  // Turns to a friend and loads the history.
  void updateChatPanel(int charID);
  // Adds the line if it belongs to this conversation.
  void addOneToOneMessage(const ChatLine& line, int recipient);
  // The line goes back to the friend it was for.
  void refuse(std::string_view why) override;

 private:
  void send(const std::string& text) override;
  void sendLine(const std::string& text) override;
  void awaitChoice();
  void onPicked(int charID);
  void showHistory(const ServerObject& reply, const std::string& name);

  FriendList* friends_;
  int charIDToSend_ = 0, typingTo_ = 0, sentTo_ = 0;
  std::map<int, std::string> drafts_;  // by the friend they are for
};
