#pragma once

#include "model/chat/ChatLine.h"
#include "ui/game/Visitor.h"

// The chat's ticker: a strip that shows the latest line for a moment while the chat window is
// closed. It stands in the same container as the chat's button, beside it if there is room, and is
// seen only with it.
class PersistentChatScroller : public Visitor {
 public:
  explicit PersistentChatScroller(DisplayObject& button);

  // One that comes within a second of the last is dropped.
  void updateText(const ChatLine& line, bool withTime);

 private:
  std::optional<Rect> settle(const FreeRoom& room) override;
  void enter() override { setAlpha(1); }
  void stay(double milliseconds) override;
  bool isAbleToBeSeen() const;
  void write(double from, double widest);

  const Weak<DisplayObject> button_;
  ChatLine line_;
  bool withTime_ = false;
  double dateLastUpdated_ = 0, timeLeft_ = 0, newsUntil_ = 0;  // milliseconds
};
