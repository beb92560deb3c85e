#pragma once

#include <string>
#include <string_view>
#include <vector>

// The path of an image or animation on the content host. Pass it to AssetLoader::getAsset() to get
// a display object.
struct AssetPath {
  struct Folders {
    std::string_view pictures, clips, figures = {};
  };
  // Returns the path of a file in the folder for its type, or an empty path if `file` is empty.
  static AssetPath in(const Folders& folders, const std::string& file, bool loadLocal = false);

  static bool urlIsSWF(std::string_view path);    // true for animation clips
  static bool urlIsSpine(std::string_view path);  // true for skeletal animations

  explicit operator bool() const { return !path.empty(); }

  std::string path{};
  bool loadLocal = false;  // true if the file is installed with the game
};

// Files to be loaded by AssetLoader::preload().
using AssetPaths = std::vector<AssetPath>;
