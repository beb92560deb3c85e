// Checks that a misbehaving client can't disturb other players.

#include <asio/write.hpp>

#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "localserver/Log.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::AllOf, testing::HasSubstr, testing::Le, testing::SizeIs;

namespace {

int profileCount = 0;  // profiles that the server has sent
const Hooks hooks{{.profile = [](Server&, const Player&, Json&) { ++profileCount; }}};

struct ServerWithCompany : WithServer {
  // Sends a request many times, without waiting for the answers.
  static void flood(Client& client, const DALCAction& action, int count, const Json& values) {
    ServerObject message = toServerObject(values);
    message.setInteger(DALC_ID, action.dalc).setInteger(ACTION_TYPE, action.code);
    for (int i = 0; i < count; ++i)
      client.connection->sendToPlugin(std::string(EsPlugins::SERVER_PLUGIN), message);
  }

  asio::ip::tcp::endpoint gameAddress() const {
    return {asio::ip::address_v4::loopback(), static_cast<std::uint16_t>(server->gamePort())};
  }

  Ref<Client> rude = make<Client>(*server), polite = make<Client>(*server);
};

}  // namespace

// Floods

TEST_F(ServerWithCompany, RequestFloodDoesNotDelayOtherPlayers) {
  rude->logIn("newcomer@local.test");
  polite->logIn("veteran@local.test");
  profileCount = 0;

  flood(*rude, CharacterDALC::GET_PUBLIC_PROFILE, 1000, {{CHARACTER_ID, 2}});
  polite->ask(GameDALC::IDLE);

  EXPECT_LT(profileCount, 500) << "the polite player waited for most of the flood";
}

// After the third wrong password, the server answers only one guess of each connection per second.
TEST_F(ServerWithCompany, PasswordGuessingIsSlowedDownWithoutDelayingOthers) {
  polite->logIn("veteran@local.test");
  std::vector<Ref<Client>> guessers;
  for (int i = 0; i < 20; ++i) {
    guessers.push_back(make<Client>(*server));
    guessers.back()->catchUp();
    flood(*guessers.back(), CharacterDALC::LOGIN_EMAIL, 10,
          {{CHARACTER_EMAIL, "veteran@local.test"}, {CHARACTER_PASSWORD, "guess"}});
  }
  const auto allHaveAnswers = [&](std::size_t count) {
    return std::ranges::all_of(guessers,
                               [&](const auto& each) { return each->unread.size() == count; });
  };

  EXPECT_TRUE(until([&] { return allHaveAnswers(3); }));
  polite->ask(GameDALC::IDLE);
  EXPECT_TRUE(allHaveAnswers(3)) << "only the polite player may get an answer at once";

  Loop::step(1000);
  EXPECT_TRUE(until([&] { return allHaveAnswers(4); }));
}

// The server closes the oldest connections when more than 100 haven't logged in.
TEST_F(ServerWithCompany, SilentConnectionsDoNotBlockLogIn) {
  polite->logIn("veteran@local.test");

  std::vector<asio::ip::tcp::socket> silent;
  for (int i = 0; i < 350; ++i) {
    silent.emplace_back(Network::context());
    silent.back().connect(gameAddress());
    Loop::step(0);
  }

  logIn("newcomer");
  EXPECT_THAT(server->sessions, SizeIs(Le(100u + 2))) << "100 strangers and two players";
  EXPECT_FALSE(polite->closed);
}

TEST_F(ServerWithCompany, ErrorReportsDoNotFillDisk) {
  testing::internal::CaptureStderr();
  for (int i = 0; i < 60; ++i)
    flood(*rude, CharacterDALC::SEND_ERROR_REPORT, 1,
          {{ERR_LOG_LIST, std::to_string(i) + std::string(100'000, 'x')}});
  // The answer to this request shows that the server has read all reports.
  flood(*rude, CharacterDALC::CUSTOMIZE, 1, Json::object());
  EXPECT_TRUE(until([&] { return !rude->unread.empty(); }));

  EXPECT_THAT(testing::internal::GetCapturedStderr(), SizeIs(Le(200'000u)));
}

// GoogleTest runs suites named *DeathTest first, while the process has hardly any threads.
TEST(LogDeathTest, LimitsSizeOfOutput) {
  const auto logForDays = [] {
    for (int i = 0; i < 100'000; ++i) logLine(std::to_string(i));
    std::exit(0);
  };

  EXPECT_EXIT(logForDays(), testing::ExitedWithCode(0),
              AllOf(HasSubstr("The log is full"), SizeIs(Le(50'000u))));
}

// An evening with friends. The command "open PASSWORD" lets other machines connect, and replaces
// the password of the starting accounts, which everybody knows.

struct Strangers : ServerWithCompany {
  static constexpr uid_t ROOT = 0, NOBODY = 65534;

  // Connects from this address as this user. Returns the error that ends the connection, or none if
  // the server sends its greeting.
  asio::error_code connect(uid_t user, const char* address) const {
    // The system remembers which user has opened a socket, whoever connects it afterwards.
    asio::ip::tcp::socket stranger(Network::context());
    EXPECT_EQ(seteuid(user), 0);
    stranger.open(asio::ip::tcp::v4());
    EXPECT_EQ(seteuid(ROOT), 0);
    stranger.bind({asio::ip::make_address_v4(address), 0});
    stranger.connect(gameAddress());
    stranger.non_blocking(true);

    asio::error_code error;
    char greeting[4];
    const auto hasAnswer = [&] {
      stranger.read_some(asio::buffer(greeting), error);
      return error != asio::error::would_block;
    };
    EXPECT_TRUE(until(hasAnswer));
    return error;
  }
};

TEST_F(Strangers, AreRejectedUntilServerIsOpened) {
  if (geteuid() != ROOT) GTEST_SKIP() << "only root can act as another user";

  EXPECT_EQ(connect(NOBODY, "127.0.0.1"), asio::error::eof);
  EXPECT_EQ(connect(ROOT, "127.0.0.2"), asio::error::eof);

  tellServer("open n3w");

  EXPECT_EQ(connect(NOBODY, "127.0.0.1"), asio::error_code());
  EXPECT_EQ(connect(ROOT, "127.0.0.2"), asio::error_code());
}

struct OpenServer : ServerWithCompany {
  int logInByPlatform(const char* id) {
    return make<Client>(*server)->errorFor(CharacterDALC::LOGIN_PLATFORM,
                                           {{USER_PLATFORM, 7}, {USER_ID, id}, {USER_TOKEN, ""}});
  }
  int logInWith(const std::string& name, const std::string& password) {
    return errorOf(make<Client>(*server)->logIn(name + "@local.test", password));
  }
};

TEST_F(OpenServer, StaysClosedWithPasswordThatFriendsKnowOrCannotType) {
  for (const std::string password :
       {"", " ", "pets", "two words", "grün", "n3w!", server->settings.adminPassword.c_str()})
    EXPECT_NE(server->control("open " + password), "ok") << password;

  EXPECT_FALSE(server->open);
  EXPECT_EQ(logInWith("staff", "pets"), 0);
}

TEST_F(OpenServer, StaysClosedWithOldPasswordsIfStartingLoginIsDamaged) {
  server->startingLogins.push_back("damaged@local.test");

  EXPECT_NE(server->control("open n3w"), "ok");

  EXPECT_FALSE(server->open);
  EXPECT_EQ(logInWith("staff", "pets"), 0);
}

TEST_F(OpenServer, GivesStartingAccountsNewPassword) {
  for (const std::string password : {"n3w", "Newer_1"}) {
    tellServer("open " + password);
    for (const char* name : {"newcomer", "veteran", "staff"}) {
      EXPECT_EQ(logInWith(name, "pets"), ErrorCode::PASSWORD_OR_USERNAME_INCORRECT) << name;
      EXPECT_EQ(logInWith(name, password), 0) << name;
    }
  }
}

TEST_F(OpenServer, AccountCannotGetPublishedPassword) {
  tellServer("open n3w");

  EXPECT_NE(server->control("password staff@local.test pets"), "ok");
}

// The local server can't check the tokens of platform users, so anybody could log in as one of
// them.
TEST_F(OpenServer, RejectsPlatformUsers) {
  ASSERT_EQ(logInByPlatform("fern"), 0);

  tellServer("open n3w");

  EXPECT_EQ(logInByPlatform("fern"), ErrorCode::LOGIN_ERROR);
  EXPECT_EQ(logInByPlatform("rowan"), ErrorCode::LOGIN_ERROR) << "a user who hasn't played yet";
  // Their accounts are stored like those with an e-mail address. Here the token, which takes the
  // place of the password, is empty.
  EXPECT_EQ(polite->errorFor(CharacterDALC::LOGIN_EMAIL,
                             {{CHARACTER_EMAIL, "7/fern"}, {CHARACTER_PASSWORD, ""}}),
            ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);
}
