#include <algorithm>

#include "dalcs/CharacterDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Record.h"
#include "localserver/game/Shop.h"
#include "model/error/ErrorCode.h"
#include "runtime/core/Loop.h"
#include "utility/Dates.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int WEEK = 7;

// Returns the rewards for the days of a month, which is a number from 1 to 12.
pugi::xml_node rewardsOfMonth(const pugi::xml_node& book, int month) {
  pugi::xml_node found;
  for (const pugi::xml_node& each : book.children("month"))
    if (Util::getMonthValue(each.attribute("month").value()) == month - 1) found = each;
  return found;
}

// Gives today's reward. New players receive the rewards of the first week in order. After that,
// each day of the month has its own reward.
Json giveDaily(Session& session) {
  Json& state = session.player->state();
  const std::string now = dateText(Loop::wallClock());
  const int month = std::stoi(now.substr(5, 2)), dayOfMonth = std::stoi(now.substr(8, 2));
  // In the first week, this counts the days on which the player has claimed a reward.
  const int dayOfFirstWeek = state.at(CHARACTER_DAILY).get<int>() + 1;
  const bool isFirstWeek = state.at(CHARACTER_DAILY_ONE_WEEK) == 0 && dayOfFirstWeek <= WEEK;

  const pugi::xml_node book = session.server.data.root("DailyBook.xml");
  const pugi::xml_node list = isFirstWeek ? book.child("week") : rewardsOfMonth(book, month);
  const int day = isFirstWeek ? dayOfFirstWeek : dayOfMonth;
  const pugi::xml_node items = withNumber(list, "day", day).child("items");
  const Json given = giveRewards(session.server, *session.player, items);
  // If an item isn't in the data files, reject the claim in the first week, because the player can
  // try again later. Rewards for a day of the month expire, so give the remaining items.
  if (isFirstWeek || given.empty()) requireKnown(session.server, items);

  if (!isFirstWeek) state[CHARACTER_DAILY_ONE_WEEK] = 1;
  state[CHARACTER_DAILY] = day;
  state[CHARACTER_DAILY_TIME] = now;
  return {{DAILY_REWARD_CLAIMED, true}, {ITEM_LIST, given}, {CHARACTER_DAILY_TIME, now}};
}

Json claimDaily(Session& session, const ServerObject&) {
  Json& state = session.player->state();
  const std::string lastClaim = state.at(CHARACTER_DAILY_TIME);
  Json reply = Json::object();
  if (!lastClaim.starts_with(today())) reply = giveDaily(session);
  reply[CHARACTER_DAILY] = state.at(CHARACTER_DAILY);
  reply[CHARACTER_DAILY_ONE_WEEK] = state.at(CHARACTER_DAILY_ONE_WEEK);
  return reply;
}

// Claims the rewards of all star levels that the player has reached.
Json claimStars(Session& session, const ServerObject&) {
  Player& player = *session.player;
  const int claimed = player.state().at(STAR_LAST_LEVEL_CLAIMED);
  const int reached = starLevelOf(session.server, player).attribute("id").as_int();
  if (claimed >= reached) throw Refusal{ErrorCode::ERROR_IN_CLAIMING_ITEM};

  Json items = Json::array();
  bool shouldHaveRewards = false;
  for (int id = claimed + 1; id <= reached; ++id) {
    const pugi::xml_node level = withId(session.server.data.root("StarLevelBook.xml"), id);
    const pugi::xml_node rewards = level.child("rewards");
    requireKnown(session.server, rewards);
    const Json given = giveRewards(session.server, player, rewards);
    items.insert(items.end(), given.begin(), given.end());

    // Even a misspelt <rewards> or <item> shows that the level has rewards.
    if (level.select_node("*/*")) shouldHaveRewards = true;
  }
  // Players can claim levels that have no rewards. If the rewards can't be read, they have to wait.
  if (shouldHaveRewards && items.empty()) throw Refusal{ErrorCode::ERROR_IN_CLAIMING_ITEM};

  player.state()[STAR_LAST_LEVEL_CLAIMED] = reached;
  reportDeed(player, {.kind = Deed::CLAIM_STAR_REWARDS});
  return {{ITEM_LIST, items}, {STAR_LAST_LEVEL_CLAIMED, reached}};
}

bool changeTheSame(const pugi::xml_node& potion, const pugi::xml_node& other) {
  for (const pugi::xml_node& modifier : potion.child("modifiers").children()) {
    const char* type = modifier.attribute("type").value();
    if (other.child("modifiers").find_child_by_attribute("type", type)) return true;
  }
  return false;
}

// Uses a potion, which replaces all active potions that change the same values.
Json usePotion(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const pugi::xml_node book = session.server.data.root("TimedModifierBook.xml");
  const Item potion(TIMED_MODIFIER, request.getInteger(ITEM_ID), 1);
  const pugi::xml_node definition = withId(book, potion.id);
  pay(player, potion, ErrorCode::DONT_OWN_ITEM);

  Json active = Json::array();
  for (const Json& other : player.state().value(ACTIVE_POTIONS, Json::array()))
    if (!changeTheSame(definition, withId(book, other.at(ITEM_ID)))) active.push_back(other);
  const double end = Loop::wallClock() + definition.attribute("milliseconds").as_double();
  active.push_back({{ITEM_ID, potion.id}, {"end", end}});
  player.state()[ACTIVE_POTIONS] = active;

  Json reply = potion.toJson();
  reply[CHARACTER_TIMED_MODIFIERS] = activePotions(player);
  return reply;
}

Json getBoosts(Session& session, const ServerObject&) {
  return {{ELEMENTAL_BOOSTS, session.player->state().at(ELEMENTAL_BOOSTS)}};
}

Json getCredits(Session& session, const ServerObject&) {
  return {{CHARACTER_CREDITS, session.player->state().at(CHARACTER_CREDITS)}};
}

const Answers answers{
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::UPDATE_CURRENCY, getCredits},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::DAILY_REWARD, claimDaily},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::USE_TIMED_MODIFIER, usePotion},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::CLAIM_STAR_REWARDS, claimStars},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::GET_ELEMENTAL_BOOSTS, getBoosts},
};

}  // namespace

}  // namespace localserver
