#pragma once

#include <functional>

#include "ui/game/GameSprite.h"

struct ChatLine;

// Where a family above the chat hangs its own channel. It enters itself at file scope.
struct ChatOpeners {
  static ChatOpeners& get() {
    static ChatOpeners openers;
    return openers;
  }

  // The page of the Guild tab, a ChatPane. It is made with the chat window and kept as long.
  std::function<Ref<GameSprite>()> guildChat;
  // Set by the chat: shows a line on its ticker, unless the chat window is open.
  std::function<void(const ChatLine& line)> offerToTicker = [](const ChatLine&) {};
};
