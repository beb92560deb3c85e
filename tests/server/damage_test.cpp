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
using testing::AllOf, testing::HasSubstr, testing::IsEmpty;

namespace {

struct DamagedDatabase : WithDatabase {
  static constexpr int STAFF = 3, RESIDENT = 5, SECOND_RESIDENT = 6;  // ids of players
  static constexpr const char* RESIDENT_IN_LOG = "player 5 ";

  ~DamagedDatabase() override { catchFlaws(nullptr); }

  // Sends a request, which must succeed.
  void ask(const char* player, const DALCAction& request, const Json& values) {
    ASSERT_EQ(logIn(player)->errorFor(request, values), 0) << player << " " << values;
  }
  // Returns the error code, or 0.
  int enterGauntlet(const char* player) {
    return logIn(player)->errorFor(EventDALC::EVENT_ENTER,
                                   {{EVENT_TYPE, EventRef::EVENT_TYPE_PVP}});
  }

  // Puts something on every shelf.
  void fillDatabase() {
    ask("veteran", GuildRaidDALC::RAID_SUMMON, {{GUILD_ZONE_RAID_ID, 1}});
    for (const char* command :
         {"guild newcomer MossyPaws 4", "friends veteran newcomer staff", "strike veteran 1 300",
          "mail newcomer {}", "mail veteran {}", "score veteran 1 320", "residents chat"})
      tellServer(command);
    ASSERT_EQ(enterGauntlet("veteran"), 0);

    const int newcomer = account("newcomer").id;
    ask("veteran", ChatDALC::ONE_TO_ONE_MESSAGE, {{CHARACTER_ID, newcomer}, {CHAT_MESSAGE, "Hi"}});
    ask("veteran", ChatDALC::IGNORE, {{CHARACTER_ID, RESIDENT}});
    ask("newcomer", FriendDALC::SEND_CHARID_REQUEST, {{CHARACTER_ID, SECOND_RESIDENT}});
    ask("newcomer", FriendDALC::SEND_GIFT, {{FRIEND_GIFT_ALL, true}, {FRIEND_CHARID, 0}});
    ask("staff", ChatDALC::MUTE,
        {{CHARACTER_ID, newcomer},
         {CHARACTER_CHAT_MUTE_TIME, 3600},
         {CHARACTER_CHAT_MUTE_REASON, 1},
         {CHAT_LOG, ""}});
  }

  // Stops the server and changes the database. After the change, restart() is needed.
  void change(const std::string& statement) {
    server = nullptr;
    EXPECT_NE(query(statement + "; SELECT total_changes()"), "0") << statement;
  }
  // Moves a resident to another row.
  void changeIdOfResident(int to) {
    change("UPDATE states SET id = " + std::to_string(to) +
           " WHERE id = " + std::to_string(RESIDENT));
  }
  Player& createPlayer() {
    const Json& state = account("newcomer").saved();
    return server->accounts.createWithoutLogin([&](int) { return state; });
  }
  // Returns what the server prints when it starts.
  std::string restartAndReadLog() {
    testing::internal::CaptureStderr();
    restart();
    return testing::internal::GetCapturedStderr();
  }

  // Checks that players can still log in and residents can still act, now and on later days.
  void expectEverybodyCanPlay() {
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
  static constexpr int LAST_STEP = 15;  // of the first tutorial

  // Removes the value at this JSON path from all records of a table.
  void remove(const std::string& table, const std::string& path) {
    change("UPDATE " + table + " SET checksum = NULL, state = json_remove(state, '$." + path +
           "')");
  }
  void removeLevelsOfGuildHalls() { remove("records", std::string(GUILD_HALL_LEVEL)); }
  void removeStakesOfGauntlet() { remove("records", "_offer.stakes.enemyWin"); }
  void removeLastTutorial() { remove("states", std::string(TUTORIAL_ALL_RAILS) + "[2]"); }
  void removeLastStepOfFirstTutorial() {
    const std::string steps(TUTORIAL_STEPS_COMPLETED);
    remove("states", std::string(TUTORIAL_ALL_RAILS) + "[0]." + steps + "[" +
                         std::to_string(LAST_STEP) + "]");
  }

  void addEventOfType(int type) {
    change("INSERT INTO records SELECT shelf, '\"old\"', json_set(state, '$.type', " +
           std::to_string(type) + "), NULL FROM records WHERE shelf = 'eventRuns' LIMIT 1");
  }
  // Deeds have more values today.
  void replaceDeedsByOldOne() {
    change(R"(UPDATE states SET checksum = NULL,
                                state = json_set(state, '$._deeds', json('[{"kind": 12}]')))");
  }
};

TEST_F(EarlierVersion, GetsMissingLevelOfGuildHall) {
  tellServer("guild newcomer MossyPaws 4");
  removeLevelsOfGuildHalls();

  restart();

  const ServerObject record = make<Client>(*server)->logIn("newcomer@local.test");
  EXPECT_EQ(record.getObject(GUILD_DATAOBJ).getInteger(GUILD_HALL_LEVEL), 1);
}

TEST_F(EarlierVersion, GetsMissingStakesOfGauntlet) {
  ASSERT_EQ(enterGauntlet("veteran"), 0);
  removeStakesOfGauntlet();

  restart();

  EXPECT_EQ(enterGauntlet("veteran"), 0);
}

TEST_F(EarlierVersion, GetsMissingStepEvenIfAnotherTutorialIsMissing) {
  removeLastStepOfFirstTutorial();
  removeLastTutorial();

  restart();

  const Json lastStep = {{RAIL_ID, 1}, {TUTORIAL_STEP, LAST_STEP}};
  EXPECT_EQ(logIn("newcomer")->errorFor(CharacterDALC::UPDATE_TUTORIAL_STATUS, lastStep), 0);
}

TEST_F(EarlierVersion, OldEventsAndDeedsDoNoHarm) {
  constexpr int abolishedType = 99;
  fillDatabase();
  addEventOfType(abolishedType);
  replaceDeedsByOldOne();

  restart();

  expectEverybodyCanPlay();
}

// The records are still valid JSON, so only their checksums reveal the damage.
struct WrongBytes : DamagedDatabase, testing::WithParamInterface<int> {
  // Each shelf contains the records of one kind, such as guilds.
  void damageRecordOfEachShelf(int place) {
    change(R"(
        WITH numbered AS
            (SELECT rowid AS record, row_number() OVER (PARTITION BY shelf) AS place FROM records)
        UPDATE records SET state = state || ' '
            WHERE rowid IN (SELECT record FROM numbered WHERE place = )" +
           std::to_string(place) + ")");
  }
  void damagePlayer(int id) {
    change("UPDATE states SET state = state || ' ' WHERE id = " + std::to_string(id));
  }
};

TEST_P(WrongBytes, AffectOnlyTheirOwnRecord) {
  const int place = GetParam();
  fillDatabase();
  damageRecordOfEachShelf(place);
  damagePlayer(STAFF);
  damagePlayer(RESIDENT);

  const std::string log = restartAndReadLog();

  EXPECT_THAT(log, HasSubstr("of \"guilds\" is damaged"));
  EXPECT_THAT(log, AllOf(HasSubstr("player 3 (staff@local.test)"), HasSubstr(RESIDENT_IN_LOG)));
  expectEverybodyCanPlay();
}

INSTANTIATE_TEST_SUITE_P(FirstToThirdRecord, WrongBytes, testing::Values(1, 2, 3));

TEST_F(DamagedDatabase, NewPlayerDoesNotGetIdOfDamagedOne) {
  const int nextId = static_cast<int>(server->accounts.players.size()) + 1;
  changeIdOfResident(nextId);
  restart();

  EXPECT_EQ(createPlayer().id, nextId + 1);
}

// The row with the id 0 belongs to no player. Early versions kept the guilds and all other shared
// records there.
TEST_F(DamagedDatabase, PlayerWithIdZeroAffectsNobodyElse) {
  changeIdOfResident(0);

  EXPECT_THAT(restartAndReadLog(), HasSubstr(RESIDENT_IN_LOG));

  expectEverybodyCanPlay();
}

TEST_F(DamagedDatabase, DamagedLogInDoesNotOpenOtherAccount) {
  change("UPDATE logins SET player = 2 WHERE player = 3");  // from the staff to the veteran

  EXPECT_THAT(restartAndReadLog(), HasSubstr("log-in staff@local.test is damaged"));

  EXPECT_EQ(errorOf(make<Client>(*server)->logIn("staff@local.test")),
            ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);
}

}  // namespace
