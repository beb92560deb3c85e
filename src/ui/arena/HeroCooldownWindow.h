#pragma once

#include "runtime/core/Loop.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/pet/PetPortrait.h"

class ArenaPlayerInfo;

// Counts down the rest of a pet in an arena, and sells its end. Either frees the pet in the arena's
// state and in the portrait that the window was opened from.
class HeroCooldownWindow : public BasicWindow {
 public:
  HeroCooldownWindow(int eventType, PetPortrait& portrait, std::shared_ptr<ArenaPlayerInfo> arena);

 private:
  void showTime();
  void confirmRecharge();
  void takeOffCooldown();

  const int eventType_;
  const Ref<PetData> pet_;
  const Weak<PetPortrait> portrait_;
  const std::shared_ptr<ArenaPlayerInfo> arena_;
  const Ref<Timer> clock_;
};
