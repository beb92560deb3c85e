#include <filesystem>

#include "dalcs/LeaderboardDALC.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Residents.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventRef.h"
#include "model/pet/PetTeam.h"
#include "tests/events/EventServer.h"

using namespace EsConstants;
using testing::HasSubstr, testing::IsEmpty, testing::SizeIs;

namespace {

constexpr int GAUNTLET = EventRef::EVENT_TYPE_PVP, TITANS = EventRef::EVENT_TYPE_BOSS_PVP,
              DUNGEON = EventRef::EVENT_TYPE_DAILY_DUNGEON;

TEST_F(EventServer, EveryEventRunsOnAnyDateAndRanksResidents) {
  for (const char* date : {"2026-12-26 23:59:59", "2026-12-27 00:00:01", "2028-02-29 05:00:00"}) {
    tellServer(std::string("clock ") + date);
    const auto all = ask(EventDALC::EVENT_ALL_STATS, 0).getObjects(EVENT_OBJ);
    ASSERT_THAT(all, SizeIs(EventKinds::all().size())) << date;
    for (const ServerObject& stats : all) {
      // Points that other members score for the guild don't count for the player.
      EXPECT_EQ(stats.getInteger(EVENT_RANK), EventBoard::UNRANKED);
      EXPECT_EQ(stats.getInteger(EVENT_GUILD_POINTS, 0), 0);
      if (stats.getInteger(EVENT_TYPE) == DUNGEON) continue;
      const ServerObject board =
          client->ask(ServerPlugin::LEADERBOARD_DALC, LeaderboardDALC::GET_LEADERBOARD.code, stats);
      EXPECT_EQ(board.getInteger(EVENT_RANK) > 0, stats.has(EVENT_GUILD_POINTS));
      const auto rows = board.getObjects(LEADERBOARD_LIST);
      EXPECT_GE(rows.size(), 2u) << date << stats.dump();
      EXPECT_TRUE(std::ranges::is_sorted(
          rows, std::greater(), [](auto& row) { return row.getInteger(LEADERBOARD_VALUE); }));
    }
  }
}

TEST_F(EventServer, EveryExitFromGauntletFightCostsOneTicketAndOneDefeat) {
  const auto begin = [&] { ASSERT_EQ(errorOf(ask(EventDALC::EVENT_BATTLE, GAUNTLET)), 0); };
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"flight",
       [&] {
         ask(EventDALC::EVENT_FLEE, GAUNTLET);
         ask(EventDALC::EVENT_FLEE, GAUNTLET);
       }},
      {"conceding",
       [&] {
         begin();
         EXPECT_NE(errorOf(ask(EventDALC::EVENT_BATTLE, GAUNTLET)), 0);
         client->move(BattleAction::CONCEDE);
         ask(EventDALC::EVENT_FLEE, GAUNTLET);
       }},
      {"lost connection",
       [&] {
         begin();
         client->leave();
         connect();
       }},
      {"defeat", [&] {
         ask(EventDALC::EVENT_SAVE_TEAM, GAUNTLET,
             {{TEAM_ID, PetTeam::TYPE_PVP}, {TEAM_PET_UIDS, {2, 4, 6, 8}}});
         begin();
         EXPECT_FALSE(client->playOut());
       }}};
  int fights = 0;
  for (const auto& [name, leave] : ways) {
    SCOPED_TRACE(name);
    tellServer("score veteran 1 100");
    const ServerObject offer = ask(EventDALC::EVENT_ENTER, GAUNTLET);
    client->leave();
    connect();
    EXPECT_EQ(ask(EventDALC::EVENT_ENTER, GAUNTLET).getInteger(PVP_PLAYER_ID),
              offer.getInteger(PVP_PLAYER_ID));
    leave();
    ++fights;
    EXPECT_EQ(me().state().at(CHARACTER_TICKETS), 5 - fights);
    EXPECT_LT(own(GAUNTLET, EVENT_POINTS), 100);
    EXPECT_EQ(own(GAUNTLET, EVENT_POINTS), 100 - offer.getInteger(PVP_PLAYER_LOSE_POINTS));
    EXPECT_EQ(own(GAUNTLET, EVENT_LOSSES), fights);
    EXPECT_THAT(run(GAUNTLET).standingOf(me()).at(EVENT_HISTORY), SizeIs(fights));
  }
  ask(EventDALC::EVENT_ENTER, GAUNTLET);
  ask(EventDALC::EVENT_FLEE, GAUNTLET);
  EXPECT_EQ(errorOf(ask(EventDALC::EVENT_ENTER, GAUNTLET)), ErrorCode::NOT_ENOUGH_TICKETS);
}

TEST_F(EventServer, VictoryPaysOfferedPointsAndDefenderLosesSome) {
  for (int type : {GAUNTLET, TITANS}) {
    tellServer("score veteran " + std::to_string(type) + " 100");
    int points = 100;
    for (int wins = 1; wins <= 2; ++wins) {
      const ServerObject offer = ask(EventDALC::EVENT_ENTER, type);
      EXPECT_THAT(offer.getObjects(CHARACTER_PUBLIC_PETS), SizeIs(type == TITANS ? 3 : 4));
      const Player& rival = *server->accounts.withId(offer.getInteger(PVP_PLAYER_ID));
      const int before = run(type).standingOf(rival).at(EVENT_POINTS);
      ask(EventDALC::EVENT_BATTLE, type);
      ASSERT_TRUE(client->playOut());
      points += offer.getInteger(PVP_PLAYER_WIN_POINTS);
      EXPECT_EQ(own(type, EVENT_POINTS), points);
      EXPECT_EQ(own(type, EVENT_STREAK), wins);
      EXPECT_EQ(own(type, EVENT_LOSSES), 0);
      EXPECT_THAT(run(type).standingOf(me()).at(EVENT_HISTORY), SizeIs(wins));
      EXPECT_EQ(run(type).standingOf(rival).at(EVENT_POINTS),
                before - offer.getInteger(PVP_ENEMY_LOSE_POINTS));
    }
  }
  EXPECT_EQ(me().state().at(CHARACTER_TICKETS), 3);
  EXPECT_EQ(me().state().at(CHARACTER_BOSS_TICKETS), 3);
}

TEST_F(EventServer, VictoryCountsForTasksAndAchievements) {
  const auto progress = [&](std::string_view list, std::string_view id, int number) {
    const Json& entry = *findEntry(me().state().at(list), id, number);
    return entry.at(list == CHARACTER_JOBS_ACTIVE ? JOB_PROGRESS : ACHIEVEMENT_PROGRESS).get<int>();
  };
  tellServer(R"(set veteran cha37 [{"job0":107,"job1":0},{"job0":108,"job1":0}])");
  // Simulates an older database without the achievement for events.
  tellServer(R"(set veteran cha44 [{"ach0":4,"ach1":0,"ach2":0}])");
  client->leave();
  connect();
  const int defeated = progress(CHARACTER_ACHIEVEMENTS, ACHIEVEMENT_ID, 4);
  ask(EventDALC::EVENT_ENTER, GAUNTLET);
  ask(EventDALC::EVENT_BATTLE, GAUNTLET);
  ASSERT_TRUE(client->playOut());
  client->leave();
  connect();
  EXPECT_EQ(progress(CHARACTER_JOBS_ACTIVE, JOB_ID, 107), 1);
  EXPECT_EQ(progress(CHARACTER_JOBS_ACTIVE, JOB_ID, 108), 1);
  EXPECT_GE(progress(CHARACTER_ACHIEVEMENTS, ACHIEVEMENT_ID, 4), defeated + 4);
  EXPECT_EQ(progress(CHARACTER_ACHIEVEMENTS, ACHIEVEMENT_ID, 8), 1);
}

TEST_F(EventServer, NewcomerNeedsFullTeamAndFindsBeatableOpponents) {
  login = "newcomer@local.test";
  connect();
  EXPECT_EQ(errorOf(ask(EventDALC::EVENT_ENTER, GAUNTLET)), ErrorCode::TEAM_ISNT_FULL);
  EXPECT_EQ(me().state().at(CHARACTER_TICKETS), 5);

  tellServer("give newcomer pet 3 1");
  std::vector<int> uids;
  server->change([&] {
    for (Json& pet : me().state().at(CHARACTER_PETS)) {
      pet[PET_LEVEL] = 4;  // a typical level soon after the tutorial
      uids.push_back(pet.at(PET_UID));
    }
  });
  ask(EventDALC::EVENT_SAVE_TEAM, GAUNTLET, {{TEAM_ID, PetTeam::TYPE_PVP}, {TEAM_PET_UIDS, uids}});
  for (int i = 0; i < 5; ++i) {
    ask(EventDALC::EVENT_ENTER, GAUNTLET);
    ask(EventDALC::EVENT_BATTLE, GAUNTLET);
    client->playOut();
  }
  EXPECT_GE(own(GAUNTLET, EVENT_WINS), 3);
}

TEST_F(EventServer, DungeonChargesFeeOnceAndOneAttemptPerBattle) {
  server->data.put("EventInfoBook.xml", R"(<x><events><type id="dailydungeon">
      <event id="7" eventID="7" dayOfWeek="saturday"><entry type="currency" id="1" qty="50"/></event>
      </type></events></x>)");
  const int gold = me().state().at(CHARACTER_GOLD);
  EXPECT_NE(errorOf(ask(EventDALC::EVENT_BATTLE, DUNGEON)), 0);
  EXPECT_NE(errorOf(ask(EventDALC::EVENT_ENTER, DUNGEON, {{DAILY_DUNGEON_CHALLENGE_ID, 4}})), 0);
  EXPECT_EQ(me().state().at(CHARACTER_GOLD), gold);
  EXPECT_EQ(ask(EventDALC::EVENT_ENTER, DUNGEON).getInteger(ITEM_QTY), 50);
  ask(EventDALC::EVENT_FLEE, DUNGEON);
  for (int used = 1; used <= 3; ++used) {
    EXPECT_FALSE(ask(EventDALC::EVENT_ENTER, DUNGEON).has(ITEM_ID));
    EXPECT_EQ(errorOf(ask(EventDALC::EVENT_BATTLE, DUNGEON)), 0);
    EXPECT_NE(errorOf(ask(EventDALC::EVENT_BATTLE, DUNGEON)), 0);
    client->move(BattleAction::CONCEDE);
    EXPECT_EQ(own(DUNGEON, EVENT_POINTS), used);
  }
  EXPECT_NE(errorOf(ask(EventDALC::EVENT_ENTER, DUNGEON)), 0);
  EXPECT_EQ(me().state().at(CHARACTER_GOLD), gold - 50);

  tellServer("clock 2027-01-02 12:00:00");  // a week later, the same dungeon runs again
  EXPECT_EQ(own(DUNGEON, EVENT_POINTS), 0);
  login = "newcomer@local.test";
  connect();
  tellServer("give newcomer currency 1 50");
  EXPECT_EQ(errorOf(ask(EventDALC::EVENT_ENTER, DUNGEON, {{DAILY_DUNGEON_CHALLENGE_ID, 2}})),
            ErrorCode::DAILYDUNGEON_NOT_ENOUGH_STARS);
}

TEST_F(EventServer, RejectedFightCostsNothing) {
  tellServer("score veteran 1 320");
  const int before = me().state().at(CHARACTER_TICKETS);
  ask(EventDALC::EVENT_ENTER, GAUNTLET);
  server->battlesEnabled = false;
  EXPECT_EQ(errorOf(ask(EventDALC::EVENT_BATTLE, GAUNTLET)), ErrorCode::BATTLES_DISABLED);
  EXPECT_EQ(ask(EventDALC::EVENT_FLEE, GAUNTLET).getInteger(CHARACTER_TICKETS), before);
  EXPECT_EQ(own(GAUNTLET, EVENT_POINTS), 320);
  server->battlesEnabled = true;
  EXPECT_EQ(ask(EventDALC::EVENT_BATTLE, GAUNTLET).getInteger(CHARACTER_TICKETS), before - 1);
}

TEST_F(EventServer, RunsAcceptAllDateFormats) {
  server->data.put("EventInfoBook.xml", R"(<x><events><type id="pvp"/>
      <type id="dailydungeon"><event id="3" dayOfWeek="SATURDAY"/></type>
      <type id="dailydungeon"><event id="4" dayOfWeek="funday"/></type>
      <type id="pvp"><event id="7" eventID="1" teamSize="6"
      startDate="12/25/2026 00:00:00 GMT" endDate="12/30/2026 00:10:00 GMT"/></type></events></x>)");
  EXPECT_EQ(run(GAUNTLET).id(), 7);
  EXPECT_EQ(run(GAUNTLET).teamSize(), 4) << "only dungeons can set a team size";
  EXPECT_EQ(run(DUNGEON).id(), 3);
  tellServer("clock 2026-12-27 12:00:00");
  EXPECT_EQ(run(DUNGEON).id(), 4) << "an unknown day counts as Sunday";
}

// The end and the fee of an event are fixed when it starts, so both must be valid by then.
TEST_F(EventServer, RunWithInvalidEndOrFeeDoesNotStart) {
  const auto schedule = [&](const std::string& end, const std::string& fee) {
    const std::string row = "<event id='7' eventID='1' startDate='2026-12-26' endDate='" + end +
                            "'><entry id='2' type='" + fee + "'/></event>";
    server->data.put("EventInfoBook.xml",
                     "<x><events><type id='pvp'>" + row + "</type></events></x>");
    return errorOf(ask(EventDALC::EVENT_STATS, GAUNTLET, {{EVENT_ID, 7}}));
  };
  EXPECT_EQ(schedule("soon", "currency"), ErrorCode::INVALID_EVENT);
  EXPECT_EQ(schedule("2026-12-30", "curency"), ErrorCode::INVALID_EVENT);
  EXPECT_EQ(schedule("2026-12-30", "currency"), 0);
  EXPECT_EQ(errorOf(ask(EventDALC::EVENT_ENTER, GAUNTLET)), 0);
}

TEST_F(EventServer, OpponentsWithUnknownPetsAreSkipped) {
  const std::vector<Player*> all = residents(*server);
  server->change([&] {
    for (Player* one : all)
      if (one != all.back())
        for (Json& pet : one->state().at(CHARACTER_PETS)) pet[PET_ID] = 999;
  });
  EXPECT_EQ(ask(EventDALC::EVENT_ENTER, GAUNTLET).getInteger(PVP_PLAYER_ID), all.back()->id);
  EXPECT_EQ(errorOf(ask(EventDALC::EVENT_BATTLE, GAUNTLET)), 0);
}

TEST_F(EventServer, RunningEventFollowsDataButKeepsItsEndAndFee) {
  // If two events begin at the same time, players see the one that is listed first.
  const auto schedule = [&](const std::string& first) {
    server->data.put("EventInfoBook.xml", "<x><events><type id='bosspvp'>" + first + R"(
        <event id="9" eventID="1" startDate="2026-12-26T00:00:00Z" endDate="2026-12-31T00:00:00Z"/>
        </type></events></x>)");
  };
  const auto seen = [&] {
    const ServerObject stats = ask(EventDALC::EVENT_ALL_STATS, 0).getObjects(EVENT_OBJ).at(0);
    EXPECT_EQ(stats.getInteger(EVENT_POINTS), 100000);
    return std::pair(stats.getInteger(EVENT_ID), run(TITANS).definition().attribute("id").as_int());
  };
  schedule(R"(<event id="7" eventID="1" startDate="2026-12-26T00:00:00Z"
      endDate="2026-12-28T00:00:00Z"/>)");
  tellServer("score veteran 11 100000");
  schedule(R"(<event id="8" eventID="2" startDate="2026-12-26T00:00:00Z"
      endDate="2026-12-30T00:00:00Z"><entry type="currency" id="2" qty="50"/></event>)");
  EXPECT_EQ(errorOf(ask(EventDALC::EVENT_STATS, TITANS, {{EVENT_ID, 9}})), 0);
  EXPECT_EQ(EventRun::all(*server).at(0).id(), 7) << "the new run has not been requested yet";
  EXPECT_EQ(seen(), std::pair(8, 2));
  EXPECT_FALSE(ask(EventDALC::EVENT_ENTER, TITANS).has(ITEM_ID));
  schedule(R"(<event id="6" eventID="99" startDate="2026-12-26T00:00:00Z"
      endDate="2026-12-30T00:00:00Z"/>)");
  EXPECT_EQ(seen(), std::pair(8, 2)) << "event 99 doesn't exist";

  tellServer("clock 2026-12-27 23:55:00");
  EXPECT_FALSE(EventRun::current(*server, kindOf(TITANS)));
  tellServer("clock 2026-12-28 00:00:01");
  Loop::step(2000);
  ASSERT_THAT(mail(), SizeIs(1));
  EXPECT_THAT(mail()[0].getObjects(ITEM_LIST), testing::Not(IsEmpty()));
}

TEST_F(EventServer, FightOfferedBeforeEndCountsForOldRun) {
  tellServer("clock 2026-12-27 23:59:50");
  const EventRun old = run(GAUNTLET);
  const int worth = ask(EventDALC::EVENT_ENTER, GAUNTLET).getInteger(PVP_PLAYER_WIN_POINTS);
  tellServer("clock +60");
  ASSERT_NE(run(GAUNTLET).key(), old.key());
  ask(EventDALC::EVENT_BATTLE, GAUNTLET);
  ASSERT_TRUE(client->playOut());
  EXPECT_EQ(old.standingOf(me()).at(EVENT_POINTS), worth);
  EXPECT_EQ(own(GAUNTLET, EVENT_POINTS), 0);
  EXPECT_THAT(mail(), IsEmpty());
  tellServer("clock +600");
  Loop::step(2000);
  EXPECT_THAT(mail(), SizeIs(1));
}

TEST_F(EventServer, FightThatOutlastsItsRunStillCounts) {
  tellServer("clock 2026-12-27 23:59:50");
  tellServer("score veteran 1 100");
  const int worth = ask(EventDALC::EVENT_ENTER, GAUNTLET).getInteger(PVP_PLAYER_WIN_POINTS);
  ask(EventDALC::EVENT_BATTLE, GAUNTLET);
  tellServer("clock +700");
  Loop::step(2000);
  EXPECT_THAT(mail(), IsEmpty());
  ASSERT_TRUE(client->playOut());
  Loop::step(2000);
  ASSERT_THAT(mail(), SizeIs(1));
  EXPECT_THAT(mail()[0].getString(MESSAGE_TEXT), HasSubstr(std::to_string(100 + worth)));

  tellServer("clock 2026-12-27 23:59:50");
  const int tickets = me().state().at(CHARACTER_TICKETS);
  EXPECT_EQ(errorOf(ask(EventDALC::EVENT_ENTER, GAUNTLET)), ErrorCode::NO_CURRENT_PVP_EVENT);
  EXPECT_EQ(me().state().at(CHARACTER_TICKETS), tickets);
}

TEST_F(EventServer, MailOmitsRankInLowerHalf) {
  tellServer("score veteran 11 1");
  tellServer("clock +700000");
  Loop::step(2000);
  ASSERT_THAT(mail(), SizeIs(1));
  EXPECT_EQ(mail()[0].getString(MESSAGE_TEXT), "You scored 1 point. Better luck next time!");
}

TEST_F(EventServer, RewardsMissingFromDataArePaidLater) {
  tellServer("score veteran 1 100000");
  replaceInData("PvPEventBook.xml", "type=\"currency\"", "type=\"curency\"");
  tellServer("clock +700000");
  Loop::step(2000);
  server->data.put("PvPEventBook.xml", "<x/>");
  Loop::step(2000);
  EXPECT_THAT(mail(), IsEmpty());
  server->data = StaticData(server->settings.data);
  Loop::step(2000);
  ASSERT_THAT(mail(), SizeIs(1));
  EXPECT_THAT(mail()[0].getObjects(ITEM_LIST), testing::Not(IsEmpty()));
}

TEST_F(EventServer, RunThatEndedWhileServerWasOffIsPaidOnce) {
  const std::string database =
      testing::TempDir() + "events" + std::to_string(getpid()) + "/accounts.db";
  std::filesystem::create_directories(std::filesystem::path(database).parent_path());
  start(database);
  tellServer("score veteran 1 100000");
  ask(EventDALC::EVENT_ENTER, GAUNTLET);  // a fight that never starts costs no points
  for (int days : {20, 21, 45}) {
    stop();
    Loop::setWallClock(SCRIPT_DATE + days * DAY);
    start(database);
    Loop::step(2000);
    const auto letters = mail();
    ASSERT_THAT(letters, SizeIs(1)) << days;
    EXPECT_THAT(letters[0].getString(MESSAGE_TEXT), HasSubstr("100,000 points and finished #1."));
    EXPECT_THAT(letters[0].getObjects(ITEM_LIST), testing::Not(IsEmpty()));
  }
  stop();
  std::filesystem::remove_all(std::filesystem::path(database).parent_path());
}

TEST(EventRewards, IncludeRankTierAndAllReachedPointTiers) {
  pugi::xml_document book;
  book.load_string(R"(<event><rewards>
      <ranks><reward min="1" max="3"><item type="currency" id="1" qty="1"/></reward></ranks>
      <percents><reward min="1"><item type="currency" id="1" qty="2"/></reward></percents>
      <points><reward min="10" max="19"><item type="currency" id="1" qty="10"/></reward>
        <reward min="20"><item type="currency" id="1" qty="20"/></reward></points>
      <guildPoints><reward min="5"><item type="currency" id="1" qty="100"/></reward></guildPoints>
      </rewards></event>)");
  const struct {
    int rank, points, guildPoints, gold;
  } cases[] = {{3, 9, 0, 1}, {4, 10, 4, 10}, {-2, 20, 0, 32}, {EventBoard::UNRANKED, 0, 5, 100}};
  for (const auto& [rank, points, guildPoints, gold] : cases) {
    const auto items = rewardsOf(book.first_child(), rank, points, guildPoints);
    ASSERT_THAT(items, SizeIs(1)) << rank;
    EXPECT_EQ(items[0].count, gold) << rank;
  }
}

}  // namespace
