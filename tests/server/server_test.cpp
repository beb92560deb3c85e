#include <asio/connect.hpp>
#include <asio/write.hpp>
#include <random>

#include "es/EsConstants.h"
#include "localserver/game/Holdings.h"
#include "runtime/core/Errors.h"
#include "runtime/net/Hash.h"
#include "runtime/net/WebRequest.h"
#include "runtime/storage/Files.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::ElementsAre, testing::EndsWith, testing::Gt, testing::SizeIs, testing::TempDir,
    testing::Test;

namespace {

struct ServerTest : WithServer {
  Ref<Client> client = make<Client>(*server);
};

}  // namespace

// tools/start searches the log for the words "is damaged".
TEST_F(ServerTest, ReportsLineOfDamagedDataFile) {
  testing::internal::CaptureStderr();
  server->data.put("PetBook.xml", "<x>\n<pet id='1/>\n</x>");
  server->data.put("ItemBook.xml", "<x>\n\n<item name='Caf\xE9'/></x>");
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              AllOf(testing::HasSubstr("PetBook.xml is damaged in line 2"),
                    testing::HasSubstr("ItemBook.xml is damaged in line 3")));
}

TEST_F(ServerTest, StartsWhileEditorLocksDataFile) {
  const std::filesystem::path folder = TempDir() + "books" + std::to_string(getpid());
  std::filesystem::create_directory(folder);
  std::filesystem::create_symlink("robin@isles.4711:1700000000", folder / ".#PetBook.xml");
  EXPECT_NO_THROW(StaticData{folder});
  std::filesystem::remove_all(folder);
}

TEST_F(ServerTest, SendsClockAndStaticDataAtLogIn) {
  EXPECT_NEAR(client->login.getNumber(SERVER_TIME), Loop::wallClock(), 2);
  const auto& files = client->login.getObjects(XMLS);
  EXPECT_THAT(files, SizeIs(Gt(0u)));
  EXPECT_THAT(files[0].getString(XML_NAME), EndsWith(".xml"));
  EXPECT_EQ(files[0].getBytes(XML_DATA)[0], 0x78);  // a zlib stream
}

TEST_F(ServerTest, SendsPlayerRecordOnlyWithRightPassword) {
  EXPECT_EQ(errorOf(client->logIn("veteran@local.test", "wrong")), 1);
  EXPECT_EQ(errorOf(client->logIn("nobody@local.test")), 1);
  const ServerObject record = client->logIn("Veteran@Local.test");
  EXPECT_EQ(errorOf(record), 0);

  for (const char* key : {"cha0",  "cha4",  "cha5",  "cha6",  "cha7",  "cha9",  "cha14",
                          "cha21", "cha25", "cha26", "cha28", "cha34", "cha39", "cha40",
                          "cha46", "cha47", "cha49", "cha55", "cha68", "star4", "cha76"})
    EXPECT_NO_THROW(record.getInteger(key)) << key;
  for (const char* key : {"cha1", "cha11", "cha35", "cha41", "cha43", "cha48", "cha53", "cha61"})
    EXPECT_NO_THROW(record.getString(key)) << key;
  for (const char* key : {"cha30", "cha36", "cha52", "cha58"})
    EXPECT_NO_THROW(record.getBoolean(key)) << key;
  for (const char* key : {"cha20", "cha22", "cha27", "cha29", "cha77"})
    EXPECT_NO_THROW(record.getNumber(key)) << key;
  for (const char* key : {"cha12", "cha13", "cha16", "cha17", "cha19", "cha31", "cha37", "cha44",
                          "cha54", "cha59", "cha60", "rail1", "sta00"})
    EXPECT_NO_THROW(record.getObjects(key)) << key;
  EXPECT_NO_THROW(record.getIntegers("cha38"));
  for (const char* key : {"pet18", "pet21", "pet25"})
    EXPECT_NO_THROW(record.getObject("pet22").getIntegers(key)) << key;
}

TEST_F(ServerTest, CreatesAccountsOnlyWithStaffPassword) {
  const auto request = [](const std::string& email, const std::string& adminPassword) {
    return ServerObject()
        .setString(CHARACTER_EMAIL, email)
        .setString(CHARACTER_PASSWORD, "hash")
        .setString(ADMIN_PASSWORD, adminPassword);
  };
  const std::string right = server->settings.adminPassword;
  EXPECT_EQ(errorOf(client->ask(2, 3, request("new@local.test", "guess"))), 28);
  EXPECT_EQ(errorOf(client->ask(2, 3, request("veteran@local.test", right))), 3);
  const ServerObject record = client->ask(2, 3, request("new@local.test", right));
  EXPECT_THAT(record.getObjects("rail1"), SizeIs(3));
  EXPECT_EQ(errorOf(client->ask(2, 4)), 0);
  EXPECT_EQ(errorOf(client->ask(2, 4)), 26);  // nobody is logged in any more
}

TEST_F(ServerTest, PlatformAccountRequiresItsToken) {
  const auto request = [](const std::string& id, const std::string& token) {
    return ServerObject()
        .setInteger(USER_PLATFORM, 5)
        .setString(USER_ID, id)
        .setString(USER_TOKEN, token);
  };
  const int id = client->ask(2, 1, request("7", "token")).getInteger(CHARACTER_ID);
  EXPECT_EQ(client->ask(2, 1, request("7", "token")).getInteger(CHARACTER_ID), id);
  EXPECT_EQ(errorOf(client->ask(2, 1, request("7", "other"))), 1);
  EXPECT_NE(client->ask(2, 1, request("8", "other")).getInteger(CHARACTER_ID), id);
  EXPECT_EQ(errorOf(client->ask(2, 1, request("", ""))), 1);
}

TEST_F(ServerTest, RejectsStaffRequestsWithoutStaffLogIn) {
  const auto password = ServerObject().setString(
      ADMIN_PASSWORD, md5(server->settings.adminPassword + server->settings.hashSalt));
  client->logIn("newcomer@local.test");
  EXPECT_EQ(errorOf(client->ask(4, 1, password)), 28);  // not a staff account
  EXPECT_EQ(errorOf(client->ask(4, 3)), 28);
  server->accounts.players.at(1).state()[CHARACTER_ADMIN] = true;
  server->accounts.save();
  EXPECT_EQ(errorOf(client->ask(4, 1, ServerObject().setString(ADMIN_PASSWORD, "guess"))), 28);
  EXPECT_EQ(errorOf(client->ask(4, 1, password)), 0);
  EXPECT_NE(errorOf(client->ask(4, 3)), 28);
}

TEST_F(ServerTest, NewLogInDisconnectsOldOne) {
  client->logIn("veteran@local.test");
  const auto second = logIn("veteran");
  EXPECT_TRUE(until([&] { return client->closed; }));
  EXPECT_EQ(errorOf(second->ask(2, 4)), 0);
}

TEST_F(ServerTest, RefillsEnergyAndTicketsOverTime) {
  server->data.put("VariableBook.xml",
                   "<data><variables><energyMax>10</energyMax><energyCooldown>60000"
                   "</energyCooldown><ticketMax>3</ticketMax></variables></data>");
  Player& player = server->accounts.players.at(1);
  player.state()[CHARACTER_ENERGY] = 10;
  EXPECT_THAT(spend(*server, player, ENERGY, 4).at(CHARACTER_ENERGY), 6);
  player.state()[CHARACTER_BOSS_TICKETS] = 1;
  spend(*server, player, BOSS_TICKETS, 1);
  Loop::skip(150'000);
  const Json reply = refill(*server, player, ENERGY);
  EXPECT_EQ(reply.at(CHARACTER_ENERGY), 8);
  EXPECT_NEAR(reply.at(CHARACTER_ENERGY_MILLISECONDS).get<double>(), -30'000, 1);
  EXPECT_THROW(spend(*server, player, ENERGY, 9), Refusal);
  Loop::skip(1e9);
  EXPECT_EQ(refill(*server, player, ENERGY).at(CHARACTER_ENERGY), 10);
  EXPECT_EQ(refill(*server, player, BOSS_TICKETS).at(CHARACTER_BOSS_TICKETS), 3);
}

TEST_F(ServerTest, KeepsSavedChangesAndUndoesOthers) {
  const std::string file = TempDir() + std::to_string(getpid()) + "accounts.db";
  std::remove(file.c_str());
  {
    Accounts accounts(file);
    Player& player = accounts.create("a@b", "secret",
                                     [&](int) { return server->accounts.players.at(1).saved(); });
    player.state()["cha7"] = 2;
    accounts.save();
    player.state()["cha7"] = 3;
    accounts.undo();
    EXPECT_EQ(player.state()["cha7"], 2);
    player.state()["cha7"] = 4;  // never saved, as if the program had crashed
  }
  Accounts accounts(file);
  EXPECT_EQ(accounts.find("a@b", "secret")->state()["cha7"], 2);
  EXPECT_EQ(accounts.find("a@b", "Secret"), nullptr);
  EXPECT_EQ(accounts.find("' OR 1=1 --", "secret"), nullptr);
}

TEST_F(ServerTest, ObeysControlCommands) {
  client->logIn("newcomer@local.test");
  EXPECT_EQ(server->control("refuse 151 23 1"), "ok");
  EXPECT_EQ(errorOf(client->ask(2, 7)), 149);  // the request has no fields
  EXPECT_EQ(errorOf(client->ask(23, 1)), 151);
  EXPECT_EQ(errorOf(client->ask(23, 1)), 0);

  server->control("silence on");
  EXPECT_TRUE(client->ask(23, 1).empty());
  server->control("silence off");

  client->messages.clear();
  EXPECT_EQ(server->control(R"(push 1 2 {"not0": 10, "not1": "Hello"})"), "ok");
  EXPECT_EQ(server->control("push 1 2 {"), "that is not a JSON object");
  EXPECT_TRUE(until([&] { return !client->messages.empty(); }));
  EXPECT_EQ(client->messages[0].dump(), R"({"act0":2,"dal0":1,"not0":10,"not1":"Hello"})");

  server->control("drop");
  EXPECT_TRUE(until([&] { return client->closed; }));
  EXPECT_FALSE(client->connection->connected());
  EXPECT_EQ(server->control("dance"), "unknown command");
}

TEST_F(ServerTest, DeliversMessagesWithinRooms) {
  client->logIn("veteran@local.test");
  const auto other = logIn("newcomer");
  const auto room = make<EchoRoom>();
  for (const Ref<Session>& session : std::vector(server->sessions)) room->enter(*session);
  ASSERT_TRUE(until([&] {
    const Room* entered = client->connection->room(room->zone, room->id);
    return entered && entered->users.size() == 2;
  }));

  client->messages.clear();
  client->connection->sendToRoom(*client->connection->room(room->zone, room->id), "BattlePlugin",
                                 ServerObject().setInteger("act0", 7));
  EXPECT_TRUE(until([&] { return !client->messages.empty() && !other->messages.empty(); }));
  EXPECT_THAT(room->played, ElementsAre(207));

  client->connection->leaveRoom(room->zone, room->id);
  EXPECT_TRUE(until([&] { return !client->connection->room(room->zone, room->id); }));
  EXPECT_THAT(room->sessions, SizeIs(1));
}

TEST_F(ServerTest, InvalidDataDisconnectsOnlyItsSender) {
  client->logIn("newcomer@local.test");
  std::mt19937 random(7);
  const std::string greeting = std::string("MOB\2", 4);
  const std::string garbage = [&] {
    std::string bytes(5000, 0);
    for (char& byte : bytes) byte = static_cast<char>(random());
    return bytes;
  }();
  const std::vector<std::string> openings = {
      garbage,
      "GET / HTTP/1.1\r\n\r\n",
      greeting + garbage,
      greeting + std::string("\xff\xff\xff\xff", 4),      // a huge length
      greeting + std::string("\0\0\0\1\0", 5),            // an empty message
      greeting + std::string("\0\0\0\x08\1\2op\1\4", 10)  // half a frame
  };
  std::vector<asio::ip::tcp::socket> peers;
  for (const std::string& opening : openings) {
    peers.emplace_back(Network::context())
        .connect(
            {asio::ip::address_v4::loopback(), static_cast<std::uint16_t>(server->gamePort())});
    asio::write(peers.back(), asio::buffer(opening));
  }
  // Only the player and the client with the unfinished frame stay connected.
  EXPECT_TRUE(until([&] { return server->sessions.size() == 2; }));
  EXPECT_EQ(errorOf(client->ask(23, 1)), 0);
}

TEST_F(ServerTest, PeerThatNeverReadsIsDisconnected) {
  server->data.put(
      "Large.xml", "<a>" + [] {
        std::mt19937 random(1);
        std::string text(2'000'000, ' ');
        for (char& c : text) c = static_cast<char>('a' + random() % 26);
        return text;
      }() + "</a>");
  asio::ip::tcp::socket peer(Network::context());
  peer.connect({asio::ip::address_v4::loopback(), static_cast<std::uint16_t>(server->gamePort())});
  EXPECT_TRUE(until([&] { return server->sessions.size() == 2; }));

  ServerObject::Bytes bytes;
  Frames::writeGreeting(bytes);
  Frames::write(
      bytes, ServerObject().setInteger("op", 1).setString("user", "Login").setObject("data", {}));
  const auto request = ServerObject().setInteger(DALC_ID, 23).setInteger(ACTION_TYPE, 1);
  for (int i = 0; i < 60; ++i) {
    Frames::write(bytes, ServerObject()
                             .setInteger("op", 2)
                             .setString("plugin", "ServerPlugin")
                             .setObject("data", request));
  }
  asio::write(peer, asio::buffer(bytes));
  EXPECT_TRUE(until([&] { return server->sessions.size() == 1; }));
}

TEST_F(ServerTest, FrameFloodDoesNotBlockOtherPlayers) {
  client->logIn("newcomer@local.test");
  const auto flood = logIn("veteran");
  for (int i = 0; i < 20'000; ++i) {
    flood->connection->sendToPlugin(
        "ServerPlugin", ServerObject().setInteger(DALC_ID, 1).setInteger(ACTION_TYPE, 4));
  }
  bool answeredMeanwhile = false;
  client->connection->on(event::pluginMessage, client,
                         [&] { answeredMeanwhile = flood->connection->busy(); });
  EXPECT_EQ(errorOf(client->ask(23, 1)), 0);
  EXPECT_TRUE(answeredMeanwhile);
  EXPECT_TRUE(until([&] { return !flood->connection->busy(); }));
}

TEST(ServerConnection, SurvivesInvalidServers) {
  const auto connection = make<ServerConnection>();
  std::string heard;
  connection->on(event::connectionResponse, nullptr, [&](ConnectionResponseEvent& event) {
    heard += event.successful ? "connected " : "failed";
  });
  connection->on(event::connectionClosed, nullptr, [&] { heard += "closed"; });

  // The first bytes that the server sends to a new client.
  std::string greeting;
  asio::ip::tcp::acceptor server(Network::context(), {asio::ip::address_v4::loopback(), 0});
  asio::ip::tcp::socket peer(Network::context());
  const auto serve = [&] {
    server.async_accept(
        peer, [&](const asio::error_code&) { asio::write(peer, asio::buffer(greeting)); });
  };
  const std::string port = std::to_string(server.local_endpoint().port());
  ContentHost host(Files::project("localserver/content"), 0,
                   {{"/good.xml", "<server host='127.0.0.1' port='" + port + "'/>"},
                    {"/elsewhere.xml", "<server host='0.0.0.0' port='" + port + "'/>"},
                    {"/nobody.xml", "<server host='127.0.0.1' port='1'/>"},
                    {"/wrong.xml", "<server host='127.0.0.1' port='70000'/>"},
                    {"/text.xml", "no markup"}});
  const auto connect = [&](const std::string& settings) {
    heard.clear();
    connection->connect("http://127.0.0.1:" + std::to_string(host.port()) + settings);
    EXPECT_TRUE(until([&] { return heard.ends_with("failed") || heard.ends_with("closed"); }));
    EXPECT_FALSE(connection->connected());
    peer.close();
    return heard;
  };
  for (const char* settings : {"/nobody.xml", "/wrong.xml", "/text.xml", "/missing.xml"})
    EXPECT_EQ(connect(settings), "failed") << settings;

  greeting = "SSH-2.0 anything";
  serve();
  EXPECT_EQ(connect("/good.xml"), "failed");
  const std::string hello("MOB\2", 4), noMessage("\0\0\0\2??", 6);
  for (const std::string& next : {noMessage, std::string("\xff\xff\xff\xff")}) {
    greeting = hello + next;
    serve();
    EXPECT_EQ(connect("/good.xml"), "connected closed");
  }
  serve();
  EXPECT_EQ(connect("/elsewhere.xml"), "failed");  // other machines require encryption

  // Each invalid message is reported separately.
  ServerObject::Bytes senseless;
  for (int i = 0; i < 1000; ++i) {
    Frames::write(senseless, ServerObject().setInteger("op", i % 7 - 1));
    Frames::write(senseless, ServerObject().setString("op", "x"));
  }
  int reports = 0;
  catchErrors([&](const std::exception&) { ++reports; });
  greeting = hello + std::string(senseless.begin(), senseless.end()) + noMessage;
  serve();
  EXPECT_EQ(connect("/good.xml"), "connected closed");
  EXPECT_GT(reports, 1000);
  catchErrors({});
}
