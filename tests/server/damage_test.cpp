// Checks that the server survives damage to its database.

#include "dalcs/CharacterDALC.h"
#include "dalcs/ChatDALC.h"
#include "dalcs/EventDALC.h"
#include "dalcs/FriendDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventRef.h"
#include "runtime/core/Flaws.h"
#include "tests/server/Database.h"

using namespace EsConstants;
using testing::HasSubstr, testing::IsEmpty;

namespace {

constexpr double DAY = 86'400'000;

struct Damage : WithDatabase {
  ~Damage() override { catchFlaws(nullptr); }

  void ask(const char* player, int dalc, Action action, const Json& request) {
    ASSERT_EQ(errorOf(logIn(player)->ask(dalc, action.code, toServerObject(request))), 0)
        << request;
  }
  void enterGauntlet(const char* player) {
    ask(player, ServerPlugin::EVENT_DALC, EventDALC::EVENT_ENTER,
        {{EVENT_TYPE, EventRef::EVENT_TYPE_PVP}});
  }

  void fillDatabase() {
    constexpr int chat = ServerPlugin::CHAT_DALC, friends = ServerPlugin::FRIEND_DALC;
    ask("veteran", ServerPlugin::GUILDRAID_DALC, GuildRaidDALC::RAID_SUMMON,
        {{GUILD_ZONE_RAID_ID, 1}});
    for (const char* line :
         {"guild newcomer MossyPaws 4", "friends veteran newcomer staff", "strike veteran 1 300",
          "mail newcomer {}", "mail veteran {}", "score veteran 1 320", "residents chat"})
      tellServer(line);
    enterGauntlet("veteran");
    ask("veteran", chat, ChatDALC::ONE_TO_ONE_MESSAGE, {{CHARACTER_ID, 1}, {CHAT_MESSAGE, "Hi"}});
    ask("veteran", chat, ChatDALC::IGNORE, {{CHARACTER_ID, 5}});
    ask("newcomer", friends, FriendDALC::SEND_CHARID_REQUEST, {{CHARACTER_ID, 6}});
    ask("newcomer", friends, FriendDALC::SEND_GIFT, {{FRIEND_GIFT_ALL, true}, {FRIEND_CHARID, 0}});
    ask("staff", chat, ChatDALC::MUTE,
        {{CHARACTER_ID, 1},
         {CHARACTER_CHAT_MUTE_TIME, 3600},
         {CHARACTER_CHAT_MUTE_REASON, 1},
         {CHAT_LOG, ""}});
  }

  // Changes the database while the server is stopped. Returns what the server prints when it starts
  // again.
  std::string spoil(const std::string& statement) {
    server = nullptr;
    EXPECT_NE(query(statement + "; SELECT total_changes()"), "0") << statement;
    testing::internal::CaptureStderr();
    restart();
    return testing::internal::GetCapturedStderr();
  }

  // Checks that players can still log in and residents can still act, now and on later days.
  void playOn() {
    std::vector<std::string> failures;
    catchFlaws([&](const std::string& flaw) {
      if (flaw.starts_with("the server failed")) failures.push_back(flaw);
    });
    for (double days : {0, 1, 8}) {
      Loop::setWallClock(SCRIPT_DATE + days * DAY + 60'000);
      Loop::step(1000);
      for (const char* player : {"newcomer", "veteran"}) logIn(player);
      for (const char* habit : {"chat", "answer", "befriend", "gift", "admit", "talk", "raid"})
        tellServer(std::string("residents ") + habit);
    }
    catchFlaws(nullptr);
    EXPECT_THAT(failures, IsEmpty());
  }
};

// Simulates a database from an earlier version, which lacks newer values and contains a type of
// event that no longer exists.
TEST_F(Damage, DatabaseFromEarlierVersionStillWorks) {
  fillDatabase();
  spoil(R"(
      UPDATE records SET checksum = NULL, state = json_remove(state, '$.gui39', '$._offer.stakes.enemyWin');
      INSERT INTO records SELECT shelf, '"old"', json_set(state, '$.type', 99), NULL FROM records
          WHERE shelf = 'eventRuns' LIMIT 1;
      UPDATE states SET checksum = NULL, state = json_set(
          json_remove(state, '$.rail1[0].tut2[15]', '$.rail1[2]'), '$._deeds', json('[{"kind": 12}]')))");
  enterGauntlet("veteran");
  ask("newcomer", ServerPlugin::CHARACTER_DALC, CharacterDALC::UPDATE_TUTORIAL_STATUS,
      {{RAIL_ID, 1}, {TUTORIAL_STEP, 15}});
  tellServer("guild newcomer none");
  playOn();
}

// Damages three players and one record of each shelf, at the position given by the parameter. The
// records remain valid JSON, but have wrong checksums.
struct WrongBytes : Damage, testing::WithParamInterface<int> {};

TEST_P(WrongBytes, AffectOnlyTheirOwnRecord) {
  fillDatabase();
  const std::string said = spoil(
      "UPDATE records SET state = state || ' ' WHERE rowid IN (SELECT rowid FROM"
      " (SELECT rowid, row_number() OVER (PARTITION BY shelf) AS place FROM"
      " records) WHERE place = " +
      std::to_string(GetParam()) +
      "); UPDATE states SET state = replace(state, '\"cha1\"', '\"chq1\"')"
      " WHERE id IN (3, 5, 6)");
  for (const char* named : {"of \"guilds\" is damaged", "player 3 (staff@local.test) is damaged"})
    EXPECT_THAT(said, HasSubstr(named));
  playOn();
}

INSTANTIATE_TEST_SUITE_P(, WrongBytes, testing::Values(1, 2, 3));

TEST_F(Damage, WrongPlayerIdAffectsOnlyThatPlayerAndIsNotReused) {
  const int next = static_cast<int>(server->accounts.players.size()) + 1;
  for (const auto& [wrong, free] : {std::pair(next, next + 1), {0, next + 2}}) {
    EXPECT_THAT(spoil("UPDATE states SET id = " + std::to_string(wrong) +
                      " WHERE state LIKE '%\"cha0\":5,%'"),
                HasSubstr("player 5 "));
    playOn();
    const auto state = [&](int) { return server->accounts.withId(1)->saved(); };
    EXPECT_EQ(server->accounts.createWithoutLogin(state).id, free);
  }
}

TEST_F(Damage, DamagedLogInDoesNotOpenOtherAccount) {
  EXPECT_THAT(spoil("UPDATE logins SET player = 2 WHERE player = 3"),
              HasSubstr("log-in staff@local.test is damaged"));
  EXPECT_EQ(errorOf(make<Client>(*server)->logIn("staff@local.test")),
            ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);
  playOn();
}

}  // namespace
