#include "localserver/game/EventBoard.h"

#include <algorithm>
#include <cmath>

#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Guilds.h"

namespace localserver {

using namespace EsConstants;

namespace {

// Key in a player's standing for the points that they won for former guilds, by guild id.
constexpr const char* LEFT_BEHIND = "_leftBehind";

void sortPlaces(std::vector<EventBoard::Place>& places) {
  std::ranges::stable_sort(places, std::greater(), &EventBoard::Place::points);
}

// Lets the points that the player wins from now on count for this guild, or for none if it is 0.
void scoreForGuild(Server& server, const Player& player, int guild) {
  for (const EventRun& run : EventRun::all(server)) {
    if (!run.kind().byGuild || run.isOver() || !run.hasEntered(player)) continue;
    Json& standing = run.editStanding(player);
    // Save what the player has won for each guild up to now.
    standing[LEFT_BEHIND] = sharesOf(standing);
    standing[GUILD_ID] = guild;
  }
}

void onJoined(Server& server, const Guild& guild, Player& player) {
  scoreForGuild(server, player, guild.id());
}

void onLeft(Server& server, const Guild&, Player& player) { scoreForGuild(server, player, 0); }

const GuildHooks guildHooks{{.joined = onJoined, .left = onLeft}};

// Returns the points of each player.
std::map<int, int> pointsOfPlayers(const EventRun& run) {
  std::map<int, int> points;
  for (const auto& [id, standing] : run.standings().all()) points[id] = standing.at(EVENT_POINTS);
  return points;
}

// Returns the points of each guild that still exists.
std::map<int, int> pointsOfGuilds(const EventRun& run) {
  std::map<int, int> sums;
  for (const auto& [id, standing] : run.standings().all())
    for (const auto& [guild, points] : sharesOf(standing))
      if (Guild::find(run.server(), guild)) sums[guild] += points;
  return sums;
}

}  // namespace

EventBoard::EventBoard(const EventRun& run)
    : run_(run), points_(run.kind().byGuild ? pointsOfGuilds(run) : pointsOfPlayers(run)) {
  if (!run.kind().hasRanking()) return;

  // More points than this are needed for a place in the ranking.
  const int limit = run.definition().attribute("minRankPoints").as_int();
  for (const auto& [id, points] : points_)
    if (points > limit) ranked_.push_back({id, points});
  sortPlaces(ranked_);
}

int EventBoard::placeOf(int id) const {
  const auto place = std::ranges::find(ranked_, id, &Place::id);
  if (place == ranked_.end()) return 0;
  return place - ranked_.begin() + 1;
}

// Messages contain a single number for the rank, so it can be a place or a negative percentage.
int EventBoard::rankOf(int id) const {
  const int place = placeOf(id);
  if (place == 0) return UNRANKED;

  const bool hasOwnReward = !tierFor(tiersOf(run_.definition(), "ranks"), place).empty();
  if (hasOwnReward) return place;

  const double percentage = 100.0 * place / ranked_.size();
  return -static_cast<int>(std::ceil(percentage));
}

int EventBoard::pointsOf(int id) const {
  const auto found = points_.find(id);
  return found == points_.end() ? 0 : found->second;
}

XMLReader::Elements tiersOf(const pugi::xml_node& event, const char* table) {
  const XMLReader::Elements tables = XMLReader::elements(event, "rewards", table);
  if (tables.empty()) return {};
  return XMLReader::elements(tables.back(), "reward");
}

std::map<int, int> sharesOf(const Json& standing) {
  auto shares = standing.value(LEFT_BEHIND, std::map<int, int>());
  int pointsForCurrentGuild = standing.at(EVENT_POINTS);
  for (const auto& [guild, points] : shares) pointsForCurrentGuild -= points;
  shares[standing.at(GUILD_ID)] += pointsForCurrentGuild;
  return shares;
}

int payingGuild(const Json& standing) {
  const int guild = standing.at(GUILD_ID);
  const int points = sharesOf(standing)[guild];
  return points > 0 ? guild : 0;
}

std::vector<EventBoard::Place> contributions(const EventRun& run, int guild) {
  std::vector<EventBoard::Place> places;
  for (const auto& [id, standing] : run.standings().all()) {
    const int points = sharesOf(standing)[guild];
    if (points > 0) places.push_back({id, points});
  }
  sortPlaces(places);
  return places;
}

Json eventStatsOf(const EventRun& run, const Player& player) {
  const Json standing = run.standingOf(player);
  Json stats = {{EVENT_TYPE, run.kind().type},
                {EVENT_ID, run.id()},
                {EVENT_MULTIPLIER, multiplierOf(standing.at(EVENT_STREAK))}};
  for (std::string_view key :
       {EVENT_POINTS, EVENT_STREAK, EVENT_WINS, EVENT_LOSSES, EVENT_ENTRY_PAID})
    stats[key] = standing.at(key);

  const EventBoard board(run);
  if (run.kind().byGuild) {
    // This is 0 for players without points for their guild, so they don't share its rank.
    const int guild = payingGuild(standing);
    stats[EVENT_RANK] = board.rankOf(guild);
    stats[EVENT_GUILD_POINTS] = board.pointsOf(guild);
  } else {
    stats[EVENT_RANK] = board.rankOf(player.id);
  }
  return stats;
}

Json playerRows(Server& server, const std::vector<EventBoard::Place>& places) {
  Json rows = Json::array();
  for (const auto& [id, points] : places) {
    const Player* player = server.accounts.withId(id);
    if (!player) continue;
    const auto guild = Guild::of(server, *player);
    rows.push_back({{CHARACTER_ID, id},
                    {CHARACTER_NAME, player->state().at(CHARACTER_NAME)},
                    {GUILD_INITIALS, guild ? guild->initials() : ""},
                    {LEADERBOARD_VALUE, points},
                    {LEADERBOARD_RANK, rows.size() + 1}});
  }
  return rows;
}

Json guildRows(Server& server, const std::vector<EventBoard::Place>& places) {
  Json rows = Json::array();
  for (const auto& [id, points] : places) {
    const auto guild = Guild::find(server, id);
    if (!guild) continue;
    // Clients expect guilds under the same keys as players.
    rows.push_back({{CHARACTER_ID, id},
                    {CHARACTER_NAME, guild->name()},
                    {GUILD_INITIALS, guild->initials()},
                    {LEADERBOARD_VALUE, points},
                    {LEADERBOARD_RANK, rows.size() + 1}});
  }
  return rows;
}

}  // namespace localserver
