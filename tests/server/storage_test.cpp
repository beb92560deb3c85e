#include "dalcs/AdminDALC.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/PetDALC.h"
#include "localserver/game/Residents.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Database.h"

using namespace EsConstants;
namespace fs = std::filesystem;
using testing::AllOf, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::SizeIs;

static bool diskIsFull = false;
static sqlite3_syscall_ptr writeForReal;
static ssize_t writeIfThereIsRoom(int file, const void* bytes, size_t size, off_t offset) {
  if (!diskIsFull)
    return reinterpret_cast<decltype(&pwrite)>(writeForReal)(file, bytes, size, offset);
  errno = ENOSPC;
  return -1;
}

// Makes SQLite write through writeIfThereIsRoom().
static void watchWrites() {
  sqlite3_vfs* system = sqlite3_vfs_find(nullptr);
  for (const char* call : {"pwrite", "pwrite64"}) {
    if (!system->xGetSystemCall(system, call)) continue;
    writeForReal = system->xGetSystemCall(system, call);
    system->xSetSystemCall(system, call, reinterpret_cast<sqlite3_syscall_ptr>(writeIfThereIsRoom));
  }
}

namespace {

constexpr int NEWCOMER = 1, VETERAN = 2, STAFF = 3;  // ids of the starting accounts

struct Storage : WithDatabase {
  Shelf& things() { return server->accounts.shelf("things"); }
  std::vector<std::string> namesOfThings() {
    std::vector<std::string> names;
    for (const auto& [key, thing] : things().all()) names.push_back(thing.at("name"));
    return names;
  }
  Json& gold(int player) { return server->accounts.withId(player)->state()[CHARACTER_GOLD]; }

  static void tenDaysPass() {
    constexpr double day = 24 * 60 * 60 * 1000;  // in milliseconds
    Loop::setWallClock(Loop::wallClock() + 10 * day);
  }
  // Changes the database while the server is off. After the change, restart() is needed.
  void changeFile(const std::string& sql) {
    server = nullptr;
    query(sql);
  }
  bool canLogIn(const std::string& name) {
    return errorOf(make<Client>(*server)->logIn(name + "@local.test")) == 0;
  }
  // Returns the player ID that the next new player would get: "K", followed by the sum of 100,000
  // and their number.
  std::string nextPlayerId() {
    return "K" + std::to_string(100'000 + server->accounts.players.size() + 1);
  }
  // Lets a resident send this request. Returns the error code, or 0.
  int errorForResident(const DALCAction& request, const Json& values) {
    try {
      actAs(*server, *residents(*server).front(), request.dalc, request.code, values);
    } catch (const Refusal& refusal) {
      return refusal.code;
    }
    return 0;
  }
  // Logs in a user of a platform, whose account is created the first time.
  ServerObject logInByPlatform(const std::string& user) {
    return make<Client>(*server)->ask(
        ServerPlugin::CHARACTER_DALC, CharacterDALC::LOGIN_PLATFORM.code,
        toServerObject({{USER_PLATFORM, 4}, {USER_ID, user}, {USER_TOKEN, "token"}}));
  }
};

// If root runs the tests, acts as an ordinary user who owns these files, because root can write
// even to read-only files.
class AsOrdinaryUser {
 public:
  explicit AsOrdinaryUser(const std::vector<std::string>& files) {
    constexpr uid_t ROOT = 0, NOBODY = 65534;
    if (user_ != ROOT) return;
    for (const std::string& file : files) EXPECT_EQ(chown(file.c_str(), NOBODY, 0), 0);
    EXPECT_EQ(seteuid(NOBODY), 0);
  }
  ~AsOrdinaryUser() { EXPECT_EQ(seteuid(user_), 0); }

 private:
  const uid_t user_ = geteuid();
};

}  // namespace

TEST_F(Storage, FailedChangeOfPlayersIsUndone) {
  server->change([&] { gold(NEWCOMER) = gold(STAFF) = 7; });

  server->change([&] {
    gold(NEWCOMER) = gold(STAFF) = 0;
    throw Refusal{ErrorCode::NOT_ENOUGH_GOLD};
  });

  EXPECT_EQ(gold(NEWCOMER), 7);
  EXPECT_EQ(gold(STAFF), 7);
  restart();
  EXPECT_EQ(gold(NEWCOMER), 7) << "after a restart";
  EXPECT_EQ(gold(STAFF), 7) << "after a restart";
}

TEST_F(Storage, FailedChangeOfSharedRecordsIsUndone) {
  constexpr int KEPT = 1;  // the id of the first record
  server->change([&] { things().add({{"name", "kept"}}); });

  server->change([&] {
    things().erase(KEPT);
    things().add({{"name", "undone"}});
    throw Refusal{ErrorCode::NOT_ENOUGH_GOLD};  // change() catches it
  });

  EXPECT_THAT(namesOfThings(), ElementsAre("kept"));
  restart();
  EXPECT_THAT(namesOfThings(), ElementsAre("kept")) << "after a restart";
}

TEST_F(Storage, IdsOfErasedRecordsAreNotReusedAfterRestart) {
  server->change([&] { things().add({{"name", "first"}}); });
  server->change([&] { things().erase(1); });

  restart();

  EXPECT_THAT(namesOfThings(), IsEmpty());
  EXPECT_EQ(things().add({}), 2);
}

// The first versions stored all shared records in row 0 of the players. They had only two starting
// accounts, and no residents.
struct DatabaseOfFirstVersion : Storage {
  DatabaseOfFirstVersion() {
    changeFile(R"(
        DROP TABLE records;
        ALTER TABLE states DROP COLUMN checksum;
        DELETE FROM states WHERE id > 2;
        DELETE FROM logins WHERE player > 2;
        INSERT INTO states VALUES (0, '{"redeemedOrders": {"A-1": 2}, "tickets": [{"desc": "help"}]}'))");
    restart();  // converts the database
  }
  // Support tickets are numbered from 1.
  bool hasTicket(int id) { return server->accounts.shelf("tickets").find(id); }
};

TEST_F(DatabaseOfFirstVersion, KeepsSharedRecords) {
  EXPECT_TRUE(server->accounts.shelf("redeemedOrders").find("A-1"));
  EXPECT_TRUE(hasTicket(1));
}

TEST_F(DatabaseOfFirstVersion, IsConvertedOnlyOnce) {
  const std::size_t playerCount = server->accounts.players.size();

  restart();

  EXPECT_FALSE(hasTicket(2)) << "a copy of the first";
  EXPECT_THAT(server->accounts.players, SizeIs(playerCount));
}

// The residents are players whom the server plays.
TEST_F(DatabaseOfFirstVersion, GetsMissingAccounts) {
  EXPECT_TRUE(canLogIn("staff"));
  EXPECT_THAT(residents(*server), SizeIs(30));
}

// Residents should look active even if the server has been off for a while.
TEST_F(Storage, ResidentsLogInWhenServerStarts) {
  server = nullptr;
  tenDaysPass();

  restart();

  const std::string now = dateText(Loop::wallClock());
  for (Player* resident : residents(*server))
    EXPECT_EQ(resident->state().at(CHARACTER_LAST_LOGIN), now);
}

TEST_F(Storage, PlayersOfEarlierVersionsGetNewFields) {
  server->change([&] {
    Json& veteran = server->accounts.withId(VETERAN)->state();
    veteran.erase(CHARACTER_FRIEND_REQUESTS_ENABLED);
    veteran.at(CHARACTER_PETS).at(0).erase(PET_TRAINING);
    veteran.at(PET_COLLECTION).erase(PET_FUSIONS);
  });

  restart();

  const ServerObject record = make<Client>(*server)->logIn("veteran@local.test");
  EXPECT_TRUE(record.getBoolean(CHARACTER_FRIEND_REQUESTS_ENABLED));
  EXPECT_EQ(record.getObjects(CHARACTER_PETS).at(0).getInteger(PET_TRAINING), 0);
  EXPECT_THAT(record.getObject(PET_COLLECTION).getIntegers(PET_FUSIONS), IsEmpty());
}

TEST_F(Storage, NewPlayerDoesNotGetPlayerIdThatAnotherHasChosen) {
  const std::string chosen = nextPlayerId();
  logIn("veteran")->ask(CharacterDALC::CHANGE_PLAYER_ID, {{CHARACTER_PLAYER_ID, chosen}});

  const ServerObject newPlayer = logInByPlatform("somebody");

  EXPECT_NE(newPlayer.getString(CHARACTER_PLAYER_ID), chosen);
  EXPECT_EQ(server->accounts.withPlayerId(chosen)->id, VETERAN);
}

TEST_F(Storage, OldPlayerIdIsFreeAfterChange) {
  const std::string old = server->accounts.withId(VETERAN)->state().at(CHARACTER_PLAYER_ID);

  logIn("veteran")->ask(CharacterDALC::CHANGE_PLAYER_ID, {{CHARACTER_PLAYER_ID, "moss-1"}});

  EXPECT_EQ(server->accounts.withPlayerId(old), nullptr);
}

TEST_F(Storage, LogInOfDeletedPlayerDoesNotOpenOtherAccount) {
  const int deleted = logInByPlatform("first").getInteger(CHARACTER_ID);
  changeFile("DELETE FROM states WHERE id = " + std::to_string(deleted));
  restart();

  const ServerObject second = logInByPlatform("second");

  EXPECT_NE(second.getInteger(CHARACTER_ID), deleted) << "the id must not be reused";
  EXPECT_EQ(errorOf(logInByPlatform("first")), ErrorCode::LOGIN_ERROR);
}

TEST_F(Storage, ResidentsFollowSameRulesAsPlayers) {
  constexpr int missingPet = 999;
  EXPECT_EQ(errorForResident(PetDALC::SAVE_TEAM, {{TEAM_ID, 0}, {TEAM_PET_UIDS, {missingPet}}}),
            ErrorCode::INVALID_PET);

  EXPECT_EQ(errorForResident(AdminDALC::CLEAR_XMLS, Json::object()), ErrorCode::INCORRECT_PASSWORD)
      << "only the staff may do this";
}

// The functions of this fixture damage the veteran's record. The server is off until restart().
struct DamagedRecord : Storage {
  DamagedRecord() {
    tellServer("friends veteran newcomer");
    server = nullptr;
  }
  static void breakJson() { query("UPDATE states SET state = 'x' || state WHERE id = 2"); }
  // The record is still valid JSON, but this key is missing wherever it was.
  static void misspell(std::string_view key) {
    const std::string name(key);
    query("UPDATE states SET state = replace(state, '\"" + name +
          "\"', '\"misspelt\"') WHERE id = 2");
  }
  // Returns the veteran's state as it is in the file.
  static std::string storedState() { return query("SELECT state FROM states WHERE id = 2"); }

  void expectOnlyVeteranIsDamaged() {
    Accounts accounts(file);
    EXPECT_TRUE(accounts.isDamaged(*accounts.withId(VETERAN)));
    EXPECT_FALSE(accounts.isDamaged(*accounts.withId(NEWCOMER)));
  }
};

TEST_F(DamagedRecord, IsRecognizedIfItCannotBeRead) {
  breakJson();

  expectOnlyVeteranIsDamaged();
}

TEST_F(DamagedRecord, IsRecognizedEvenIfItCanBeRead) {
  misspell(JOB_ID);  // each of the player's quests has this key

  expectOnlyVeteranIsDamaged();
}

TEST_F(DamagedRecord, IsNamedInLog) {
  breakJson();
  testing::internal::CaptureStderr();

  const Accounts accounts(file);

  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              AllOf(HasSubstr(file), HasSubstr("veteran@local.test")));
}

TEST_F(DamagedRecord, LocksOutOnlyItsPlayer) {
  breakJson();
  restart();

  EXPECT_FALSE(canLogIn("veteran"));

  const auto friendOfVeteran = logIn("newcomer");
  const Json veteran = {{CHARACTER_ID, VETERAN}};
  EXPECT_EQ(friendOfVeteran->errorFor(CharacterDALC::GET_PUBLIC_PROFILE, veteran), 0);
}

// Until somebody repairs the record, the server uses an empty one instead, and changes only that
// one.
TEST_F(DamagedRecord, IsNeverOverwritten) {
  breakJson();
  const std::string damaged = storedState();
  restart();

  server->change([&] { gold(VETERAN) = 5; });

  server = nullptr;  // closes the database
  EXPECT_EQ(storedState(), damaged);
}

TEST_F(Storage, DamagedMailboxDoesNotLockOutItsOwner) {
  tellServer("mail newcomer {}");  // from the Oracle
  ASSERT_THAT(logIn("newcomer")->lettersFrom("The Oracle"), SizeIs(1));

  changeFile("UPDATE records SET state = '{' WHERE shelf = 'mailboxes'");
  restart();

  EXPECT_THAT(logIn("newcomer")->lettersFrom("The Oracle"), IsEmpty()) << "the letter is lost";
}

TEST_F(Storage, DatabaseWithoutChecksumsGetsThem) {
  server->change([&] { things().add({{"name", "kept"}}); });
  changeFile("ALTER TABLE states DROP COLUMN checksum; ALTER TABLE records DROP COLUMN checksum");
  restart();
  EXPECT_TRUE(canLogIn("veteran"));
  EXPECT_THAT(namesOfThings(), ElementsAre("kept"));

  changeFile("UPDATE records SET state = replace(state, 'kept', 'lept')");
  restart();

  EXPECT_THAT(namesOfThings(), IsEmpty()) << "the checksum must reveal the change";
}

TEST_F(Storage, RequestThatFailsOnFullDiskCanBeRepeated) {
  const auto client = logIn("veteran");
  watchWrites();  // from now on, `diskIsFull` has an effect
  const Json team = {{TEAM_ID, 0}, {TEAM_PET_UIDS, {2, 1}}};

  diskIsFull = true;
  EXPECT_EQ(client->errorFor(PetDALC::SAVE_TEAM, team), ErrorCode::SERVER_MAINTENANCE);
  EXPECT_THAT(client->messages.back().getString(NOTIFICATION_DATA), HasSubstr("disk is full"));

  diskIsFull = false;
  EXPECT_EQ(client->errorFor(PetDALC::SAVE_TEAM, team), 0);
}

TEST_F(Storage, SecondServerIsToldThatDatabaseIsInUse) {
  EXPECT_THAT([&] { Accounts accounts(file); },
              testing::ThrowsMessage<std::runtime_error>(HasSubstr("is in use")));
}

TEST_F(Storage, ReadOnlyFileIsReportedAndLeftUnchanged) {
  server = nullptr;  // closes the file
  const std::string contents = Files::read(file);
  fs::permissions(file, fs::perms::owner_read);
  const AsOrdinaryUser user({folder, file});

  EXPECT_THAT([&] { Accounts accounts(file); },
              testing::ThrowsMessage<DiskError>(testing::StartsWith("accounts.db is read-only")));

  EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read);
  EXPECT_EQ(Files::read(file), contents);
}

// Earlier versions created files that other users could read.
TEST_F(Storage, IsAccessibleOnlyToOwner) {
  constexpr auto others = fs::perms::group_all | fs::perms::others_all;
  server = nullptr;
  fs::permissions(file, fs::perms::owner_all | others);

  restart();

  EXPECT_EQ(fs::status(folder).permissions() & others, fs::perms::none);
  for (const auto& part : fs::directory_iterator(folder))
    EXPECT_EQ(part.status().permissions() & others, fs::perms::none) << part.path();
}
