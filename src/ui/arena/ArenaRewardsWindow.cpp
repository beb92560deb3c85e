/*
 * Builds a tabbed window with the rewards for points, the rewards for ranks and a leaderboard, for
 * an arena that ranks either players or guilds. The public constructor ranks players;
 * ArenaGuildRewardsWindow passes GUILDS and then puts a button in place of the hint at the bottom.
 * The reward tabs are filled from the standing passed in, while the leaderboard is requested when
 * its tab is selected. The button asks the server for the guild members' points, and
 * showContributions() shows the reply in a window of its own.
 */
#include "ui/arena/ArenaRewardsWindow.h"

#include "dalcs/EventDALC.h"
#include "model/arena/ArenaGuildEventBook.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Clicks.h"

namespace {

// Returns the event, which must be an arena.
const ArenaEventRef& arenaOf(const Record<EventInfoRef>& occurrence) {
  // A cast to a reference throws std::bad_cast if the event is of another kind, instead of giving
  // null.
  return dynamic_cast<const ArenaEventRef&>(*EventInfoBook::lookupEvent(occurrence));
}

std::string titleFor(bool byGuild) {
  return LangBook::lookupString("event",
                                byGuild ? "guild_arena_rewards_title" : "arena_rewards_title");
}

LeaderboardData ownRow(int points, int rank, bool byGuild) {
  LeaderboardData row =
      byGuild ? LeaderboardData::ofGuild(points, rank) : LeaderboardData::ofPlayer(points, rank);
  // Without a guild there are no initials to show, so a fixed word takes their place.
  if (!player().guildData()) row.guildInitials = "NONE";
  return row;
}

TabContent createTab(const char* label, const Ref<Sprite>& panel) {
  return {make<RevampedTab>(label), panel};
}

// Returns the tabs with the rewards for points. In a guild arena, players earn rewards for their
// own points and for those of their guild.
std::vector<TabContent> pointTabs(const ArenaEventRef& event, const EventPlayerInfo& standing) {
  const auto ownRewards = make<EventRewardsPointsPanel>(*event.pointRewards(), standing.points);
  // A cast to a pointer gives null if this isn't a guild arena. The player's own points are then
  // the only ones with a tab.
  const auto* guildEvent = dynamic_cast<const ArenaGuildEventRef*>(&event);
  if (!guildEvent) return {createTab("POINTS", ownRewards)};

  // The panel should start from 0 at the lowest: -1 becomes 0, while 250 stays 250.
  const int guildPoints = std::max(standing.guildPoints, 0);  // -1 if they are unknown
  const auto guildRewards =
      make<EventRewardsPointsPanel>(guildEvent->guildPointRewards(), guildPoints);
  // "POINTS" means the guild's points here, but the player's own in a plain arena.
  return {createTab("PERSONAL", ownRewards), createTab("POINTS", guildRewards)};
}

}  // namespace

ArenaRewardsWindow::ArenaRewardsWindow(const Record<EventInfoRef>& occurrence,
                                       const EventPlayerInfo& standing, Ranked ranked)
    : BasicTabbedWindow({{.title = titleFor(ranked == GUILDS),
                          .bottomContents = Art::create("ArenaRewardsHint")}}),
      occurrence_(occurrence) {
  const ArenaEventRef& event = arenaOf(occurrence_);
  const bool byGuild = ranked == GUILDS;
  const int rankedPoints = byGuild ? standing.guildPoints : standing.points;
  // This is created before the tabs are set, because onTabSelected() recognizes the leaderboard's
  // tab by comparing the content with this panel.
  leaderboard_ = make<EventRewardsLeaderboardPanel>(
      ownRow(rankedPoints, standing.rank, byGuild),
      LeaderboardOptions{.percent = standing.isPercent, .ofGuilds = byGuild});

  std::vector<TabContent> tabs = pointTabs(event, standing);
  const auto rankRewards =
      make<EventRewardsRankPanel>(event, standing.rank, rankedPoints, standing.isPercent);
  tabs.push_back(createTab("RANK", rankRewards));
  tabs.push_back(createTab("LEADERBOARD", leaderboard_));
  setAllTabs(std::move(tabs));
}

// Compares addresses to find out whether the leaderboard is the content now shown. The other tabs
// need no request, as they were filled by the constructor.
void ArenaRewardsWindow::onTabSelected() {
  if (&content() == leaderboard_.get()) leaderboard_->doGetLeaderboard(occurrence_);
}

ArenaGuildRewardsWindow::ArenaGuildRewardsWindow(const Record<EventInfoRef>& occurrence,
                                                 const EventPlayerInfo& standing)
    : ArenaRewardsWindow(occurrence, standing, GUILDS) {
  // setBottomContent() below replaces the hint that the base class passed as its bottom content.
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
  // The cast gives null if the reply holds another kind of response, and then no window opens.
  const auto response = std::dynamic_pointer_cast<EventActionGuildLeaderboardResponse>(
      EventCustomActionResponse::fromEsob(reply.esob));
  if (!response) return;

  // Members who haven't scored yet aren't in the list.
  const std::vector<LeaderboardData>& rows = response->leaderboard;
  // Finds the player's own row by character ID. If there is none, a row with 0 points and rank 0
  // is shown instead.
  const auto found = std::ranges::find(rows, player().id(), &LeaderboardData::charID);
  constexpr int noPoints = 0, unranked = 0;
  const LeaderboardData own =
      found == rows.end() ? LeaderboardData::ofPlayer(noPoints, unranked) : *found;

  // This panel gets its rows straight from the reply, so unlike leaderboard_ it doesn't call
  // doGetLeaderboard().
  const auto panel = make<EventRewardsLeaderboardPanel>(own);
  panel->populateWithData(rows);
  DialogManager::showDialog(
      make<BasicContentWrapperWindow>(BasicWindowOptions{.title = "CONTRIBUTIONS"}, panel), this);
}
