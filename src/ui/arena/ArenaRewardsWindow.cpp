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
  const int rankedPoints = byGuild ? standing.guildPoints : standing.points;
  leaderboard_ = make<EventRewardsLeaderboardPanel>(
      ownRow(rankedPoints, standing.rank, byGuild),
      LeaderboardOptions{.percent = standing.isPercent, .ofGuilds = byGuild});

  std::vector<TabContent> tabs;
  const auto addTab = [&](const char* label, const Ref<Sprite>& panel) {
    tabs.push_back({make<RevampedTab>(label), panel});
  };
  addTab(byGuild ? "PERSONAL" : "POINTS",
         make<EventRewardsPointsPanel>(*event.pointRewards(), standing.points));
  if (byGuild) {
    const auto& guildEvent = dynamic_cast<const ArenaGuildEventRef&>(event);
    addTab("POINTS", make<EventRewardsPointsPanel>(guildEvent.guildPointRewards(),
                                                   std::max(rankedPoints, 0)));
  }
  addTab("RANK",
         make<EventRewardsRankPanel>(event, standing.rank, rankedPoints, standing.isPercent));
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
  Util::onClick(*button, this, &ArenaGuildRewardsWindow::requestContributions);
  setBottomContent(button);
}

void ArenaGuildRewardsWindow::requestContributions() {
  // Don't ask after the end, because the server may answer for the next event.
  const bool isOver = occurrence_->getMillisecondsUntilEnd() <= 0;
  if (isOver)
    DialogManager::showMessage(EventRef::getEventName(occurrence_->type()),
                               LangBook::lookupString("event", "ended"));
  else
    ask(EventDALC::doEventCustomAction(EventActionGuildLeaderboard()), this,
        &ArenaGuildRewardsWindow::showContributions);
}

void ArenaGuildRewardsWindow::showContributions(DALCEvent& reply) {
  const auto response = std::dynamic_pointer_cast<EventActionGuildLeaderboardResponse>(
      EventCustomActionResponse::fromEsob(reply.esob));
  if (!response) return;

  const std::vector<LeaderboardData>& rows = response->leaderboard;
  const auto own = std::ranges::find(rows, player().id(), &LeaderboardData::charID);
  const bool hasContributed = own != rows.end();
  const auto panel =
      make<EventRewardsLeaderboardPanel>(hasContributed ? *own : LeaderboardData::ofPlayer(0, 0));
  panel->populateWithData(rows);
  DialogManager::showDialog(
      make<BasicContentWrapperWindow>(BasicWindowOptions{.title = "CONTRIBUTIONS"}, panel), this);
}
