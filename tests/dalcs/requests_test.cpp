/*
 * Checks the requests that the DALC classes send and the events that they dispatch for replies.
 * The fixture Requests replaces DataAccess::transport, so requests land in the list sent instead
 * of going to a server, and tests compare their dump() or single fields. Replies are played by
 * passing a message with an action code to parse(), which runs the listeners before it returns.
 * The last fixtures use this to follow achievement updates that arrive before login, and event
 * processors that wait for the answer to an entry.
 */
#include <gtest/gtest.h>
#include <zlib.h>

#include "dalcs/AchievementDALC.h"
#include "dalcs/AdminDALC.h"
#include "dalcs/BattlefieldDALC.h"
#include "dalcs/BundleDALC.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/ChatDALC.h"
#include "dalcs/DormantEventDALC.h"
#include "dalcs/EquipmentDALC.h"
#include "dalcs/EventDALC.h"
#include "dalcs/FriendDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/GuildDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "dalcs/JobDALC.h"
#include "dalcs/LeaderboardDALC.h"
#include "dalcs/MailDALC.h"
#include "dalcs/MerchantDALC.h"
#include "dalcs/PetDALC.h"
#include "dalcs/PvPDALC.h"
#include "dalcs/RefreshStoreDALC.h"
#include "dalcs/VideoOfferDALC.h"
#include "dalcs/XmlDALC.h"
#include "model/app/AppInfo.h"
#include "model/character/Character.h"
#include "model/character/PlayerSession.h"
#include "model/equipment/EquipmentData.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventInfoBook.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"
#include "model/supersonic/VideoOfferBook.h"
#include "model/zone/ZoneBook.h"

namespace {

std::vector<ServerObject> sent;

class Requests : public testing::Test {
 protected:
  Requests() {
    // The list is global and still holds the requests of the previous test.
    sent.clear();
    DataAccess::transport = [](const ServerObject& request) { sent.push_back(request); };
  }
  ~Requests() override {
    forgetRequests();  // pending requests refer to objects of this test
    PlayerSession::end();
    // The transport is shared by the whole program, so it is put back for tests without this
    // fixture.
    DataAccess::transport = ServerPlugin::send;
  }
};

ServerObject message(int action) {
  return ServerObject().setInteger(EsConstants::ACTION_TYPE, action);
}

// Returns an element with this id, from which any record can be created.
pugi::xml_node elementWithId(int id) {
  // Static, so that the returned node outlives the call. Loading discards the former tree, so a
  // node is valid only until the next call.
  static pugi::xml_document document;
  document.load_string("<item resetTimer='24.5'/>");
  document.document_element().append_attribute("id") = id;
  return document.document_element();
}

// Game servers depend on these keys and codes, so they are written out here.
TEST_F(Requests, AreSentInFormatOfServer) {
  // The uids 70 and 71 differ from the reference id 4, so the expected text shows which of them is
  // sent: doUseExpPet has 70 under pet3, and doSetGemSlot has 71 under equ1, next to 5 for the id
  // of the gem.
  const PetData pet(std::make_shared<PetRef>(elementWithId(4)), {.uid = 70, .skillSlots = {2, 1}});
  const EquipmentData piece(std::make_shared<EquipmentRef>(elementWithId(4)), /*uid=*/71,
                            /*quality=*/0);
  const GemRef gem(elementWithId(5));
  const ItemData item(std::make_shared<EquipmentRef>(elementWithId(4)), /*quantity=*/1);
  const ItemData price(std::make_shared<EquipmentRef>(elementWithId(6)), /*quantity=*/5);

  // Each call sends its request at once, so building this table fills sent. Keys are sorted as
  // text, which puts gui40 before gui7, and dump() masks some values as ***. Zero is not treated
  // alike everywhere: doEventEnter(10, 0) leaves out dd0, while doEventBattle(8, 0) contains
  // eve16.
  const struct {
    Request request;
    const char* expected;
  } cases[] = {
      {GameDALC::doIdle(), R"({"act0":4,"dal0":1})"},
      {GameDALC::doNodeBattle({2, 1, elementWithId(4)}),
       R"({"act0":1,"dal0":1,"zon0":2,"zon2":4,"zon4":1})"},
      {XmlDALC::doGetXMLs(), R"({"act0":1,"dal0":23})"},

      {CharacterDALC::doCustomize("Ann"), R"({"act0":5,"cha1":"Ann","dal0":2})"},
      {CharacterDALC::doUpdateTutorialStatus(1, 2, 3),
       R"({"act0":27,"dal0":2,"rail0":1,"tut0":2,"tut3":3})"},
      {CharacterDALC::doSetTeamPets(0, {7, 8}), R"({"act0":22,"dal0":2,"tea0":0,"tea2":[7,8]})"},
      {CharacterDALC::doSetTeamPets(3, {}, 10, 7),
       R"({"act0":22,"dal0":2,"eve1":10,"eve2":7,"tea0":3,"tea2":[]})"},
      {CharacterDALC::getPriorNameChanges(70000), R"({"act0":33,"cha0":70000,"dal0":2})"},
      {CharacterDALC::doSendErrorReport({message(1), message(2)}),
       R"({"act0":34,"dal0":2,"err1":[{"act0":1},{"act0":2}]})"},

      {PetDALC::doUseExpPet(pet, 150), R"({"act0":7,"cha12":[{"pet2":150,"pet3":70}],"dal0":8})"},
      {PetDALC::doSaveSkillSlots(pet), R"({"act0":5,"dal0":8,"pet3":70,"pet5":[2,1]})"},
      {PetDALC::doSaveTeam({1, "", {70, 0, 71}}),
       R"({"act0":2,"dal0":8,"tea0":1,"tea2":[70,0,71]})"},
      {EquipmentDALC::doSetGemSlot(1, piece, &gem),
       R"({"act0":1,"dal0":17,"equ1":71,"equ5":1,"equ6":5})"},
      {EquipmentDALC::doSetGemSlot(1, piece, nullptr),
       R"({"act0":1,"dal0":17,"equ1":71,"equ5":1,"equ6":-1})"},

      {MerchantDALC::doBuyService(1, 2), R"({"act0":2,"cur0":2,"dal0":3,"ite1":1,"ite3":1})"},
      {MerchantDALC::doBuyService(1, 2, 1, "Ann"),
       R"({"act0":2,"cur0":2,"dal0":3,"ite1":1,"ite3":1,"ser0":"Ann"})"},
      {BundleDALC::doValidatePurchase(12, "d"), R"({"act0":3,"bun01":12,"dal0":19,"pur01":"***"})"},
      {BundleDALC::doPurchaseError("gems", 12, "gone", "d", "s"),
       R"({"act0":4,"bun01":12,"dal0":19,"ite1":"gems","pur01":"***","pur02":"***","pur03":"gone"})"},
      {BundleDALC::doStartIAP("gems", 12), R"({"act0":7,"bun01":12,"bun05":"gems","dal0":19})"},
      {RefreshStoreDALC::doPurchaseItem(1, 42, 3),
       R"({"act0":3,"dal0":24,"rfi01":42,"rfi02":3,"rfs01":1})"},

      {VideoOfferDALC::doVideoOffer(VideoOfferRef(elementWithId(4))),
       R"({"act0":2,"dal0":25,"vid00":4,"vid01":""})"},

      {JobDALC::doCompleteJob(18), R"({"act0":7,"dal0":9,"job0":18})"},
      {JobDALC::getQuestlineLoot(3), R"({"act0":8,"dal0":9,"que01":3})"},

      {GuildDALC::doLoadGuildList(), R"({"act0":3,"dal0":11,"gui4":1,"gui5":0})"},
      {GuildDALC::doSearchGuild("owls"), R"({"act0":4,"dal0":11,"gui7":"owls"})"},
      {GuildDALC::doSearchGuild("owls", 1, 30, 2, 0, ""),
       R"({"act0":4,"dal0":11,"gui13":[1,30],"gui38":"","gui39":2,"gui40":0,"gui7":"owls"})"},
      {GuildDALC::doSavePermissions({1}, {1, 2}, {}),
       R"({"act0":10,"dal0":11,"gui20":[1],"gui21":[1,2],"gui22":[]})"},
      {GuildDALC::doSaveAnnouncement("hi"), R"({"act0":16,"dal0":11,"gui30":"hi","gui42":1})"},
      {GuildDALC::doSaveRecruitmentStars(true, 2),
       R"({"act0":16,"dal0":11,"gui40":true,"gui41":2,"gui42":2})"},
      {GuildDALC::doUpgradeGuildBuilding(3, 4, 2147483647),
       R"({"act0":18,"dal0":11,"gui33":3,"gui34":2147483647,"gui35":4})"},
      {GuildDALC::doBuyGuildStoreItem(3, 2, item, price),
       R"({"act0":23,"bun06":{"ite1":6,"ite2":11,"ite3":5},"dal0":11,"gui33":3,"gui44":2,)"
       R"("ite0":{"ite1":4,"ite2":11,"ite3":1}})"},
      {GuildDALC::doBoostContribute(1, 2.5), R"({"act0":31,"dal0":11,"gui57":1,"gui58":2.5})"},
      {GuildRaidDALC::doGiveHoldpointLoot(1, 2), R"({"act0":10,"dal0":20,"ghc03":2,"ghl02":1})"},
      {GuildRaidDALC::doGetCanLootHoldpoint(2), R"({"act0":11,"dal0":20,"ghl02":2})"},
      {GuildRaidDALC::doSummonRaid(6), R"({"act0":0,"dal0":20,"guz02":6})"},

      {ChatDALC::doPrivateMessage("hi", 9), R"({"act0":2,"cha0":9,"chat0":"hi","dal0":5})"},
      {ChatDALC::doMute(9, 60, 1, "log"),
       R"({"act0":7,"cha0":9,"cha53":60,"cha56":1,"chat4":"log","dal0":5})"},
      {ChatDALC::doLoadOneToOneMessages(1, 9, "Ann"),
       R"({"act0":12,"cha0":1,"dal0":5,"fre1":"Ann","mes02":9})"},
      {FriendDALC::doFriendOnline(42), R"({"act0":14,"dal0":6,"fre0":[42]})"},
      {FriendDALC::doCheckFriendsAchievements(), R"({"act0":13,"dal0":6})"},
      {FriendDALC::doSendGift(0, true), R"({"act0":10,"dal0":6,"fre0":0,"fre5":true})"},
      {MailDALC::doGuildInvite(9007199254740993, false),
       R"({"act0":6,"dal0":18,"gui24":false,"mes05":9007199254740993})"},

      {EventDALC::doEventEnter(10, 0), R"({"act0":1,"dal0":21,"eve1":10})"},
      {EventDALC::doEventEnter(10, 3), R"({"act0":1,"dal0":21,"dd0":3,"eve1":10})"},
      {EventDALC::doEventBattle(8, 0), R"({"act0":4,"dal0":21,"eve1":8,"eve16":0})"},
      {EventDALC::doEventBattle(1), R"({"act0":4,"dal0":21,"eve1":1})"},
      {EventDALC::doEventSaveTeam(8, 2, {}), R"({"act0":7,"dal0":21,"eve1":8,"tea0":2,"tea2":[]})"},
      {EventDALC::doEventCustomAction(EventActionRemoveCooldown(8, 5)),
       R"({"act0":8,"dal0":21,"eve1":8,"eve20":0,"pet3":5})"},
      {PvPDALC::doQueueEnter(), R"({"act0":0,"dal0":10})"},
      {BattlefieldDALC::doRemoveCooldown(1, 2, 3),
       R"({"act0":11,"baf09":1,"dal0":27,"pet0":2,"pet3":3})"},
      {LeaderboardDALC::doGetLeaderboard(8, 2, 9),
       R"({"act0":2,"cha0":9,"dal0":7,"eve1":8,"eve2":2})"},
      {GvGDALC::doEventLoot(4), R"({"act0":5,"dal0":12,"gvg0":4})"},
      {PvEDALC::doEventEnter({1, 2}), R"({"act0":0,"cha12":[1,2],"dal0":14})"},
      {FvFDALC::doEventEnter({}, 3), R"({"act0":4,"cha12":[],"dal0":15,"fvf6":3})"},
      {GvEDALC::doEventGuildRank(4), R"({"act0":3,"dal0":16,"gve0":4})"},

      {AdminDALC::login("5f4d"), R"({"act0":1,"adm0":"***","dal0":4})"},
      {AdminDALC::uploadXML({}), R"({"act0":2,"dal0":4,"xml3":[]})"},
      {AdminDALC::disableBattles(true), R"({"act0":6,"bat38":true,"dal0":4})"},
      {AdminDALC::createMailTemplate({.type = 1, .subject = "Hi", .text = "all"}),
       R"({"act0":12,"dal0":4,"mes01":"Hi","mes03":"all","mes14":1,"mes19":0})"},
      {AdminDALC::sendMailFromTemplate(9007199254740993, "p7", {}),
       R"({"act0":13,"dal0":4,"ite4":[],"mes02":["p7"],"mes17":9007199254740993})"},
  };
  // The elements of a braced list are evaluated from first to last, so sent[i] belongs to
  // cases[i]. If a call sent nothing or sent twice, the pairs would shift; this assertion ends the
  // test before that and keeps the index inside both lists.
  ASSERT_EQ(sent.size(), std::size(cases));
  for (std::size_t i = 0; i < sent.size(); ++i) EXPECT_EQ(sent[i].dump(), cases[i].expected);
}

TEST_F(Requests, DoNotInsertDummies) {
  EXPECT_EQ(AdminDALC::doInsertDummysForEvent(8, 1, 100, 0, 50), 1);

  EXPECT_TRUE(sent.empty());
}

// An orphaned request is one that couldn't be sent.
TEST_F(Requests, AreReportedInFullIfOrphaned) {
  // The report is a request of its own, with dal0 1 and act0 7. The lost request goes under orp0
  // with its fields intact, and its DALC, here 8, into dal1, because the message itself doesn't
  // contain it.
  const ServerObject orphan = message(PetDALC::TRAIN.code).setInteger(EsConstants::PET_UID, 70);

  GameDALC::orphanRequest(ServerPlugin::PET_DALC, orphan);

  EXPECT_EQ(sent.at(0).dump(), R"({"act0":7,"dal0":1,"dal1":8,"orp0":{"act0":14,"pet3":70}})");
}

// A move in a battle may have the same code as a report.
TEST_F(Requests, AreReportedIfOrphanedInBattle) {
  // The action code alone must not count as the mark of a report, or this move would be dropped
  // like the report in the next test. The DALC it was meant for makes the difference.
  GameDALC::logOrphanBattleRequest(message(GameDALC::ORPHAN_REQUEST.code));

  EXPECT_EQ(sent.at(0).getInteger(EsConstants::ORPHAN_DALC), ServerPlugin::BATTLE_PLUGIN);
}

TEST_F(Requests, AreNotReportedIfTheyWereReportsThemselves) {
  // Reporting a lost report would create another one that can be lost, and so on for as long as
  // sending fails.
  GameDALC::orphanRequest(ServerPlugin::GAME_DALC, message(GameDALC::ORPHAN_REQUEST.code));

  EXPECT_TRUE(sent.empty());
}

TEST_F(Requests, ForNextJobWaitForAnswerToPreviousOne) {
  JobDALC::getNextJob();
  JobDALC::getNextJob();
  EXPECT_EQ(sent.size(), 1u);

  // The reply contains no job: its action code is enough to end the wait, so the next call sends
  // the second request.
  JobDALC::parse(message(JobDALC::NEXT_JOB.code));
  JobDALC::getNextJob();

  EXPECT_EQ(sent.size(), 2u);
}

std::string uncompressed(const ServerObject::Bytes& packed) {
  // zlib doesn't grow the buffer, so a text of more than 1000 bytes would fail the check for Z_OK.
  // The variable size goes in as the capacity and comes back as the length of the text, to which
  // the string is then cut.
  std::string text(1000, 0);
  uLongf size = text.size();
  auto* to = reinterpret_cast<Bytef*>(text.data());
  EXPECT_EQ(uncompress(to, &size, packed.data(), packed.size()), Z_OK);
  text.resize(size);
  return text;
}

TEST_F(Requests, ContainUploadedDocumentsAsCompressedXml) {
  pugi::xml_document document;
  // The single quotes become double ones in the expected text, so the element is written anew from
  // the parsed tree. The umlauts check that UTF-8 survives writing and compression.
  document.load_string("<pets><pet name='Mößbäck'/></pets>");

  AdminDALC::uploadXML({{"PetBook.xml", document.document_element()}});

  const ServerObject file = sent.at(0).getObjects(EsConstants::XML_BATCH).at(0);
  EXPECT_EQ(file.getString(EsConstants::XML_NAME), "PetBook.xml");
  EXPECT_EQ(uncompressed(file.getBytes(EsConstants::XML_DATA)),
            "<pets><pet name=\"Mößbäck\"/></pets>");
}

TEST_F(Requests, ToResetZoneContainDateOfNextReset) {
  constexpr std::int64_t now = 1'500'000'000'000, day = 24 * 60 * 60 * 1000;
  // Sets the date from which the reset is reckoned, so the result doesn't depend on the clock of
  // the machine.
  ServerPlugin::setDate(now, "1.0");

  CharacterDALC::doResetZone({2, elementWithId(0)});  // can be reset every 24.5 hours

  // Only whole hours count: 24.5 becomes 24, so the stamp is 1500000000000 + 86400000 =
  // 1500086400000.
  EXPECT_EQ(sent.at(0).getString(EsConstants::ZONE_RESET_STAMP), std::to_string(now + day));
}

class LoginRequests : public Requests {
 protected:
  // These values return in the expected texts: u1 as use3, r as cha50 and the token, masked, as
  // use4. The requests take them from AppInfo, so init() has to come before the first call.
  LoginRequests() {
    Launch launch;
    launch.platform = AppInfo::PLATFORM_STANDALONE;
    launch.userID = "u1";
    launch.userToken = "t";
    launch.referID = "r";
    AppInfo::init(launch);
  }
};

// Players of the standalone page log in with their account at the social network, whose code is 5.
TEST_F(LoginRequests, IdentifyPlayerByAccountOfPlatform) {
  CharacterDALC::doLoginPlatform();

  EXPECT_EQ(
      sent.at(0).dump(),
      R"({"act0":1,"cha50":"r","cha51":"","dal0":2,"use2":5,"use3":"u1","use4":"***","use6":0})");
}

TEST_F(LoginRequests, ContainAdvertisingIdOfPhone) {
  constexpr bool optout = false;
  CharacterDALC::doLoginPlatform("ad", optout);

  EXPECT_EQ(sent.at(0).getString(EsConstants::CHARACTER_ADVERTISING_ID), "ad");
  EXPECT_FALSE(sent.at(0).getBoolean(EsConstants::CHARACTER_ADVERTISING_OPTOUT));
}

TEST_F(LoginRequests, ContainEmailAndPasswordHash) {
  // The second argument is sent as it is, so callers have to hash the password first; doCreate, in
  // contrast, does so itself.
  CharacterDALC::doLoginEmail("a@b.test", "hash");

  EXPECT_EQ(sent.at(0).dump(), R"({"act0":2,"cha2":"***","cha3":"a@b.test","cha51":"","dal0":2,)"
                               R"("use2":3,"use3":"u1","use4":"***","use6":0})");
  // The dump shows *** for this field, so its value needs a check of its own.
  EXPECT_EQ(sent.at(0).getString(EsConstants::CHARACTER_PASSWORD), "hash");
}

TEST_F(LoginRequests, HashPasswordOfNewAccount) {
  CharacterDALC::doCreate("a@b.test", "secret", "staff");

  EXPECT_EQ(sent.at(0).getString(EsConstants::CHARACTER_PASSWORD),
            ServerPlugin::generateHash("secret"));
  EXPECT_EQ(sent.at(0).getString(EsConstants::ADMIN_PASSWORD), "staff");
}

TEST_F(LoginRequests, ToSelectCharacterContainBothAccounts) {
  // The account passed here goes into the lin fields, and the one from the launch into the use
  // fields. In them, use2 is 3, as in doLoginEmail, while doLoginPlatform sends 5 for the same
  // launch.
  CharacterDALC::doSelectPlatform("u2", "t2", AppInfo::PLATFORM_FACEBOOK, 9);

  EXPECT_EQ(sent.at(0).dump(), R"({"act0":16,"cha0":9,"dal0":2,"lin0":5,"lin1":"u2","lin3":"***",)"
                               R"("use2":3,"use3":"u1","use4":"***","use6":0})");
}

TEST_F(Requests, ToSaveSettingsContainSpeedAsMultiplier) {
  const auto player = make<Character>(7, "Rowan");
  const struct {
    double duration;  // factor for the length of each animation
    int speed;
  } cases[] = {{1, 1}, {0.33, 3}, {1.0 / 3, 3}, {0.025, 40}};
  // The speed is the reciprocal of the duration as a whole number: 1 / 0.33 is about 3.03 and is
  // sent as 3, and 1 / 0.025 gives 40.
  for (const auto& [duration, speed] : cases) {
    player->setBattleSpeed(duration);
    CharacterDALC::doSaveConfig(*player);
    EXPECT_EQ(sent.back().getInteger(EsConstants::CHARACTER_BATTLE_SPEED), speed);
  }
}

TEST_F(Requests, ToSaveSettingsContainChatSettings) {
  const auto player = make<Character>(7, "Rowan");
  // The two switches get opposite values, so mixing up their keys would fail the test.
  player->setGlobalChatEnabled(true);
  player->setFriendRequestsEnabled(false);
  player->setChatChannel(2);

  CharacterDALC::doSaveConfig(*player);

  EXPECT_TRUE(sent.at(0).getBoolean(EsConstants::CHARACTER_GLOBAL_CHAT_ENABLED));
  EXPECT_FALSE(sent.at(0).getBoolean(EsConstants::CHARACTER_FRIEND_REQUESTS_ENABLED));
  EXPECT_EQ(sent.at(0).getInteger(EsConstants::CHARACTER_CHAT_CHANNEL), 2);
}

// Receives the reply to a request. Returns the names of the events that the game dispatches.
std::vector<std::string> eventsOfReplyTo(const DALCAction& request) {
  // The request knows the number of its DALC, which leads to the object that parses its replies.
  // That DALC has to be registered, since the result is dereferenced.
  DataAccess& access = *DataAccess::find(request.dalc);
  std::vector<std::string> events;
  // Declared after events, so it is deleted first and takes along the subscription, whose function
  // refers to events.
  const Ref<Dispatcher> listener = make<Dispatcher>();
  access.on(request, listener, [&](DALCEvent& event) { events.push_back(event.type.text()); });

  access.parse(message(request.code));
  return events;
}

TEST(Replies, DispatchEventOfTheirRequest) {
  EXPECT_EQ(eventsOfReplyTo(GameDALC::ENTER_BATTLE), std::vector<std::string>{"ENTER_BATTLE"});
  EXPECT_EQ(eventsOfReplyTo(JobDALC::NEXT_JOB), std::vector<std::string>{"NEXT_JOB"});
}

// These events have names of their own.
TEST(Replies, DispatchEventWithOtherNameThanRequest) {
  const struct {
    const DALCAction& request;
    std::string event;
  } cases[] = {{CharacterDALC::SEND_ERROR_REPORT, "SEND_CLIENT_ERROR"},
               {FriendDALC::SEND_GIFT, "SENT_GIFTS"},
               {FriendDALC::CHECK_FRIENDS_ACHIEVEMENT, "CHECK_FRIEND_ACHIEVEMENTS"},
               {PetDALC::SHARD_FUSE, "FUSION"},
               {GuildDALC::SEARCH_GUILD, "LOAD_GUILDLIST"},
               {GuildRaidDALC::GET_CAN_LOOT_HOLDPOINT, "GUILD_CAN_LOOT_HOLDPOINT"}};
  for (const auto& [request, event] : cases)
    EXPECT_EQ(eventsOfReplyTo(request), std::vector{event});
}

// Screens have to show errors too.
TEST(Replies, WithErrorsReachListeners) {
  const Ref<Dispatcher> listener = make<Dispatcher>();
  int error = 0;
  // Failed replies go through the same listeners as good ones, so a handler has to look at error()
  // before it relies on the content.
  FriendDALC::on(FriendDALC::SEND_GIFT, listener, [&](DALCEvent& event) { error = event.error(); });

  FriendDALC::parse(message(FriendDALC::SEND_GIFT.code)
                        .setInteger(EsConstants::ACTION_ERROR, ErrorCode::NOT_IN_A_GUILD));

  EXPECT_EQ(error, ErrorCode::NOT_IN_A_GUILD);
}

// Plays a player who may log in after updates have arrived. An update that finds no listener is
// kept; logIn() adds the listener and then asks for the kept ones. Whatever the listener receives
// is appended to seen_.
class Achievements : public testing::Test {
 protected:
  // Handles a push from the server.
  void receiveProgress(int progress) {
    const auto update = ServerObject()
                            .setInteger(EsConstants::ACHIEVEMENT_ID, 1)
                            .setInteger(EsConstants::ACHIEVEMENT_PROGRESS, progress);
    AchievementDALC::parse(message(AchievementDALC::UPDATE_ACHIEVEMENT.code)
                               .setObjects(EsConstants::ACHIEVEMENTS_UPDATED, {update}));
  }

  void logIn() {
    AchievementDALC::on(AchievementDALCEvent::UPDATE_ACHIEVEMENT, player_,
                        [this](DALCEvent& event) {
                          for (const ServerObject& update :
                               event.esob.getObjects(EsConstants::ACHIEVEMENTS_UPDATED))
                            seen_.push_back(update.getInteger(EsConstants::ACHIEVEMENT_PROGRESS));
                        });
    // Has to follow the subscription, because the kept updates are dispatched here and need a
    // listener by then.
    AchievementDALC::checkPending();
  }

  std::vector<int> seen_;  // the progress that the player was told about

 private:
  const Ref<Dispatcher> player_ = make<Dispatcher>();
};

TEST_F(Achievements, ReachedBeforeLoginWaitForPlayer) {
  // Nobody listens yet, so 5 and 6 are kept. logIn() delivers both in this order, the second
  // checkPending() adds nothing, and 7 arrives directly.
  receiveProgress(5);
  receiveProgress(6);

  logIn();
  AchievementDALC::checkPending();  // nothing is left
  receiveProgress(7);

  EXPECT_EQ(seen_, (std::vector{5, 6, 7}));
}

TEST_F(Achievements, OfPreviousPlayerAreForgotten) {
  receiveProgress(5);
  // Drops the kept 5, which would otherwise be shown to whoever logs in next.
  PlayerSession::end();

  logIn();

  EXPECT_TRUE(seen_.empty());
}

// Records what it is asked to do. On entry, it remembers the challenge and waits for one
// EVENT_ENTER; the answer makes it step down as current processor and add the challenge to
// entered.
class Processor : public EventProcessor {
 public:
  void enterEvent(const Occurrence&, int challengeID) override {
    challenge = challengeID;
    EventDALC::once(EventDALCEvent::EVENT_ENTER, this, &Processor::onEntered);
  }
  void showEventLeaderboard(const Occurrence&, const EventPlayerInfo& standing) override {
    shown = standing;
  }
  void onEntered() {
    // This may release the last reference to the processor. The next line can still read challenge
    // because a dispatch keeps the listening object alive until its handler returns.
    EventDALC::setEventProcessor(nullptr);
    entered.push_back(challenge);
  }

  int challenge = 0;
  // Static, because the tests never hold the processors that the factory creates, and these may be
  // gone before the result is checked.
  static inline std::vector<int> entered;
  static inline std::optional<EventPlayerInfo> shown;
};

class EventProcessors : public testing::Test {
 protected:
  EventProcessors() {
    Processor::entered.clear();
    // The type of an event selects its factory. Just the arena gets one here, which leaves other
    // types without a processor.
    EventDALC::processors[EventRef::EVENT_TYPE_ARENA] = [] {
      return Ref<EventProcessor>(make<Processor>());
    };
  }
  ~EventProcessors() override { EventDALC::processors.clear(); }

  static EventDALC::Occurrence eventOf(int type) {
    return std::make_shared<const EventInfoRef>(type, pugi::xml_node());
  }
  // The answer doesn't say which entry it belongs to, so it goes to whichever processor is
  // listening.
  static void answer() { EventDALC::parse(message(EventDALC::EVENT_ENTER.code)); }

  const EventDALC::Occurrence arena_ = eventOf(EventRef::EVENT_TYPE_ARENA);
};

TEST_F(EventProcessors, HandleOnlyAnswerToLatestEntry) {
  // The second entry replaces the processor of the first, together with its subscription. So the
  // first answer records 2, and the second finds nobody listening, since that processor has
  // stepped down.
  EventDALC::handleEnter(arena_, 1);
  EventDALC::handleEnter(arena_, 2);

  answer();
  answer();

  EXPECT_EQ(Processor::entered, std::vector{2});
}

TEST_F(EventProcessors, IgnoreAnswerAfterEntryToEventWithoutProcessor) {
  EventDALC::handleEnter(arena_, 1);
  // This type has no factory, but the entry still has to drop the waiting arena processor;
  // otherwise the answer would add 1 to the list.
  EventDALC::handleEnter(eventOf(EventRef::EVENT_TYPE_BATTLEFIELD), 2);

  answer();

  EXPECT_TRUE(Processor::entered.empty());
}

TEST_F(EventProcessors, ShowLeaderboardWithStandingOfPlayer) {
  // Needs no answer from the server: the processor receives the standing within this call.
  EventDALC::handleShowLeaderboard(arena_, {.rank = 3});

  ASSERT_TRUE(Processor::shown);
  EXPECT_EQ(Processor::shown->rank, 3);
}

}  // namespace
