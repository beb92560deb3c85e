#pragma once

#include "ui/assets/Asset.h"

// Calls `act` when the art has loaded or failed. Calls it immediately if that has already happened,
// or if `art` is null.
inline void whenLoaded(Asset* art, const Object* owner, const std::function<void()>& act) {
  if (art && !art->loaded())
    art->once(event::complete, owner, act);
  else
    act();
}
