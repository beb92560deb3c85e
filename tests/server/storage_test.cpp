#include <sys/syscall.h>

#include "dalcs/AdminDALC.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/PetDALC.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Residents.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Database.h"

using namespace EsConstants;
using testing::AllOf, testing::HasSubstr, testing::IsEmpty, testing::SizeIs;

// Simulates running out of file descriptors. A real limit would also stop the sanitizers.
static thread_local bool outOfFiles = false;
static thread_local int failedAccepts = 0;
extern "C" int accept(int socket, sockaddr* address, socklen_t* length) {
  if (!outOfFiles) return static_cast<int>(syscall(SYS_accept, socket, address, length));
  ++failedAccepts;
  errno = EMFILE;
  return -1;
}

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

  // Changes the database while the server is off. After the change, restart() is needed.
  void changeFile(const std::string& sql) {
    server = nullptr;
    query(sql);
  }
  // Removes a value from the records of all players. After the change, restart() is needed.
  void removeFromPlayers(const std::string& path) {
    changeFile("UPDATE states SET checksum = NULL, state = json_remove(state, '$." + path + "')");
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

TEST_F(Storage, FailedChangeIsUndoneInMemoryAndOnDisk) {
  server->change([&] {
    things().add({{"name", "kept"}});
    gold(NEWCOMER) = gold(STAFF) = 7;
  });

  server->change([&] {
    things().erase(1);
    things().edit("new")["name"] = "undone";
    gold(NEWCOMER) = gold(STAFF) = 0;
    throw Refusal{ErrorCode::NOT_ENOUGH_GOLD};
  });

  const auto expectStateBeforeFailure = [&](const char* place) {
    EXPECT_EQ(namesOfThings(), std::vector<std::string>{"kept"}) << place;
    EXPECT_EQ(gold(NEWCOMER), 7) << place;
    EXPECT_EQ(gold(STAFF), 7) << place;
  };
  expectStateBeforeFailure("in memory");
  restart();
  expectStateBeforeFailure("on disk");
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
TEST_F(Storage, DatabaseOfFirstVersionsKeepsItsDataAndGetsResidents) {
  constexpr int RESIDENTS = 30, STARTING_ACCOUNTS = 3;
  changeFile(R"(
      DROP TABLE records;
      ALTER TABLE states DROP COLUMN checksum;
      DELETE FROM states WHERE id > 2;
      DELETE FROM logins WHERE player > 2;
      INSERT INTO states VALUES (0, '{"redeemedOrders": {"A-1": 2}, "tickets": [{"desc": "help"}]}'))");

  // The first start converts the database, and the second must not do it again.
  for (const char* start : {"first start", "second start"}) {
    SCOPED_TRACE(start);
    restart();

    EXPECT_TRUE(server->accounts.shelf("redeemedOrders").find("A-1"));
    EXPECT_EQ(std::ranges::distance(server->accounts.shelf("tickets").all()), 1);
    EXPECT_THAT(residents(*server), SizeIs(RESIDENTS));
    EXPECT_THAT(server->accounts.players, SizeIs(RESIDENTS + STARTING_ACCOUNTS));
    logIn("veteran");
  }
}

TEST_F(Storage, ResidentsLogInWhenServerStarts) {
  Loop::setWallClock(SCRIPT_DATE + 1'000'000'000);
  restart();

  const Json& lastLogin = residents(*server).front()->state().at(CHARACTER_LAST_LOGIN);
  EXPECT_EQ(lastLogin, dateText(Loop::wallClock()));
}

TEST_F(Storage, ExistingPlayersGetMissingFieldsOfNewcomer) {
  const std::string setting(CHARACTER_FRIEND_REQUESTS_ENABLED);
  const std::string pets(CHARACTER_PETS), training(PET_TRAINING);
  const std::string collection(PET_COLLECTION), fusions(PET_FUSIONS);
  removeFromPlayers(setting);
  removeFromPlayers(pets + "[0]." + training);
  removeFromPlayers(collection + "." + fusions);

  restart();

  const ServerObject record = make<Client>(*server)->logIn("veteran@local.test");
  EXPECT_TRUE(record.getBoolean(CHARACTER_FRIEND_REQUESTS_ENABLED));
  EXPECT_EQ(record.getObjects(CHARACTER_PETS).at(0).getInteger(PET_TRAINING), 0);
  EXPECT_THAT(record.getObject(PET_COLLECTION).getIntegers(PET_FUSIONS), IsEmpty());
  EXPECT_EQ(record.getInteger(CHARACTER_GOLD), 5'000'000) << "existing values must stay";
}

// Player IDs are "K", followed by the sum of 100,000 and the player's number. Players can also
// choose their own, and the veteran chooses the one that the next new player would get.
TEST_F(Storage, NewPlayerDoesNotGetPlayerIdThatAnotherHasChosen) {
  const std::size_t nextNumber = server->accounts.players.size() + 1;
  const std::string nextId = "K" + std::to_string(100'000 + nextNumber);
  logIn("veteran")->ask(CharacterDALC::CHANGE_PLAYER_ID, {{CHARACTER_PLAYER_ID, nextId}});

  const ServerObject newPlayer = logInByPlatform("somebody");

  EXPECT_NE(newPlayer.getString(CHARACTER_PLAYER_ID), nextId);
  EXPECT_EQ(server->accounts.withPlayerId(nextId)->id, VETERAN);
  EXPECT_EQ(server->accounts.withPlayerId("K100002"), nullptr) << "the veteran's old ID is free";
}

TEST_F(Storage, LogInOfDeletedPlayerDoesNotOpenOtherAccount) {
  const int deleted = logInByPlatform("first").getInteger(CHARACTER_ID);
  changeFile("DELETE FROM states WHERE id = " + std::to_string(deleted));
  restart();

  const ServerObject second = logInByPlatform("second");

  EXPECT_EQ(second.getInteger(CHARACTER_ID), deleted + 1);
  EXPECT_EQ(errorOf(logInByPlatform("first")), ErrorCode::LOGIN_ERROR);
}

TEST_F(Storage, ResidentsFollowSameRulesAsPlayers) {
  Player& resident = *residents(*server).front();
  const auto errorFor = [&](const DALCAction& request, const Json& values) {
    try {
      actAs(*server, resident, request.dalc, request.code, values);
    } catch (const Refusal& refusal) {
      return refusal.code;
    }
    return 0;
  };

  const int ownPet = 2, missingPet = 36;
  EXPECT_EQ(errorFor(PetDALC::SAVE_TEAM, {{TEAM_ID, 0}, {TEAM_PET_UIDS, {ownPet}}}), 0);
  EXPECT_EQ(errorFor(PetDALC::SAVE_TEAM, {{TEAM_ID, 0}, {TEAM_PET_UIDS, {missingPet}}}),
            ErrorCode::INVALID_PET);
  EXPECT_EQ(errorFor(AdminDALC::CLEAR_XMLS, Json::object()), ErrorCode::INCORRECT_PASSWORD);
}

TEST_F(Storage, ServerWaitsWhileThereAreNoFileDescriptors) {
  asio::ip::tcp::socket caller(Network::context());
  caller.connect({asio::ip::address_v4::loopback(), static_cast<uint16_t>(server->gamePort())});

  outOfFiles = true;
  for (int i = 0; i < 100; ++i) Network::context().poll_one();
  outOfFiles = false;
  EXPECT_EQ(failedAccepts, 1) << "the server must not try again at once";
  EXPECT_THAT(server->sessions, IsEmpty());

  Loop::step(1000);
  EXPECT_TRUE(until([&] { return server->sessions.size() == 1; }));
}

// Contains a damaged record of the veteran, and a copy of the original.
struct DamagedRecord : Storage {
  DamagedRecord() {
    tellServer("friends veteran newcomer");
    changeFile("CREATE TABLE whole AS SELECT * FROM states WHERE id = 2");
  }
  // Replaces the record by the value of an SQL expression.
  void damage(const std::string& expression) {
    repair();
    query("UPDATE states SET state = " + expression + " WHERE id = 2");
  }
  void repair() { query("REPLACE INTO states SELECT * FROM whole"); }
  // Returns the veteran's state as it is in the file.
  static std::string storedState() { return query("SELECT state FROM states WHERE id = 2"); }

  static constexpr const char* NOT_JSON = "'x' || substr(state, 2)";  // changes the first byte
};

TEST_F(DamagedRecord, IsRecognizedWhereverTheDamageIs) {
  const char* misspeltKeyOfName = R"(replace(state, '"cha1"', '"chq1"'))";
  const char* misspeltKeyWithinList = R"(replace(state, '"job0"', '"jab0"'))";
  for (const char* expression : {NOT_JSON, misspeltKeyOfName, misspeltKeyWithinList}) {
    damage(expression);
    testing::internal::CaptureStderr();
    Accounts accounts(file);
    EXPECT_TRUE(accounts.isDamaged(*accounts.withId(VETERAN))) << expression;
    EXPECT_FALSE(accounts.isDamaged(*accounts.withId(NEWCOMER))) << expression;
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                AllOf(HasSubstr(file), HasSubstr("veteran@local.test")));
  }
}

TEST_F(DamagedRecord, LocksOutOnlyItsPlayer) {
  damage(NOT_JSON);
  restart();

  EXPECT_EQ(errorOf(make<Client>(*server)->logIn("veteran@local.test")), ErrorCode::LOGIN_ERROR);
  const auto friendOfVeteran = logIn("newcomer");
  friendOfVeteran->ask(CharacterDALC::GET_PUBLIC_PROFILE, {{CHARACTER_ID, VETERAN}});
}

// While the veteran's record is damaged, the server uses an empty one instead. Other players can
// still change it, for example by removing the veteran from their guild.
TEST_F(DamagedRecord, IsNeverOverwrittenSoThatItCanBeRepaired) {
  damage(NOT_JSON);
  const std::string damaged = storedState();
  restart();

  server->change([&] {
    gold(VETERAN) = 5;
    Guild::all(*server).front().dismiss(*server->accounts.withId(VETERAN));
  });

  server = nullptr;
  EXPECT_EQ(storedState(), damaged);
  repair();
  restart();
  EXPECT_EQ(gold(VETERAN), 5'000'000) << "the repaired record has the gold from before the damage";
}

TEST_F(Storage, DamagedMailboxDoesNotLockOutItsOwner) {
  tellServer("mail newcomer {}");
  changeFile("UPDATE records SET state = '{' WHERE shelf = 'mailboxes'");
  testing::internal::CaptureStderr();
  restart();
  EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("mailboxes"));

  const auto newcomer = logIn("newcomer");

  EXPECT_THAT(newcomer->lettersFrom("The Oracle"), IsEmpty());  // the sender of `mail`
}

TEST_F(Storage, DatabaseWithoutChecksumsOpensAndGetsThem) {
  server->change([&] { things().add({{"name", "kept"}}); });
  changeFile("ALTER TABLE states DROP COLUMN checksum; ALTER TABLE records DROP COLUMN checksum");
  restart();
  logIn("veteran");
  EXPECT_TRUE(things().find(1));

  changeFile("UPDATE records SET state = replace(state, 'kept', 'lept')");
  restart();
  EXPECT_FALSE(things().find(1)) << "the checksum must reveal the change";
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
  namespace fs = std::filesystem;
  server = nullptr;
  fs::permissions(file, fs::perms::owner_read);

  {
    const AsOrdinaryUser user({folder, file});
    EXPECT_THAT([&] { Accounts accounts(file); },
                testing::ThrowsMessage<DiskError>(testing::StartsWith("accounts.db is read-only")));
  }

  EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read);
  fs::permissions(file, fs::perms::owner_read | fs::perms::owner_write);
  restart();
  logIn("veteran");  // the accounts are still there
}

TEST_F(Storage, IsAccessibleOnlyToOwner) {
  namespace fs = std::filesystem;
  constexpr auto others = fs::perms::group_all | fs::perms::others_all;
  EXPECT_EQ(fs::status(folder).permissions() & others, fs::perms::none);

  server = nullptr;
  fs::permissions(file, fs::perms::owner_all | others);  // as earlier versions left it
  restart();

  for (const auto& part : fs::directory_iterator(folder))
    EXPECT_EQ(part.status().permissions() & others, fs::perms::none) << part.path();
}
