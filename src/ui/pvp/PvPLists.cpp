/*
 * Builds the two server-fed lists of a gauntlet: the player's past fights and the leaderboards.
 * Both follow the same path: a RowList is placed in a placeholder, ServerContent gets a request
 * and a handler for it, and the handler parses the reply and gives the list a row count with a
 * function that makes a row from its index. The leaderboards sit behind two tabs, whose panels are
 * made on first use and then kept.
 */
#include "ui/pvp/PvPLists.h"

#include "dalcs/EventDALC.h"
#include "dalcs/LeaderboardDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/event/EventHistoryData.h"
#include "runtime/art/Art.h"
#include "runtime/display/TextField.h"
#include "ui/leaderboard/LeaderboardTile.h"
#include "ui/utility/Effects.h"
#include "ui/utility/OneLine.h"
#include "ui/utility/RowList.h"
#include "ui/utility/ServerContent.h"
#include "utility/Dates.h"

namespace {

using Util::LIGHT_GREEN, Util::LIGHT_RED;

// Returns the colour for a number of points that were won or lost.
Color colorOf(int points) {
  constexpr Color white = 0xFFFFFF;
  if (points > 0) return LIGHT_GREEN;
  if (points < 0) return LIGHT_RED;
  return white;
}

class PvPEventHistoryTile : public GameSprite {
 public:
  static constexpr double PITCH = 47;

  explicit PvPEventHistoryTile(const EventHistoryData& fight) {
    Art::fill(*this, "PvPEventHistoryTile");
    child("won").setVisible(fight.winner);
    child("lost").setVisible(!fight.winner);

    auto& result = child<TextField>("resultTxt");
    result.setTextColor(fight.winner ? LIGHT_GREEN : LIGHT_RED);
    Util::writeName(result, fight.winner ? "Win" : "Lose");

    const int change = fight.playerPointChange;
    auto& points = child<TextField>("pointsTxt");
    points.setTextColor(colorOf(change));
    // Only a gain needs a sign added, since std::to_string already writes the minus: 12 becomes
    // "+12", -7 stays "-7" and 0 is a plain white "0".
    Util::writeName(points, (change > 0 ? "+" : "") + std::to_string(change));

    Util::writeName(child<TextField>("dateTxt"), Util::localeDateTime(fight.createDate));
    Util::writeName(child<TextField>("nameTxt"), fight.enemyName);
  }
};

class PvPLeaderboardPanel : public GameSprite {
 public:
  explicit PvPLeaderboardPanel(const Record<EventInfoRef>& occurrence) {
    Art::fill(*this, "PvPLeaderboardPanel");
    list_ = &RowList::in(child("placeholderList"), {.pitch = LeaderboardTile::PITCH});
    list_->setEmptyText("No ranking to show.");
    // Without a gauntlet there is nothing to request, so the list keeps no rows and has only its
    // empty text.
    if (!occurrence) return;
    const auto request = [occurrence] {
      return LeaderboardDALC::doGetLeaderboard(occurrence->type(), occurrence->id(), player().id());
    };
    ServerContent::of(child("placeholderList"), request, {this, &PvPLeaderboardPanel::onRows});
  }

 private:
  void onRows(DALCEvent& reply) {
    std::vector<LeaderboardData> rows = LeaderboardData::listFromEsObject(reply.esob);
    // The player's own row comes first.
    const auto own = LeaderboardData::ofPlayer(reply.esob.getInteger(EsConstants::EVENT_POINTS),
                                               reply.esob.getInteger(EsConstants::EVENT_RANK));
    rows.insert(rows.begin(), own);

    // Counted before the call below, because `rows` is moved into the lambda there and the order
    // in which arguments are evaluated isn't fixed.
    const int count = std::ssize(rows);
    list_->setRows(count, [rows = std::move(rows)](int i) {
      // A negative rank with a value of at least 0 marks a percentage: rank -1 with value 15 does,
      // but rank 3 with value 15 or rank -1 with value -1 doesn't.
      const bool percent = rows[i].rank < 0 && rows[i].value >= 0;
      return make<LeaderboardTile>(rows[i], percent);
    });
  }

  RowList* list_;
};

}  // namespace

PvPEventHistoryContent::PvPEventHistoryContent(const EventInfoRef& occurrence) {
  Art::fill(*this, "PvPEventHistoryContent");
  RowList* list = &RowList::in(child("placeholderList"), {.pitch = PvPEventHistoryTile::PITCH});
  list->setEmptyText("No fights yet.<br>Your defense team's fights show up here too.");

  // Copies the type and the id, so the request doesn't refer to the constructor's parameter.
  const auto request = [type = occurrence.type(), id = occurrence.id()] {
    return EventDALC::doEventHistory(type, id);
  };
  const auto show = [list](DALCEvent& reply) {
    const auto fights = EventHistoryData::listFromEsObject(reply.esob);
    // The row function holds its own copy of the fights, because the local vector ends with this
    // handler.
    list->setRows(std::ssize(fights),
                  [fights](int i) { return make<PvPEventHistoryTile>(fights[i]); });
  };
  // The loading window and error messages aren't needed, because ServerContent shows in the list's
  // place that it is loading or has failed.
  ServerContent::of(child("placeholderList"), request, show,
                    {.loading = false, .showError = false});
}

PvPLeaderboardContent::PvPLeaderboardContent(int eventType)
    : occurrences_{EventInfoBook::getPreviousEventInfoRef(eventType),
                   EventInfoBook::getCurrentEventInfoRef(eventType)} {
  setTab(TAB_CURRENT);
}

void PvPLeaderboardContent::setTab(int tab) {
  // A panel sends its request when it is constructed, so returning to a tab shows the kept panel
  // without asking again. `tab` is used as an index and must be TAB_PREVIOUS or TAB_CURRENT, in
  // the order of `occurrences_`.
  if (!panels_[tab]) panels_[tab] = make<PvPLeaderboardPanel>(occurrences_[tab]);
  for (const Ref<Sprite>& panel : panels_)
    if (panel) panel->detach();
  add(panels_[tab]);
}
