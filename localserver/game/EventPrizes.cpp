#include "localserver/game/EventPrizes.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Books.h"
#include "localserver/game/EventBoard.h"
#include "localserver/game/Mail.h"
#include "runtime/core/Loop.h"
#include "utility/Format.h"

namespace localserver {

using namespace EsConstants;

namespace {

// Key in a finished run's record for players who are still in a battle.
constexpr const char* LATE = "late";
constexpr double TIME_KEPT = 30 * DAY;  // until a finished run is deleted

// Describes a player's result. `rank` is negative for a percentage, as in EventBoard::rankOf().
std::string resultText(int rank, int points, bool byGuild) {
  const std::string scored =
      "You scored " + Util::numberFormat(points) + Util::plural(" point", points);
  const int percentage = -rank;
  if (percentage > 50) return scored + ".";  // such ranks aren't worth a mention

  const std::string place =
      rank > 0 ? "#" + std::to_string(rank) : "in the top " + std::to_string(percentage) + "%";
  return scored + (byGuild ? ", and your guild finished " : " and finished ") + place + ".";
}

// Sends a player the reward for their standing.
void sendReward(const EventRun& run, const EventBoard& board, const Player& player) {
  const Json standing = run.standingOf(player);
  const int points = standing.at(EVENT_POINTS);
  if (points <= 0) return;

  const bool byGuild = run.kind().byGuild;
  const int guild = payingGuild(standing);
  const int rank = board.rankOf(byGuild ? guild : player.id);
  const int guildPoints = byGuild ? board.pointsOf(guild) : 0;
  const pugi::xml_node event = run.definition();
  const std::vector<Item> items = rewardsOf(event, rank, points, guildPoints);
  const std::string comment =
      items.empty() ? " Better luck next time!" : " Here is what you have won.";
  sendMail(run.server(), player,
           {.sender = "Master of Games",
            .subject = event.attribute("name").value() + std::string(" has ended"),
            .text = resultText(rank, points, byGuild) + comment,
            .items = items});
}

// Sends each player their reward. Players who are still in a battle receive it later.
void pay(const EventRun& run, const std::vector<Player*>& players) {
  const EventBoard board(run);
  Json late = Json::array();
  for (const Player* player : players) {
    if (mustFinishBattle(*player))
      late.push_back(player->id);
    else
      sendReward(run, board, *player);
  }
  run.editRecord()[LATE] = late;
}

// Ends the run, and pays everybody who has taken part.
void settle(const EventRun& run) {
  letResidentsPlay(run);
  run.editRecord()["settled"] = true;
  if (run.kind().hasRanking()) pay(run, run.entrants());  // other events have no rewards
}

// Pays the players who were in a battle when the others were paid, once any of them has finished.
void payLate(const EventRun& run) {
  std::vector<Player*> players;
  for (int id : run.record().value(LATE, Json::array()))
    players.push_back(run.server().accounts.withId(id));

  const auto isReady = [](const Player* player) { return !mustFinishBattle(*player); };
  // This skips those who are still in a battle, and remembers them for the next time.
  if (std::ranges::any_of(players, isReady)) pay(run, players);
}

// Adds the rewards of all tiers in a table for which there are enough points.
void addReachedTiers(std::vector<Item>& items, const pugi::xml_node& event, const char* table,
                     int points) {
  for (const pugi::xml_node& tier : tiersOf(event, table))
    if (tier.attribute("min").as_int() <= points) addItems(items, tier);
}

}  // namespace

void settleEvents(Server& server) {
  for (const EventRun& run : EventRun::all(server)) {
    if (!isReadable(run.definition())) continue;  // wait until its rewards are known

    if (!run.isSettled()) {
      if (run.isOver()) settle(run);
      continue;
    }

    const bool isOutdated = Loop::wallClock() >= run.end() + TIME_KEPT;
    if (isOutdated)
      run.forget();
    else
      payLate(run);
  }
}

std::vector<Item> rewardsOf(const pugi::xml_node& event, int rank, int points, int guildPoints) {
  std::vector<Item> items;
  if (rank > 0) {
    addItems(items, tierFor(tiersOf(event, "ranks"), rank));
  } else if (rank != EventBoard::UNRANKED) {
    const int percentage = -rank;  // see EventBoard::rankOf()
    addItems(items, tierFor(tiersOf(event, "percents"), percentage));
  }
  addReachedTiers(items, event, "points", points);
  addReachedTiers(items, event, "guildPoints", guildPoints);
  return items;
}

}  // namespace localserver
