#include "ui/arena/ArenaRewardsWindow.h"

#include "dalcs/EventDALC.h"
#include "model/arena/ArenaGuildEventBook.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Clicks.h"

namespace {

LeaderboardData ownRow(int points, int rank, bool byGuild) {
  LeaderboardData row =
      byGuild ? LeaderboardData::ofGuild(points, rank) : LeaderboardData::ofPlayer(points, rank);
  if (!player().guildData()) row.guildInitials = "NONE";
  return row;
}

}  // namespace

ArenaRewardsWindow::ArenaRewardsWindow(const Record<EventInfoRef>& occurrence,
                                       const EventPlayerInfo& standing, const char* title,
                                       bool byGuild)
    : BasicTabbedWindow({{.title = LangBook::lookupString("event", title),
                          .bottomContents = Art::create("ArenaRewardsHint")}}),
      occurrence_(occurrence) {
  const auto& event = dynamic_cast<const ArenaEventRef&>(*EventInfoBook::lookupEvent(occurrence_));
  const int ranked = byGuild ? standing.guildPoints : standing.points;
  leaderboard_ = make<EventRewardsLeaderboardPanel>(ownRow(ranked, standing.rank, byGuild),
                                                    standing.isPercent, byGuild);

  std::vector<TabContent> tabs;
  const auto addTab = [&](const char* label, const Ref<Sprite>& panel) {
    tabs.push_back({make<RevampedTab>(label), panel});
  };
  addTab(byGuild ? "PERSONAL" : "POINTS",
         make<EventRewardsPointsPanel>(*event.pointRewards(), standing.points));
  if (byGuild)
    addTab("POINTS", make<EventRewardsPointsPanel>(
                         dynamic_cast<const ArenaGuildEventRef&>(event).guildPointRewards(),
                         std::max(ranked, 0)));
  addTab("RANK", make<EventRewardsRankPanel>(event, standing.rank, ranked, standing.isPercent));
  addTab("LEADERBOARD", leaderboard_);
  setAllTabs(std::move(tabs));
}

void ArenaRewardsWindow::onTabSelected() {
  if (&content() == leaderboard_.get()) leaderboard_->doGetLeaderboard(occurrence_);
}

ArenaGuildRewardsWindow::ArenaGuildRewardsWindow(const Record<EventInfoRef>& occurrence,
                                                 const EventPlayerInfo& standing)
    : ArenaRewardsWindow(occurrence, standing, "guild_arena_rewards_title", true) {
  const auto button =
      Util::standardButton("StandardPurpleButtonLarge", "contributionsBtn", "CONTRIBUTIONS");
  Util::onClick(*button, this, [this] {
    // The contributions are no longer available once the event has ended.
    if (occurrence_->getMillisecondsUntilEnd() <= 0)
      return DialogManager::showMessage(EventRef::getEventName(occurrence_->type()),
                                        LangBook::lookupString("event", "ended"));
    ask(EventDALC::doEventCustomAction(EventActionGuildLeaderboard()), this,
        &ArenaGuildRewardsWindow::showContributions);
  });
  setBottomContent(button);
}

void ArenaGuildRewardsWindow::showContributions(DALCEvent& reply) {
  const auto response = std::dynamic_pointer_cast<EventActionGuildLeaderboardResponse>(
      EventCustomActionResponse::fromEsob(reply.esob));
  if (!response) return;
  const std::vector<LeaderboardData>& rows = response->leaderboard;
  const auto own = std::ranges::find(rows, player().id(), &LeaderboardData::charID);
  const auto panel = make<EventRewardsLeaderboardPanel>(
      own == rows.end() ? LeaderboardData::ofPlayer(0, 0) : *own);
  panel->populateWithData(rows);
  DialogManager::showDialog(
      make<BasicContentWrapperWindow>(BasicWindowOptions{.title = "CONTRIBUTIONS"}, panel), this);
}
