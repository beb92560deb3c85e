#pragma once

#include "ui/game/GameSprite.h"

class CountDownTimer;
class ImageLoader;

// A large banner that leads to a page, with the season's picture and a glow while something waits
// there.
class PageButton : public GameSprite {
 public:
  explicit PageButton(int page);  // one that has a name
  ~PageButton() override;

  int page() const { return page_; }
  Sprite& hitbox() const { return child<Sprite>("hitbox"); }
  bool onStage() const { return stage() && pictureShown_; }
  void updateLabel();
  void setSelected(bool on);  // it stays as bright as under the pointer
  void checkBadge();
  // Shows the banner that is due, and from then on each at its time.
  void updateBackground();

  // A disabled one is grey, but still takes clicks.
  void disable() override;
  void enable() override;

 private:
  void fadeInBanner(const std::string& url);

  const int page_;
  Sprite& holder_;
  Ref<DisplayObject> grey_;
  Ref<ImageLoader> banner_;
  Ref<CountDownTimer> countdown_;
  bool selected_ = false, pictureShown_ = false;
};
