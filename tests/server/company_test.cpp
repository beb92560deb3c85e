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
  rude->enter("newcomer@local.test");
  polite->enter("veteran@local.test");
  profiles = 0;
  flood(CharacterDALC::GET_PUBLIC_PROFILE, 1000, ServerObject().setInteger(CHARACTER_ID, 2));
  polite->ask(ServerPlugin::GAME_DALC, GameDALC::IDLE.code);
  EXPECT_LT(profiles, 500);
}

TEST_F(SharedServer, PasswordGuessingDoesNotDelayOtherPlayers) {
  polite->enter("veteran@local.test");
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
  polite->enter("veteran@local.test");
  std::vector<asio::ip::tcp::socket> silent;
  for (int i = 0; i < 350; ++i) {
    silent.emplace_back(Network::context());
    silent.back().connect(
        {asio::ip::address_v4::loopback(), static_cast<std::uint16_t>(server->gamePort())});
    Loop::step(0);
  }
  enter("newcomer");
  EXPECT_THAT(server->sessions, SizeIs(Le(102u)));
  EXPECT_FALSE(polite->closed);
}

// The passwords of the first accounts are in the README, so other users of the machine must not
// connect.
TEST_F(SharedServer, OtherUsersOfMachineAreRejected) {
  constexpr uid_t nobody = 65534;
  if (geteuid() != 0) GTEST_SKIP() << "only root can act as another user";
  server->onlyForItsUser = true;
  using asio::ip::tcp, asio::ip::make_address_v4;
  for (const auto& [user, address] : {std::pair(nobody, "127.0.0.1"), {uid_t(0), "127.0.0.2"}}) {
    tcp::socket stranger(Network::context());
    ASSERT_EQ(seteuid(user), 0);
    stranger.open(tcp::v4());
    ASSERT_EQ(seteuid(0), 0);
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
    EXPECT_EQ(error, asio::error::eof) << address;
  }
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
