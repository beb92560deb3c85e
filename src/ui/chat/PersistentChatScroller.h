#pragma once

#include "runtime/core/Loop.h"
#include "ui/game/GameSprite.h"

struct ChatLine;

// The chat's ticker: a strip that shows the latest line for a moment while the chat window is
// closed. It stands in the same container as the chat's button, and is seen only with it.
class PersistentChatScroller : public GameSprite {
 public:
  enum Place { beside, above };
  PersistentChatScroller(DisplayObject& button, Place place);

  // Lines never wait: one that comes within a second of the last is dropped.
  void updateText(const ChatLine& line, bool withTime);

 private:
  bool isAbleToBeSeen() const;
  void followButton();
  void write(ChatLine line, bool withTime);
  void clear();

  const Weak<DisplayObject> button_;
  const Place place_;
  double dateLastUpdated_ = 0;
  Ref<Timer> timer_;
};
