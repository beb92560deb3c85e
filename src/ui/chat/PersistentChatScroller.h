#pragma once

#include "runtime/core/Loop.h"
#include "ui/game/GameSprite.h"

struct ChatLine;

// The chat's ticker: a strip beside the chat's button that shows the latest line for a moment while
// the chat window is closed. Its origin is the middle of its left end.
class PersistentChatScroller : public GameSprite {
 public:
  PersistentChatScroller();

  // The strip is as long as its line, up to the width. The margin at its left lies below a button.
  void resize(double width, double textMargin);
  // Lines never wait: one that comes within a second of the last is dropped.
  void updateText(const ChatLine& line, bool withTime = true);

 private:
  void write(ChatLine line, bool withTime);
  void fade();

  Sprite& displayPanel_;
  double textWidth_ = 0, textMargin_ = 0;
  double dateLastUpdated_ = 0;
  Ref<Timer> timer_;
};
