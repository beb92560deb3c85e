#pragma once

#include "ui/assets/Asset.h"

// Calls `act` when the art has loaded or failed, or immediately if there is nothing to wait for.
inline void whenLoaded(Asset* art, const Object* owner, const std::function<void()>& act) {
  if (art && !art->loaded())
    art->once(event::complete, owner, act);
  else
    act();
}
