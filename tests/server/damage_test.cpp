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

struct DamagedDatabase : WithDatabase {
  ~DamagedDatabase() override { catchFlaws(nullptr); }

  // Sends a request, which must succeed.
  void ask(const char* player, const DALCAction& request, const Json& values) {
    ASSERT_EQ(logIn(player)->errorFor(request, values), 0) << player << " " << values;
  }
  void enterGauntlet(const char* player) {
    ask(player, EventDALC::EVENT_ENTER, {{EVENT_TYPE, EventRef::EVENT_TYPE_PVP}});
  }

  // Puts something on every shelf.
  void fillDatabase() {
    ask("veteran", GuildRaidDALC::RAID_SUMMON, {{GUILD_ZONE_RAID_ID, 1}});
    for (const char* command :
         {"guild newcomer MossyPaws 4", "friends veteran newcomer staff", "strike veteran 1 300",
          "mail newcomer {}", "mail veteran {}", "score veteran 1 320", "residents chat"})
      tellServer(command);
    enterGauntlet("veteran");

    const int newcomer = account("newcomer").id;
    ask("veteran", ChatDALC::ONE_TO_ONE_MESSAGE, {{CHARACTER_ID, newcomer}, {CHAT_MESSAGE, "Hi"}});
    ask("veteran", ChatDALC::IGNORE, {{CHARACTER_ID, 5}});
    ask("newcomer", FriendDALC::SEND_CHARID_REQUEST, {{CHARACTER_ID, 6}});
    ask("newcomer", FriendDALC::SEND_GIFT, {{FRIEND_GIFT_ALL, true}, {FRIEND_CHARID, 0}});
    ask("staff", ChatDALC::MUTE,
        {{CHARACTER_ID, newcomer},
         {CHARACTER_CHAT_MUTE_TIME, 3600},
         {CHARACTER_CHAT_MUTE_REASON, 1},
         {CHAT_LOG, ""}});
  }

  // Changes the database while the server is stopped. Returns what the server prints when it starts
  // again.
  std::string change(const std::string& statement) {
    server = nullptr;
    EXPECT_NE(query(statement + "; SELECT total_changes()"), "0") << statement;
    testing::internal::CaptureStderr();
    restart();
    return testing::internal::GetCapturedStderr();
  }

  // Checks that players can still log in and residents can still act, now and on later days.
  void expectNormalPlay() {
    std::vector<std::string> failures;
    catchFlaws([&](const std::string& flaw) {
      if (flaw.starts_with("the server failed")) failures.push_back(flaw);
    });
    constexpr double MINUTE = 60'000, DAY = 24 * 60 * MINUTE;
    for (int days : {0, 1, 8}) {
      Loop::setWallClock(SCRIPT_DATE + days * DAY + MINUTE);
      Loop::step(1000);
      for (const char* player : {"newcomer", "veteran"}) logIn(player);
      for (const std::string habit :
           {"chat", "answer", "befriend", "gift", "admit", "talk", "raid"})
        tellServer("residents " + habit);
    }
    catchFlaws(nullptr);
    EXPECT_THAT(failures, IsEmpty());
  }
};

// Records from earlier versions lack newer values, and have no checksum.
struct EarlierVersion : DamagedDatabase {
  // Returns SQL that removes a value from all records of a table.
  static std::string remove(const std::string& table, const std::string& path) {
    return "UPDATE " + table + " SET checksum = NULL, state = json_remove(state, '$." + path +
           "');";
  }
};

TEST_F(EarlierVersion, MissingValuesAreAdded) {
  fillDatabase();
  const std::string hallLevel(GUILD_HALL_LEVEL), rails(TUTORIAL_ALL_RAILS);
  const std::string steps = rails + "[0]." + std::string(TUTORIAL_STEPS_COMPLETED);

  change(remove("records", hallLevel) + remove("records", "_offer.stakes.enemyWin") +
         remove("states", steps + "[15]") + remove("states", rails + "[2]"));

  // These requests need the missing values.
  tellServer("guild newcomer none");
  enterGauntlet("veteran");
  ask("newcomer", CharacterDALC::UPDATE_TUTORIAL_STATUS, {{RAIL_ID, 1}, {TUTORIAL_STEP, 15}});
  expectNormalPlay();
}

// The database contains an event of type 99, which no longer exists, and a deed that was saved with
// fewer values than today.
TEST_F(EarlierVersion, OldEventsAndDeedsDoNoHarm) {
  fillDatabase();

  change(R"(
      INSERT INTO records SELECT shelf, '"old"', json_set(state, '$.type', 99), NULL FROM records
          WHERE shelf = 'eventRuns' LIMIT 1;
      UPDATE states SET checksum = NULL,
          state = json_set(state, '$._deeds', json('[{"kind": 12}]')))");

  expectNormalPlay();
}

// The parameter says which record of each shelf is damaged. The damaged records are still valid
// JSON, so only their checksums reveal the damage.
struct WrongBytes : DamagedDatabase, testing::WithParamInterface<int> {};

TEST_P(WrongBytes, AffectOnlyTheirOwnRecord) {
  fillDatabase();
  const std::string damageRecords = R"(
      WITH numbered AS
          (SELECT rowid AS record, row_number() OVER (PARTITION BY shelf) AS place FROM records)
      UPDATE records SET state = state || ' '
          WHERE rowid IN (SELECT record FROM numbered WHERE place = )" +
                                    std::to_string(GetParam()) + ");";
  // Misspells the key of the names of a starting account and two residents.
  const std::string damagePlayers =
      R"(UPDATE states SET state = replace(state, '"cha1"', '"chq1"') WHERE id IN (3, 5, 6))";

  const std::string messages = change(damageRecords + damagePlayers);

  EXPECT_THAT(messages, HasSubstr("of \"guilds\" is damaged"));
  EXPECT_THAT(messages, HasSubstr("player 3 (staff@local.test) is damaged"));
  expectNormalPlay();
}

INSTANTIATE_TEST_SUITE_P(, WrongBytes, testing::Values(1, 2, 3));

// The database contains player 5 under an id that belongs to nobody yet.
TEST_F(DamagedDatabase, WrongPlayerIdAffectsOnlyThatPlayerAndIsNotReused) {
  const int wrongId = static_cast<int>(server->accounts.players.size()) + 1;

  const std::string messages =
      change("UPDATE states SET id = " + std::to_string(wrongId) + " WHERE id = 5");

  EXPECT_THAT(messages, HasSubstr("player 5 "));
  const auto state = [&](int) { return account("newcomer").saved(); };
  EXPECT_EQ(server->accounts.createWithoutLogin(state).id, wrongId + 1);
  expectNormalPlay();
}

// The first versions kept everything that doesn't belong to a single player in the row with the id
// 0.
TEST_F(DamagedDatabase, PlayerWithIdOfOldSharedRecordsAffectsOnlyThatPlayer) {
  EXPECT_THAT(change("UPDATE states SET id = 0 WHERE id = 5"), HasSubstr("player 5 "));

  expectNormalPlay();
}

TEST_F(DamagedDatabase, DamagedLogInDoesNotOpenOtherAccount) {
  const std::string messages = change("UPDATE logins SET player = 2 WHERE player = 3");

  EXPECT_THAT(messages, HasSubstr("log-in staff@local.test is damaged"));
  EXPECT_EQ(errorOf(make<Client>(*server)->logIn("staff@local.test")),
            ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);
  expectNormalPlay();
}

}  // namespace
