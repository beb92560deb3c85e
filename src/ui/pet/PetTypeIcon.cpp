/*
 * Builds the sprite from its art and adds the element's picture unless `type` is null.
 */
#include "ui/pet/PetTypeIcon.h"

#include "model/pet/PetTypeBook.h"
#include "runtime/art/Art.h"
#include "ui/utility/Slot.h"

PetTypeIcon::PetTypeIcon(const PetTypeRef* type) {
  Art::fill(*this, "PetTypeIcon");
  setVisible(type != nullptr);
  if (type) Util::showPicture(child("placeholderAsset"), type->icon());
}
