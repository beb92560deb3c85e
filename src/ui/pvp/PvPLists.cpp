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
#include "utility/Dates.h"

namespace {

using Util::LIGHT_GREEN, Util::LIGHT_RED;

class PvPEventHistoryTile : public GameSprite {
 public:
  static constexpr double PITCH = 47;

  explicit PvPEventHistoryTile(const EventHistoryData& fight) {
    Art::fill(*this, "PvPEventHistoryTile");
    const int points = fight.playerPointChange;
    child<TextField>("resultTxt").setTextColor(fight.winner ? LIGHT_GREEN : LIGHT_RED);
    child<TextField>("pointsTxt")
        .setTextColor(points > 0   ? LIGHT_GREEN
                      : points < 0 ? LIGHT_RED
                                   : 0xFFFFFF);
    for (const auto& [field, text] :
         {std::pair("dateTxt", Util::localeDateTime(fight.createDate)),
          {"nameTxt", fight.enemyName},
          {"resultTxt", fight.winner ? "Win" : "Lose"},
          {"pointsTxt", (points > 0 ? "+" : "") + std::to_string(points)}})
      Util::writeName(child<TextField>(field), text);
    child("won").setVisible(fight.winner);
    child("lost").setVisible(!fight.winner);
  }
};

// Ends the wait of a symbol that has a loadingIcon and a placeholderList.
RowList& showList(Sprite& holder, double pitch, std::string_view emptyText) {
  holder.child("loadingIcon").setVisible(false);
  RowList& list = RowList::in(holder.child("placeholderList"), {.pitch = pitch});
  list.setEmptyText(emptyText);
  return list;
}

class PvPLeaderboardPanel : public GameSprite {
 public:
  explicit PvPLeaderboardPanel(const Record<EventInfoRef>& occurrence) {
    Art::fill(*this, "PvPLeaderboardPanel");
    if (!occurrence) {
      show({});
      return;
    }
    ask(LeaderboardDALC::doGetLeaderboard(occurrence->type(), occurrence->id(), player().id()),
        this, &PvPLeaderboardPanel::onRows, {.loading = false, .failed = [this] { show({}); }});
  }

 private:
  void onRows(DALCEvent& reply) {
    std::vector<LeaderboardData> rows = LeaderboardData::listFromEsObject(reply.esob);
    rows.insert(rows.begin(),
                LeaderboardData::ofPlayer(reply.esob.getInteger(EsConstants::EVENT_POINTS),
                                          reply.esob.getInteger(EsConstants::EVENT_RANK)));
    show(std::move(rows));
  }

  void show(std::vector<LeaderboardData> rows) {
    const int count = std::ssize(rows);
    showList(*this, LeaderboardTile::PITCH, "No ranking to show.")
        .setRows(count, [rows = std::move(rows)](int i) {
          return make<LeaderboardTile>(rows[i], rows[i].rank < 0 && rows[i].value >= 0);
        });
  }
};

}  // namespace

PvPEventHistoryContent::PvPEventHistoryContent(const EventInfoRef& occurrence) {
  Art::fill(*this, "PvPEventHistoryContent");
  const auto show = [this](DALCEvent& reply) {
    const auto fights = EventHistoryData::listFromEsObject(reply.esob);
    showList(*this, PvPEventHistoryTile::PITCH,
             "No fights yet.<br>Those of your defense team will stand here too.")
        .setRows(std::ssize(fights),
                 [fights](int i) { return make<PvPEventHistoryTile>(fights[i]); });
  };
  ask(EventDALC::doEventHistory(occurrence.type(), occurrence.id()), this, show,
      {.loading = false, .showError = false, .failed = show});
}

PvPLeaderboardContent::PvPLeaderboardContent(int eventType)
    : occurrences_{EventInfoBook::getPreviousEventInfoRef(eventType),
                   EventInfoBook::getCurrentEventInfoRef(eventType)} {
  setTab(TAB_CURRENT);
}

void PvPLeaderboardContent::setTab(int tab) {
  if (!panels_[tab]) panels_[tab] = &add(make<PvPLeaderboardPanel>(occurrences_[tab]));
  for (Sprite* panel : panels_)
    if (panel) panel->setVisible(panel == panels_[tab]);
}
