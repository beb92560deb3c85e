#pragma once

#include "model/chat/ChatLine.h"
#include "ui/game/GameSprite.h"

// The chat's ticker, which briefly shows the latest message while the chat window is closed. It
// appears in the "placeholderChatLine" beside the chat button.
class PersistentChatScroller : public GameSprite {
 public:
  explicit PersistentChatScroller(DisplayObject& button);

  // Shows a message, unless the last one appeared less than a second ago.
  void updateText(const ChatLine& line);

 private:
  bool isAbleToBeSeen() const;
  void write(ChatLine line, double widest);
  void shortenMessage(ChatLine line, double widest);
  void show(const ChatLine& line);
  double lineWidth() const;

  const Weak<DisplayObject> button_;
  double dateLastUpdated_ = 0;
};
