/*
 * Builds the path of a seasonal picture from a base folder, a season folder and a file name. The
 * winter story picture ends in "winter/story.png". Keys must match exactly, including their case.
 */
#include "model/seasonal/Seasonal.h"

#include <map>

#include "model/assets/AssetURL.h"

std::string Seasonal::getAssetURL(std::string_view season, std::string_view asset) {
  static const std::map<std::string_view, const char*> files = {
      {ASSET_STORY, "story.png"},        {ASSET_GUILD, "guild.png"},
      {ASSET_EVENT, "event.png"},        {ASSET_MARKET, "market.png"},
      {ASSET_HOME_PAGE, "homepage.svg"}, {ASSET_EVENT_PAGE, "events.jpg"}};
  const auto file = files.find(asset);
  if (file == files.end()) return "";
  const char* folder = season == SEASON_WINTER ? "winter/" : "normal/";
  return std::string(AssetURL::SEASONAL_ASSETS) + folder + file->second;
}
