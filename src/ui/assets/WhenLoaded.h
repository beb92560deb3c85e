#pragma once

#include "ui/assets/Asset.h"

// Acts once the load has ended; at once for art that is there already, and for none.
inline void whenLoaded(Asset* art, const Object* owner, const std::function<void()>& act) {
  if (art && !art->loaded())
    art->once(event::complete, owner, act);
  else
    act();
}
