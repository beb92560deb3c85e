/*
 * Builds two kinds of leaderboard rows from the same data. Both get the text for the place and the
 * medal from the shared helpers, and differ in their artwork, in how the player's own row is
 * recognised and in the highest place they write exactly. Everything happens in the constructors,
 * so a changed entry needs a new tile.
 */
#include "ui/leaderboard/LeaderboardTile.h"

#include "model/character/CurrentPlayer.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/OneLine.h"
#include "utility/Format.h"

namespace {

constexpr Color OWN_BLUE = 0x9FE4FF;

// Returns a player's place as text, or "-" for players without one. `highest` is the last place
// that is written exactly.
std::string placeText(int rank, bool percent, int highest) {
  if (percent) {
    // For example, -7 becomes "7%", while 0 and -150 give "-".
    const int percentile = std::abs(rank);  // the server sends percentiles as negative numbers
    const bool isRanked = percentile >= 1 && percentile <= 100;
    return isRanked ? std::to_string(percentile) + "%" : "-";
  }
  // With a `highest` of 999, place 999 is written as it is and place 1000 becomes "999+".
  if (rank > highest) return std::to_string(highest) + "+";
  return rank > 0 ? std::to_string(rank) : "-";
}

void showMedal(Sprite& tile, int place) {
  Clip& medal = tile.child<Clip>("placementBG");
  // The last frame stands for no medal. If the clip had 4 frames, place 2 would show frame 2, and
  // places 0 and 9 would both show frame 4.
  const int noMedal = medal.frames();
  medal.goStop(place > 0 ? std::min(place, noMedal) : noMedal);
}

void openProfileOnClick(Sprite& tile, int charID) {
  Util::makeClickable(tile, {.over = 50, .scale = 1});
  Util::onClick(tile, &tile, [charID] { DialogManager::showPublicProfile(charID); });
}

}  // namespace

LeaderboardTile::LeaderboardTile(const LeaderboardData& row, bool percent) {
  Art::fill(*this, "LeaderboardTile");
  Util::writeName(child<TextField>("nameTxt"), Util::parseName(row.name, row.guildInitials));
  Util::setFittedText(child<TextField>("valueTxt"), Util::numberFormat(row.value));
  constexpr int highest = 999;
  Util::setFittedText(child<TextField>("placeTxt"), placeText(row.rank, percent, highest));
  // A percentile isn't a place, so it is replaced by 0, which gives no medal.
  showMedal(*this, percent ? 0 : row.rank);

  // The player's own row is highlighted and doesn't react to clicks.
  const bool isPlayer = player().id() == row.charID;
  child("ownFill").setVisible(isPlayer);
  if (isPlayer)
    child<TextField>("nameTxt").setTextColor(Util::LIGHT_GREEN);
  else
    openProfileOnClick(*this, row.charID);
}

EventLeaderboardTile::EventLeaderboardTile(const LeaderboardData& row,
                                           const EventLeaderboardTileOptions& options) {
  Art::fill(*this, "EventLeaderboardTile");
  TextField& name = child<TextField>("nameTxt");
  TextField& points = child<TextField>("pointsTxt");
  if (options.highlighted) {
    name.setTextColor(OWN_BLUE);
    points.setTextColor(OWN_BLUE);
  }
  Util::writeName(name, row.name);
  Util::writeName(points, Util::numberFormat(row.value));

  // No rank can exceed this, so places are never shortened with a "+" here.
  constexpr int unlimited = std::numeric_limits<int>::max();
  Util::setFittedText(child<TextField>("rankTxt"), placeText(row.rank, options.percent, unlimited));
  showMedal(*this, options.percent ? 0 : row.rank);
  child("bluefill").setVisible(options.highlighted);
  // A guild's row gets no click handler, so its `charID` isn't used.
  if (!options.isGuild) openProfileOnClick(*this, row.charID);
}
