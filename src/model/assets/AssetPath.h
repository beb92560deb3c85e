#pragma once

#include <string>
#include <string_view>
#include <vector>

// Where a record's art lies on the content host; AssetLoader::getAsset makes a display object of
// it.
struct AssetPath {
  // Where art that comes as a picture, as a clip or as a figure lies.
  struct Folders {
    std::string_view pictures, clips, figures = {};
  };
  // The file in the folder of its kind. No file gives no path.
  static AssetPath in(const Folders& folders, const std::string& file, bool loadLocal = false);

  static bool urlIsSWF(std::string_view path);    // an animation clip
  static bool urlIsSpine(std::string_view path);  // a skeletal figure

  explicit operator bool() const { return !path.empty(); }

  std::string path{};
  bool loadLocal = false;  // it is among the installed files
};

// A record's loadAssets starts its sounds itself and adds its art to such a list, which is for
// AssetLoader::preload.
using AssetPaths = std::vector<AssetPath>;
