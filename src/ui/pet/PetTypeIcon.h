#pragma once

#include "ui/game/GameSprite.h"

class PetTypeRef;

// The icon of an element, 48 x 48 around its origin. That of no element can't be seen.
class PetTypeIcon : public GameSprite {
 public:
  explicit PetTypeIcon(const PetTypeRef* type);
};
