#pragma once

#include <functional>
#include <string>

#include "runtime/core/Object.h"

// The video-ad network of a device.
class Supersonic {
 public:
  static void init(const std::string& userID);

  // Offers that earn premium currency. The server is asked for the balance afterwards.
  static void showOfferwall();
  // Plays a video, with the music paused. `rewarded` runs when it has earned its reward: at most
  // once, and never for a later video.
  static void showAd(const std::string& placement, const Object* owner,
                     std::function<void()> rewarded);
};
