/*
 * Names the folders of the content host and finds the place from which a file below them is read.
 * The folder constants are plain prefixes, to which AssetPath::in() appends a file name.
 * ContentFile passes its path to resolve(), which checks it with isSafe() and then picks the
 * installed file, the cached copy or the remote address. getFullPath() maps the same path to its
 * place in the cache. resolve() checks only that a cached copy exists, not its version, so
 * renewDiskCache() must run before files are loaded.
 */
#pragma once

#include <string>
#include <string_view>

// Folders on the content host. Each ends with a slash.
class AssetURL {
 public:
  // Root of all the folders below, and also the part of the disk cache that renewDiskCache()
  // clears. It is used as a directory and not as a prefix for file names, so it has no slash at
  // the end. Files of a folder outside this root would be cached where they are never cleared, and
  // would stay outdated after an update.
  static constexpr const char* PREFIX = "zembo_assets";

  // Thumbnails and icons of catalogue records
  static constexpr const char* PET_THUMBNAIL = "zembo_assets/images/pets/thumbnail/";
  static constexpr const char* PET_ICON = "zembo_assets/images/pets/icon/";
  static constexpr const char* PET_TYPE_THUMBNAIL = "zembo_assets/images/pets/type/thumbnail/";
  static constexpr const char* PET_TYPE_ICON = "zembo_assets/images/pets/type/icon/";
  static constexpr const char* COLLECTION_THUMBNAIL = "zembo_assets/images/collections/thumbnail/";
  static constexpr const char* COLLECTION_ICON = "zembo_assets/images/collections/icon/";
  static constexpr const char* MATERIAL_THUMBNAIL = "zembo_assets/images/materials/thumbnail/";
  static constexpr const char* MATERIAL_ICON = "zembo_assets/images/materials/icon/";
  // The folder names are part of the remote address and the cache path, so their spelling must
  // match the host, even where it differs from the constant, as in "timedmodifier".
  static constexpr const char* TIMED_MODIFIER_THUMBNAIL =
      "zembo_assets/images/timedmodifier/thumbnail/";
  static constexpr const char* TIMED_MODIFIER_ICON = "zembo_assets/images/timedmodifier/icon/";
  static constexpr const char* ACHIEVEMENT_THUMBNAIL =
      "zembo_assets/images/achievements/thumbnail/";
  static constexpr const char* ACHIEVEMENT_ICON = "zembo_assets/images/achievements/icon/";
  static constexpr const char* CURRENCY_THUMBNAIL = "zembo_assets/images/currency/thumbnail/";
  static constexpr const char* CURRENCY_ICON = "zembo_assets/images/currency/icon/";
  static constexpr const char* SERVICE_THUMBNAIL = "zembo_assets/images/services/thumbnail/";
  static constexpr const char* SERVICE_ICON = "zembo_assets/images/services/icon/";
  static constexpr const char* CONSUMABLE_THUMBNAIL = "zembo_assets/images/consumables/thumbnail/";
  static constexpr const char* CONSUMABLE_ICON = "zembo_assets/images/consumables/icon/";
  static constexpr const char* EQUIPMENT_THUMBNAIL = "zembo_assets/images/equipment/thumbnail/";
  static constexpr const char* EQUIPMENT_ICON = "zembo_assets/images/equipment/icon/";
  static constexpr const char* EQUIPMENT_SUBTYPE_THUMBNAIL =
      "zembo_assets/images/equipment/subtype/thumbnail/";
  static constexpr const char* EQUIPMENT_SUBTYPE_ICON =
      "zembo_assets/images/equipment/subtype/icon/";
  static constexpr const char* EQUIPMENT_SET_THUMBNAIL =
      "zembo_assets/images/equipment/set/thumbnail/";
  static constexpr const char* EQUIPMENT_SET_ICON = "zembo_assets/images/equipment/set/icon/";
  static constexpr const char* GEM_THUMBNAIL = "zembo_assets/images/gems/thumbnail/";
  static constexpr const char* GEM_ICON = "zembo_assets/images/gems/icon/";
  static constexpr const char* GEM_SUBTYPE_THUMBNAIL =
      "zembo_assets/images/gems/subtype/thumbnail/";
  static constexpr const char* GEM_SUBTYPE_ICON = "zembo_assets/images/gems/subtype/icon/";
  static constexpr const char* GRABBAG_THUMBNAIL = "zembo_assets/images/grabbag/thumbnail/";
  static constexpr const char* GRABBAG_ICON = "zembo_assets/images/grabbag/icon/";
  static constexpr const char* ABILITY_THUMBNAIL = "zembo_assets/images/abilities/thumbnail/";
  static constexpr const char* ABILITY_ICON = "zembo_assets/images/abilities/icon/";
  static constexpr const char* RARITY_THUMBNAIL = "zembo_assets/images/rarity/thumbnail/";
  static constexpr const char* RARITY_ICON = "zembo_assets/images/rarity/icon/";
  static constexpr const char* SHARD_THUMBNAIL = "zembo_assets/images/shard/thumbnail/";
  static constexpr const char* SHARD_ICON = "zembo_assets/images/shard/icon/";
  static constexpr const char* JOB_THUMBNAIL = "zembo_assets/images/jobs/thumbnail/";
  static constexpr const char* JOB_ICON = "zembo_assets/images/jobs/icon/";
  static constexpr const char* ELEMENTAL_BOOST_THUMBNAIL =
      "zembo_assets/images/elementalboosts/thumbnail/";
  static constexpr const char* ELEMENTAL_BOOST_ICON = "zembo_assets/images/elementalboosts/icon/";

  // Larger pictures, animation clips (SWF) and skeletal animations (SPINE)
  static constexpr const char* PET_IMAGE = "zembo_assets/images/pets/";
  // With PET_IMAGE and PET_SPINE, this can fill the three members of AssetPath::Folders.
  // AssetPath::in() then looks for "a.swf" here, for "a.dat" in PET_SPINE and for "a.png" in
  // PET_IMAGE.
  static constexpr const char* PET_SWF = "zembo_assets/swfs/pets/";
  static constexpr const char* PET_SPINE = "zembo_assets/spine/pets/";
  // Lies inside PET_IMAGE and contains the thumbnails and icons of the types. The name
  // "type/icon/a.png" in PET_IMAGE therefore means the same file as "a.png" in PET_TYPE_ICON.
  static constexpr const char* PET_TYPE_IMAGE = "zembo_assets/images/pets/type/";
  static constexpr const char* PET_TYPE_SWF = "zembo_assets/swfs/pets/type/";
  static constexpr const char* ZONE_IMAGE = "zembo_assets/images/zones/";
  static constexpr const char* ZONE_SWF = "zembo_assets/swfs/zones/";
  static constexpr const char* ZONE_THUMBNAIL = "zembo_assets/images/zones/thumbnail/";
  static constexpr const char* ZONE_NODE_IMAGE = "zembo_assets/images/zones/nodes/";
  static constexpr const char* ZONE_NODE_SWF = "zembo_assets/swfs/zones/nodes/";
  static constexpr const char* GUILD_ZONE_SWF = "zembo_assets/swfs/guildZones/";
  static constexpr const char* BATTLE_IMAGE = "zembo_assets/images/battle/";
  // IBattleAsset pairs this with BATTLE_IMAGE, so the background "x.swf" becomes
  // "zembo_assets/swfs/battle/x.swf".
  static constexpr const char* BATTLE_SWF = "zembo_assets/swfs/battle/";
  static constexpr const char* BATTLEFIELD_MAP = "zembo_assets/images/battlefield/maps/";
  static constexpr const char* EVENTS_IMAGE_BANNER = "zembo_assets/images/events/banners/";
  static constexpr const char* EVENTS_SWF_BANNER = "zembo_assets/swfs/events/banners/";
  static constexpr const char* FX_IMAGE = "zembo_assets/images/effects/";
  static constexpr const char* FX_SWF = "zembo_assets/swfs/effects/";
  static constexpr const char* DIALOG_IMAGE = "zembo_assets/images/dialog/";
  static constexpr const char* DIALOG_BG_IMAGE = "zembo_assets/images/dialog/bg/";
  static constexpr const char* DIALOG_BG_SWF = "zembo_assets/swfs/dialog/bg/";
  static constexpr const char* GRABBAG_BACKGROUND = "zembo_assets/images/grabbag/background/";
  static constexpr const char* HOMEPAGE_IMAGE_BANNERS = "zembo_assets/images/homepage/banners/";
  static constexpr const char* SHOP_IMAGE_BANNERS = "zembo_assets/images/shop/banners/";
  static constexpr const char* SHOP_IMAGE_BANNERS_RIBBONS =
      "zembo_assets/images/shop/banners/ribbon/";
  static constexpr const char* JOB_BG = "zembo_assets/images/jobs/background/";
  static constexpr const char* TUTORIAL_IMAGE = "zembo_assets/images/tutorial/";
  static constexpr const char* SEASONAL_ASSETS = "zembo_assets/images/seasonal/";
  // The clips are in "decorations", but the pictures are in "seasonal", so this path can't be
  // derived from the other by replacing "images" with "swfs".
  static constexpr const char* SEASONAL_SWFS = "zembo_assets/swfs/decorations/";

  // The place to read a file from. At most one flag is set: `local` for an installed file, or
  // `save` for a download on a phone. Both are false for a cached copy and for a download on other
  // platforms.
  struct Address {
    std::string address;  // empty if the path isn't safe
    bool local = false;   // true if the file is installed with the game
    bool save = false;    // true if the file should be saved to the disk cache
  };
  // Prefers an installed file to a cached copy, and a cached copy to a download. `loadLocal`
  // matters only on phones: the desktop reads every accepted path from the installation, whether
  // or not the file exists there.
  static Address resolve(std::string_view path, bool loadLocal);

  // Returns false if a path from a data file could point outside the content folder.
  static bool isSafe(std::string_view path);

  // Adds the content version to a remote address, so that caches don't return an old file. Returns
  // other addresses unchanged.
  static std::string withVersion(const std::string& address);
  static bool isRemotePath(std::string_view address);

  // Returns the location of the file in the disk cache.
  static std::string getFullPath(std::string_view path);
  // Clears the disk cache if it was filled by another version of the game or its content.
  static void renewDiskCache();
};
