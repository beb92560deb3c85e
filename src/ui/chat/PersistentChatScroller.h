#pragma once

#include "model/chat/ChatLine.h"
#include "ui/game/GameSprite.h"

// The chat's ticker: a strip that shows the latest line for a moment while the chat window is
// closed. It stands in the same container as the chat's button, at the "placeholderChatLine" that
// is drawn there, and is seen only with that button.
class PersistentChatScroller : public GameSprite {
 public:
  explicit PersistentChatScroller(DisplayObject& button);

  // One that comes within a second of the last is dropped.
  void updateText(const ChatLine& line);

 private:
  bool isAbleToBeSeen() const;
  void write(ChatLine line, double widest);

  const Weak<DisplayObject> button_;
  double dateLastUpdated_ = 0;
};
