#pragma once

#include <functional>
#include <string>

#include "runtime/core/Object.h"

// Shows video ads and offers on phones.
class Supersonic {
 public:
  static void init(const std::string& userID);

  // Shows offers that earn premium currency. Updates the player's balance afterwards.
  static void showOfferwall();
  // Plays a video and pauses the music. Calls `rewarded` once if the player has earned the reward
  // for this video.
  static void showAd(const std::string& placement, const Object* owner,
                     std::function<void()> rewarded);
};
