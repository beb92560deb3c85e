#include "model/pet/PetDisplayRef.h"

#include "model/assets/AssetURL.h"
#include "model/book/Catalogue.h"
#include "ui/assets/AssetLoader.h"
#include "utility/Conversions.h"

using namespace XMLReader;

PetDisplayRef::PetDisplayRef(const pugi::xml_node& element)
    : asset_(text(element, "asset")),
      thumbnail_(picturePath(element, "thumbnail", AssetURL::PET_THUMBNAIL)),
      icon_(picturePath(element, "icon", AssetURL::PET_ICON)),
      loadLocal_(flag(element, "loadLocal")),
      flipped_(flag(element, "flipped")),
      hitbox_(Util::getHitboxFromXML(element)),
      scale_(real(element, "scale", 0.5)) {}

Ref<Asset> PetDisplayRef::getAsset(bool center) const {
  return AssetLoader::getAsset({AssetURL::PET_IMAGE, AssetURL::PET_SWF, AssetURL::PET_SPINE},
                               asset_, center, loadLocal_);
}

Ref<DisplayAsset> PetDisplayRef::getThumbnailAsset(bool center) const {
  return AssetLoader::getDisplayAsset(thumbnail_, center, loadLocal_);
}

Ref<DisplayAsset> PetDisplayRef::getIconAsset(bool center) const {
  return AssetLoader::getDisplayAsset(icon_, center, loadLocal_);
}
