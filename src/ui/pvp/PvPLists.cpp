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

class PvPLeaderboardPanel : public GameSprite {
 public:
  explicit PvPLeaderboardPanel(const Record<EventInfoRef>& occurrence) {
    Art::fill(*this, "PvPLeaderboardPanel");
    list_ = &RowList::in(child("placeholderList"), {.pitch = LeaderboardTile::PITCH});
    list_->setEmptyText("No ranking to show.");
    if (!occurrence) return;
    const auto request = [occurrence] {
      return LeaderboardDALC::doGetLeaderboard(occurrence->type(), occurrence->id(), player().id());
    };
    ServerContent::of(child("placeholderList"), request, {this, &PvPLeaderboardPanel::onRows});
  }

 private:
  void onRows(DALCEvent& reply) {
    std::vector<LeaderboardData> rows = LeaderboardData::listFromEsObject(reply.esob);
    rows.insert(rows.begin(),
                LeaderboardData::ofPlayer(reply.esob.getInteger(EsConstants::EVENT_POINTS),
                                          reply.esob.getInteger(EsConstants::EVENT_RANK)));
    const int count = std::ssize(rows);
    list_->setRows(count, [rows = std::move(rows)](int i) {
      return make<LeaderboardTile>(rows[i], rows[i].rank < 0 && rows[i].value >= 0);
    });
  }

  RowList* list_;
};

}  // namespace

PvPEventHistoryContent::PvPEventHistoryContent(const EventInfoRef& occurrence) {
  Art::fill(*this, "PvPEventHistoryContent");
  RowList* list = &RowList::in(child("placeholderList"), {.pitch = PvPEventHistoryTile::PITCH});
  list->setEmptyText("No fights yet.<br>Your defense team's fights show up here too.");
  ServerContent::of(
      child("placeholderList"),
      [type = occurrence.type(), id = occurrence.id()] {
        return EventDALC::doEventHistory(type, id);
      },
      [list](DALCEvent& reply) {
        const auto fights = EventHistoryData::listFromEsObject(reply.esob);
        list->setRows(std::ssize(fights),
                      [fights](int i) { return make<PvPEventHistoryTile>(fights[i]); });
      },
      {.loading = false, .showError = false});
}

PvPLeaderboardContent::PvPLeaderboardContent(int eventType)
    : occurrences_{EventInfoBook::getPreviousEventInfoRef(eventType),
                   EventInfoBook::getCurrentEventInfoRef(eventType)} {
  setTab(TAB_CURRENT);
}

void PvPLeaderboardContent::setTab(int tab) {
  if (!panels_[tab]) panels_[tab] = make<PvPLeaderboardPanel>(occurrences_[tab]);
  for (const Ref<Sprite>& panel : panels_)
    if (panel) panel->detach();
  add(panels_[tab]);
}
