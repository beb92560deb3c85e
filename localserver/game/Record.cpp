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

  const std::string now = dateText(Loop::wallClock());  // such as "2024-05-31 18:00:00"
  player[CHARACTER_CREATE_TIME] = now;
  player[CHARACTER_LAST_LOGIN] = now;
  // Account files contain "today" for players who have already claimed today's reward.
  const bool hasClaimedReward = player.at(CHARACTER_DAILY_TIME) == "today";
  if (hasClaimedReward) {
    const std::string dayOfMonth = now.substr(8, 2);
    player[CHARACTER_DAILY_TIME] = now;
    player[CHARACTER_DAILY] = std::stoi(dayOfMonth);
  }
  return player;
}

// Makes the changes that have become due since the player's last login.
static void bringUpToDate(Server& server, Player& player) {
  renewShop(server, player);
  offerStarterPacks(server, player);
  handOutJobs(server, player);
  // If the clock was ahead at the last reset of a zone, don't let the player wait for years.
  for (Json& zone : player.state().at(CHARACTER_ZONES))
    if (isFarAhead(zone.at(ZONE_RESET_STAMP))) zone[ZONE_RESET_STAMP] = 0;
  // Count any deeds that are left from an interrupted battle.
  settleProgress(server, player);
}

Json playerRecord(Server& server, Player& player) {
  bringUpToDate(server, player);

  Json record = {{CHARACTER_TIMED_MODIFIERS, activePotions(player)}};
  for (const Refill* kind : {&ENERGY, &TOKENS, &TICKETS, &BOSS_TICKETS})
    record.update(refill(server, player, *kind));
  for (const auto& [key, value] : player.state().items()) {
    const bool isPrivate = key.starts_with('_');
    if (!isPrivate) record.emplace(key, value);
  }
  runHooks(&Hook::record, server, player, record);

  // Change this last, because the record contains the date of the previous login.
  player.state()[CHARACTER_LAST_LOGIN] = dateText(Loop::wallClock());
  return record;
}

Json activePotions(const Player& player) {
  Json active = Json::array();
  for (const Json& potion : player.state().value(ACTIVE_POTIONS, Json::array())) {
    const double left = potion.at("end").get<double>() - Loop::wallClock();
    if (left > 0) active.push_back({{ITEM_ID, potion.at(ITEM_ID)}, {ITEM_MILLISECONDS, left}});
  }
  return active;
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
  pugi::xml_node highest;
  int starsForHighest = 0;
  for (const pugi::xml_node& level : server.data.root("StarLevelBook.xml").children("starLevel")) {
    const int needed = level.attribute("minStars").as_int();
    const bool isReached = needed <= stars;
    if (!isReached || needed < starsForHighest) continue;
    highest = level;
    starsForHighest = needed;
  }
  return highest;
}

}  // namespace localserver
