
/*
 * Runs a server inside the test process and talks to it through clients, to check what staff
 * accounts may do: moderate, administer, upload game data, send gifts, kick players and queue for
 * live battles. The fixtures build on StaffServer, whose helpers send through its current client,
 * so a test assigns one before it calls them, mostly with logInAsStaff. Requests go through the
 * client and yield an error code or messages, while effects are often read directly from the
 * server's accounts, sessions and variables. Tests about rights send the same two tables of
 * requests before and after a login step and compare the outcomes.
 */
#include "dalcs/AdminDALC.h"
#include "dalcs/ChatDALC.h"
#include "dalcs/EventDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "dalcs/PvPDALC.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "model/battle/BattleType.h"
#include "model/error/ErrorCode.h"
#include "model/utility/Conversions.h"
#include "tests/Times.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::SizeIs;

namespace {

constexpr int ACCEPTED = 0;                 // instead of an error code
constexpr const char* VETERAN = "K100002";  // a player ID

// Returns a data file in the format of an upload.
Json file(const std::string& name, const std::string& text) {
  // The text is compressed here, so callers can pass plain XML, even if it is malformed.
  return {{XML_NAME, name}, {XML_DATA, Json::binary(Util::compressString(text))}};
}

// The original data must have another team size than 9, or tests couldn't tell whether this upload
// took effect.
const Json teamOfNine =
    file("VariableBook.xml", "<data><variables><petTeamSize>9</petTeamSize></variables></data>");

struct StaffServer : WithServer {
  // Sends the staff's password, which only works for a member of the staff.
  int sendStaffPassword() {
    // The password comes first and the salt second. In any other order the hash would differ and
    // the login would fail.
    const std::string hash = md5(server->settings.adminPassword + server->settings.hashSalt);
    return client->errorFor(AdminDALC::LOGIN, {{ADMIN_PASSWORD, hash}});
  }

  void logInAsStaff() {
    client = logIn("staff");
    // A failed ASSERT leaves just this function, so the calling test still continues after a
    // rejected login.
    ASSERT_EQ(sendStaffPassword(), ACCEPTED);
  }

  int upload(const std::vector<Json>& files) {
    return client->errorFor(AdminDALC::UPLOAD_XML, {{XML_BATCH, files}});
  }

  // Starts a battle of the veteran's guild against a raid boss, which costs the veteran honor.
  // Returns the veteran's client.
  Ref<Client> fightRaid(int raid) {
    const auto fighter = logIn("veteran");
    const Json place = {{GUILD_ZONE_RAID_ID, raid}, {GUILD_RAID_BATTLE_NODEID, 0}};
    // The raid is summoned first, and then the battle is requested at the same place.
    fighter->ask(GuildRaidDALC::RAID_SUMMON, place);
    fighter->ask(GameDALC::RAID_BATTLE, place);
    return fighter;
  }

  bool isVeteranFighting() {
    // An account without a connected player has no session, so that is checked before the room. A
    // session with a room counts as fighting.
    const auto* session = account("veteran").session;
    return session && session->room;
  }
  int honorOfVeteran() { return account("veteran").state().at(CHARACTER_TOKENS); }

  // Starts a battle at the first node of the first isle.
  void startBattle() {
    tellServer("fight staff 1 0 1");
    client->catchUp();
  }
  void leaveBattle() {
    // The room is taken from the first session, so the staff must have connected before anyone
    // else and must still be in the battle.
    client->connection->leaveRoom(1, server->sessions.at(0)->room->id);
    client->catchUp();
  }

  // True if a live battle begins after the usual waiting time.
  bool isMatchedSoon() {
    Loop::step(20'000);
    client->catchUp();
    return client->heard(GameDALC::ENTER_BATTLE, {{BATTLE_TYPE, BattleType::TYPE_PVP_LIVE}})
        .has_value();
  }

  // Reads the value the server uses at the moment, without a request, so it shows the effect of an
  // upload or a clear directly.
  int teamSize() { return variable(*server, "petTeamSize"); }

  // The connection that the helpers use. Tests replace it to send the same requests as somebody
  // else.
  Ref<Client> client;
};

struct StaffRequest {
  DALCAction action;
  Json values;
};

// Requests that staff may send without the password. They are sent in this order, so the last one
// lifts the mute that the first one sets.
const StaffRequest moderation[] = {{ChatDALC::MUTE,
                                    {{CHARACTER_ID, 1},
                                     {CHARACTER_CHAT_MUTE_TIME, 300},
                                     {CHARACTER_CHAT_MUTE_REASON, 0},
                                     {CHAT_LOG, ""}}},
                                   {ChatDALC::MUTE_LIST, Json::object()},
                                   {ChatDALC::UNMUTE, {{CHARACTER_ID, 1}}}};

// Requests that need the password as well. Their order matters: the template with ID 1 has to be
// created before mail can be sent from it, and the upload is cleared at the end. The table copies
// teamOfNine, which must stay defined above it, because globals of a file are initialized from top
// to bottom.
const StaffRequest administration[] = {
    {AdminDALC::GLOBAL_MESSAGE, {{NOTIFICATION_DATA, "Hello"}}},
    {AdminDALC::KICK_PLAYER_ID, {{CHARACTER_PLAYER_ID, "K100001"}}},
    {AdminDALC::REQUEST_EVENT_REWARDS_PRINT_OUT,
     {{ADMIN_EVENT_TEST_TYPE, 1},
      {ADMIN_EVENT_TEST_ID, 1},
      {ADMIN_EVENT_TEST_REWARDS_RANK, 1},
      {ADMIN_EVENT_TEST_REWARDS_POINTS, 0},
      {ADMIN_EVENT_TEST_REWARDS_GUILD_POINTS, 0}}},
    {AdminDALC::CREATE_MAIL_TEMPLATE, {{MESSAGE_TYPE, 0}, {MESSAGE_SENDER_ID, 0}}},
    {AdminDALC::SEND_MAIL_FROM_TEMPLATE,
     {{MESSAGE_TEMPLATE_ID, 1}, {MESSAGE_RECIPIENT, {VETERAN}}, {ITEM_LIST, Json::array()}}},
    {PvPDALC::QUEUE_ENTER, Json::object()},
    {AdminDALC::DISABLE_BATTLES, {{BATTLE_DISABLED, true}}},
    {AdminDALC::UPLOAD_XML, {{XML_BATCH, std::vector{teamOfNine}}}},
    {AdminDALC::CLEAR_XMLS, Json::object()}};

struct StaffRights : StaffServer {
  void expectNone() {
    expectRejected(moderation);
    expectRejected(administration);
  }
  // EXPECT doesn't stop the loop, so a single run reports each request with the wrong outcome by
  // its numbers.
  void expectRejected(std::span<const StaffRequest> requests) {
    for (const auto& [action, values] : requests)
      EXPECT_NE(client->errorFor(action, values), ACCEPTED) << action.dalc << "/" << action.code;
  }
  void expectAccepted(std::span<const StaffRequest> requests) {
    for (const auto& [action, values] : requests)
      EXPECT_EQ(client->errorFor(action, values), ACCEPTED) << action.dalc << "/" << action.code;
  }
};

TEST_F(StaffRights, NobodyHasAnyBeforeLogIn) {
  // This client is connected but belongs to no account.
  client = make<Client>(*server);

  EXPECT_NE(sendStaffPassword(), ACCEPTED);

  expectNone();
}

TEST_F(StaffRights, PlayersHaveNoneEvenWithStaffPassword) {
  client = logIn("veteran");
  expectNone();

  EXPECT_NE(sendStaffPassword(), ACCEPTED) << "only for members of the staff";

  // The requests are repeated because the refused password must not have granted anything either.
  expectNone();
}

TEST_F(StaffRights, StaffNeedPasswordExceptForModeration) {
  client = logIn("staff");
  // The hash has the right form but belongs to a wrong password, so exactly this error is
  // expected. The administration requests that follow show that the failed attempt gave no rights.
  EXPECT_EQ(client->errorFor(AdminDALC::LOGIN, {{ADMIN_PASSWORD, md5("guess")}}),
            ErrorCode::INCORRECT_PASSWORD);
  expectRejected(administration);
  expectAccepted(moderation);

  EXPECT_EQ(sendStaffPassword(), ACCEPTED);
  expectAccepted(administration);
}

TEST_F(StaffRights, EndWhenPlayerLogsInOnSameConnection) {
  logInAsStaff();

  // The same client object logs in again, so rights that were tied to the connection instead of
  // the player would survive here.
  client->logIn("veteran@local.test");

  expectNone();
}

TEST_F(StaffServer, HarmfulFilesCannotBeUploaded) {
  logInAsStaff();
  // These 50,000,013 bytes are well-formed XML and shrink to a small upload, so a limit on the
  // compressed size alone wouldn't catch them.
  const std::string tooLong = "<data>" + std::string(50'000'000, ' ') + "</data>";
  const Json notCompressed = {{XML_NAME, "PetBook.xml"}, {XML_DATA, Json::binary({1, 2, 3})}};

  EXPECT_NE(upload({file("PetBook.xml", "<data><pets></data>")}), ACCEPTED);
  EXPECT_NE(upload({file("PetBook.xml", "")}), ACCEPTED);
  EXPECT_NE(upload({file("PetBook.xml", tooLong)}), ACCEPTED);
  EXPECT_NE(upload({notCompressed}), ACCEPTED);
}

TEST_F(StaffServer, FilesWithUnknownNameOrPathCannotBeUploaded) {
  logInAsStaff();

  // The content is well-formed, so the name is what matters. Two of the names end in PetBook.xml,
  // so looking at the last part of a path isn't enough to reject them.
  for (const char* name : {"Unknown.xml", "../data/PetBook.xml", "/tmp/PetBook.xml"})
    EXPECT_NE(upload({file(name, "<data/>")}), ACCEPTED) << name;
}

TEST_F(StaffServer, OneHarmfulFileRejectsWholeUpload) {
  logInAsStaff();
  const Json malformed = file("PetBook.xml", "<data><pets></data>");

  // The valid file comes first. If files were applied one after another, the team size would
  // already be 9 when the malformed one is found.
  EXPECT_NE(upload({teamOfNine, malformed}), ACCEPTED);

  EXPECT_NE(teamSize(), 9);
  EXPECT_THAT(client->messages, SizeIs(1)) << "only the error should arrive, no new data";
}

TEST_F(StaffServer, UploadLastsUntilCleared) {
  logInAsStaff();
  const int originalSize = teamSize();

  ASSERT_EQ(upload({teamOfNine}), ACCEPTED);
  EXPECT_EQ(teamSize(), 9);

  client->ask(AdminDALC::CLEAR_XMLS);
  EXPECT_EQ(teamSize(), originalSize);
}

TEST_F(StaffServer, PlayersAreToldWhenDataChange) {
  // The player connects before the upload, because the news has to reach clients that are already
  // online.
  const auto player = logIn("veteran");
  logInAsStaff();

  ASSERT_EQ(upload({teamOfNine}), ACCEPTED);
  player->catchUp();
  EXPECT_TRUE(player->heard(GameDALC::XML_UPDATE));

  client->ask(AdminDALC::CLEAR_XMLS);
  player->catchUp();
  EXPECT_TRUE(player->heard(GameDALC::XML_UPDATE));
}

// Replaces all raids with a single one that isn't in the original data.
const Json onlyRaidNine =
    file("GuildZoneBook.xml",
         "<data><guildZones><zone id='9' xml='GuildZone1.xml'/></guildZones></data>");

TEST_F(StaffServer, UploadWithoutCurrentRaidEndsBattleAndRefundsHonor) {
  // Honor is read before the battle, so the test can follow it down by one and back up to the same
  // value.
  const int honor = honorOfVeteran();
  const auto fighter = fightRaid(1);
  ASSERT_TRUE(isVeteranFighting());
  ASSERT_EQ(honorOfVeteran(), honor - 1);

  logInAsStaff();
  ASSERT_EQ(upload({onlyRaidNine}), ACCEPTED);

  EXPECT_FALSE(isVeteranFighting());
  EXPECT_EQ(honorOfVeteran(), honor);
}

TEST_F(StaffServer, ClearingUploadedRaidEndsBattleAndRefundsHonor) {
  logInAsStaff();
  ASSERT_EQ(upload({onlyRaidNine}), ACCEPTED);
  // Raid 9 exists only while the upload lasts, so the battle has to start after it and ends when
  // the upload is cleared.
  const int honor = honorOfVeteran();
  const auto fighter = fightRaid(9);
  ASSERT_TRUE(isVeteranFighting());
  ASSERT_EQ(honorOfVeteran(), honor - 1);

  client->ask(AdminDALC::CLEAR_XMLS);

  EXPECT_FALSE(isVeteranFighting());
  EXPECT_EQ(honorOfVeteran(), honor);
}

// The server reads its data from a copy of their folder, so that tests can damage them.
struct ServerWithOwnData : StaffServer {
  ServerWithOwnData() {
    // The base fixture has already started a server, whose settings tell where the original data
    // are. The copy must be complete before a second server that reads it takes the first one's
    // place.
    std::filesystem::copy(server->settings.data, data, std::filesystem::copy_options::recursive);
    server = make<Server>(Settings::isolated(":memory:", data));
  }
  ~ServerWithOwnData() override { std::filesystem::remove_all(data); }

  void addUnreadableFile() const {
    // Reading a folder as a file fails even for root, whom missing permissions wouldn't stop.
    std::filesystem::create_directory(data / "Unreadable.xml");  // a folder instead of a file
  }

  // The process ID keeps test processes that run at the same time apart. Tests in one process
  // share the path, so each has to remove its copy, or the next copy would fail on existing files.
  const std::filesystem::path data = testing::TempDir() + "data" + std::to_string(getpid());
};

TEST_F(ServerWithOwnData, FailedClearKeepsBattlesRunning) {
  const auto fighter = fightRaid(1);  // the battle lasts as long as this client
  logInAsStaff();
  addUnreadableFile();

  EXPECT_NE(client->errorFor(AdminDALC::CLEAR_XMLS), ACCEPTED);

  EXPECT_TRUE(isVeteranFighting());
}

// The server may accept or reject data that makes no sense to clients.
TEST_F(StaffServer, StaffCanLogInAfterInvalidUpload) {
  const std::string tooDeep = times(100'000, "<a>") + times(100'000, "</a>");
  // The byte C3 starts a character of two bytes, but 28 can't be its second one.
  const std::string notUtf8 = "<data name='\xC3\x28'/>";
  const std::string withoutDates = "<data repeat='1' startDate=''/>";
  logInAsStaff();

  for (const Json& invalid : {file("PetBook.xml", tooDeep), file("PetBook.xml", notUtf8),
                              file("EventInfoBook.xml", withoutDates)}) {
    upload({invalid});
    // A new login makes the server send its data to a fresh client. The password then also gives
    // this client the right to upload the next file.
    client = logIn("staff");
    EXPECT_EQ(sendStaffPassword(), ACCEPTED);
  }
}

struct StaffMail : StaffServer {
  // The first template of a new server gets the ID 1, which send() relies on, so call this once
  // before it.
  void createTemplate() {
    logInAsStaff();
    client->ask(AdminDALC::CREATE_MAIL_TEMPLATE, {{MESSAGE_TYPE, 1}, {MESSAGE_SENDER_ID, 0}});
  }
  int send(const Item& attachment, const std::vector<std::string>& recipients) {
    return client->errorFor(AdminDALC::SEND_MAIL_FROM_TEMPLATE,
                            {{MESSAGE_TEMPLATE_ID, 1},
                             {MESSAGE_RECIPIENT, recipients},
                             {ITEM_LIST, std::vector{attachment.toJson()}}});
  }
};

TEST_F(StaffMail, AttachmentsAreLimited) {
  createTemplate();
  constexpr int maxPieces = 20, maxBags = 100;

  // Each limit is tested from both sides: 20 pieces of equipment pass and 21 don't, 100 bags pass
  // and 101 don't.
  EXPECT_EQ(send({EQUIPMENT, 1, maxPieces}, {VETERAN}), ACCEPTED);
  EXPECT_EQ(send({EQUIPMENT, 1, maxPieces + 1}, {VETERAN}), ErrorCode::MAX_ITEM_QTY);

  EXPECT_EQ(send({GRABBAG, 1, maxBags}, {VETERAN}), ACCEPTED);
  EXPECT_EQ(send({GRABBAG, 1, maxBags + 1}, {VETERAN}), ErrorCode::MAX_ITEM_QTY);
}

// The server attaches pets one by one.
TEST_F(StaffMail, BillionsOfPetsAreRejectedAtOnce) {
  createTemplate();

  // The amount still fits into an int, whose maximum is 2,147,483,647, so it arrives unchanged and
  // must be refused by its size.
  EXPECT_EQ(send({PET, 1, 2'000'000'000}, {VETERAN}), ErrorCode::MAX_ITEM_QTY);
}

TEST_F(StaffMail, InvalidAttachmentsAreRejected) {
  createTemplate();
  constexpr int unknownPet = 999, unknownType = 99;

  // The four cases are an amount of zero, a negative amount, an unknown ID of a known type, and an
  // unknown type.
  for (const Item& invalid : {Item(CURRENCY, GOLD, 0), Item(CURRENCY, GOLD, -5),
                              Item(PET, unknownPet, 1), Item(unknownType, 1, 1)})
    EXPECT_EQ(send(invalid, {VETERAN}), ErrorCode::INVALID_ITEM) << invalid.toJson();
}

TEST_F(StaffMail, GiftArrivesOnceIfPlayerIsListedTwice) {
  createTemplate();

  ASSERT_EQ(send({PET, 1, 3}, {VETERAN, "k100002"}), ACCEPTED);  // capitals don't matter

  EXPECT_THAT(logIn("veteran")->lettersFrom("The Staff"), SizeIs(1));
}

TEST_F(StaffMail, GiftIsKeptForOverMonth) {
  constexpr int day = 24 * 60 * 60;  // in seconds
  createTemplate();
  ASSERT_EQ(send({PET, 1, 3}, {VETERAN}), ACCEPTED);

  // Moves the clock by 31 days, or 2,678,400 seconds, before the veteran logs in to look for the
  // letter.
  tellServer("clock +" + std::to_string(31 * day));

  EXPECT_THAT(logIn("veteran")->lettersFrom("The Staff"), SizeIs(1));
}

TEST_F(StaffServer, KickWithoutPlayerIdKicksNobody) {
  logInAsStaff();

  // The reply doesn't matter here. An empty ID must not match the staff's own connection, which is
  // the one checked below.
  client->errorFor(AdminDALC::KICK_PLAYER_ID, {{CHARACTER_PLAYER_ID, ""}});

  EXPECT_FALSE(client->closed);
}

TEST_F(StaffServer, StaffCanKickThemselves) {
  logInAsStaff();
  const Json ownId = account("staff").saved().at(CHARACTER_PLAYER_ID);

  // Ignore the result, because the connection may close before the reply.
  client->errorFor(AdminDALC::KICK_PLAYER_ID, {{CHARACTER_PLAYER_ID, ownId}});

  EXPECT_TRUE(until([&] { return client->closed; }));
}

TEST_F(StaffServer, EnteringEventLeavesQueue) {
  logInAsStaff();
  client->ask(PvPDALC::QUEUE_ENTER);

  client->ask(EventDALC::EVENT_ENTER, {{EVENT_TYPE, 1}});

  EXPECT_FALSE(isMatchedSoon());
}

TEST_F(StaffServer, MatchWaitsForCurrentBattle) {
  logInAsStaff();
  startBattle();
  client->ask(PvPDALC::QUEUE_ENTER);
  // No match may begin during the battle, but the place in the queue must be kept, since the test
  // doesn't enter it again after leaving.
  EXPECT_FALSE(isMatchedSoon());

  leaveBattle();

  EXPECT_TRUE(isMatchedSoon());
}

TEST_F(StaffServer, StartingAnotherBattleLeavesQueue) {
  logInAsStaff();
  client->ask(PvPDALC::QUEUE_ENTER);

  startBattle();
  // The battle is left before the check, because a running battle would hold back a match even if
  // the player were still in the queue.
  leaveBattle();

  EXPECT_FALSE(isMatchedSoon());
}

}  // namespace
