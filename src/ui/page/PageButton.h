#pragma once

#include "ui/game/GameSprite.h"

class CountDownTimer;
class ImageLoader;

// A large banner that leads to a page, with the season's picture and a glow while something waits
// there. The main screen places none at present: the isles of the home page do their work.
class PageButton : public GameSprite {
 public:
  explicit PageButton(int page);  // one that has a name
  ~PageButton() override;

  int page() const { return page_; }
  void setSelected(bool on);
  void checkBadge();
  // Shows the banner that is due, and from then on each at its time.
  void updateBackground();

  // A disabled one is grey, and a click on it says that the page is closed.
  void disable() override;
  void enable() override;

 private:
  void onClick();

  const int page_;
  Sprite& holder_;
  Ref<DisplayObject> grey_;
  Ref<ImageLoader> banner_;
  Ref<CountDownTimer> countdown_;
};
