#pragma once

#include <string>

#include "model/assets/AssetPath.h"
#include "ui/assets/DisplayAsset.h"
#include "ui/assets/SWFAsset.h"
#include "ui/assets/SpineAsset.h"

struct DisplayAssetOptions {
  bool center = false;  // places the middle of the picture at the object's origin
  bool loadLocal = false;
};

// Creates display objects for art from the content host. Paths are relative to the host, such as
// AssetURL::PET_ICON + a file name. Every call returns a new object, or null if the path is empty.
// The object dispatches `complete` when its art has loaded or failed, unless it is already
// `loaded()`. The art requested last is loaded first.
class AssetLoader {
 public:
  static Ref<DisplayAsset> getDisplayAsset(const std::string& path,
                                           const DisplayAssetOptions& options = {});
  static Ref<SWFAsset> getSWFAsset(const std::string& path, bool loadLocal = false);
  static Ref<SpineAsset> getSpineAsset(const std::string& path, bool loadLocal = false);

  // Chooses the type of asset by the file name.
  static Ref<Asset> getAsset(const AssetPath& art);
  // Like getAsset(), but places the middle of a picture at its origin.
  static Ref<Asset> getCenteredAsset(const AssetPath& art);
  // Like getAsset(), but places the origin of a picture at its bottom centre.
  static Ref<Asset> getFigure(const AssetPath& art);
  static void preload(const AssetPaths& art);

  // True if a picture or clip was requested before and is still in memory.
  static bool urlIsCached(const std::string& path);

  // Clears the cache. Art on the screen stays, but later requests load it again.
  static void clearCache();
  static void clearLocalCache();  // only files installed with the game
  static void clearFailures();    // only files that failed or are still loading
};
