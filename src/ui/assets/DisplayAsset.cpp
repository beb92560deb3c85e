/*
 * Shows a picture file as a bitmap, created when the base class completes.
 */
#include "ui/assets/DisplayAsset.h"

#include "runtime/display/Bitmap.h"
#include "ui/assets/AssetFiles.h"

DisplayAsset::DisplayAsset(const Ref<PictureFile>& file, bool center)
    : Asset(file), center_(center) {}

// createObject() makes only bitmaps, so the cast holds; null while loading or after a failure.
Bitmap* DisplayAsset::bitmap() const { return static_cast<Bitmap*>(object()); }

Ref<DisplayObject> DisplayAsset::createObject() {
  const Ref<Pixels>& pixels = static_cast<const PictureFile&>(*file_).pixels();
  if (!pixels) return nullptr;
  const auto bitmap = make<Bitmap>(pixels);
  if (center_) bitmap->setPosition(-pixels->width() / 2.0, -pixels->height() / 2.0);
  return bitmap;
}
