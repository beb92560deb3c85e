#pragma once

#include "runtime/core/Loop.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/pet/PetPortrait.h"

class ArenaPlayerInfo;

// Shows how long a pet has to rest in an arena, and lets the player pay to end the cooldown.
class HeroCooldownWindow : public BasicWindow {
 public:
  HeroCooldownWindow(int eventType, PetPortrait& portrait, std::shared_ptr<ArenaPlayerInfo> arena);

 private:
  Ref<Sprite> createContent();
  void showTime();
  void confirmRecharge();
  void recharge();
  void takeOffCooldown();

  const int eventType_;
  const Ref<PetData> pet_;
  const Weak<PetPortrait> portrait_;
  const std::shared_ptr<ArenaPlayerInfo> arena_;
  const Ref<Timer> clock_;
};
