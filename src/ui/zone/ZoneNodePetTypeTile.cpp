/*
 * Puts an enemy's thumbnail and its type's icon into the artwork's placeholders. The type may be
 * null, but the pet must exist.
 */
#include "ui/zone/ZoneNodePetTypeTile.h"

#include "model/pet/PetRef.h"
#include "model/pet/PetTypeBook.h"
#include "runtime/art/Art.h"
#include "ui/utility/Slot.h"

ZoneNodePetTypeTile::ZoneNodePetTypeTile(const Record<PetRef>& pet,
                                         const Record<PetTypeRef>& type) {
  Art::fill(*this, "ZoneNodePetTypeTile");
  Util::showPicture(child("placeholderPet"), pet->thumbnail());
  if (type) Util::showPicture(child("placeholderIcon"), type->icon());
}
