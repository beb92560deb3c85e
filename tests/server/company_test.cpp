// Checks that a misbehaving client can't disturb other players.

#include <asio/write.hpp>
#include <sys/syscall.h>

#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "localserver/Log.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::AllOf, testing::HasSubstr, testing::Le, testing::Lt, testing::SizeIs;

// Simulates running out of file descriptors. A real limit would also stop the sanitizers.
static thread_local bool outOfFiles = false;
static thread_local int failedAccepts = 0;
extern "C" int accept(int socket, sockaddr* address, socklen_t* length) {
  if (!outOfFiles) return static_cast<int>(syscall(SYS_accept, socket, address, length));
  ++failedAccepts;
  errno = EMFILE;
  return -1;
}

namespace {

int profilesSent = 0;  // by the server
const Hooks hooks{{.profile = [](Server&, const Player&, Json&) { ++profilesSent; }}};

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

  int logInByPlatform(const char* id) {
    constexpr int STEAM = 7;
    return make<Client>(*server)->errorFor(
        CharacterDALC::LOGIN_PLATFORM, {{USER_PLATFORM, STEAM}, {USER_ID, id}, {USER_TOKEN, ""}});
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
  constexpr int requests = 1000;
  profilesSent = 0;

  for (int i = 0; i < requests; ++i)
    send(*rude, CharacterDALC::GET_PUBLIC_PROFILE, {{CHARACTER_ID, VETERAN}});
  polite->ask(GameDALC::IDLE);

  EXPECT_LT(profilesSent, requests / 2) << "the polite player waited for most of the flood";
}

// After the third wrong password, the server answers only one guess per second.
TEST_F(ServerWithCompany, PasswordGuessingIsSlowedDown) {
  for (int i = 0; i < 10; ++i) guessPassword(*rude);
  EXPECT_TRUE(waitForAnswers(*rude, 3));

  polite->catchUp();  // the server has time to answer others
  EXPECT_THAT(rude->unread, SizeIs(3));

  Loop::step(1000);
  EXPECT_TRUE(waitForAnswers(*rude, 4));
}

TEST_F(ServerWithCompany, PasswordGuessingDoesNotLockOutOwner) {
  for (int i = 0; i < 10; ++i) guessPassword(*rude);
  EXPECT_TRUE(waitForAnswers(*rude, 3));

  guessPassword(*polite);  // a typing error
  EXPECT_TRUE(waitForAnswers(*polite, 1));

  EXPECT_EQ(errorOf(polite->logIn("veteran@local.test")), 0);
}

// The server closes the oldest connections when more than 100 haven't logged in.
TEST_F(ServerWithCompany, SilentConnectionsDoNotBlockLogIn) {
  polite->logIn("veteran@local.test");

  const auto strangers = connectStrangers(150);

  EXPECT_EQ(errorOf(make<Client>(*server)->logIn("newcomer@local.test")), 0);
  EXPECT_THAT(server->sessions, SizeIs(Le(100u + 2))) << "100 strangers and two players";
  EXPECT_FALSE(polite->closed);
}

TEST_F(ServerWithCompany, WaitsWhileThereAreNoFileDescriptors) {
  polite->logIn("veteran@local.test");
  const std::size_t sessionCount = server->sessions.size();
  outOfFiles = true;
  failedAccepts = 0;

  const auto strangers = connectStrangers(1);
  for (int i = 0; i < 100; ++i) Loop::step(0);  // enough for many attempts
  EXPECT_EQ(failedAccepts, 1) << "the server must not try again at once";

  outOfFiles = false;
  Loop::step(1000);
  EXPECT_TRUE(until([&] { return server->sessions.size() == sessionCount + 1; }));
}

// The server writes error reports to its log, which can be a file.
TEST_F(ServerWithCompany, ErrorReportsDoNotFillDisk) {
  constexpr std::size_t reportSize = 100'000;
  testing::internal::CaptureStderr();

  for (char letter = 'a'; letter <= 'z'; ++letter)
    send(*rude, CharacterDALC::SEND_ERROR_REPORT,
         {{ERR_LOG_LIST, std::string(reportSize, letter)}});
  // Error reports aren't answered, but the answer to this request shows that they have been read.
  send(*rude, CharacterDALC::CUSTOMIZE, Json::object());
  EXPECT_TRUE(waitForAnswers(*rude, 1));

  const std::string log = testing::internal::GetCapturedStderr();
  EXPECT_THAT(log, SizeIs(Lt(reportSize))) << "all reports together must be shortened";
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

// The server stores platform users with a login such as "7/fern" in place of an e-mail address, and
// with their token, which isn't secret, in place of a password.
TEST_F(ServerWithCompany, PlatformUsersCannotLogInByEmail) {
  ASSERT_EQ(logInByPlatform("fern"), 0);

  const Json logIn = {{CHARACTER_EMAIL, "7/fern"}, {CHARACTER_PASSWORD, ""}};
  EXPECT_EQ(polite->errorFor(CharacterDALC::LOGIN_EMAIL, logIn),
            ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);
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
  static constexpr const char* PUBLISHED = "pets";  // everybody knows this password

  bool canOpenWith(const std::string& password) {
    return server->control("open " + password) == "ok";
  }
  int logInWith(const std::string& name, const std::string& password) {
    return errorOf(make<Client>(*server)->logIn(name + "@local.test", password));
  }
};

TEST_F(OpenServer, StaysClosedWithPasswordThatFriendsKnowOrCannotType) {
  for (const std::string password :
       {"", " ", PUBLISHED, "two words", "grün", "n3w!", server->settings.adminPassword.c_str()})
    EXPECT_FALSE(canOpenWith(password)) << password;

  EXPECT_FALSE(server->open);
  EXPECT_EQ(logInWith("staff", PUBLISHED), 0);
}

TEST_F(OpenServer, StaysClosedWithOldPasswordsIfStartingLoginIsDamaged) {
  server->startingLogins.push_back("damaged@local.test");

  EXPECT_FALSE(canOpenWith("n3w"));

  EXPECT_FALSE(server->open);
  EXPECT_EQ(logInWith("staff", PUBLISHED), 0);
}

TEST_F(OpenServer, GivesStartingAccountsNewPassword) {
  openWithPassword("n3w");

  for (const char* name : {"newcomer", "veteran", "staff"}) {
    EXPECT_EQ(logInWith(name, PUBLISHED), ErrorCode::PASSWORD_OR_USERNAME_INCORRECT) << name;
    EXPECT_EQ(logInWith(name, "n3w"), 0) << name;
  }
}

TEST_F(OpenServer, PasswordCanBeReplacedAgain) {
  openWithPassword("first");
  openWithPassword("second");

  EXPECT_EQ(logInWith("staff", "first"), ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);
  EXPECT_EQ(logInWith("staff", "second"), 0);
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
