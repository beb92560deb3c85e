
#include "dalcs/AdminDALC.h"
#include "dalcs/ChatDALC.h"
#include "dalcs/EventDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "dalcs/PvPDALC.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "model/error/ErrorCode.h"
#include "model/utility/Conversions.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::SizeIs;

namespace {

constexpr int ADMIN = ServerPlugin::ADMIN_DALC, CHAT = ServerPlugin::CHAT_DALC,
              PVP = ServerPlugin::PVP_DALC;

Json file(const std::string& name, const std::string& text) {
  return {{XML_NAME, name}, {XML_DATA, Json::binary(Util::compressString(text))}};
}

std::string times(int count, const std::string& text) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

const Json teamOfNine =
    file("VariableBook.xml", "<data><variables><petTeamSize>9</petTeamSize></variables></data>");

struct StaffServer : WithServer {
  int refusalOf(int dalc, Action action, const Json& request = Json::object()) {
    return errorOf(client->ask(dalc, action.code, toServerObject(request)));
  }
  int givePassword() {
    return refusalOf(
        ADMIN, AdminDALC::LOGIN,
        {{ADMIN_PASSWORD, md5(server->settings.adminPassword + server->settings.hashSalt)}});
  }
  void enterAsStaff() {
    client = logIn("staff");
    ASSERT_EQ(givePassword(), 0);
  }
  int upload(const std::vector<Json>& files) {
    return refusalOf(ADMIN, AdminDALC::UPLOAD_XML, {{XML_BATCH, files}});
  }
  bool isMatchedSoon() {
    Loop::step(20'000);
    client->catchUp();
    return client->heard(ServerPlugin::GAME_DALC, GameDALC::ENTER_BATTLE.code, {{BATTLE_TYPE, 3}})
        .has_value();
  }
  int teamSize() { return variable(*server, "petTeamSize"); }

  Ref<Client> client;
};

TEST_F(StaffServer, RequestsRequireStaffRights) {
  const struct {
    int dalc;
    Action action;
    Json request;
  } requests[] = {
      {ADMIN, AdminDALC::GLOBAL_MESSAGE, {{NOTIFICATION_DATA, "Hello"}}},
      {ADMIN, AdminDALC::KICK_PLAYER_ID, {{CHARACTER_PLAYER_ID, "K100001"}}},
      {ADMIN,
       AdminDALC::REQUEST_EVENT_REWARDS_PRINT_OUT,
       {{"adm4", 1}, {"adm5", 1}, {"adm7", 1}, {"adm8", 0}, {"adm9", 0}}},
      {ADMIN, AdminDALC::CREATE_MAIL_TEMPLATE, {{MESSAGE_TYPE, 0}, {MESSAGE_SENDER_ID, 0}}},
      {ADMIN,
       AdminDALC::SEND_MAIL_FROM_TEMPLATE,
       {{MESSAGE_TEMPLATE_ID, 1}, {MESSAGE_RECIPIENT, {"K100002"}}, {ITEM_LIST, Json::array()}}},
      {PVP, PvPDALC::QUEUE_ENTER, Json::object()},
      {ADMIN, AdminDALC::DISABLE_BATTLES, {{BATTLE_DISABLED, true}}},
      {ADMIN, AdminDALC::UPLOAD_XML, {{XML_BATCH, std::vector{teamOfNine}}}},
      {ADMIN, AdminDALC::CLEAR_XMLS, Json::object()},
      {CHAT,
       ChatDALC::MUTE,
       {{CHARACTER_ID, 1},
        {CHARACTER_CHAT_MUTE_TIME, 300},
        {CHARACTER_CHAT_MUTE_REASON, 0},
        {CHAT_LOG, ""}}},
      {CHAT, ChatDALC::MUTE_LIST, Json::object()},
      {CHAT, ChatDALC::UNMUTE, {{CHARACTER_ID, 1}}}};
  const auto expectRefusals = [&](const char* who, bool moderates) {
    for (const auto& [dalc, action, request] : requests) {
      if (dalc == CHAT && moderates) continue;
      EXPECT_NE(refusalOf(dalc, action, request), 0) << who << ": " << dalc << "/" << action.code;
    }
  };

  client = make<Client>(*server);
  EXPECT_NE(givePassword(), 0);
  expectRefusals("nobody", false);
  client = logIn("veteran");
  expectRefusals("a player", false);
  EXPECT_EQ(givePassword(), ErrorCode::INCORRECT_PASSWORD);
  expectRefusals("a player with the password", false);
  // Staff can moderate the chat without entering the admin password.
  client = logIn("staff");
  EXPECT_EQ(refusalOf(ADMIN, AdminDALC::LOGIN, {{ADMIN_PASSWORD, md5("guess")}}),
            ErrorCode::INCORRECT_PASSWORD);
  expectRefusals("staff before the log-in", true);
  EXPECT_EQ(givePassword(), 0);
  client->logIn("veteran@local.test");
  expectRefusals("a player on the staff's connection", false);

  enterAsStaff();  // with staff rights, every request succeeds
  for (const auto& [dalc, action, request] : requests)
    EXPECT_EQ(refusalOf(dalc, action, request), 0) << dalc << "/" << action.code;
}

TEST_F(StaffServer, OneHarmfulFileRejectsWholeUpload) {
  enterAsStaff();
  const Json harmful[] = {file("PetBook.xml", "<data><pets></data>"),
                          file("PetBook.xml", ""),
                          file("PetBook.xml", "<data>" + std::string(50'000'000, ' ') + "</data>"),
                          file("../data/PetBook.xml", "<data/>"),
                          file("/tmp/PetBook.xml", "<data/>"),
                          file("Unknown.xml", "<data/>"),
                          {{XML_NAME, "PetBook.xml"}, {XML_DATA, Json::binary({1, 2, 3})}}};
  const Json before = server->data.batch();
  for (const Json& each : harmful) {
    EXPECT_NE(upload({teamOfNine, each}), 0) << &each - harmful;
    EXPECT_THAT(client->messages, SizeIs(1));
  }
  EXPECT_TRUE(server->data.batch() == before);
}

TEST_F(StaffServer, UploadLastsUntilCleared) {
  enterAsStaff();
  ASSERT_EQ(upload({teamOfNine}), 0);
  EXPECT_EQ(teamSize(), 9);
  ASSERT_EQ(refusalOf(ADMIN, AdminDALC::CLEAR_XMLS), 0);
  EXPECT_EQ(teamSize(), 4);
}

// The second raid exists only in the uploaded data, which CLEAR removes.
TEST_F(StaffServer, FightForRemovedRaidRefundsHonor) {
  const auto fight = [&](int raid) {
    client = logIn("veteran");
    const Json place = {{GUILD_ZONE_RAID_ID, raid}, {GUILD_RAID_BATTLE_NODEID, 0}};
    EXPECT_EQ(refusalOf(ServerPlugin::GUILDRAID_DALC, GuildRaidDALC::RAID_SUMMON, place), 0);
    EXPECT_EQ(refusalOf(ServerPlugin::GAME_DALC, GameDALC::RAID_BATTLE, place), 0);
    EXPECT_EQ(account("veteran").state().at(CHARACTER_TOKENS), 4);
    const auto fighter = client;
    enterAsStaff();
    return fighter;
  };
  const auto expectEnd = [&](Client& fighter) {
    fighter.catchUp();
    EXPECT_TRUE(fighter.heard(ServerPlugin::GAME_DALC, GameDALC::XML_UPDATE.code));
    EXPECT_EQ(account("veteran").state().at(CHARACTER_TOKENS), 5);
  };
  const auto first = fight(1);
  EXPECT_EQ(upload({file("GuildZoneBook.xml",
                         "<data><guildZones><zone id='9' xml='GuildZone1.xml'/>"
                         "</guildZones></data>")}),
            0);
  expectEnd(*first);
  const auto second = fight(9);
  EXPECT_EQ(refusalOf(ADMIN, AdminDALC::CLEAR_XMLS), 0);
  expectEnd(*second);
}

TEST_F(StaffServer, FailedClearKeepsBattlesRunning) {
  const std::filesystem::path data = testing::TempDir() + "data" + std::to_string(getpid());
  std::filesystem::copy(server->settings.data, data, std::filesystem::copy_options::recursive);
  server = make<Server>(Settings::isolated(":memory:", data));
  const auto fighter = client = logIn("veteran");
  const Json place = {{GUILD_ZONE_RAID_ID, 1}, {GUILD_RAID_BATTLE_NODEID, 0}};
  ASSERT_EQ(refusalOf(ServerPlugin::GUILDRAID_DALC, GuildRaidDALC::RAID_SUMMON, place), 0);
  ASSERT_EQ(refusalOf(ServerPlugin::GAME_DALC, GameDALC::RAID_BATTLE, place), 0);
  enterAsStaff();
  std::filesystem::create_directory(data / "Unreadable.xml");
  EXPECT_NE(refusalOf(ADMIN, AdminDALC::CLEAR_XMLS), 0);
  std::filesystem::remove_all(data);
  EXPECT_TRUE(account("veteran").session->room);
}

// Data that makes no sense to clients must not stop the server.
TEST_F(StaffServer, InvalidUploadsDoNotStopServer) {
  enterAsStaff();
  for (const Json& odd :
       {file("PetBook.xml", times(100'000, "<a>") + times(100'000, "</a>")),
        file("PetBook.xml", "<data name='\xC3\x28'/>"),
        file("EventInfoBook.xml",
             "<data repeat='1' startDate=''><b repeat='1' startDate=''/></data>")}) {
    upload({odd});
    enterAsStaff();
  }
}

TEST_F(StaffServer, AttachmentsAreLimited) {
  enterAsStaff();
  ASSERT_EQ(refusalOf(ADMIN, AdminDALC::CREATE_MAIL_TEMPLATE,
                      {{MESSAGE_TYPE, 1}, {MESSAGE_SENDER_ID, 0}}),
            0);
  const std::pair<Item, int> cases[] = {{{PET, 1, 2'000'000'000}, ErrorCode::MAX_ITEM_QTY},
                                        {{EQUIPMENT, 1, 21}, ErrorCode::MAX_ITEM_QTY},
                                        {{CURRENCY, GOLD, 0}, ErrorCode::INVALID_ITEM},
                                        {{CURRENCY, GOLD, -5}, ErrorCode::INVALID_ITEM},
                                        {{PET, 999, 1}, ErrorCode::INVALID_ITEM},
                                        {{99, 1, 1}, ErrorCode::INVALID_ITEM},
                                        {{GRABBAG, 1, 100'000}, ErrorCode::MAX_ITEM_QTY},
                                        {{GRABBAG, 1, 5}, 0},
                                        {{PET, 1, 3}, 0}};
  for (const auto& [item, error] : cases)
    EXPECT_EQ(refusalOf(ADMIN, AdminDALC::SEND_MAIL_FROM_TEMPLATE,
                        {{MESSAGE_TEMPLATE_ID, 1},
                         {MESSAGE_RECIPIENT, {"K100002", "k100002"}},  // the same player twice
                         {ITEM_LIST, std::vector{item.toJson()}}}),
              error)
        << item.toJson();
  tellServer("clock +" + std::to_string(31 * 86400));  // gifts are kept longer than other letters
  client = logIn("veteran");
  EXPECT_THAT(client->lettersFrom("The Staff"), SizeIs(2));
}

TEST_F(StaffServer, StaffCanKickThemselves) {
  enterAsStaff();
  refusalOf(ADMIN, AdminDALC::KICK_PLAYER_ID, {{CHARACTER_PLAYER_ID, ""}});
  EXPECT_FALSE(client->closed);
  refusalOf(ADMIN, AdminDALC::KICK_PLAYER_ID,
            {{CHARACTER_PLAYER_ID, account("staff").saved().at(CHARACTER_PLAYER_ID)}});
  Loop::step(1);
  EXPECT_TRUE(until([&] { return client->closed; }));
}

TEST_F(StaffServer, EnteringEventLeavesQueue) {
  enterAsStaff();
  ASSERT_EQ(refusalOf(PVP, PvPDALC::QUEUE_ENTER), 0);
  ASSERT_EQ(refusalOf(ServerPlugin::EVENT_DALC, EventDALC::EVENT_ENTER, {{EVENT_TYPE, 1}}), 0);
  EXPECT_FALSE(isMatchedSoon());
}

TEST_F(StaffServer, MatchWaitsForCurrentBattle) {
  enterAsStaff();
  tellServer("fight staff 1 0 1");
  ASSERT_EQ(refusalOf(PVP, PvPDALC::QUEUE_ENTER), 0);
  EXPECT_FALSE(isMatchedSoon());
  client->connection->leaveRoom(1, server->sessions.at(0)->room->id);
  client->catchUp();
  EXPECT_TRUE(isMatchedSoon());
}

TEST_F(StaffServer, StartingAnotherBattleLeavesQueue) {
  enterAsStaff();
  ASSERT_EQ(refusalOf(PVP, PvPDALC::QUEUE_ENTER), 0);
  tellServer("fight staff 1 0 1");
  client->catchUp();
  client->connection->leaveRoom(1, server->sessions.at(0)->room->id);
  client->catchUp();
  EXPECT_FALSE(isMatchedSoon());
}

}  // namespace
