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
constexpr double KEPT = 30 * DAY;

std::string resultText(int rank, int points, bool byGuild) {
  // Mention only ranks in the top 50%.
  constexpr int HALF = -50;
  const std::string scored =
      "You scored " + Util::numberFormat(points) + Util::plural(" point", points);
  if (rank < HALF) return scored + ".";
  return scored + (byGuild ? ", and your guild finished " : " and finished ") +
         (rank > 0 ? "#" + std::to_string(rank) : "in the top " + std::to_string(-rank) + "%") +
         ".";
}

// Sends each player their reward. Players who are still in a battle receive it later.
void pay(const EventRun& run, const std::vector<Player*>& players) {
  Json& late = run.editRecord()[LATE] = Json::array();
  const EventBoard board(run);
  const bool byGuild = run.kind().byGuild;
  const std::string name = run.definition().attribute("name").value();
  for (const Player* player : players) {
    if (mustFinishBattle(*player)) {
      late.push_back(player->id);
      continue;
    }
    const Json standing = run.standingOf(*player);
    const int points = standing.at(EVENT_POINTS), guild = payingGuild(standing);
    if (points <= 0) continue;
    const int rank = board.rankOf(byGuild ? guild : player->id);
    const std::vector<Item> items =
        rewardsOf(run.definition(), rank, points, byGuild ? board.pointsOf(guild) : 0);
    sendMail(run.server(), *player,
             {.sender = "Master of Games",
              .subject = name + " has ended",
              .text = resultText(rank, points, byGuild) +
                      (items.empty() ? " Better luck next time!" : " Here is what you have won."),
              .items = items});
  }
}

void settle(const EventRun& run) {
  letResidentsPlay(run);
  run.editRecord()["settled"] = true;
  if (run.kind().residentWin) pay(run, run.entrants());
}

void payLate(const EventRun& run) {
  std::vector<Player*> players;
  for (int id : run.record().value(LATE, Json::array()))
    players.push_back(run.server().accounts.withId(id));
  if (!std::ranges::all_of(players, [](const Player* one) { return mustFinishBattle(*one); }))
    pay(run, players);
}

}  // namespace

void settleEvents(Server& server) {
  for (const EventRun& run : EventRun::all(server)) {
    if (!isReadable(run.definition())) continue;  // wait until its rewards are known
    if (!run.isSettled()) {
      if (run.isOver()) settle(run);
    } else if (Loop::wallClock() < run.end() + KEPT) {
      payLate(run);
    } else {
      run.forget();
    }
  }
}

std::vector<Item> rewardsOf(const pugi::xml_node& event, int rank, int points, int guildPoints) {
  std::vector<Item> items;
  if (rank > EventBoard::UNRANKED)
    addItems(items, tierFor(tiersOf(event, rank > 0 ? "ranks" : "percents"), std::abs(rank)));
  for (const auto& [table, reached] : {std::pair("points", points), {"guildPoints", guildPoints}})
    for (const pugi::xml_node& tier : tiersOf(event, table))
      if (tier.attribute("min").as_int() <= reached) addItems(items, tier);
  return items;
}

}  // namespace localserver
