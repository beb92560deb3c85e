#include "localserver/game/Record.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Quests.h"
#include "localserver/game/Shop.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

Json stateLike(const Server& server, const Json& account) {
  if (!account.contains("like")) return account.at("state");

  Json state = server.readAccountFile(account.at("like")).at("state");
  state.merge_patch(account.at("state"));
  return state;
}

// Returns an unused player ID. The default may be taken, because players can choose their own.
static std::string freePlayerId(Server& server, int id) {
  std::string playerId = "K" + std::to_string(100'000 + id);
  while (server.accounts.withPlayerId(playerId)) playerId += 'K';
  return playerId;
}

Json newPlayer(Server& server, int id, const Json& changes) {
  Json player = server.readAccountFile("newcomer.json").at("state");
  player.merge_patch(changes);
  player[CHARACTER_ID] = id;
  player[CHARACTER_USERNAME] = "keeper" + std::to_string(id);
  player[CHARACTER_PLAYER_ID] = freePlayerId(server, id);

  const std::string now = dateText(Loop::wallClock());
  player[CHARACTER_CREATE_TIME] = now;
  player[CHARACTER_LAST_LOGIN] = now;
  const bool hasTodaysReward = player.at(CHARACTER_DAILY_TIME) == "today";
  if (hasTodaysReward) {
    player[CHARACTER_DAILY_TIME] = now;
    player[CHARACTER_DAILY] = std::stoi(today().substr(8));  // the day of the month
  }
  return player;
}

Json playerRecord(Server& server, Player& player) {
  renewShop(server, player);
  offerStarterPacks(server, player);
  handOutJobs(server, player);
  for (Json& zone : player.state().at(CHARACTER_ZONES))
    if (isFarAhead(zone.at(ZONE_RESET_STAMP))) zone[ZONE_RESET_STAMP] = 0;
  // Count any deeds that are left from an interrupted battle, so that the record below includes
  // their rewards.
  settleProgress(server, player);

  Json record = {{CHARACTER_TIMED_MODIFIERS, runningBoosts(player)}};
  for (const Refill* kind : {&ENERGY, &TOKENS, &TICKETS, &BOSS_TICKETS})
    record.update(refill(server, player, *kind));
  for (const auto& [key, value] : player.state().items()) {
    if (!key.starts_with('_')) record.emplace(key, value);
  }
  runHooks(&Hook::record, server, player, record);
  player.state()[CHARACTER_LAST_LOGIN] = dateText(Loop::wallClock());
  return record;
}

Json runningBoosts(const Player& player) {
  Json running = Json::array();
  for (const Json& boost : player.state().value("_boosts", Json::array())) {
    const double left = boost.at("end").get<double>() - Loop::wallClock();
    if (left > 0) running.push_back({{ITEM_ID, boost.at(ITEM_ID)}, {ITEM_MILLISECONDS, left}});
  }
  return running;
}

bool isName(const std::string& text) {
  constexpr std::size_t MAX_LENGTH = 45;
  const auto isAllowed = [](char c) {
    const bool isDigit = c >= '0' && c <= '9';
    const bool isLetter = (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
    return isDigit || isLetter || c == '-' || c == '_';
  };
  return !text.empty() && text.size() <= MAX_LENGTH && std::ranges::all_of(text, isAllowed);
}

int countStars(const Player& player) {
  int sum = 0;
  for (const Json& zone : player.state().at(CHARACTER_ZONES))
    // Nodes without a victory have -1 stars.
    for (int stars : zone.at(ZONE_STARS)) sum += std::max(stars, 0);
  return sum;
}

pugi::xml_node starLevelOf(const Server& server, const Player& player) {
  const int stars = countStars(player);
  pugi::xml_node reached;
  for (const pugi::xml_node& level : server.data.root("StarLevelBook.xml").children("starLevel")) {
    const int needed = level.attribute("minStars").as_int();
    if (needed <= stars && needed >= reached.attribute("minStars").as_int()) reached = level;
  }
  return reached;
}

}  // namespace localserver
