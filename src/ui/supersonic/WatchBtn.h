#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class StateButton;
class VideoOfferRef;

// A button that plays a video for a reward, and then counts down to the next video. It measures 150
// x 44 and is centred on its origin.
class WatchBtn : public GameSprite {
 public:
  // Returns null if the bundle has no video offer or the game isn't running on a phone.
  static Ref<WatchBtn> forBundle(int bundleID);
  explicit WatchBtn(Record<VideoOfferRef> offer);

  void update() override;

 private:
  void requestState();
  void watch();

  const Record<VideoOfferRef> offer_;
  StateButton* button_;
  bool ready_ = false;
};
