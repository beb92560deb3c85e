/*
 * Reads one appearance of a pet from its XML element and builds asset paths on request, each
 * carrying the element's loadLocal flag.
 */
#include "model/pet/PetDisplayRef.h"

#include "model/assets/AssetURL.h"
#include "model/book/Catalogue.h"
#include "model/utility/Conversions.h"

using namespace XMLReader;

PetDisplayRef::PetDisplayRef(const pugi::xml_node& element)
    : asset_(text(element, "asset")),
      thumbnail_(picturePath(element, "thumbnail", AssetURL::PET_THUMBNAIL)),
      icon_(picturePath(element, "icon", AssetURL::PET_ICON)),
      loadLocal_(flag(element, "loadLocal")),
      flipped_(flag(element, "flipped")),
      hitbox_(Util::getHitboxFromXML(element)),
      scale_(real(element, "scale", 0.5)) {}

// The artwork is kept as a bare name and combined with three possible locations here, while the
// other two pictures are resolved in the constructor.
AssetPath PetDisplayRef::getAsset() const {
  return AssetPath::in({AssetURL::PET_IMAGE, AssetURL::PET_SWF, AssetURL::PET_SPINE}, asset_,
                       loadLocal_);
}

AssetPath PetDisplayRef::getThumbnailAsset() const { return {thumbnail_, loadLocal_}; }

AssetPath PetDisplayRef::getIconAsset() const { return {icon_, loadLocal_}; }
