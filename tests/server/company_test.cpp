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
  static constexpr int VETERAN = 2;

  // Sends a request without waiting for its answer.
  static void send(Client& client, const DALCAction& action, const Json& values) {
    ServerObject message = toServerObject(values);
    message.setInteger(DALC_ID, action.dalc).setInteger(ACTION_TYPE, action.code);
    client.connection->sendToPlugin(std::string(EsPlugins::SERVER_PLUGIN), message);
  }
  static void guessPassword(Client& client) {
    send(client, CharacterDALC::LOGIN_EMAIL,
         {{CHARACTER_EMAIL, "veteran@local.test"}, {CHARACTER_PASSWORD, "guess"}});
  }
  static bool waitForAnswers(const Client& client, std::size_t count) {
    return until([&] { return client.unread.size() == count; });
  }

  // Lets other machines connect.
  void openWithPassword(const std::string& password) { tellServer("open " + password); }

  asio::ip::tcp::endpoint gameAddress() const {
    return {asio::ip::address_v4::loopback(), static_cast<std::uint16_t>(server->gamePort())};
  }

  // Opens connections that stay silent.
  std::vector<asio::ip::tcp::socket> connectStrangers(int count) const {
    std::vector<asio::ip::tcp::socket> strangers;
    for (int i = 0; i < count; ++i) {
      strangers.emplace_back(Network::context());
      strangers.back().connect(gameAddress());
      Loop::step(0);
    }
    return strangers;
  }

  Ref<Client> rude = make<Client>(*server), polite = make<Client>(*server);
};

}  // namespace

// Floods

TEST_F(ServerWithCompany, RequestFloodDoesNotDelayOtherPlayers) {
  rude->logIn("newcomer@local.test");
  polite->logIn("veteran@local.test");
  profileCount = 0;

  for (int i = 0; i < 1000; ++i)
    send(*rude, CharacterDALC::GET_PUBLIC_PROFILE, {{CHARACTER_ID, VETERAN}});
  polite->ask(GameDALC::IDLE);

  EXPECT_LT(profileCount, 500) << "the polite player waited for most of the flood";
}

// After the third wrong password, the server answers only one guess per second.
TEST_F(ServerWithCompany, PasswordGuessingIsSlowedDownWithoutDelayingOthers) {
  polite->logIn("veteran@local.test");
  for (int i = 0; i < 10; ++i) guessPassword(*rude);
  EXPECT_TRUE(waitForAnswers(*rude, 3));

  polite->ask(GameDALC::IDLE);
  EXPECT_THAT(rude->unread, SizeIs(3)) << "only the polite player gets an answer at once";

  Loop::step(1000);
  EXPECT_TRUE(waitForAnswers(*rude, 4));
}

// The server closes the oldest connections when more than 100 haven't logged in.
TEST_F(ServerWithCompany, SilentConnectionsDoNotBlockLogIn) {
  polite->logIn("veteran@local.test");

  const auto strangers = connectStrangers(350);
  logIn("newcomer");

  EXPECT_THAT(server->sessions, SizeIs(Le(100u + 2))) << "100 strangers and two players";
  EXPECT_FALSE(polite->closed);
}

TEST_F(ServerWithCompany, ErrorReportsDoNotFillDisk) {
  constexpr std::size_t reportSize = 100'000;
  testing::internal::CaptureStderr();

  for (char letter = 'a'; letter <= 'z'; ++letter)
    send(*rude, CharacterDALC::SEND_ERROR_REPORT,
         {{ERR_LOG_LIST, std::string(reportSize, letter)}});
  // Error reports aren't answered, but the answer to this request shows that they have been read.
  send(*rude, CharacterDALC::CUSTOMIZE, Json::object());
  EXPECT_TRUE(waitForAnswers(*rude, 1));

  EXPECT_THAT(testing::internal::GetCapturedStderr(), SizeIs(Le(2 * reportSize)));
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
  static constexpr uid_t ROOT = 0, NOBODY = 65534;  // ids of the system's users
  static constexpr const char *THIS_MACHINE = "127.0.0.1", *OTHER_MACHINE = "127.0.0.2";

  // Connects from this address as this user. Returns true if the server sends its greeting, and
  // false if it closes the connection.
  bool canConnect(uid_t user, const char* address) const {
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
    return !error;
  }
};

// The server runs as root in this test.
TEST_F(Strangers, AreRejectedUntilServerIsOpened) {
  if (geteuid() != ROOT) GTEST_SKIP() << "only root can act as another user";
  EXPECT_FALSE(canConnect(NOBODY, THIS_MACHINE));
  EXPECT_FALSE(canConnect(ROOT, OTHER_MACHINE));

  openWithPassword("n3w");

  EXPECT_TRUE(canConnect(NOBODY, THIS_MACHINE));
  EXPECT_TRUE(canConnect(ROOT, OTHER_MACHINE));
}

struct OpenServer : ServerWithCompany {
  int logInByPlatform(const char* id) {
    return make<Client>(*server)->errorFor(CharacterDALC::LOGIN_PLATFORM,
                                           {{USER_PLATFORM, 7}, {USER_ID, id}, {USER_TOKEN, ""}});
  }
  bool canOpenWith(const std::string& password) {
    return server->control("open " + password) == "ok";
  }
  int logInWith(const std::string& name, const std::string& password) {
    return errorOf(make<Client>(*server)->logIn(name + "@local.test", password));
  }
};

TEST_F(OpenServer, StaysClosedWithPasswordThatFriendsKnowOrCannotType) {
  for (const std::string password :
       {"", " ", "pets", "two words", "grün", "n3w!", server->settings.adminPassword.c_str()})
    EXPECT_FALSE(canOpenWith(password)) << password;

  EXPECT_FALSE(server->open);
  EXPECT_EQ(logInWith("staff", "pets"), 0);
}

TEST_F(OpenServer, StaysClosedWithOldPasswordsIfStartingLoginIsDamaged) {
  server->startingLogins.push_back("damaged@local.test");

  EXPECT_FALSE(canOpenWith("n3w"));

  EXPECT_FALSE(server->open);
  EXPECT_EQ(logInWith("staff", "pets"), 0);
}

TEST_F(OpenServer, GivesStartingAccountsNewPassword) {
  for (const std::string password : {"n3w", "Newer_1"}) {
    openWithPassword(password);
    for (const char* name : {"newcomer", "veteran", "staff"}) {
      EXPECT_EQ(logInWith(name, "pets"), ErrorCode::PASSWORD_OR_USERNAME_INCORRECT) << name;
      EXPECT_EQ(logInWith(name, password), 0) << name;
    }
  }
}

TEST_F(OpenServer, AccountCannotGetPublishedPassword) {
  openWithPassword("n3w");

  EXPECT_NE(server->control("password staff@local.test pets"), "ok");
}

// The local server can't check the tokens of platform users, so anybody could log in as one of
// them.
TEST_F(OpenServer, RejectsPlatformUsers) {
  ASSERT_EQ(logInByPlatform("fern"), 0);

  openWithPassword("n3w");

  EXPECT_EQ(logInByPlatform("fern"), ErrorCode::LOGIN_ERROR);
  EXPECT_EQ(logInByPlatform("rowan"), ErrorCode::LOGIN_ERROR) << "a user who hasn't played yet";
}

// The accounts of platform users are stored as "PLATFORM/USER", in place of an e-mail address.
TEST_F(OpenServer, RejectsPlatformUsersWhoLogInByEmail) {
  ASSERT_EQ(logInByPlatform("fern"), 0);

  openWithPassword("n3w");

  const Json logIn = {{CHARACTER_EMAIL, "7/fern"}, {CHARACTER_PASSWORD, ""}};
  EXPECT_EQ(polite->errorFor(CharacterDALC::LOGIN_EMAIL, logIn),
            ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);
}
