#pragma once

#include <pugixml.hpp>
#include <string>

#include "model/assets/AssetPath.h"
#include "runtime/core/Geometry.h"
#include "runtime/core/Object.h"

// The appearance of a pet, or of one of its skins, at one training tier.
class PetDisplayRef {
 public:
  explicit PetDisplayRef(const pugi::xml_node& element);

  const std::string& asset() const { return asset_; }  // file name of the full-size artwork
  const std::string& thumbnail() const { return thumbnail_; }
  const std::string& icon() const { return icon_; }
  bool loadLocal() const { return loadLocal_; }
  const Rect& hitbox() const { return hitbox_; }
  bool flipped() const { return flipped_; }
  double scale() const { return scale_; }

  // These functions return an empty path if there is no such picture.
  AssetPath getAsset() const;
  AssetPath getThumbnailAsset() const;
  AssetPath getIconAsset() const;

 private:
  std::string asset_, thumbnail_, icon_;
  bool loadLocal_, flipped_;
  Rect hitbox_;
  double scale_;
};
