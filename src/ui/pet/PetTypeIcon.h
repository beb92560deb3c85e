#pragma once

#include "ui/game/GameSprite.h"

class PetTypeRef;

// The icon of an element. It measures 48 x 48 and is centred on its origin. Invisible if `type` is
// null.
class PetTypeIcon : public GameSprite {
 public:
  explicit PetTypeIcon(const PetTypeRef* type);
};
