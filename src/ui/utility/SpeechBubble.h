#pragma once

#include <string_view>

#include "ui/game/GameSprite.h"

class TextField;

// What a pet says in a battle.
class SpeechBubble : public GameSprite {
 public:
  // On which side the hook is that points at the speaker.
  enum Hook { HOOK_BOTTOM = 1, HOOK_TOP, HOOK_LEFT, HOOK_RIGHT };

  // Hidden until it has a text.
  explicit SpeechBubble(std::string_view text = {}, double x = 0, double y = 0,
                        bool mirrored = false, Hook hook = HOOK_BOTTOM);

  // Pops up, and after the delay fades away. Times are seconds.
  void showText(std::string_view html, double fadeTime = 2, double fadeDelay = 2);

 private:
  void drawBG(double width, double height);

  const Ref<TextField> text_;
  const Ref<Sprite> background_;
  const double textY_;  // of a single line
  const Hook hook_;
};
