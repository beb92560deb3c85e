#pragma once

#include <string>

#include "model/assets/AssetPath.h"
#include "runtime/core/Object.h"

// Base class of most catalogue records.
class BaseRef {
 public:
  // Shown in place of a missing name or description.
  static constexpr const char* BLANK = "???";

  explicit BaseRef(int id, std::string name, std::string desc = "", std::string thumbnail = "",
                   std::string icon = "", bool loadLocal = false)
      : id_(id),
        name_(std::move(name)),
        desc_(std::move(desc)),
        thumbnail_(std::move(thumbnail)),
        icon_(std::move(icon)),
        loadLocal_(loadLocal) {}
  BaseRef(BaseRef&&) = default;  // lets subclasses pass on the result of readRef()
  BaseRef(const BaseRef&) = default;
  virtual ~BaseRef() = default;

  // Returns an empty path if the record has no such picture.
  AssetPath getThumbnailAsset() const;
  AssetPath getIconAsset() const;

  virtual int id() const { return id_; }
  virtual std::string name() const { return name_; }
  virtual std::string desc() const { return desc_; }
  virtual std::string thumbnail() const { return thumbnail_; }
  virtual std::string icon() const { return icon_; }
  virtual bool loadLocal() const { return loadLocal_; }

 private:
  int id_;
  std::string name_, desc_, thumbnail_, icon_;
  bool loadLocal_;
};
