#include <set>

#include "dalcs/EventDALC.h"
#include "dalcs/PetDALC.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Duels.h"
#include "localserver/game/Guilds.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventRef.h"
#include "model/pet/PetTeam.h"
#include "tests/events/EventServer.h"

using testing::HasSubstr, testing::SizeIs;

namespace {

constexpr int ARENA = EventRef::EVENT_TYPE_ARENA, GUILDS = EventRef::EVENT_TYPE_ARENA_GUILD;
const std::vector<int> STRONG = {36, 37, 38, 39}, WEAK = {2, 4, 6, 8};

struct ArenaServer : EventServer {
  ServerObject offer(int type, const std::vector<int>& uids = STRONG) {
    ask(EventDALC::EVENT_ENTER, type);
    return ask(EventDALC::EVENT_SAVE_TEAM, type,
               {{TEAM_ID, kindOf(type).teams[0]}, {TEAM_PET_UIDS, uids}});
  }
  int fight(int type, int opponent = 0) {
    return errorOf(ask(EventDALC::EVENT_BATTLE, type, {{EVENT_OPPONENTS, opponent}}));
  }
  ServerObject custom(int type, int action, int uid = 0) {
    return ask(EventDALC::EVENT_CUSTOM_ACTION, type,
               {{EVENT_CUSTOM_ACTION, action}, {PET_UID, uid}});
  }
  int has(std::string_view key) { return me().state().at(key); }
  static std::vector<int> each(const ServerObject& state, std::string_view key) {
    std::vector<int> values;
    for (const ServerObject& opponent : state.getObjects(EVENT_OPPONENTS))
      values.push_back(opponent.getInteger(key));
    return values;
  }
};

TEST_F(ArenaServer, EveryKindOfDefeatEndsStreakOnceAndTiresTeam) {
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"conceding",
       [&] {
         client->move(BattleAction::CONCEDE);
         EXPECT_FALSE(client->playOut());
       }},
      {"lost connection",
       [&] {
         client->leave();
         connect();
       }},
      {"defeat", [&] { EXPECT_FALSE(client->playOut()); }}};
  int losses = 0;
  for (const auto& [name, lose] : ways) {
    SCOPED_TRACE(name);
    offer(ARENA);
    ASSERT_EQ(fight(ARENA), 0);
    ASSERT_TRUE(client->playOut());
    const int points = own(ARENA, EVENT_POINTS);
    offer(ARENA, WEAK);
    const int enemy = each(ask(EventDALC::EVENT_REPICK, ARENA), CHARACTER_ID).at(2);
    server->change([&] {  // makes the enemy too strong to beat
      for (Json& pet : server->accounts.withId(enemy)->state().at(CHARACTER_PETS))
        pet[PET_LEVEL] = 30;
    });
    ASSERT_EQ(fight(ARENA, 2), 0);
    EXPECT_NE(fight(ARENA, 2), 0);
    lose();
    ask(EventDALC::EVENT_FLEE, ARENA);
    EXPECT_EQ(own(ARENA, EVENT_POINTS), points);
    EXPECT_EQ(own(ARENA, EVENT_STREAK), 0);
    EXPECT_EQ(own(ARENA, EVENT_LOSSES), ++losses);
    EXPECT_EQ(errorOf(offer(ARENA, WEAK)), ErrorCode::SERVICE_COOLDOWN);
    tellServer("clock +1201");
  }
}

TEST_F(ArenaServer, CanceledFightCostsNothing) {
  const std::pair<const char*, std::function<void(int type)>> ways[] = {
      {"the connection drops instead of answering",
       [&](int type) {
         dropNextReply(*server, EventDALC::EVENT_BATTLE);
         fight(type);
         connect();
       }},
      {"the staff ends it", [&](int type) {
         ASSERT_EQ(fight(type), 0);
         server->change([&] { callOffBattles(*server); });
       }}};
  const auto own = [&](int type) {
    Json all = run(type).standingOf(me());
    std::erase_if(all.get_ref<Json::object_t&>(), [](auto& one) { return one.first[0] == '_'; });
    all.emplace(EVENT_REPICK, 0);
    all.emplace(EVENT_COOLDOWNS, Json::array());
    all["tickets"] = has(CHARACTER_TICKETS) + has(CHARACTER_BOSS_TICKETS);
    return all;
  };
  for (const EventKind& kind : EventKinds::all())
    for (const auto& [name, callOff] : ways) {
      SCOPED_TRACE(std::string(kind.link) + ": " + name);
      tellServer("score veteran " + std::to_string(kind.type) + " 1");
      ask(EventDALC::EVENT_ENTER, kind.type);
      if (kind.onTeamSaved) offer(kind.type);
      const Json before = own(kind.type);
      callOff(kind.type);
      EXPECT_EQ(own(kind.type), before);
      EXPECT_EQ(fight(kind.type), 0) << "the fight can be started again";
      tellServer("clock +1801");  // the team has rested, and tickets are full
      connect();
    }
}

TEST_F(ArenaServer, PointsAreSumOfPowersTimesMultiplierAndFeeIsPaidOnce) {
  const int gold = has(CHARACTER_GOLD);
  offer(GUILDS);
  ask(EventDALC::EVENT_FLEE, GUILDS);
  offer(GUILDS);
  EXPECT_EQ(has(CHARACTER_GOLD), gold - 1000);

  const int before = EventBoard(run(GUILDS)).pointsOf(guildIdOf(me()));
  int points = 0;
  for (double multiplier : {1.0, 1.1}) {
    const ServerObject state = offer(GUILDS);
    for (int id : each(state, CHARACTER_ID))
      EXPECT_NE(guildIdOf(*server->accounts.withId(id)), guildIdOf(me()));
    const int power = lineupOf(*server, me(), PetTeam::TYPE_ARENA_GUILD, 4).power;
    points += std::lround((power + each(state, PET_POWER_LEVEL)[0]) * multiplier);
    ASSERT_EQ(fight(GUILDS), 0);
    ASSERT_TRUE(client->playOut());
    EXPECT_EQ(own(GUILDS, EVENT_POINTS), points);
    for (int uid : STRONG) custom(GUILDS, EventCustomAction::CUSTOM_REMOVE_COOLDOWN, uid);
  }
  EXPECT_EQ(eventStatsOf(run(GUILDS), me()).at(EVENT_GUILD_POINTS), before + points);
}

TEST_F(ArenaServer, OpponentsChangeOnlyAfterRepick) {
  const std::vector<int> first = each(offer(ARENA, WEAK), CHARACTER_ID);
  client->leave();
  connect();
  EXPECT_EQ(each(ask(EventDALC::EVENT_ENTER, ARENA), CHARACTER_ID), first);
  ask(EventDALC::EVENT_FLEE, ARENA);
  EXPECT_EQ(fight(ARENA), ErrorCode::NO_OPPONENT_FOUND);
  EXPECT_EQ(each(offer(ARENA, WEAK), CHARACTER_ID), first);
  for (int index : {-1, 3}) EXPECT_EQ(fight(ARENA, index), ErrorCode::NO_OPPONENT_FOUND);

  tellServer("set veteran cha9 60");
  std::vector<int> last = first;
  for (int left : {60, 55, 45, 25, 5}) {
    const ServerObject reply = ask(EventDALC::EVENT_REPICK, ARENA);
    EXPECT_EQ(reply.getInteger(CHARACTER_CREDITS), left);
    std::set<int> faces(last.begin(), last.end());
    last = each(reply, CHARACTER_ID);
    faces.insert(last.begin(), last.end());
    EXPECT_THAT(faces, SizeIs(6));
  }
  EXPECT_EQ(errorOf(ask(EventDALC::EVENT_REPICK, ARENA)), ErrorCode::INSUFFICIENT_FUNDS);
  ask(EventDALC::EVENT_FLEE, ARENA);
  const ServerObject again = offer(ARENA, WEAK);
  EXPECT_EQ(each(again, CHARACTER_ID), last);
  EXPECT_EQ(again.getInteger(EVENT_REPICK), 5);
}

TEST_F(ArenaServer, RestCanOnlyBeSkippedForDiamonds) {
  offer(ARENA);
  fight(ARENA);
  client->move(BattleAction::CONCEDE);
  offer(ARENA, WEAK);
  server->change([&] {
    findEntry(me().state().at(CHARACTER_TEAMS), TEAM_ID, PetTeam::TYPE_ARENA)->at(TEAM_PET_UIDS) =
        STRONG;
  });
  EXPECT_EQ(fight(ARENA), ErrorCode::SERVICE_COOLDOWN);

  tellServer("set veteran cha9 9");
  const auto recharge = [&](int uid) {
    return errorOf(custom(ARENA, EventCustomAction::CUSTOM_REMOVE_COOLDOWN, uid));
  };
  EXPECT_EQ(recharge(36), 0);
  EXPECT_EQ(recharge(36), ErrorCode::NO_COOLDOWN);
  EXPECT_EQ(recharge(37), ErrorCode::INSUFFICIENT_FUNDS);
  EXPECT_EQ(has(CHARACTER_CREDITS), 4);
  EXPECT_THAT(ask(EventDALC::EVENT_ENTER, ARENA).getObjects(EVENT_COOLDOWNS), SizeIs(3));
}

TEST_F(ArenaServer, ChangingTeamDiscardsOpponentsChosenForOldOne) {
  offer(ARENA, WEAK);
  const Json strong = {{TEAM_ID, PetTeam::TYPE_ARENA}, {TEAM_PET_UIDS, STRONG}};
  client->ask(ServerPlugin::PET_DALC, PetDALC::SAVE_TEAM.code, toServerObject(strong));
  EXPECT_EQ(fight(ARENA), ErrorCode::NO_OPPONENT_FOUND);
  offer(ARENA);
  EXPECT_EQ(fight(ARENA), 0);
}

TEST_F(ArenaServer, NewcomerFindsBeatableOpponents) {
  login = "newcomer@local.test";
  connect();
  EXPECT_EQ(errorOf(ask(EventDALC::EVENT_ENTER, ARENA)), ErrorCode::TEAM_ISNT_FULL);
  tellServer("give newcomer pet 3 1");
  EXPECT_EQ(errorOf(ask(EventDALC::EVENT_ENTER, GUILDS)), ErrorCode::NOT_IN_A_GUILD);
  std::vector<int> uids;
  server->change([&] {
    for (Json& pet : me().state().at(CHARACTER_PETS)) {
      pet[PET_LEVEL] = 4;  // a typical level soon after the tutorial
      uids.push_back(pet.at(PET_UID));
    }
  });
  for (int i = 0; i < 6; ++i) {
    offer(ARENA, uids);
    ASSERT_EQ(fight(ARENA), 0);
    client->playOut();
    tellServer("clock +1201");
  }
  EXPECT_GE(own(ARENA, EVENT_WINS), 4);
}

TEST_F(ArenaServer, ResidentsWithSmallTeamsCanBeOpponents) {
  replaceInData("VariableBook.xml", "<petTeamSize>4", "<petTeamSize>5");
  EXPECT_THAT(offer(ARENA, {36, 37, 38, 39, 2}).getObjects(EVENT_OPPONENTS), SizeIs(3));
  EXPECT_EQ(fight(ARENA), 0);
}

TEST_F(ArenaServer, EquallyStrongPlayersAreOfferedAsOpponents) {
  const int veteran = me().id;
  offer(ARENA);
  for (const std::string key : {"cha12", "cha60", "pet22"})
    tellServer("copy veteran newcomer " + key);
  login = "newcomer@local.test";
  connect();
  EXPECT_EQ(each(offer(ARENA), CHARACTER_ID).at(1), veteran);
  EXPECT_EQ(fight(ARENA, 1), 0);
}

TEST_F(ArenaServer, PointsStayWithGuildTheyWereWonFor) {
  const auto scoredFor = [&](int guild) {
    for (const auto& [id, points] : contributions(run(GUILDS), guild))
      if (id == me().id) return points;
    return 0;
  };
  tellServer("score veteran 9 9000000");
  offer(GUILDS);
  tellServer("guild veteran none");
  for (const DALCAction& way : {EventDALC::EVENT_BATTLE, EventDALC::EVENT_REPICK})
    EXPECT_EQ(errorOf(ask(way, GUILDS)), ErrorCode::NOT_IN_A_GUILD);
  tellServer("guild veteran MossyPaws");
  ASSERT_EQ(fight(GUILDS), 0);
  ASSERT_TRUE(client->playOut());
  EXPECT_EQ(scoredFor(1), 9000000);
  EXPECT_EQ(scoredFor(2), own(GUILDS, EVENT_POINTS) - 9000000);
  EXPECT_GT(scoredFor(2), 0);
  EXPECT_EQ(EventBoard(run(GUILDS)).placeOf(1), 1);
}

TEST_F(ArenaServer, GuildRankRewardsOnlyMembersWhoScoredForIt) {
  tellServer("score veteran 9 9000000");
  tellServer("guild staff MossyPaws");
  tellServer("score staff 9 1000");
  tellServer("guild staff Skywardens");
  tellServer("clock +700000");
  Loop::step(2000);
  const auto result = [&] { return mail().at(0).getString(MESSAGE_TEXT); };
  EXPECT_THAT(result(), HasSubstr("your guild finished #1."));
  login = "staff@local.test";
  connect();
  EXPECT_THAT(result(), HasSubstr("You scored 1,000 points. Here is"));
}

}  // namespace
