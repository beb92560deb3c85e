#pragma once

#include <string>
#include <string_view>
#include <vector>

// The path of an image or animation on the content host. AssetLoader::getAsset() creates a display
// object from it.
struct AssetPath {
  // The folders for each type of file.
  struct Folders {
    std::string_view pictures, clips, figures = {};
  };
  // Returns the path of a file in the folder for its type, or an empty path if `file` is empty.
  static AssetPath in(const Folders& folders, const std::string& file, bool loadLocal = false);

  static bool urlIsSWF(std::string_view path);    // an animation clip
  static bool urlIsSpine(std::string_view path);  // a skeletal figure

  explicit operator bool() const { return !path.empty(); }

  std::string path{};
  bool loadLocal = false;  // true if the file is installed with the game
};

// Files for AssetLoader::preload(). A record's loadAssets() adds its pictures to such a list, but
// loads its sounds itself.
using AssetPaths = std::vector<AssetPath>;
