#pragma once

#include "ui/game/GameSprite.h"

class CountDownTimer;
class ImageLoader;

// A large banner that opens a page. It shows a seasonal picture, and glows if the page contains
// something new.
class PageButton : public GameSprite {
 public:
  explicit PageButton(int page);  // throws if the page has no name
  ~PageButton() override;

  int page() const { return page_; }
  Sprite& hitbox() const { return child<Sprite>("hitbox"); }
  bool onStage() const { return stage() && pictureShown_; }
  void updateLabel();
  // Sets whether the button is highlighted.
  void setSelected(bool on);
  void checkBadge();
  // Shows the banner of the current event, and starts a timer for the next change.
  void updateBackground();

  // A disabled button is grey, but can still be clicked.
  void disable() override;
  void enable() override;

 private:
  void addHitbox();
  void loadPicture();
  void fadeOutBanner();
  void fadeInBanner(const std::string& url);

  const int page_;
  Sprite& holder_;
  Ref<DisplayObject> grey_;  // shown instead of the holder while the button is disabled
  Ref<ImageLoader> banner_;
  Ref<CountDownTimer> countdown_;
  bool selected_ = false, pictureShown_ = false;
};
