#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class PetRef;
class PetTypeRef;

// An enemy's thumbnail with the icon of its element, 44 units square around its origin.
class ZoneNodePetTypeTile : public GameSprite {
 public:
  ZoneNodePetTypeTile(const Record<PetRef>& pet, const Record<PetTypeRef>& type);
};
