#pragma once

#include <string>

#include "model/assets/AssetPath.h"
#include "ui/assets/DisplayAsset.h"
#include "ui/assets/SWFAsset.h"
#include "ui/assets/SpineAsset.h"

// Gives the art of the content host by its path below it, such as AssetURL::PET_ICON + a file name.
// Every call makes a new display object, and none for an empty path; all objects of one path share
// one file, which is loaded when it is first asked for. Of those that wait, the last one asked for
// comes first. An object tells by `complete` that its art has arrived or can't be had; one that is
// `loaded()` already raises nothing any more.
class AssetLoader {
 public:
  // `center` puts the middle of a picture on the object's origin.
  static Ref<DisplayAsset> getDisplayAsset(const std::string& path, bool center = false,
                                           bool loadLocal = false);
  static Ref<SWFAsset> getSWFAsset(const std::string& path, bool loadLocal = false);
  static Ref<SpineAsset> getSpineAsset(const std::string& path, bool loadLocal = false);

  // Whatever kind the file is of, by its name.
  static Ref<Asset> getAsset(const AssetPath& art, bool center = false);
  // For who stands on the object's origin, a picture with the middle of its lower edge.
  static Ref<Asset> getFigure(const AssetPath& art);
  static void preload(const AssetPaths& art);

  // Whether a picture or clip was asked for before.
  static bool urlIsCached(const std::string& path);

  // What is shown stays; whatever is asked for later is loaded anew.
  static void clearCache();
  static void clearLocalCache();  // only what came from the installed files
  static void clearFailures();    // only what could not be had, or is still on its way
};
