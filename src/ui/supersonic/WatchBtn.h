#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class StateButton;
class VideoOfferRef;

// Plays a video for which the server gives a bundle, then counts down to the next one. 150 x 44
// around its origin.
class WatchBtn : public GameSprite {
 public:
  // None off devices and for a bundle without a video offer.
  static Ref<WatchBtn> forBundle(int bundleID);
  explicit WatchBtn(Record<VideoOfferRef> offer);

  void update() override;

 private:
  void watch();

  const Record<VideoOfferRef> offer_;
  StateButton* button_;
  bool ready_ = false;
};
