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

// New players receive the rewards of the first week in order. After that, each day of the month has
// its own reward.
Json claimDaily(Session& session, const ServerObject&) {
  Json& state = session.player->state();
  const std::string now = dateText(Loop::wallClock());
  Json reply = Json::object();
  if (!state.at(CHARACTER_DAILY_TIME).get<std::string>().starts_with(today())) {
    const pugi::xml_node book = session.server.data.root("DailyBook.xml");
    int day = state.at(CHARACTER_DAILY).get<int>() + 1;
    pugi::xml_node list = book.child("week");
    if (state.at(CHARACTER_DAILY_ONE_WEEK) != 0 || day > WEEK) {
      state[CHARACTER_DAILY_ONE_WEEK] = 1;
      list = {};
      for (const pugi::xml_node& each : book.children("month"))
        if (Util::getMonthValue(each.attribute("month").value()) == std::stoi(now.substr(5)) - 1)
          list = each;
      day = std::stoi(now.substr(8, 2));
    }
    state[CHARACTER_DAILY] = day;
    state[CHARACTER_DAILY_TIME] = now;
    const pugi::xml_node items = withNumber(list, "day", day).child("items");
    const Json given = giveRewards(session.server, *session.player, items);
    // If an item isn't in the data files, reject the claim in the first week, because the player
    // can try again later. Rewards for a day of the month expire, so give the remaining items.
    if (state.at(CHARACTER_DAILY_ONE_WEEK) == 0 || given.empty())
      requireKnown(session.server, items);
    reply = {{DAILY_REWARD_CLAIMED, true}, {ITEM_LIST, given}, {CHARACTER_DAILY_TIME, now}};
  }
  reply[CHARACTER_DAILY] = state[CHARACTER_DAILY];
  reply[CHARACTER_DAILY_ONE_WEEK] = state[CHARACTER_DAILY_ONE_WEEK];
  return reply;
}

// Claims the rewards of all star levels that the player has reached.
Json claimStars(Session& session, const ServerObject&) {
  Player& player = *session.player;
  const int reached = starLevelOf(session.server, player).attribute("id").as_int();
  int claimed = player.state().at(STAR_LAST_LEVEL_CLAIMED);
  Json items = Json::array();
  // True if the player has reached new levels, but none of them has rewards.
  bool onlyRaised = claimed < reached;
  while (claimed < reached) {
    const pugi::xml_node level = withId(session.server.data.root("StarLevelBook.xml"), ++claimed);
    requireKnown(session.server, level.child("rewards"));
    if (level.select_node("*/*")) onlyRaised = false;  // this also finds misspelt rewards
    for (Json& item : giveRewards(session.server, player, level.child("rewards")))
      items.push_back(std::move(item));
  }
  if (items.empty() && !onlyRaised) throw Refusal{ErrorCode::ERROR_IN_CLAIMING_ITEM};
  player.state()[STAR_LAST_LEVEL_CLAIMED] = claimed;
  reportDeed(player, {.kind = Deed::CLAIM_STAR_REWARDS});
  return {{ITEM_LIST, items}, {STAR_LAST_LEVEL_CLAIMED, claimed}};
}

bool changeTheSame(const pugi::xml_node& boost, const pugi::xml_node& other) {
  return std::ranges::any_of(boost.child("modifiers").children(), [&](const pugi::xml_node& each) {
    return other.child("modifiers").find_child_by_attribute("type", each.attribute("type").value());
  });
}

// Uses a potion, which replaces all active potions that change the same values.
Json usePotion(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const pugi::xml_node book = session.server.data.root("TimedModifierBook.xml");
  const Item potion(TIMED_MODIFIER, request.getInteger(ITEM_ID), 1);
  const pugi::xml_node effect = withId(book, potion.id);
  pay(player, potion, ErrorCode::DONT_OWN_ITEM);

  Json running = Json::array();
  for (const Json& boost : player.state().value("_boosts", Json::array()))
    if (!changeTheSame(effect, withId(book, boost.at(ITEM_ID)))) running.push_back(boost);
  running.push_back({{ITEM_ID, potion.id},
                     {"end", Loop::wallClock() + effect.attribute("milliseconds").as_double()}});
  player.state()["_boosts"] = running;

  Json reply = potion.toJson();
  reply[CHARACTER_TIMED_MODIFIERS] = runningBoosts(player);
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
