// Checks that a misbehaving client can't disturb other players.

#include <asio/write.hpp>

#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "localserver/Log.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::Le, testing::SizeIs;

namespace {

int profiles = 0;
const Hooks hooks{{.profile = [](Server&, const Player&, Json&) { ++profiles; }}};

struct SharedServer : WithServer {
  // Sends a request many times, without waiting for the answers.
  void flood(const DALCAction& action, int count, const ServerObject& request) {
    ServerObject message = request;
    message.setInteger(DALC_ID, ServerPlugin::CHARACTER_DALC).setInteger(ACTION_TYPE, action.code);
    for (int i = 0; i < count; ++i)
      rude->connection->sendToPlugin(std::string(EsPlugins::SERVER_PLUGIN), message);
  }

  Ref<Client> rude = make<Client>(*server), polite = make<Client>(*server);
};

}  // namespace

TEST_F(SharedServer, RequestFloodDoesNotDelayOtherPlayers) {
  rude->logIn("newcomer@local.test");
  polite->logIn("veteran@local.test");
  profiles = 0;
  flood(CharacterDALC::GET_PUBLIC_PROFILE, 1000, ServerObject().setInteger(CHARACTER_ID, 2));
  polite->ask(ServerPlugin::GAME_DALC, GameDALC::IDLE.code);
  EXPECT_LT(profiles, 500);
}

TEST_F(SharedServer, PasswordGuessingDoesNotDelayOtherPlayers) {
  polite->logIn("veteran@local.test");
  std::vector<Ref<Client>> all;
  for (int i = 0; i < 20; ++i) {
    all.push_back(rude = make<Client>(*server));
    rude->catchUp();
    flood(CharacterDALC::LOGIN_EMAIL, 10,
          ServerObject()
              .setString(CHARACTER_EMAIL, "veteran@local.test")
              .setString(CHARACTER_PASSWORD, "guess"));
  }
  const auto answered = [&](std::size_t times) {
    return std::ranges::all_of(all, [&](auto& each) { return each->unread.size() == times; });
  };
  EXPECT_TRUE(until([&] { return answered(3); }));
  polite->catchUp();
  EXPECT_TRUE(answered(3));
  Loop::step(1000);
  EXPECT_TRUE(until([&] { return answered(4); }));
}

TEST_F(SharedServer, SilentConnectionsDoNotBlockLogIn) {
  polite->logIn("veteran@local.test");
  std::vector<asio::ip::tcp::socket> silent;
  for (int i = 0; i < 350; ++i) {
    silent.emplace_back(Network::context());
    silent.back().connect(
        {asio::ip::address_v4::loopback(), static_cast<std::uint16_t>(server->gamePort())});
    Loop::step(0);
  }
  logIn("newcomer");
  EXPECT_THAT(server->sessions, SizeIs(Le(102u)));
  EXPECT_FALSE(polite->closed);
}

TEST_F(SharedServer, OtherUsersOfMachineAreRejectedUntilOpened) {
  constexpr uid_t nobody = 65534;
  if (geteuid() != 0) GTEST_SKIP() << "only root can act as another user";
  using asio::ip::tcp, asio::ip::make_address_v4;
  const auto greet = [&](uid_t user, const char* address) {
    tcp::socket stranger(Network::context());
    EXPECT_EQ(seteuid(user), 0);
    stranger.open(tcp::v4());
    EXPECT_EQ(seteuid(0), 0);
    stranger.bind({make_address_v4(address), 0});
    stranger.connect(
        {asio::ip::address_v4::loopback(), static_cast<std::uint16_t>(server->gamePort())});
    stranger.non_blocking(true);
    asio::error_code error;
    char greeting[4];
    EXPECT_TRUE(until([&] {
      stranger.read_some(asio::buffer(greeting), error);
      return error != asio::error::would_block;
    }));
    return error;
  };
  for (const bool open : {false, true}) {
    if (open) tellServer("open n3w");
    const asio::error_code expected = open ? asio::error_code() : asio::error::eof;
    EXPECT_EQ(greet(nobody, "127.0.0.1"), expected);
    EXPECT_EQ(greet(0, "127.0.0.2"), expected);
  }
}

// The README contains the passwords of the initial accounts, and platform accounts need no
// password.
TEST_F(SharedServer, RejectsPublishedPasswordsWhileOpen) {
  const auto logInByPlatform = [&](const char* id) {
    return errorOf(make<Client>(*server)->ask(ServerPlugin::CHARACTER_DALC,
                                              CharacterDALC::LOGIN_PLATFORM.code,
                                              ServerObject()
                                                  .setInteger(USER_PLATFORM, 7)
                                                  .setString(USER_ID, id)
                                                  .setString(USER_TOKEN, "")));
  };
  EXPECT_EQ(logInByPlatform("fern"), 0);
  for (const std::string word :
       {"", " ", "pets", "two words", "grün", "n3w!", server->settings.adminPassword.c_str()})
    EXPECT_NE(server->control("open " + word), "ok") << word;
  EXPECT_FALSE(server->open);
  EXPECT_EQ(errorOf(polite->logIn("staff@local.test")), 0);

  for (const std::string password : {"n3w", "Newer_1"}) {
    tellServer("open " + password);
    for (const std::string name : {"newcomer", "veteran", "staff"}) {
      EXPECT_NE(errorOf(make<Client>(*server)->logIn(name + "@local.test")), 0) << name;
      EXPECT_EQ(errorOf(make<Client>(*server)->logIn(name + "@local.test", password)), 0) << name;
    }
  }
  EXPECT_NE(server->control("password staff@local.test pets"), "ok");
  for (const char* id : {"fern", "rowan"}) EXPECT_NE(logInByPlatform(id), 0) << id;
  // Platform users are stored beside the others, with their token as the password.
  EXPECT_NE(
      errorOf(make<Client>(*server)->ask(
          ServerPlugin::CHARACTER_DALC, CharacterDALC::LOGIN_EMAIL.code,
          ServerObject().setString(CHARACTER_EMAIL, "7/fern").setString(CHARACTER_PASSWORD, ""))),
      0);
}

TEST_F(SharedServer, StaysClosedWithOldPasswordsIfStartingLoginIsDamaged) {
  server->startingLogins.push_back("damaged@local.test");

  EXPECT_NE(server->control("open n3w"), "ok");

  EXPECT_FALSE(server->open);
  EXPECT_EQ(errorOf(polite->logIn("staff@local.test", "pets")), 0);
}

TEST_F(SharedServer, ErrorReportsDoNotFillDisk) {
  testing::internal::CaptureStderr();
  for (int i = 0; i < 60; ++i)
    flood(CharacterDALC::SEND_ERROR_REPORT, 1,
          ServerObject().setString(ERR_LOG_LIST, std::to_string(i) + std::string(100'000, 'x')));
  flood(CharacterDALC::CUSTOMIZE, 1, ServerObject());
  EXPECT_TRUE(until([&] { return !rude->unread.empty(); }));
  EXPECT_THAT(testing::internal::GetCapturedStderr(), SizeIs(Le(200'000u)));
}

// GoogleTest runs suites named *DeathTest first, while the process has hardly any threads.
TEST(LogDeathTest, LimitsNumberOfLines) {
  const auto logForDays = [] {
    for (int i = 0; i < 100'000; ++i) logLine(std::to_string(i));
    std::exit(0);
  };
  EXPECT_EXIT(logForDays(), testing::ExitedWithCode(0), SizeIs(Le(50'000u)));
}
