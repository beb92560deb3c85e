/*
 * Tests the game server over real network connections, and the client's connection code against an
 * imitated server. Fixtures built on ServerTest own a client that is connected to the server.
 * Their tests send requests through it and compare error codes, or call the server's functions
 * directly and look at an account's state. ConnectionTest swaps the roles: it listens itself,
 * sends prepared bytes and records what the client reports. Network events arrive with a delay, so
 * tests wait for them with until() before they check the outcome. Tests that depend on time move
 * the clock with Loop::skip instead of waiting.
 */
#include <array>
#include <asio/connect.hpp>
#include <asio/write.hpp>
#include <random>

#include "dalcs/AdminDALC.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/XmlDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Holdings.h"
#include "model/error/ErrorCode.h"
#include "runtime/core/Errors.h"
#include "runtime/net/Hash.h"
#include "runtime/net/Protocol.h"
#include "runtime/net/WebRequest.h"
#include "runtime/storage/Files.h"
#include "tests/server/SharedPlayground.h"

using namespace EsConstants;
using testing::ElementsAre, testing::EndsWith, testing::Gt, testing::SizeIs, testing::TempDir,
    testing::Test;

namespace {

// The fixed seed gives the same bytes in every run, so a failure can be repeated. The cast keeps
// the low eight bits of each random number.
std::string randomBytes(int count) {
  std::mt19937 random(7);
  std::string bytes(count, 0);
  for (char& byte : bytes) byte = static_cast<char>(random());
  return bytes;
}

// True if the other side has closed the connection. Drops everything that it has sent.
bool isClosed(asio::ip::tcp::socket& socket) {
  std::array<char, 1000> received;
  asio::error_code error;
  // Without this, read_some would block while the connection is open but silent. Now it returns at
  // once with would_block, the one error that means "still open".
  socket.non_blocking(true);
  // Reads at most 1000 bytes per call. The end of the connection only shows after everything sent
  // before it has been read, so callers repeat this function until it returns true.
  socket.read_some(asio::buffer(received), error);
  return error && error != asio::error::would_block;
}

// Returns a text that can't be compressed much.
std::string randomLetters(int count) {
  // With 26 equally likely letters, each byte carries about 4.7 of 8 bits of information.
  // Compression therefore can't shrink the text much below 59 percent of its size.
  std::mt19937 random(1);
  std::string text(count, ' ');
  for (char& letter : text) letter = static_cast<char>('a' + random() % 26);
  return text;
}

struct ServerTest : WithSharedServer {
  // Opens a connection on which the test itself writes each byte.
  asio::ip::tcp::socket connectToServer() {
    asio::ip::tcp::socket peer(Network::context());
    // This returns as soon as the operating system has set up the connection. The server may
    // create its session later, so a test that counts sessions has to wait for it.
    peer.connect(
        {asio::ip::address_v4::loopback(), static_cast<std::uint16_t>(server->gamePort())});
    return peer;
  }

  // Each test gets its own client. It is created after the base class, because it needs the
  // server.
  Ref<Client> client = make<Client>(*server);
};

}  // namespace

TEST(DataFiles, LockFileOfEditorIsIgnored) {
  // The process id keeps test runs apart that happen at the same time.
  const std::filesystem::path folder = TempDir() + "books" + std::to_string(getpid());
  std::filesystem::create_directory(folder);
  // The link has the ending of a data file, but its target doesn't exist. If the loader picked
  // files by their ending alone, it would try to open this one and fail.
  std::filesystem::create_symlink("robin@isles.4711:1700000000", folder / ".#PetBook.xml");

  EXPECT_NO_THROW(StaticData{folder});

  std::filesystem::remove_all(folder);
}

// tools/start searches the log for the words "is damaged".
TEST_F(ServerTest, ReportsLineOfDamagedDataFile) {
  testing::internal::CaptureStderr();

  server->data.put("PetBook.xml", "<x>\n<pet id='1/>\n</x>");             // a missing quote
  server->data.put("ItemBook.xml", "<x>\n\n<item name='Caf\xE9'/></x>");  // not UTF-8

  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              AllOf(testing::HasSubstr("PetBook.xml is damaged in line 2"),
                    testing::HasSubstr("ItemBook.xml is damaged in line 3")));
}

TEST_F(ServerTest, SendsTimeWhenClientConnects) {
  EXPECT_NEAR(client->login.getNumber(SERVER_TIME), Loop::wallClock(), 2);
}

TEST_F(ServerTest, SendsCompressedDataFilesWhenClientConnects) {
  const auto& files = client->login.getObjects(XMLS);
  // Must be an ASSERT, which ends the test: with an empty list, files[0] below would be out of
  // range.
  ASSERT_THAT(files, SizeIs(Gt(0u)));
  EXPECT_THAT(files[0].getString(XML_NAME), EndsWith(".xml"));
  // The first byte of a zlib stream that uses deflate with a window of 32 KB.
  constexpr int ZLIB_MARK = 0x78;
  EXPECT_EQ(files[0].getBytes(XML_DATA)[0], ZLIB_MARK);
}

TEST_F(ServerTest, LogInRequiresRightPasswordButIgnoresCaseOfAddress) {
  constexpr int WRONG = ErrorCode::PASSWORD_OR_USERNAME_INCORRECT;
  // A wrong password and an unknown address must give the same code, so the answer doesn't tell
  // whether an account exists.
  EXPECT_EQ(errorOf(client->logIn("veteran@local.test", "wrong")), WRONG);
  EXPECT_EQ(errorOf(client->logIn("nobody@local.test")), WRONG);

  EXPECT_EQ(errorOf(client->logIn("Veteran@Local.test")), 0);
}

// The getters throw if a field is missing or has another type.
TEST_F(ServerTest, PlayerRecordContainsAllFieldsThatClientsRead) {
  const ServerObject record = client->logIn("veteran@local.test");

  // The lists are grouped by the getter that has to succeed, so a key belongs in the list of its
  // type. EXPECT_NO_THROW goes on after a failure, and the key is printed, so one run names all
  // the fields that are wrong.
  for (std::string_view key : {CHARACTER_ID,
                               CHARACTER_BPS,
                               CHARACTER_LEVEL,
                               CHARACTER_RATING,
                               CHARACTER_GOLD,
                               CHARACTER_CREDITS,
                               CHARACTER_ZONE_ID,
                               CHARACTER_ENERGY,
                               CHARACTER_ZONE_DIFFICULTY,
                               CHARACTER_TOKENS,
                               CHARACTER_TICKETS,
                               CHARACTER_TEAMS_MAX,
                               CHARACTER_BATTLE_SPEED,
                               CHARACTER_EXP,
                               CHARACTER_NUM_SPINS,
                               CHARACTER_NUM_FREE_SPINS,
                               CHARACTER_DAILY,
                               CHARACTER_CHAT_CHANNEL,
                               CHARACTER_DAILY_ONE_WEEK,
                               STAR_LAST_LEVEL_CLAIMED,
                               CHARACTER_BOSS_TICKETS})
    EXPECT_NO_THROW(record.getInteger(key)) << key;
  for (std::string_view key : {CHARACTER_NAME, CHARACTER_USERNAME, CHARACTER_PLAYER_ID,
                               CHARACTER_LAST_LOGIN, CHARACTER_CREATE_TIME, CHARACTER_DAILY_TIME,
                               CHARACTER_CHAT_MUTE_TIME, CHARACTER_LAST_DAILY_JOB_UPDATE})
    EXPECT_NO_THROW(record.getString(key)) << key;
  for (std::string_view key : {CHARACTER_ADMIN, CHARACTER_GLOBAL_CHAT_ENABLED, CHARACTER_MODERATOR,
                               CHARACTER_FRIEND_REQUESTS_ENABLED})
    EXPECT_NO_THROW(record.getBoolean(key)) << key;
  for (std::string_view key :
       {CHARACTER_SPIN_MILLISECONDS, CHARACTER_ENERGY_MILLISECONDS, CHARACTER_TOKEN_MILLISECONDS,
        CHARACTER_TICKET_MILLISECONDS, CHARACTER_BOSS_TICKET_MILLISECONDS})
    EXPECT_NO_THROW(record.getNumber(key)) << key;
  for (std::string_view key :
       {CHARACTER_PETS, CHARACTER_ZONES, CHARACTER_FRIENDS, CHARACTER_REQUESTS,
        CHARACTER_INVENTORY_ITEMS, CHARACTER_TEAMS, CHARACTER_JOBS_ACTIVE, CHARACTER_ACHIEVEMENTS,
        CHARACTER_CHAT_IGNORES, CHARACTER_TIMED_MODIFIERS, CHARACTER_EQUIPMENT, TUTORIAL_ALL_RAILS,
        STARTER_PACK_OBJ})
    EXPECT_NO_THROW(record.getObjects(key)) << key;
  EXPECT_NO_THROW(record.getIntegers(CHARACTER_JOBS_COMPLETE));
  // These lists are nested one level deeper, in the object PET_COLLECTION.
  for (std::string_view key : {PET_LEVELS, PET_FUSIONS, PET_TRAINING})
    EXPECT_NO_THROW(record.getObject(PET_COLLECTION).getIntegers(key)) << key;
}

TEST_F(ServerTest, CreatingAccountRequiresStaffPasswordAndUnusedAddress) {
  const auto create = [&](const std::string& email, const std::string& adminPassword) {
    return client->errorFor(
        CharacterDALC::CREATE,
        {{CHARACTER_EMAIL, email}, {CHARACTER_PASSWORD, "hash"}, {ADMIN_PASSWORD, adminPassword}});
  };
  const std::string right = server->settings.adminPassword;

  // Uses the same new address as the last attempt. That one can only succeed if this rejected
  // attempt hasn't created an account.
  EXPECT_EQ(create("new@local.test", "guess"), ErrorCode::INCORRECT_PASSWORD);
  EXPECT_EQ(create("veteran@local.test", right), ErrorCode::EMAIL_IN_USE);
  EXPECT_EQ(create("new@local.test", right), 0);
}

TEST_F(ServerTest, LogOutEndsPlayersRights) {
  client->logIn("veteran@local.test");

  EXPECT_EQ(client->errorFor(CharacterDALC::LOGOUT), 0);

  // The second request still gets an answer, so logging out ends the login but not the connection.
  EXPECT_EQ(client->errorFor(CharacterDALC::LOGOUT), ErrorCode::LOGIN_ERROR);
}

struct StaffLogIn : ServerTest {
  StaffLogIn() { client->logIn("newcomer@local.test"); }

  void makeStaff() {
    // Runs while the newcomer is already logged in. The tests don't log in again, so the server
    // has to notice the change in the running session.
    server->change([&] { account("newcomer").state()[CHARACTER_ADMIN] = true; });
  }
  // Each returns the error code, or 0.
  int logInWith(const std::string& password) {
    return client->errorFor(AdminDALC::LOGIN, {{ADMIN_PASSWORD, password}});
  }
  // Clearing the data files stands for any work that requires the staff login.
  int doWorkOfStaff() { return client->errorFor(AdminDALC::CLEAR_XMLS); }

  // The hash covers the password followed by the salt. In the other order, it would be a different
  // hash and the server would reject it.
  const std::string password = md5(server->settings.adminPassword + server->settings.hashSalt);
};

TEST_F(StaffLogIn, RequiresStaffAccount) {
  // The password is already right here, so only the missing mark on the account can cause the
  // rejection.
  EXPECT_EQ(logInWith(password), ErrorCode::INCORRECT_PASSWORD);

  makeStaff();

  EXPECT_EQ(logInWith(password), 0);
}

TEST_F(StaffLogIn, IsRequiredForWorkOfStaff) {
  makeStaff();
  EXPECT_EQ(logInWith("guess"), ErrorCode::INCORRECT_PASSWORD);
  // Shows that the failed attempt before has not granted any rights.
  EXPECT_EQ(doWorkOfStaff(), ErrorCode::INCORRECT_PASSWORD);

  logInWith(password);

  EXPECT_EQ(doWorkOfStaff(), 0);
}

TEST_F(ServerTest, NewLogInDisconnectsOldOne) {
  client->logIn("veteran@local.test");

  const auto second = logIn("veteran");

  EXPECT_TRUE(until([&] { return client->closed; }));
  // The server must drop the old connection only. The new one can still log out, so it is logged
  // in.
  EXPECT_EQ(second->errorFor(CharacterDALC::LOGOUT), 0);
}

struct Refills : ServerTest {
  Refills() {
    // One point of energy takes 60000 milliseconds, which is one minute. The maxima must agree
    // with MAX_ENERGY and MAX_TICKETS below.
    server->data.put("VariableBook.xml",
                     "<data><variables><energyMax>10</energyMax>"
                     "<energyCooldown>60000</energyCooldown><ticketMax>3</ticketMax>"
                     "</variables></data>");
  }

  static constexpr int MAX_ENERGY = 10, MAX_TICKETS = 3;
  static constexpr double WEEK = 7 * 24 * 60 * 60 * 1000;  // in milliseconds
  // These tests change the player's state directly and call spend() and refill() themselves, so
  // nobody has to log in.
  Player& player = account("newcomer");
};

TEST_F(Refills, EnergyGrowsByOnePointPerMinute) {
  player.state()[CHARACTER_ENERGY] = MAX_ENERGY;
  // Leaves 10 - 4 = 6 points. After 150 seconds, two full minutes have passed, which gives 8
  // points. The second point came after 120 seconds, so 30 seconds ago.
  spend(*server, player, ENERGY, 4);

  Loop::skip(150'000);  // two and a half minutes

  const Json reply = refill(*server, player, ENERGY);
  EXPECT_EQ(reply.at(CHARACTER_ENERGY), MAX_ENERGY - 4 + 2);
  // The last point came half a minute ago. Times in the past are negative.
  EXPECT_NEAR(reply.at(CHARACTER_ENERGY_MILLISECONDS).get<double>(), -30'000, 1);
}

TEST_F(Refills, StopAtMaximum) {
  player.state()[CHARACTER_ENERGY] = MAX_ENERGY;
  player.state()[CHARACTER_BOSS_TICKETS] = MAX_TICKETS;
  // Starts from full stocks and takes one of each, so that there is something to refill. Without a
  // maximum, a week would add 10,080 points of energy.
  spend(*server, player, ENERGY, 1);
  spend(*server, player, BOSS_TICKETS, 1);

  Loop::skip(WEEK);

  EXPECT_EQ(refill(*server, player, ENERGY).at(CHARACTER_ENERGY), MAX_ENERGY);
  EXPECT_EQ(refill(*server, player, BOSS_TICKETS).at(CHARACTER_BOSS_TICKETS), MAX_TICKETS);
}

struct AccountsFile : ServerTest {
  // Removes a file that an aborted run may have left behind. The member `file` is already set
  // here, because members are initialised before the body of the constructor runs.
  AccountsFile() { std::remove(file.c_str()); }
  ~AccountsFile() override { std::remove(file.c_str()); }

  Player& createPlayer(Accounts& accounts) {
    // The function passed here supplies the state of the new player, for which the test borrows
    // the newcomer's. It ignores its argument.
    return accounts.create("a@b", "secret", [&](int) { return account("newcomer").saved(); });
  }

  const std::string file = TempDir() + std::to_string(getpid()) + "accounts.db";
};

TEST_F(AccountsFile, KeepsOnlySavedChanges) {
  {
    // The inner block destroys this object before the file is opened again. The second object can
    // then know the gold only from the file.
    Accounts accounts(file);
    Player& player = createPlayer(accounts);
    player.state()[CHARACTER_GOLD] = 2;
    accounts.save();
    player.state()[CHARACTER_GOLD] = 3;
    // Goes back to the last save, so the 3 becomes 2 again. The reference to the player stays
    // usable.
    accounts.undo();
    EXPECT_EQ(player.state()[CHARACTER_GOLD], 2);
    player.state()[CHARACTER_GOLD] = 4;  // never saved, as if the program had crashed
  }

  Accounts accounts(file);
  EXPECT_EQ(accounts.find("a@b", "secret")->state()[CHARACTER_GOLD], 2);
}

TEST_F(AccountsFile, FindsPlayerOnlyByRightLoginAndPassword) {
  Accounts accounts(file);
  const Player& player = createPlayer(accounts);

  // Compares addresses: find() returns the very object that create() returned, not a copy.
  EXPECT_EQ(accounts.find("a@b", "secret"), &player);
  EXPECT_EQ(accounts.find("a@b", "Secret"), nullptr);
  // The login must be treated as plain text. As part of an SQL statement, its condition 1=1 would
  // hold for every row.
  EXPECT_EQ(accounts.find("' OR 1=1 --", "secret"), nullptr);
}

struct ServerCommands : ServerTest {
  ServerCommands() { client->logIn("newcomer@local.test"); }
};

TEST_F(ServerCommands, RefuseRejectsNextRequestOfItsKind) {
  tellServer("refuse 151 23 1");  // the codes of SERVER_MAINTENANCE and GET_XMLS

  // This request is of another kind, so it must neither be refused nor use up the refusal that is
  // meant for GET_XMLS.
  EXPECT_EQ(client->errorFor(CharacterDALC::SAVE_CONFIG), ErrorCode::BAD_CLIENT_DATA)
      << "the server must handle other requests, here one without the fields it needs";
  EXPECT_EQ(client->errorFor(XmlDALC::GET_XMLS), ErrorCode::SERVER_MAINTENANCE);
  // The refusal counts for one request only.
  EXPECT_EQ(client->errorFor(XmlDALC::GET_XMLS), 0);
}

TEST_F(ServerCommands, SilenceSuppressesReplies) {
  tellServer("silence on");
  EXPECT_TRUE(client->ask(XmlDALC::GET_XMLS).empty());

  tellServer("silence off");
  EXPECT_FALSE(client->ask(XmlDALC::GET_XMLS).empty());
}

TEST_F(ServerCommands, PushSendsMessageToPlayers) {
  // The two numbers select the kind of message, and the object holds its fields. The keys not0 and
  // not1 are the values of NOTIFICATION_TYPE and NOTIFICATION_DATA.
  tellServer(R"(push 1 2 {"not0": 10, "not1": "Hello"})");  // a NOTIFICATION

  // A pushed message isn't the answer to a request, so the client first has to process what has
  // arrived.
  client->catchUp();
  EXPECT_TRUE(client->heard(GameDALC::NOTIFICATION,
                            {{NOTIFICATION_TYPE, 10}, {NOTIFICATION_DATA, "Hello"}}));
}

TEST_F(ServerCommands, DropClosesConnections) {
  tellServer("drop");

  EXPECT_TRUE(until([&] { return client->closed; }));
  EXPECT_FALSE(client->connection->connected());
}

TEST_F(ServerCommands, InvalidCommandsAreReported) {
  EXPECT_EQ(server->control("push 1 2 {"), "that is not a JSON object");
  EXPECT_EQ(server->control("clock +soon"), "invalid time");
  EXPECT_EQ(server->control("dance"), "unknown command");
}

// Contains the veteran and the newcomer, who have entered the same room.
struct TwoInRoom : ServerTest {
  TwoInRoom() {
    client->logIn("veteran@local.test");
    other = logIn("newcomer");
    // Loops over a copy of the list, so that a change to the server's sessions during enter()
    // can't disturb the loop.
    for (const Ref<Session>& session : std::vector(server->sessions)) room->enter(*session);
    // Entering is complete only when the veteran's client has learned of both users. Before that,
    // enteredRoom() can be null.
    EXPECT_TRUE(until([&] { return enteredRoom() && enteredRoom()->users.size() == 2; }));
    // Forgets what the veteran's client heard while the room filled, so that a test sees only
    // later messages.
    client->messages.clear();
  }
  // Returns the room as the veteran's client knows it, or null.
  const Room* enteredRoom() { return client->connection->room(room->zone, room->id); }

  // Keeps the newcomer's client, and with it the second player in the room, until the test ends.
  Ref<Client> other;
  const Ref<EchoRoom> room = make<EchoRoom>();
};

TEST_F(TwoInRoom, MoveReachesRoomWhoseAnswerReachesBoth) {
  client->connection->sendToRoom(*enteredRoom(), "BattlePlugin",
                                 ServerObject().setInteger(ACTION_TYPE, 7));

  EXPECT_TRUE(until([&] { return !client->messages.empty() && !other->messages.empty(); }));
  const int veteran = account("veteran").id;
  // The room notes each move as 100 times the player's id plus the action. With the id 2, the
  // action 7 gives 207.
  EXPECT_THAT(room->played, ElementsAre(100 * veteran + 7));
}

TEST_F(TwoInRoom, PlayerCanLeaveRoom) {
  client->connection->leaveRoom(room->zone, room->id);

  EXPECT_TRUE(until([&] { return !enteredRoom(); }));
  // The check above concerns the client's view, this one the server's: only the newcomer is left.
  EXPECT_THAT(room->sessions, SizeIs(1));
}

struct InvalidData : ServerTest {
  // Sends these bytes over a new connection. Returns true if the server then closes it.
  bool disconnects(const std::string& data) {
    asio::ip::tcp::socket peer = connectToServer();
    asio::write(peer, asio::buffer(data));
    return until([&] { return isClosed(peer); });
  }

  static inline const std::string GREETING{"MOB\2", 4};  // what a real client sends first
};

TEST_F(InvalidData, DisconnectsItsSender) {
  // Parentheses make this four bytes of 0xff, the largest length that a frame can announce. Braces
  // would make a string of two characters, as they list the characters one by one in emptyMessage.
  const std::string hugeLength(4, '\xff');
  const std::string emptyMessage{0, 0, 0, 1, 0};  // its length is 1, but a message needs more

  EXPECT_TRUE(disconnects("GET / HTTP/1.1\r\n\r\n"));
  EXPECT_TRUE(disconnects(randomBytes(5000)));
  // With the greeting, the bytes get past the first check and are read as frames. Their first four
  // bytes are taken as a length, which is the same in every run thanks to the fixed seed.
  EXPECT_TRUE(disconnects(GREETING + randomBytes(5000)));
  EXPECT_TRUE(disconnects(GREETING + hugeLength));
  EXPECT_TRUE(disconnects(GREETING + emptyMessage));
}

TEST_F(InvalidData, DoesNotDisconnectOthers) {
  EXPECT_TRUE(disconnects(GREETING + randomBytes(5000)));

  // This client connected before the invalid data was sent, and its connection must still work.
  EXPECT_EQ(client->errorFor(XmlDALC::GET_XMLS), 0);
}

// Returns the bytes with which a client logs in and then requests the data files many times.
ServerObject::Bytes requestsForFiles(int count) {
  ServerObject::Bytes messages;
  // The order matters: first the greeting, then the login, then the requests. All of it forms one
  // block, so the caller can send it without reading any answer in between.
  Frames::writeGreeting(messages);
  Frames::write(messages, ServerObject()
                              .setInteger(Protocol::OPERATION, Protocol::LOGIN)
                              .setString(Protocol::USER, "Login")
                              .setObject(Protocol::DATA, {}));

  const auto getFiles = ServerObject()
                            .setInteger(DALC_ID, XmlDALC::GET_XMLS.dalc)
                            .setInteger(ACTION_TYPE, XmlDALC::GET_XMLS.code);
  // A request has two layers. The outer one names the plugin that should receive it, and the inner
  // one selects the action.
  const auto request = ServerObject()
                           .setInteger(Protocol::OPERATION, Protocol::PLUGIN)
                           .setString(Protocol::PLUGIN_NAME, "ServerPlugin")
                           .setObject(Protocol::DATA, getFiles);
  for (int i = 0; i < count; ++i) Frames::write(messages, request);
  return messages;
}

// The server keeps up to 32 MB for a peer that doesn't read its answers. These have 60 MB or more.
TEST_F(ServerTest, PeerThatNeverReadsIsDisconnected) {
  constexpr int REQUESTS = 60, FILE_SIZE = 2'000'000;  // more than half of it when compressed
  server->data.put("Large.xml", "<a>" + randomLetters(FILE_SIZE) + "</a>");
  asio::ip::tcp::socket peer = connectToServer();
  const auto isConnected = [&] { return server->sessions.size() == 2; };  // `client` is the other
  // Without this wait, the session might not exist yet. The last check would then succeed at once,
  // although nobody had been disconnected.
  ASSERT_TRUE(until(isConnected));
  asio::write(peer, asio::buffer(requestsForFiles(REQUESTS)));

  // Counts sessions instead of calling isClosed(), because that function would read the answers
  // that must stay unread here.
  EXPECT_TRUE(until([&] { return !isConnected(); }));
}

// Contains a game server that sends only what a test tells it, and a content host that names it in
// its settings.
struct ConnectionTest : Test {
  ConnectionTest() {
    connection->on(event::connectionResponse, nullptr, [this](ConnectionResponseEvent& event) {
      // The space after "connected" matters: a later "closed" completes the text "connected
      // closed", which connect() returns.
      heard += event.successful ? "connected " : "failed";
    });
    connection->on(event::connectionClosed, nullptr, [this] { heard += "closed"; });
  }

  // Sends these bytes to the next client that connects.
  void serve(const std::string& bytes) {
    // The handler below runs after this function has returned, so the bytes are kept in a member.
    greeting = bytes;
    // Accepts one connection only. `peer` must be closed at this point, so call connect() between
    // two calls of this function.
    server.async_accept(peer, [this](const asio::error_code& error) {
      if (!error) asio::write(peer, asio::buffer(greeting));  // an error can come after the test
    });
  }
  // Connects to the server that is named in a settings file. Returns what happens until the end:
  // "failed" or "connected closed".
  std::string connect(const std::string& settings) {
    heard.clear();
    connection->connect("http://127.0.0.1:" + std::to_string(host.port()) + settings);
    // "connected " has neither ending, so the wait goes on until a successful connection is closed
    // again.
    EXPECT_TRUE(until([&] { return heard.ends_with("failed") || heard.ends_with("closed"); }));
    EXPECT_FALSE(connection->connected());
    // Frees the socket for the next serve().
    peer.close();
    return heard;
  }

  static inline const std::string HELLO{"MOB\2", 4};            // what a real server sends first
  // The length 6 is needed because the text begins with zero bytes, at which a plain literal would
  // end. The frame announces two bytes, and the two that follow are no valid message.
  static inline const std::string NO_MESSAGE{"\0\0\0\2??", 6};  // a frame without a message

  // Port 0 lets the system choose a free port. The order of these members matters: `port` asks
  // `server` for its number, and the settings in `host` contain `port`.
  asio::ip::tcp::acceptor server{Network::context(), {asio::ip::address_v4::loopback(), 0}};
  asio::ip::tcp::socket peer{Network::context()};
  const std::string port = std::to_string(server.local_endpoint().port());
  ContentHost host{Files::project("localserver/content"),
                   0,
                   {{"/good.xml", "<server host='127.0.0.1' port='" + port + "'/>"},
                    {"/elsewhere.xml", "<server host='0.0.0.0' port='" + port + "'/>"},
                    {"/nobody.xml", "<server host='127.0.0.1' port='1'/>"},
                    {"/wrong.xml", "<server host='127.0.0.1' port='70000'/>"},
                    {"/text.xml", "no markup"}}};
  const Ref<ServerConnection> connection = make<ServerConnection>();
  std::string greeting, heard;
};

TEST_F(ConnectionTest, FailsWithoutServerOrValidSettings) {
  // Nobody should listen on port 1, 70000 is above the highest port 65535, and /missing.xml isn't
  // among the files of the host.
  for (const char* settings : {"/nobody.xml", "/wrong.xml", "/text.xml", "/missing.xml"})
    EXPECT_EQ(connect(settings), "failed") << settings;
}

TEST_F(ConnectionTest, FailsIfOtherSideIsNoGameServer) {
  serve("SSH-2.0 anything");
  // The connection itself succeeds, but without the right greeting it must count as failed, not as
  // connected and then closed.
  EXPECT_EQ(connect("/good.xml"), "failed");
}

TEST_F(ConnectionTest, ClosesAfterInvalidFrame) {
  const std::string hugeLength = "\xff\xff\xff\xff";
  for (const std::string& frame : {NO_MESSAGE, hugeLength}) {
    serve(HELLO + frame);
    EXPECT_EQ(connect("/good.xml"), "connected closed");
  }
}

TEST_F(ConnectionTest, FailsWithoutEncryptionToOtherMachine) {
  serve(HELLO + NO_MESSAGE);
  EXPECT_EQ(connect("/elsewhere.xml"), "failed");
}

struct InvalidMessages : ConnectionTest {
  // Receives these messages from the server. Returns the number of errors that the client reports.
  int errorsIn(const std::vector<ServerObject>& messages) {
    ServerObject::Bytes frames;
    for (const ServerObject& message : messages) Frames::write(frames, message);
    int errors = 0;
    // The handler refers to the local variable `errors`, so it has to be removed before this
    // function returns.
    catchErrors([&](const std::exception&) { ++errors; });

    // The invalid frame at the end makes the client close the connection. Otherwise connect()
    // would wait in vain for the end. It doesn't add to the number of errors.
    serve(HELLO + std::string(frames.begin(), frames.end()) + NO_MESSAGE);
    EXPECT_EQ(connect("/good.xml"), "connected closed");

    catchErrors({});
    return errors;
  }
};

// An invalid message doesn't close the connection, so the client also reads the following ones.
TEST_F(InvalidMessages, AreReportedAndSkipped) {
  const auto wrongType = ServerObject().setString(Protocol::OPERATION, "not a number");
  // Sends the message twice, because the second error shows that the client went on reading after
  // the first.
  EXPECT_EQ(errorsIn({wrongType, wrongType}), 2);

  std::vector<ServerObject> withoutData;
  // Each operation is valid but lacks the data that belongs to it, so four messages give four
  // errors.
  for (int operation : {Protocol::LOGIN, Protocol::PLUGIN, Protocol::ROOM_IN, Protocol::LEAVE})
    withoutData.push_back(ServerObject().setInteger(Protocol::OPERATION, operation));
  EXPECT_EQ(errorsIn(withoutData), 4);
}
