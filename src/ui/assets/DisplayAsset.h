#pragma once

#include "ui/assets/Asset.h"

class Bitmap;
class PictureFile;

// A picture with its upper left corner or its centre at the origin.
class DisplayAsset : public Asset {
 public:
  DisplayAsset(const Ref<PictureFile>& file, bool center);

  Bitmap* bitmap() const;
  bool center() const { return center_; }

 protected:
  Ref<DisplayObject> createObject() override;

 private:
  const bool center_;
};
