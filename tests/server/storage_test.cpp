#include <sqlite3.h>
#include <sys/syscall.h>

#include "localserver/game/Residents.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::IsEmpty, testing::SizeIs;

// A real limit would stop the sanitizers too, which need files of their own.
static thread_local bool outOfFiles = false;
extern "C" int accept(int socket, sockaddr* address, socklen_t* length) {
  if (!outOfFiles) return static_cast<int>(syscall(SYS_accept, socket, address, length));
  errno = EMFILE;
  return -1;
}

namespace {

struct Storage : testing::Test {
  ~Storage() override {
    server = nullptr;
    std::filesystem::remove_all(folder);
  }
  void restart() {
    server = nullptr;
    server = make<Server>(testSettings(file));
  }
  Shelf& things() { return server->accounts.shelf("things"); }
  Json& gold(int player) { return server->accounts.withId(player)->state()[CHARACTER_GOLD]; }

  const std::string folder = testing::TempDir() + "storage" + std::to_string(getpid());
  const std::string file = folder + "/accounts.db";
  Ref<Server> server = make<Server>(testSettings(file));
};

}  // namespace

TEST_F(Storage, AChangeLandsWholeOrNotAtAllAcrossPlayersAndShelves) {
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
  EXPECT_EQ(things().add({}), 3);  // the number of one that is gone is not given again
}

TEST_F(Storage, ADatabaseWithOneRowForTheWorldStillOpens) {
  server = nullptr;
  sqlite3* database;
  sqlite3_open(file.c_str(), &database);
  ASSERT_EQ(sqlite3_exec(database, R"(DROP TABLE records; DELETE FROM states WHERE id > 2;
      DELETE FROM logins WHERE player > 2;
      INSERT INTO states VALUES (0, '{"redeemedOrders": {"A-1": 2}, "tickets": [{"desc": "help"}]}'))",
                         nullptr, nullptr, nullptr),
            SQLITE_OK);
  sqlite3_close(database);
  for (int start = 0; start < 2; ++start) {
    restart();
    EXPECT_TRUE(server->accounts.shelf("redeemedOrders").find("A-1"));
    EXPECT_EQ(std::ranges::distance(server->accounts.shelf("tickets").all()), 1);
    EXPECT_THAT(residents(*server), SizeIs(30));
    EXPECT_THAT(server->accounts.players, SizeIs(33));
    EXPECT_EQ(errorOf(make<Client>(*server)->enter("veteran@local.test")), 0);
  }
}

TEST_F(Storage, NoTwoPlayersHaveOnePlayerId) {
  const std::string next = "K" + std::to_string(100'001 + server->accounts.players.size());
  const auto client = make<Client>(*server);
  client->enter("veteran@local.test");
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

TEST_F(Storage, AResidentIsUnderTheRulesOfEverybody) {
  Player& resident = *residents(*server).front();
  const auto refusal = [&](int dalc, int action, const Json& request) {
    try {
      actAs(*server, resident, dalc, action, request);
    } catch (const Refusal& refusal) {
      return refusal.code;
    }
    return 0;
  };
  EXPECT_EQ(refusal(8, 1, {{PET_UID, 1}, {PET_NAME, "Tuft"}}), 0);
  EXPECT_NE(refusal(8, 1, {{PET_UID, 36}, {PET_NAME, "Tuft"}}), 0);  // the veteran's
  EXPECT_EQ(refusal(4, 3, Json::object()), ErrorCode::INCORRECT_PASSWORD);
}

TEST_F(Storage, WithoutFreeFilesTheServerWaitsAndThenGoesOn) {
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
