#pragma once

#include <pugixml.hpp>
#include <string>

#include "model/assets/AssetPath.h"
#include "runtime/core/Geometry.h"
#include "runtime/core/Object.h"

// The look of a pet, or of a skin for it, at one training tier.
class PetDisplayRef {
 public:
  explicit PetDisplayRef(const pugi::xml_node& element);

  const std::string& asset() const { return asset_; }  // file name of the full art
  const std::string& thumbnail() const { return thumbnail_; }
  const std::string& icon() const { return icon_; }
  bool loadLocal() const { return loadLocal_; }
  const Rect& hitbox() const { return hitbox_; }
  bool flipped() const { return flipped_; }
  double scale() const { return scale_; }

  // No path for a picture that the look lacks.
  AssetPath getAsset() const;
  AssetPath getThumbnailAsset() const;
  AssetPath getIconAsset() const;

 private:
  std::string asset_, thumbnail_, icon_;
  bool loadLocal_, flipped_;
  Rect hitbox_;
  double scale_;
};
