#include <asio/ip/tcp.hpp>

#include "dalcs/PetDALC.h"
#include "model/app/AppInfo.h"
#include "model/job/JobBook.h"
#include "model/pet/PetData.h"
#include "model/zone/Zones.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Census.h"
#include "tests/PlayTest.h"
#include "ui/assets/AssetLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"

// Plays whole battles on the local server, with failures at every stage.

namespace {

using Json = localserver::Json;

struct WholeBattle : PlayTest {
  // Starts with a team that is about to level up, and with only one star at the second node.
  void SetUp() override {
    play({"server set veteran cha31/0/tea2 [1,2,4,8]", "server set veteran cha12/7/pet1 9",
          "server set veteran cha12/7/pet2 1690", "server set veteran cha13/0/zon7/2 1",
          "login veteran"});
  }

  Json holdings() const { return Json::parse(game.holdings()).unflatten(); }
  // Returns how often the player has won this node on the first isle.
  static int winsInGame(int node = 2) {
    return player().zones()->getZoneData(1, 0)->getNodeCompleteCount(node);
  }
  int winsOnServer(int node = 2) {
    const Json& wins = game.account("veteran").saved().at("cha13")[0].at("zon3");
    return node < std::ssize(wins) ? wins[node].get<int>() : 0;
  }

  void chooseTeam(int node = 2) {
    const std::string button = "node" + std::to_string(node) + "/battleBtn";
    if (!game.has("RevampedZoneWindow")) play({"click storyBtn", "click zone1/hitbox"});
    play({"scroll RevampedZoneWindow " + button, "click " + button, "expect fightIcon"});
  }
  void leaveVictory() {
    play({"until RevampedVictoryWindow", "wait 3000"});
    while (game.has("RevampedPetSkillUnlockWindow"))
      play({"click RevampedPetSkillUnlockWindow/closeBtn", "wait 1000"});
    play({"click nextBtn", "until gone BattleScreen", "wait 2000"});
  }
};

TEST_F(WholeBattle, BetterStarsAndNewSkillAreSaved) {
  const Json before = holdings();
  const int energy = player().energy();
  chooseTeam();
  play({"click fightIcon", "click ability0"});
  EXPECT_EQ(player().energy(), energy - 3);
  play({"click autoPlayBtn", "until RevampedPetSkillUnlockWindow"});
  leaveVictory();
  EXPECT_TRUE(game.has("node2"));
  game.check();

  const Json after = holdings();
  EXPECT_EQ(after["stars"], before["stars"].get<int>() + 2);
  EXPECT_EQ(after["pets"]["8"]["level"], 10);
  for (const char* grown : {"gold", "battlePoints", "items", "zones"})
    EXPECT_NE(after[grown], before[grown]);
  game.audit();
}

TEST_F(WholeBattle, EveryNewSkillIsAnnouncedDespiteQuickClicks) {
  play({"server set veteran cha31/0/tea2 [5,6,7,8]"});
  for (const std::string pet : {"4", "5", "6", "7"})
    play({"server set veteran cha12/" + pet + "/pet1 9",
          "server set veteran cha12/" + pet + "/pet2 1695"});
  play({"restart", "login veteran", "server fight veteran 1 0 1", "click autoPlayBtn",
        "until RevampedPetSkillUnlockWindow", "wait 3000"});
  const Point next = game.find("nextBtn").toGlobal({});
  for (int told = 1; told < 4; ++told) {
    game.click("RevampedPetSkillUnlockWindow/closeBtn");
    game.click(next);
    game.wait(1000);
    ASSERT_TRUE(game.has("RevampedPetSkillUnlockWindow")) << told;
  }
}

TEST_F(WholeBattle, PlayerRecordMatchesServerAfterEveryOutcome) {
  const std::vector<std::string> battles[] = {
      {"server fight veteran 1 0 10", "click autoPlayBtn"},
      {"server fight veteran 1 0 1", "click ability0", "wait 9000", "click quitBtn",
       "click supportBtn", "click yesBtn"},
      {"server fight veteran 2 1 6", "click autoPlayBtn", "until acceptBtn", "click acceptBtn",
       "wait 3000", "click autoPlayBtn"},
      {"server fight veteran 2 0 7", "click autoPlayBtn"},  // earns fewer stars than before
      // The player has never played this difficulty or opened its window.
      {"server set veteran cha13/1/zon4 7", "restart", "login veteran",
       "server fight veteran 1 1 1", "click autoPlayBtn"}};
  for (const auto& steps : battles) {
    SCOPED_TRACE(steps[0]);
    play(steps);
    play({"until nextBtn", "wait 1000", "audit", "login veteran"});
  }
}

TEST_F(WholeBattle, GoNowKeepsVictoryWindowOpen) {
  play({"server fight veteran 1 0 2", "click autoPlayBtn", "until RevampedVictoryWindow"});
  JobRef::navigator(*JobBook::lookup(1));
  game.expect("RevampedDialogWindow", "Leave the battle");
  EXPECT_TRUE(game.has("RevampedVictoryWindow"));
}

// The player has won only the first three nodes of the first isle.
struct UnwonNodes : WholeBattle {
  void SetUp() override {
    play({"server set veteran cha13/0/zon3 [0,1,1,1]",
          "server set veteran cha13/0/zon7 [-1,3,3,3]"});
    WholeBattle::SetUp();
  }
};

TEST_F(UnwonNodes, RewardsAreKeptAfterNewLogIn) {
  const int gold = player().gold(), exp = player().getPet(2)->exp();
  for (int node : {4, 5}) {
    chooseTeam(node);
    play({"click fightIcon", "click autoPlayBtn"});
    leaveVictory();
    game.check();
  }
  play({"audit", "login veteran"});
  EXPECT_EQ(player().gold(), gold + 2 * 80);
  EXPECT_GT(player().getPet(2)->exp(), exp);
  EXPECT_GE(player().zones()->getZoneData(1, 0)->getStarsForNode(5), 1);
}

TEST_F(UnwonNodes, LostConnectionNeitherLosesNorDuplicatesVictory) {
  const auto fight = [&] {
    chooseTeam(4);
    play({"click fightIcon", "click autoPlayBtn"});
  };
  const auto expectWinsAfterCut = [&](int count) {
    play({"server drop", "click \"Reconnect\"", "until MenuScreen", "wait 3000"});
    DialogManager::clearDialogs();
    EXPECT_EQ(winsInGame(4), count);
    play({"check", "audit", "login veteran"});
  };
  fight();  // disconnects during the first turn
  expectWinsAfterCut(0);

  fight();  // disconnects while the last attack is shown
  for (int i = 0; i < 5000 && winsOnServer(4) == 0; ++i) game.wait(100);
  ASSERT_FALSE(game.has("RevampedVictoryWindow"));
  expectWinsAfterCut(1);

  fight();
  game.until("RevampedVictoryWindow");
  expectWinsAfterCut(2);
}

// A stage of the battle at which the connection drops or the server stops answering.
struct Mishap {
  const char* name;
  std::vector<std::string> before, after;  // commands before and after the failure
  int wins;                                // wins recorded by the server before the failure
};

void PrintTo(const Mishap& mishap, std::ostream* out) { *out << mishap.name; }

class BattleMishaps : public WholeBattle,
                      public testing::WithParamInterface<std::tuple<Mishap, bool>> {};

TEST_P(BattleMishaps, OfferReconnectAndCountWinOnce) {
  const auto& [mishap, cut] = GetParam();
  const int before = winsInGame();
  chooseTeam();
  play(mishap.before);
  // The server records the win before the game shows the results.
  for (int i = 0; i < 1000 && winsOnServer() < before + mishap.wins; ++i) game.wait(100);
  play({cut ? "server drop" : "server silence on"});
  if (!cut) play(mishap.after);
  game.until("RevampedDialogWindow", "disconnected");
  game.wait(5000);
  EXPECT_FALSE(game.has("BattleScreen") || game.has("nextBtn") || game.has("TransitionScreen"));

  play({"server silence off", "click \"Reconnect\"", "until storyBtn", "wait 3000"});
  DialogManager::clearDialogs();
  EXPECT_EQ(winsInGame(), before + mishap.wins);
  play({"server fight veteran 1 0 2", "click autoPlayBtn"});
  leaveVictory();
  EXPECT_EQ(winsInGame(), before + mishap.wins + 1);
  game.check();
}

constexpr const char *FIGHT = "click fightIcon", *TURN = "until BattleNotification Turn!",
                     *ATTACK = "click ability0";

const Mishap mishaps[] = {
    {"Wipe", {FIGHT, "wait 300"}, {TURN, ATTACK}, 0},
    {"Choice",
     {FIGHT, TURN, "click own1/hitbox", ATTACK, "expect BattlePetSelectWindow"},
     {"click foe0/hitbox"},
     0},
    {"Attack", {FIGHT, TURN, ATTACK, "wait 800"}, {TURN, ATTACK}, 0},
    {"AutoPlay", {FIGHT, TURN, "wait 2000"}, {"click autoPlayBtn"}, 0},
    {"Results", {FIGHT, "click autoPlayBtn"}, {}, 1}};

INSTANTIATE_TEST_SUITE_P(, BattleMishaps,
                         testing::Combine(testing::ValuesIn(mishaps), testing::Bool()),
                         [](const auto& info) {
                           return std::string(std::get<1>(info.param) ? "CutAt" : "SilentAt") +
                                  std::get<0>(info.param).name;
                         });

TEST_F(WholeBattle, AutoPlayRequestIsSentOnceOnSlowConnection) {
  chooseTeam();
  game.click("fightIcon");
  const Point skill = game.aim("ability0"), autoPlay = game.aim("autoPlayBtn");
  game.wait(5000);
  int answers = 0;
  const auto listener = make<Object>();
  ServerPlugin::engine().on(event::pluginMessage, listener.get(),
                            [&](PluginMessageEvent& event) { answers += event.roomLevel; });
  play({"server lag 1000"});
  for (int i = 0; i < 4; ++i) game.click(autoPlay);  // on, off, on, off
  game.click(skill);
  game.wait(20'000);
  EXPECT_EQ(answers, 1);
  game.click("ability0");
  game.wait(1500);
  EXPECT_EQ(answers, 2);
}

TEST_F(WholeBattle, RejectedBattleCanBeRequestedAgain) {
  chooseTeam();
  for (const char* request : {"2 22", "1 1"}) {
    if (!game.has("fightIcon")) game.click("node2/battleBtn");
    play({std::string("server refuse 29 ") + request});
    game.click("fightIcon");
    dismiss("restrictions");
    EXPECT_FALSE(game.has("BattleScreen") || game.has("LoadingWindow"));
  }
  if (!game.has("fightIcon")) game.click("node2/battleBtn");
  game.click("fightIcon");
  game.until("ability0");
}

TEST_F(WholeBattle, UnansweredBattleRequestEndsSession) {
  for (const char* then : {"wait 61000", "server drop"}) {
    chooseTeam();
    play({"server silence on", "click fightIcon", "expect LoadingWindow", then,
          "expect RevampedDialogWindow disconnected"});
    EXPECT_FALSE(game.has("fightIcon"));
    play({"server silence off", "restart", "login veteran"});
  }
}

TEST_F(WholeBattle, HangingDownloadsTimeOutDespiteChatMessages) {
  asio::ip::tcp::acceptor silent(Network::context(), {asio::ip::address_v4::loopback(), 0});
  const Launch usual = AppInfo::launch();
  Launch hanging = usual;
  hanging.contentUrl = "http://127.0.0.1:" + std::to_string(silent.local_endpoint().port()) + "/";
  play({"as staff enter"});
  AppInfo::init(hanging);
  AssetLoader::clearCache();
  // Start other downloads first, so that the battle's background times out later.
  for (int i = 0; i < 12; ++i) AssetLoader::getDisplayAsset("ahead" + std::to_string(i) + ".png");
  game.live = true;
  play({"server fight veteran 1 0 2"});
  for (int i = 0; i < 10 && !game.has("RevampedDialogWindow"); ++i) {
    game.expect("TransitionScreen/percTxt", "0%");
    play({R"(as staff ask 5 1 {"chat0": "Line )" + std::to_string(i) + R"("})"});
    Loop::step(7000);
  }
  game.expect("RevampedDialogWindow", "disconnected");

  // After reconnecting, the game must request the missing files again.
  AppInfo::init(usual);
  game.click("\"Reconnect\"");
  game.until("MenuScreen");
  silent.close();
  game.live = false;
  game.wait(3000);
  game.unseenFlaws();
  play({"server fight veteran 1 0 2", "until ability0", "check"});
}

TEST_F(WholeBattle, ExperienceIsKeptWhenItsDistributionIsRejected) {
  const Json before = holdings();
  chooseTeam();
  play({"click fightIcon", "server refuse 29 8 " + std::to_string(PetDALC::USE_EXP.code),
        "click autoPlayBtn", "until RevampedDialogWindow", "click RevampedDialogWindow/closeBtn",
        "expect VictoryPetTile"});
  leaveVictory();
  const Json after = holdings();
  EXPECT_EQ(after["pets"], before["pets"]);
  EXPECT_GT(after["experience"], before["experience"]);
  game.audit();
}

TEST_F(WholeBattle, PetsKeepNewLevelsIfWindowClosesImmediately) {
  chooseTeam();
  play({"click fightIcon", "click autoPlayBtn", "until RevampedVictoryWindow"});
  dynamic_cast<GameSprite&>(game.find("RevampedVictoryWindow")).doBack();
  game.untilGone("BattleScreen");
  EXPECT_EQ(player().getPet(8)->level(), 10);
  game.audit();
}

TEST_F(WholeBattle, DiamondsCanBeBoughtDuringReviveOffer) {
  game.account("veteran").state()["cha9"] = 3;
  player().setCredits(3);
  play({"server fight veteran 2 1 6", "click autoPlayBtn", "until acceptBtn", "click acceptBtn",
        "click yesBtn", "expect RevampedShopPopup", "click RevampedShopPopup/closeBtn",
        "click cancelBtn", "click RevampedDefeatWindow/nextBtn", "until gone BattleScreen"});
  EXPECT_EQ(player().credits(), 3);
  game.check();
}

// This key is next to the one for screenshots, so players may press it by mistake.
TEST_F(WholeBattle, LogOutKeyOnlyPausesBattle) {
  play({"server fight veteran 1 0 2", "until ability0",
        "wait 1000",  // the skills slide in
        "key F9", "expect RevampedOptionsWindow", "key F9", "until gone RevampedOptionsWindow",
        "expect BattleScreen", "check"});
}

TEST_F(WholeBattle, LogOutDuringBattleAllowsNewLogIn) {
  play({"server fight veteran 1 0 2", "click ability0"});
  MenuScreen::current()->doLogout();
  game.until("CharacterLoginWindow");
  game.login("veteran");
  EXPECT_FALSE(game.has("BattleScreen"));
  game.click("storyBtn");
  game.check();
}

TEST_F(WholeBattle, BattlesDoNotLeakObjects) {
  std::vector<int> objects;
  for (int i = 0; i < 5; ++i) {
    play({"server fight veteran 1 0 2", "click autoPlayBtn"});
    leaveVictory();
    game.wait(5000);
    DialogManager::clearDialogs();
    game.wait(1000);
    objects.push_back(watchedObjects());
  }
  // Pictures of new loot add a few objects, but a leaked battle would add several hundred.
  EXPECT_LT(objects[4], objects[2] + 20) << testing::PrintToString(objects);
}

}  // namespace
