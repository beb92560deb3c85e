#include "ui/arena/ArenaRewardsWindow.h"

#include "dalcs/EventDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/guild/GuildData.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Clicks.h"

namespace {

BasicTabbedWindowOptions titled(const std::string& title) {
  BasicTabbedWindowOptions options;
  options.title = title;
  return options;
}

LeaderboardData ownRow(int points, int rank, bool byGuild) {
  const auto& guild = player().guildData();
  LeaderboardData row = LeaderboardData::ofPlayer(points, rank);
  if (!guild) row.guildInitials = "NONE";
  if (byGuild) row.name = guild ? guild->name : "NO GUILD";
  return row;
}

}  // namespace

ArenaRewardsWindow::ArenaRewardsWindow(Record<EventInfoRef> occurrence,
                                       const EventPlayerInfo& standing, const std::string& title,
                                       bool byGuild)
    : BasicTabbedWindow(titled(title)), occurrence_(std::move(occurrence)), standing_(standing) {
  const auto& event = dynamic_cast<const ArenaEventRef&>(*EventInfoBook::lookupEvent(occurrence_));
  const int ranked = byGuild ? standing.guildPoints : standing.points;
  unfetched_ = make<EventRewardsLeaderboardPanel>(
      occurrence_, standing, ownRow(ranked, standing.rank, byGuild), false, byGuild);

  std::vector<TabContent> tabs;
  const auto addTab = [&](const char* label, const Ref<Sprite>& panel) {
    tabs.push_back({make<RevampedTab>(label), panel});
  };
  addTab(byGuild ? "PERSONAL" : "POINTS",
         make<EventRewardsPointsPanel>(event, standing.points, true));
  if (byGuild) addTab("POINTS", make<EventRewardsPointsPanel>(event, std::max(ranked, 0), false));
  addTab("RANK", make<EventRewardsRankPanel>(event, standing.rank, ranked, standing.isPercent));
  addTab("LEADERBOARD", unfetched_);
  setAllTabs(std::move(tabs));
}

void ArenaRewardsWindow::onTabSelected() {
  if (&content() == unfetched_.get()) std::exchange(unfetched_, nullptr)->doGetLeaderboard();
}

ArenaGuildRewardsWindow::ArenaGuildRewardsWindow(Record<EventInfoRef> occurrence,
                                                 const EventPlayerInfo& standing,
                                                 const std::string& title)
    : ArenaRewardsWindow(std::move(occurrence), standing, title, true) {
  const auto button =
      Util::standardButton("StandardPurpleButtonLarge", "contributionsBtn", "CONTRIBUTIONS");
  Util::onClick(*button, this, [this] {
    ask(EventDALC::doEventCustomAction(EventActionGuildLeaderboard()), this,
        &ArenaGuildRewardsWindow::showContributions);
  });
  const auto strip = make<Sprite>();
  strip->add(button);
  setBottomContent(strip);
}

void ArenaGuildRewardsWindow::showContributions(DALCEvent& reply) {
  const auto response = std::dynamic_pointer_cast<EventActionGuildLeaderboardResponse>(
      EventCustomActionResponse::fromEsob(reply.esob));
  if (!response) return;
  const std::vector<LeaderboardData>& rows = response->leaderboard;
  const auto own = std::ranges::find(rows, player().id(), &LeaderboardData::charID);
  const auto panel = make<EventRewardsLeaderboardPanel>(
      occurrence_, standing_, own == rows.end() ? std::nullopt : std::optional(*own), true);
  panel->populateWithData(rows, false, false);
  DialogManager::showDialog(
      make<BasicContentWrapperWindow>(BasicWindowOptions{.title = "CONTRIBUTIONS"}, panel), this);
}
