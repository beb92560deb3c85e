#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class PetRef;
class PetTypeRef;

// Shows an enemy with the icon of its element. It measures 44 x 44 and is centred on its origin.
class ZoneNodePetTypeTile : public GameSprite {
 public:
  ZoneNodePetTypeTile(const Record<PetRef>& pet, const Record<PetTypeRef>& type);
};
