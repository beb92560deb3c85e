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

std::string placeText(int rank, bool percent, int highest) {
  if (percent)
    return rank == 0 || std::abs(rank) > 100 ? "-" : std::to_string(std::abs(rank)) + "%";
  if (rank > highest) return std::to_string(highest) + "+";
  return rank > 0 ? std::to_string(rank) : "-";
}

// The clip has a frame for each place with a medal, followed by one for all other places.
void showMedal(Sprite& tile, int place) {
  Clip& medal = tile.child<Clip>("placementBG");
  medal.goStop(place > 0 ? std::min(place, medal.frames()) : medal.frames());
}

void openProfileOnClick(Sprite& tile, int charID) {
  Util::makeClickable(tile, {.over = 50, .scale = 1});
  Util::onClick(tile, &tile, [charID] { DialogManager::showPublicProfile(charID); });
}

}  // namespace

LeaderboardTile::LeaderboardTile(const LeaderboardData& row, bool percent) {
  Art::fill(*this, "LeaderboardTile");
  const bool own = player().id() == row.charID;
  TextField& name = child<TextField>("nameTxt");
  if (own) name.setTextColor(Util::LIGHT_GREEN);
  Util::writeName(name, Util::parseName(row.name, row.guildInitials));
  Util::setFittedText(child<TextField>("valueTxt"), Util::numberFormat(row.value));
  Util::setFittedText(child<TextField>("placeTxt"), placeText(row.rank, percent, 999));
  showMedal(*this, percent ? 0 : row.rank);
  child("ownFill").setVisible(own);
  if (!own) openProfileOnClick(*this, row.charID);
}

EventLeaderboardTile::EventLeaderboardTile(const LeaderboardData& row, bool highlighted,
                                           bool percent, bool guildBoard) {
  Art::fill(*this, "EventLeaderboardTile");
  for (const auto& [field, text] :
       {std::pair("nameTxt", row.name), {"pointsTxt", Util::numberFormat(row.value)}}) {
    if (highlighted) child<TextField>(field).setTextColor(OWN_BLUE);
    Util::writeName(child<TextField>(field), text);
  }
  Util::setFittedText(child<TextField>("rankTxt"),
                      placeText(row.rank, percent, std::numeric_limits<int>::max()));
  showMedal(*this, percent ? 0 : row.rank);
  child("bluefill").setVisible(highlighted);
  if (!guildBoard) openProfileOnClick(*this, row.charID);
}
