#pragma once

#include "model/book/BaseBook.h"
#include "runtime/core/Loop.h"
#include "ui/game/GameTimeTile.h"

class TimedModifierData;

// Shows an active potion. Dispatches `change` once when the potion expires.
class TimedModifierTile : public GameTimeTile {
 public:
  explicit TimedModifierTile(Record<TimedModifierData> boost);
  void update() override;
  void onClick() override;

 private:
  const Record<TimedModifierData> boost_;
  const Ref<Timer> timer_;
};
