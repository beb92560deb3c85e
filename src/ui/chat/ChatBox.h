#pragma once

#include <map>

#include "runtime/core/Loop.h"
#include "ui/chat/ChatPane.h"

class ServerObject;
class FriendData;
class FriendList;
struct ChatLine;

// A chat pane that rejects repeated messages, and messages that are sent too quickly.
class ChatBox : public ChatPane {
 public:
  static constexpr int MAX_LINES = 51;

 protected:
  explicit ChatBox(std::string_view symbol);
  // Lets the player repeat a message that failed, or send it to someone else.
  void allowRepeat() { previousMessage_.clear(); }
  virtual void sendLine(const std::string& text) = 0;

  void send(const std::string& text) override;

 private:
  void countMessage();

  std::string previousMessage_;
  int messageCount_ = 0;  // number of recent messages, decremented by the timer
  Ref<Timer> messageTimer_;
};

class WorldChat : public ChatBox {
 public:
  WorldChat();

 private:
  void sendLine(const std::string& text) override;
  void addChannels();
  void join(int channel);
  void addAutoscrollBox();
  void addEnabledBox();
};

Ref<ChatPane> makeGuildChat();

// The Messaging tab, with the player's friends and the messages exchanged with one of them.
class OneToOneChat : public ChatBox {
 public:
  OneToOneChat();

  int charIDToSend() const { return charIDToSend_; }  // 0 until a friend's messages have loaded
  // Switches to a friend and loads the messages exchanged with them.
  void updateChatPanel(int charID);
  // Adds a message if it belongs to this conversation.
  void addOneToOneMessage(const ChatLine& line, int recipient);
  // Restores the rejected message. If the player has switched to another friend, saves it as a
  // draft instead.
  void refuse(std::string_view why) override;

 private:
  void send(const std::string& text) override;
  void sendLine(const std::string& text) override;
  void awaitChoice();
  void onPicked(int charID);
  void switchDraft(int charID);
  void loadHistory(const FriendData& partner);
  void showHistory(const ServerObject& reply, const std::string& name);
  void addFromHistory(ServerObject entry, const std::string& name);

  FriendList* friends_;
  // These are character ids of friends.
  int charIDToSend_ = 0;               // whose messages are shown, or 0 until they have loaded
  int typingTo_ = 0;                   // for whom the text in the input field is meant
  int sentTo_ = 0;                     // who was to receive the last message
  std::map<int, std::string> drafts_;  // unsent messages, keyed by the friend's character id
};
