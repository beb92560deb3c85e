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
  const std::string finished = byGuild ? ", and your guild finished " : " and finished ";
  const bool isPlace = rank > 0;
  if (isPlace) return scored + finished + "#" + std::to_string(rank) + ".";

  const int percentage = -rank;
  if (percentage > 50) return scored + ".";  // such ranks aren't worth a mention
  return scored + finished + "in the top " + std::to_string(percentage) + "%.";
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
  std::vector<Player*> latePlayers;
  for (int id : run.record().value(LATE, Json::array()))
    latePlayers.push_back(run.server().accounts.withId(id));  // players are never deleted

  const auto hasFinished = [](const Player* player) { return !mustFinishBattle(*player); };
  const bool canPaySome = std::ranges::any_of(latePlayers, hasFinished);
  // pay() stores a new list of those who are still in a battle.
  if (canPaySome) pay(run, latePlayers);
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
  // EventBoard::rankOf() returns a place, a negative percentage, or UNRANKED.
  std::vector<Item> items;
  const bool isPlace = rank > 0;
  const bool isPercentage = !isPlace && rank != EventBoard::UNRANKED;
  if (isPlace) addItems(items, tierFor(tiersOf(event, "ranks"), rank));
  if (isPercentage) addItems(items, tierFor(tiersOf(event, "percents"), -rank));
  addReachedTiers(items, event, "points", points);
  addReachedTiers(items, event, "guildPoints", guildPoints);
  return items;
}

}  // namespace localserver
