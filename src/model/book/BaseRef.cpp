#include "model/book/BaseRef.h"

#include "ui/assets/AssetLoader.h"

Ref<DisplayAsset> BaseRef::getThumbnailAsset(bool center) const {
  return AssetLoader::getDisplayAsset(thumbnail(), center, loadLocal());
}

Ref<DisplayAsset> BaseRef::getIconAsset(bool center) const {
  return AssetLoader::getDisplayAsset(icon(), center, loadLocal());
}
