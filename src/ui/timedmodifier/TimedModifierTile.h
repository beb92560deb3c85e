#pragma once

#include "model/book/BaseBook.h"
#include "runtime/core/Loop.h"
#include "ui/game/GameTimeTile.h"

class TimedModifierData;

// A potion at work. It raises `change` once, when that has run out.
class TimedModifierTile : public GameTimeTile {
 public:
  explicit TimedModifierTile(Record<TimedModifierData> boost);
  void update() override;
  void onClick() override;

 private:
  const Record<TimedModifierData> boost_;
  const Ref<Timer> timer_;
};
