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

void scoreFor(Server& server, const Player& player, int guild) {
  for (const EventRun& run : EventRun::all(server)) {
    if (!run.kind().byGuild || run.isOver() || !run.hasEntered(player)) continue;
    Json& standing = run.editStanding(player);
    standing[LEFT_BEHIND] = sharesOf(standing);
    standing[GUILD_ID] = guild;
  }
}

const GuildHooks guildHooks{
    {.joined = [](Server& server, const Guild& guild,
                  Player& player) { scoreFor(server, player, guild.id()); },
     .left = [](Server& server, const Guild&, Player& player) { scoreFor(server, player, 0); }}};

}  // namespace

EventBoard::EventBoard(const EventRun& run) : run_(run) {
  for (const auto& [id, standing] : run.standings().all()) {
    if (!run.kind().byGuild) {
      points_[id] = standing.at(EVENT_POINTS);
      continue;
    }
    for (const auto& [guild, points] : sharesOf(standing))
      if (Guild::find(run.server(), guild)) points_[guild] += points;
  }
  if (!run.kind().residentWin) return;
  const int least = run.definition().attribute("minRankPoints").as_int();
  for (const auto& [id, points] : points_)
    if (points > least) ranked_.push_back({id, points});
  sortPlaces(ranked_);
}

int EventBoard::placeOf(int id) const {
  const auto place = std::ranges::find(ranked_, id, &Place::id);
  return place == ranked_.end() ? 0 : place - ranked_.begin() + 1;
}

int EventBoard::rankOf(int id) const {
  const int place = placeOf(id);
  if (place == 0) return UNRANKED;
  if (tierFor(tiersOf(run_.definition(), "ranks"), place)) return place;
  return -static_cast<int>(std::ceil(100.0 * place / ranked_.size()));
}

int EventBoard::pointsOf(int id) const {
  const auto found = points_.find(id);
  return found == points_.end() ? 0 : found->second;
}

XMLReader::Elements tiersOf(const pugi::xml_node& event, const char* table) {
  const XMLReader::Elements tables = XMLReader::elements(event, "rewards", table);
  return tables.empty() ? tables : XMLReader::elements(tables.back(), "reward");
}

std::map<int, int> sharesOf(const Json& standing) {
  auto shares = standing.value(LEFT_BEHIND, std::map<int, int>());
  int rest = standing.at(EVENT_POINTS);
  for (const auto& [guild, points] : shares) rest -= points;
  shares[standing.at(GUILD_ID)] += rest;
  return shares;
}

int payingGuild(const Json& standing) {
  const int guild = standing.at(GUILD_ID);
  return sharesOf(standing)[guild] > 0 ? guild : 0;
}

std::vector<EventBoard::Place> contributions(const EventRun& run, int guild) {
  std::vector<EventBoard::Place> places;
  for (const auto& [id, standing] : run.standings().all())
    if (const int points = sharesOf(standing)[guild]; points > 0) places.push_back({id, points});
  sortPlaces(places);
  return places;
}

Json eventStatsOf(const EventRun& run, const Player& player) {
  const Json standing = run.standingOf(player);
  const EventBoard board(run);
  const int guild = payingGuild(standing);
  Json stats = {{EVENT_TYPE, run.kind().type},
                {EVENT_ID, run.id()},
                {EVENT_RANK, board.rankOf(run.kind().byGuild ? guild : player.id)},
                {EVENT_MULTIPLIER, multiplierOf(standing.at(EVENT_STREAK))}};
  for (std::string_view key :
       {EVENT_POINTS, EVENT_STREAK, EVENT_WINS, EVENT_LOSSES, EVENT_ENTRY_PAID})
    stats[key] = standing.at(key);
  if (run.kind().byGuild) stats[EVENT_GUILD_POINTS] = board.pointsOf(guild);
  return stats;
}

Json leaderboardRows(Server& server, const std::vector<EventBoard::Place>& places, bool ofGuilds) {
  Json rows = Json::array();
  for (const auto& [id, points] : places) {
    const Player* player = ofGuilds ? nullptr : server.accounts.withId(id);
    const auto guild = player ? Guild::of(server, *player) : Guild::find(server, id);
    if (!player && !guild) continue;
    rows.push_back(
        {{CHARACTER_ID, id},
         {CHARACTER_NAME, player ? player->state().at(CHARACTER_NAME) : Json(guild->name())},
         {GUILD_INITIALS, guild ? guild->initials() : ""},
         {LEADERBOARD_VALUE, points},
         {LEADERBOARD_RANK, rows.size() + 1}});
  }
  return rows;
}

}  // namespace localserver
