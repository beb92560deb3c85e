#include <sys/syscall.h>

#include "dalcs/MailDALC.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Residents.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Database.h"

using namespace EsConstants;
using testing::IsEmpty, testing::SizeIs;

// Simulates running out of file descriptors. A real limit would also stop the sanitizers.
static thread_local bool outOfFiles = false;
extern "C" int accept(int socket, sockaddr* address, socklen_t* length) {
  if (!outOfFiles) return static_cast<int>(syscall(SYS_accept, socket, address, length));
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

namespace {

struct Storage : WithDatabase {
  Shelf& things() { return server->accounts.shelf("things"); }
  Json& gold(int player) { return server->accounts.withId(player)->state()[CHARACTER_GOLD]; }
};

}  // namespace

TEST_F(Storage, ChangeIsSavedCompletelyOrNotAtAll) {
  server->change([&] {
    things().add({{"name", "kept"}});
    things().add({{"name", "erased"}});
    gold(1) = gold(5) = 7;
  });
  server->change([&] { things().erase(2); });
  server->change([&] {
    things().erase(1);
    things().edit("new")["name"] = "taken back";
    gold(1) = gold(5) = 0;
    throw Refusal{ErrorCode::NOT_ENOUGH_GOLD};
  });
  for (const char* when : {"in memory", "on the disk"}) {
    SCOPED_TRACE(when);
    Json all;
    for (const auto& [key, thing] : things().all()) all.push_back({key, thing.at("name")});
    EXPECT_EQ(all.dump(), R"([[1,"kept"]])");
    EXPECT_EQ(gold(1), 7);
    EXPECT_EQ(gold(5), 7);
    restart();
  }
  EXPECT_EQ(things().add({}), 3);  // ids of erased records aren't reused
}

TEST_F(Storage, DatabaseWithAllRecordsInOneRowStillOpens) {
  server = nullptr;
  query(R"(DROP TABLE records; ALTER TABLE states DROP COLUMN checksum;
      DELETE FROM states WHERE id > 2;
      DELETE FROM logins WHERE player > 2;
      INSERT INTO states VALUES (0, '{"redeemedOrders": {"A-1": 2}, "tickets": [{"desc": "help"}]}'))");
  for (int start = 0; start < 2; ++start) {
    Loop::setWallClock(Loop::wallClock() + 1'000'000'000);
    restart();
    EXPECT_TRUE(server->accounts.shelf("redeemedOrders").find("A-1"));
    EXPECT_EQ(std::ranges::distance(server->accounts.shelf("tickets").all()), 1);
    EXPECT_THAT(residents(*server), SizeIs(30));
    EXPECT_EQ(residents(*server)[0]->state().at(CHARACTER_LAST_LOGIN), dateText(Loop::wallClock()));
    EXPECT_THAT(server->accounts.players, SizeIs(33));
    logIn("veteran");
  }
}

TEST_F(Storage, NewFieldsOfNewcomerJsonReachExistingPlayers) {
  server = nullptr;
  query(R"(UPDATE states SET checksum = NULL,
      state = json_remove(state, '$.cha58', '$.cha12[0].pet25', '$.pet22.pet21'))");
  restart();
  const ServerObject record = make<Client>(*server)->logIn("veteran@local.test");
  EXPECT_TRUE(record.getBoolean(CHARACTER_FRIEND_REQUESTS_ENABLED));
  EXPECT_EQ(record.getObjects(CHARACTER_PETS).at(0).getInteger(PET_TRAINING), 0);
  EXPECT_THAT(record.getObject(PET_COLLECTION).getIntegers(PET_FUSIONS), IsEmpty());
  EXPECT_EQ(record.getInteger(CHARACTER_GOLD), 5'000'000);
}

TEST_F(Storage, PlayerIdsStayUnique) {
  const std::string next = "K" + std::to_string(100'001 + server->accounts.players.size());
  const auto client = logIn("veteran");
  ASSERT_EQ(errorOf(client->ask(2, 12, ServerObject().setString(CHARACTER_PLAYER_ID, next))), 0);
  const ServerObject record = client->ask(2, 1,
                                          ServerObject()
                                              .setInteger(USER_PLATFORM, 4)
                                              .setString(USER_ID, "somebody")
                                              .setString(USER_TOKEN, "token"));
  EXPECT_NE(record.getString(CHARACTER_PLAYER_ID), next);
  EXPECT_EQ(server->accounts.withPlayerId(next)->id, 2);
  EXPECT_EQ(server->accounts.withPlayerId("K100002"), nullptr);
}

TEST_F(Storage, LogInOfDeletedPlayerDoesNotOpenOtherAccount) {
  const auto enter = [&](const char* name) {
    return make<Client>(*server)->ask(2, 1,
                                      ServerObject()
                                          .setInteger(USER_PLATFORM, 4)
                                          .setString(USER_ID, name)
                                          .setString(USER_TOKEN, "token"));
  };
  const int newest = enter("first").getInteger(CHARACTER_ID);
  server = nullptr;
  query("DELETE FROM states WHERE id = " + std::to_string(newest));
  restart();
  EXPECT_EQ(enter("second").getInteger(CHARACTER_ID), newest + 1);
  EXPECT_EQ(errorOf(enter("first")), ErrorCode::LOGIN_ERROR);
}

TEST_F(Storage, ResidentsFollowSameRulesAsPlayers) {
  Player& resident = *residents(*server).front();
  const auto refusal = [&](int dalc, int action, const Json& request) {
    try {
      actAs(*server, resident, dalc, action, request);
    } catch (const Refusal& refusal) {
      return refusal.code;
    }
    return 0;
  };
  EXPECT_EQ(refusal(8, 2, {{TEAM_ID, 0}, {TEAM_PET_UIDS, {1, 2}}}), 0);
  EXPECT_NE(refusal(8, 2, {{TEAM_ID, 0}, {TEAM_PET_UIDS, {1, 36}}}), 0);  // another player's pet
  EXPECT_EQ(refusal(4, 3, Json::object()), ErrorCode::INCORRECT_PASSWORD);
}

TEST_F(Storage, ServerRecoversAfterRunningOutOfFiles) {
  asio::ip::tcp::socket caller(Network::context());
  caller.connect({asio::ip::address_v4::loopback(), static_cast<uint16_t>(server->gamePort())});
  outOfFiles = true;
  int handlers = 0;
  while (handlers < 100 && Network::context().poll_one()) ++handlers;
  outOfFiles = false;
  EXPECT_LT(handlers, 100);
  EXPECT_THAT(server->sessions, IsEmpty());
  Loop::step(1000);
  EXPECT_TRUE(until([&] { return server->sessions.size() == 1; }));
}

TEST_F(Storage, DamagedRecordLocksOutOnlyItsPlayerAndIsKept) {
  const std::string veteran = "SELECT state FROM states WHERE id = 2";
  const int guild = guildIdOf(*server->accounts.withId(2));
  server->control("friends veteran newcomer");
  server->control("mail newcomer {}");
  for (const std::string damage :
       {"'x' || substr(state, 2)", "replace(state, '\"cha1\"', '\"chq1\"')",
        "replace(state, '\"job0\"', '\"jab0\"')"}) {
    SCOPED_TRACE(damage);
    server = nullptr;
    query("CREATE TABLE IF NOT EXISTS whole AS SELECT * FROM states WHERE id = 2");
    query("UPDATE states SET state = " + damage +
          " WHERE id = 2;"
          "UPDATE records SET state = '{' WHERE shelf = 'mailboxes'");
    const std::string damaged = query(veteran);
    testing::internal::CaptureStderr();
    restart();
    EXPECT_EQ(errorOf(make<Client>(*server)->logIn("veteran@local.test")), ErrorCode::LOGIN_ERROR);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::AllOf(testing::HasSubstr(file), testing::HasSubstr("veteran@local.test")));

    const auto client = logIn("newcomer");  // a friend of the veteran
    EXPECT_EQ(errorOf(client->ask(2, 17, ServerObject().setInteger(CHARACTER_ID, 2))), 0);
    EXPECT_EQ(errorOf(client->ask(18, MailDALC::GET_MESSAGES.code)), 0);
    server->change([&] {
      gold(2) = 5;
      Guild::find(*server, guild)->dismiss(*server->accounts.withId(2));
    });
    server = nullptr;
    EXPECT_EQ(query(veteran), damaged);
    query("REPLACE INTO states SELECT * FROM whole");  // repairs the record
    restart();
    logIn("veteran");
  }
}

TEST_F(Storage, DatabaseWithoutChecksumsOpensAndGetsThem) {
  server->change([&] { things().add({{"name", "kept"}}); });
  server = nullptr;
  query("ALTER TABLE states DROP COLUMN checksum; ALTER TABLE records DROP COLUMN checksum");
  restart();
  logIn("veteran");
  EXPECT_TRUE(things().find(1));
  server = nullptr;
  query("UPDATE records SET state = replace(state, 'kept', 'lept')");
  restart();
  EXPECT_FALSE(things().find(1));
}

TEST_F(Storage, FullDiskIsReportedAndLosesNothing) {
  const auto client = logIn("veteran");
  sqlite3_vfs* system = sqlite3_vfs_find(nullptr);
  for (const char* call : {"pwrite", "pwrite64"}) {
    if (!system->xGetSystemCall(system, call)) continue;
    writeForReal = system->xGetSystemCall(system, call);
    system->xSetSystemCall(system, call, reinterpret_cast<sqlite3_syscall_ptr>(writeIfThereIsRoom));
  }
  const auto team = ServerObject().setInteger(TEAM_ID, 0).setIntegers(TEAM_PET_UIDS, {2, 1});
  diskIsFull = true;
  EXPECT_EQ(errorOf(client->ask(8, 2, team)), ErrorCode::SERVER_MAINTENANCE);
  EXPECT_THAT(client->messages.back().getString(NOTIFICATION_DATA),
              testing::HasSubstr("disk is full"));
  diskIsFull = false;
  EXPECT_EQ(errorOf(client->ask(8, 2, team)), 0);
}

TEST_F(Storage, SecondServerIsToldThatDatabaseIsInUse) {
  EXPECT_THAT([&] { Accounts accounts(file); },
              testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("is in use")));
}

TEST_F(Storage, ReadOnlyFileIsReportedAndLeftUnchanged) {
  namespace fs = std::filesystem;
  server = nullptr;
  fs::permissions(file, fs::perms::owner_read);
  const uid_t user = geteuid();
  constexpr uid_t nobody = 65534;
  if (user == 0)  // root can write to any file
    for (const std::string& path : {folder, file}) ASSERT_EQ(chown(path.c_str(), nobody, 0), 0);
  ASSERT_EQ(seteuid(user == 0 ? nobody : user), 0);
  for (int start = 0; start < 2; ++start)
    EXPECT_THAT([&] { Accounts accounts(file); },
                testing::ThrowsMessage<DiskError>(testing::StartsWith("accounts.db is read-only")));
  ASSERT_EQ(seteuid(user), 0);
  EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read);
  fs::permissions(file, fs::perms::owner_read | fs::perms::owner_write);
  restart();
  logIn("veteran");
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
