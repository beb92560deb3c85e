#pragma once

#include <string>
#include <string_view>

// Pictures that change with the season.
class Seasonal {
 public:
  static constexpr const char *SEASON_NORMAL = "normal", *SEASON_WINTER = "winter";
  static constexpr const char *ASSET_STORY = "story", *ASSET_GUILD = "guild",
                              *ASSET_EVENT = "event", *ASSET_MARKET = "market",
                              *ASSET_HOME_PAGE = "homepage", *ASSET_EVENT_PAGE = "eventpage";
  // Snow that falls on some pages in winter.
  static constexpr const char* OVERLAY_SNOW = "zembo_assets/swfs/decorations/Snow.svg";

  // Returns the path of a picture, or an empty string if it is unknown. For an unknown season,
  // returns the normal picture.
  static std::string getAssetURL(std::string_view season, std::string_view asset);
};
