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

// The reward for a day of the player's first week or of a month.
struct DailyReward {
  enum Period { FIRST_WEEK, MONTH } period;
  int day;
  pugi::xml_node items;
};

// Returns today's reward. New players receive the rewards of the first week in order. After that,
// each day of the month has its own reward. `date` starts like "2024-05-31".
DailyReward rewardFor(const Server& server, const Json& player, const std::string& date) {
  const pugi::xml_node book = server.data.root("DailyBook.xml");
  // In the first week, this counts the days on which the player has claimed a reward.
  const int dayOfFirstWeek = player.at(CHARACTER_DAILY).get<int>() + 1;
  const bool isFirstWeek = player.at(CHARACTER_DAILY_ONE_WEEK) == 0 && dayOfFirstWeek <= WEEK;
  if (isFirstWeek) {
    const pugi::xml_node reward = withNumber(book.child("week"), "day", dayOfFirstWeek);
    return {DailyReward::FIRST_WEEK, dayOfFirstWeek, reward.child("items")};
  }

  const int month = std::stoi(date.substr(5, 2)), dayOfMonth = std::stoi(date.substr(8, 2));
  const pugi::xml_node reward = withNumber(rewardsOfMonth(book, month), "day", dayOfMonth);
  return {DailyReward::MONTH, dayOfMonth, reward.child("items")};
}

// Gives the player a daily reward. Throws a Refusal if they should wait until an item that isn't in
// the data files has been corrected.
Json giveReward(const Server& server, Player& player, const DailyReward& reward) {
  // The rewards of the first week don't expire, so the player can try again later.
  if (reward.period == DailyReward::FIRST_WEEK) requireKnown(server, reward.items);

  // The rewards of a month expire every day, so give the items that exist, if there are any.
  const Json given = giveRewards(server, player, reward.items);
  if (given.empty()) requireKnown(server, reward.items);
  return given;
}

// Gives today's reward, and returns the fields of the reply.
Json giveDaily(Session& session) {
  Json& state = session.player->state();
  const std::string now = dateText(Loop::wallClock());
  const DailyReward reward = rewardFor(session.server, state, now);
  const Json given = giveReward(session.server, *session.player, reward);

  if (reward.period == DailyReward::MONTH) state[CHARACTER_DAILY_ONE_WEEK] = 1;
  state[CHARACTER_DAILY] = reward.day;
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

// True if the star level was meant to have rewards. An element within another one shows that, even
// if <rewards> and <item> are misspelt.
bool shouldHaveRewards(const pugi::xml_node& level) { return level.select_node("*/*"); }

// Claims the rewards of all star levels that the player has reached.
Json claimStars(Session& session, const ServerObject&) {
  Player& player = *session.player;
  const int claimed = player.state().at(STAR_LAST_LEVEL_CLAIMED);
  const int reached = starLevelOf(session.server, player).attribute("id").as_int();
  if (claimed >= reached) throw Refusal{ErrorCode::ERROR_IN_CLAIMING_ITEM};

  Json items = Json::array();
  bool expectsItems = false;
  for (int id = claimed + 1; id <= reached; ++id) {
    const pugi::xml_node level = withId(session.server.data.root("StarLevelBook.xml"), id);
    const pugi::xml_node rewards = level.child("rewards");
    requireKnown(session.server, rewards);
    const Json given = giveRewards(session.server, player, rewards);
    items.insert(items.end(), given.begin(), given.end());
    if (shouldHaveRewards(level)) expectsItems = true;
  }
  // Players can claim levels that have no rewards. If the rewards can't be read, they have to wait.
  if (expectsItems && items.empty()) throw Refusal{ErrorCode::ERROR_IN_CLAIMING_ITEM};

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
