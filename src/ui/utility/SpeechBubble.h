#pragma once

#include <string_view>

#include "ui/game/GameSprite.h"

class TextField;

// A speech bubble for a pet in a battle.
class SpeechBubble : public GameSprite {
 public:
  // Side of the bubble that has the tail.
  enum Hook { HOOK_BOTTOM = 1, HOOK_TOP, HOOK_LEFT, HOOK_RIGHT };

  // If `text` is empty, the bubble stays hidden until showText() is called.
  explicit SpeechBubble(std::string_view text = {}, double x = 0, double y = 0,
                        bool mirrored = false, Hook hook = HOOK_BOTTOM);

  // Shows the bubble with new text, and fades it out after the delay. Times are in seconds.
  void showText(std::string_view html, double fadeTime = 2, double fadeDelay = 2);

 private:
  void drawBG(double width, double height);

  Ref<TextField> text_;
  const Ref<Sprite> background_;
  double textY_;  // vertical position of a single line
  const Hook hook_;
};
