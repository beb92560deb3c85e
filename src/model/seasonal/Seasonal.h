#pragma once

#include <string>
#include <string_view>

// Art that changes with the season.
class Seasonal {
 public:
  static constexpr const char *SEASON_NORMAL = "normal", *SEASON_WINTER = "winter";
  static constexpr const char *ASSET_STORY = "story", *ASSET_GUILD = "guild",
                              *ASSET_EVENT = "event", *ASSET_MARKET = "market",
                              *ASSET_HOME_PAGE = "homepage", *ASSET_EVENT_PAGE = "eventpage";
  // Falls over some pages in winter.
  static constexpr const char* OVERLAY_SNOW = "zembo_assets/swfs/decorations/Snow.svg";

  // The path of an asset; that of the normal season for a season without its own art, and empty for
  // an asset that has none.
  static std::string getAssetURL(std::string_view season, std::string_view asset);
};
