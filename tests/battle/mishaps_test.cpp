// Plays whole battles on the local server, with failures at every stage.

#include <asio/ip/tcp.hpp>

#include "dalcs/CharacterDALC.h"
#include "dalcs/ChatDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/PetDALC.h"
#include "es/EsConstants.h"
#include "model/app/AppInfo.h"
#include "model/error/ErrorCode.h"
#include "model/job/JobBook.h"
#include "model/pet/PetData.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Census.h"
#include "tests/SharedServer.h"
#include "ui/assets/AssetLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"

using namespace EsConstants;

namespace {

using Json = localserver::Json;

struct WholeBattle : SharedServer {
  enum Difficulty { STORY, HARD };
  enum { MOSSBACK = 1, CINDERCUB = 2, GLIMMOTH = 4, DRIBBLEFIN = 8 };  // uids of the team
  static constexpr int NODE = 2;         // on the first isle, where most tests fight
  static constexpr int STARS = 1;        // that the player has at this node
  static constexpr int NEXT_LEVEL = 10;  // that Dribblefin reaches with the next victory

  void SetUp() override {
    game.account("veteran").state()[CHARACTER_TEAMS][0][TEAM_PET_UIDS] = team;
    bringToNextLevel(DRIBBLEFIN);
    game.account("veteran").state()[CHARACTER_ZONES][0][ZONE_STARS][NODE] = STARS;
    // The player hasn't won any hard battle on the first isle.
    game.account("veteran").state()[CHARACTER_ZONES].erase(HARD);
    game.account("veteran").state()[CHARACTER_BATTLE_SPEED] = 3;  // saves time
    game.login("veteran");
  }

  // Lets a pet reach the NEXT_LEVEL, and learn a skill, with the next victory. Has no effect after
  // the log-in.
  void bringToNextLevel(int uid) {
    game.account("veteran").state()[CHARACTER_PETS][uid - 1].update(
        {{PET_LEVEL, NEXT_LEVEL - 1}, {PET_EXP, 1690}});
  }

  std::vector<int> team{MOSSBACK, CINDERCUB, GLIMMOTH, DRIBBLEFIN};

  Json holdings() const { return Json::parse(game.holdings()).unflatten(); }
  // Returns how often the player has won a node of the first isle.
  static int winsInGame(int node = NODE) {
    return player().zones()->getZoneData(1, STORY)->getNodeCompleteCount(node);
  }
  int winsOnServer(int node = NODE) {
    const Json& wins =
        game.account("veteran").saved().at(CHARACTER_ZONES)[0].at(ZONE_NODE_COMPLETES);
    return node < std::ssize(wins) ? wins[node].get<int>() : 0;
  }

  struct Place {
    int isle = 1;
    Difficulty difficulty = STORY;
    int node = NODE;
  };
  // Starts a battle at once, without the team editor and without using energy.
  void startBattle() { startBattle({}); }
  void startBattle(const Place& place) {
    tellServer("fight veteran " + std::to_string(place.isle) + " " +
               std::to_string(place.difficulty) + " " + std::to_string(place.node));
  }
  // Opens the team editor for a node of the first isle.
  void chooseTeam(int node = NODE) {
    const std::string button = "node" + std::to_string(node) + "/battleBtn";
    if (!game.has("RevampedZoneWindow")) play({"click storyBtn", "click zone1/hitbox"});
    play({"scroll RevampedZoneWindow " + button, "click " + button, "expect fightIcon"});
  }
  // Lets the computer play until the result window is open.
  void autoPlay() {
    game.click("autoPlayBtn");
    game.until("nextBtn");
    game.wait(1000);
  }
  // Pauses the battle and gives up. In the options of a battle, the support button quits.
  void quitBattle() {
    game.click("quitBtn");
    game.click("supportBtn");
    game.click("yesBtn");
    game.until("RevampedDefeatWindow");
  }
  // Closes the victory window before the pets appear in it, which is possible with the back key.
  void skipVictoryWindow() {
    dynamic_cast<GameSprite&>(game.find("RevampedVictoryWindow")).doBack();
  }
  void takeAllDiamonds() {
    game.account("veteran").state()[CHARACTER_CREDITS] = 0;  // on the server
    player().setCredits(0);                                  // in the game
  }
  // Plays until the team has lost, and the game offers to revive it for diamonds.
  void loseBattle() {
    startBattle({.isle = 2, .difficulty = HARD, .node = 6});
    game.click("autoPlayBtn");
    game.until("BattleRevivePopup");
  }
  void leaveVictory() {
    game.until("RevampedVictoryWindow");
    game.wait(3000);
    while (game.has("RevampedPetSkillUnlockWindow"))
      play({"click RevampedPetSkillUnlockWindow/closeBtn", "wait 1000"});
    game.click("nextBtn");
    game.untilGone("BattleScreen");
    game.wait(2000);
  }
  // Wins a battle, and closes everything that it leaves on the screen.
  void fightAndClean() {
    startBattle();
    game.click("autoPlayBtn");
    leaveVictory();
    game.wait(5000);
    DialogManager::clearDialogs();
  }
  void dropConnection() {
    tellServer("drop");
    reconnect();
  }
  // Presses the button of the message that the connection is lost.
  void reconnect() {
    game.click("\"Reconnect\"");
    game.until("MenuScreen");
    game.wait(3000);
    DialogManager::clearDialogs();
  }
};

// Victories

TEST_F(WholeBattle, VictoryBringsStarsAndRewards) {
  const Json before = holdings();
  chooseTeam();
  game.click("fightIcon");

  game.click("autoPlayBtn");
  leaveVictory();

  EXPECT_EQ(player().zones()->getZoneData(1, STORY)->getStarsForNode(NODE), 3);
  const Json after = holdings();
  for (const char* reward : {"gold", "battlePoints", "items"})
    EXPECT_NE(after[reward], before[reward]) << reward;
  expectServerAgrees();
}

// All pets of the team learn a skill with the next victory.
struct NewSkills : WholeBattle {
  void SetUp() override {
    team = {5, 6, 7, DRIBBLEFIN};
    for (int pet : team) bringToNextLevel(pet);
    WholeBattle::SetUp();
  }
  // Returns when a window announces the first skill. The victory window below can be closed then.
  void winBattle() {
    startBattle();
    game.click("autoPlayBtn");
    game.until("RevampedPetSkillUnlockWindow");
    game.wait(3000);
  }
};

// The second click of a double click hits the victory window below, and must not close it.
TEST_F(NewSkills, AreAllAnnouncedDespiteDoubleClick) {
  winBattle();
  const Point buttonBelow = game.find("RevampedVictoryWindow/nextBtn").toGlobal({});

  for (int announced = 1; announced < std::ssize(team); ++announced) {
    game.click("RevampedPetSkillUnlockWindow/closeBtn");
    game.click(buttonBelow);
    game.wait(1000);
    ASSERT_TRUE(game.has("RevampedPetSkillUnlockWindow")) << "after " << announced;
  }
}

TEST_F(WholeBattle, VictoryOverBossMatchesServer) {
  startBattle({.node = 10});

  autoPlay();

  expectServerAgrees();
}

// The player already has more stars at this node than the victory brings.
TEST_F(WholeBattle, VictoryWithFewerStarsMatchesServer) {
  startBattle({.isle = 2, .node = 7});

  autoPlay();

  expectServerAgrees();
}

TEST_F(WholeBattle, GameAndServerAgreeAfterQuitting) {
  startBattle();
  game.click("ability0");
  game.wait(9000);  // the enemies have their turns

  quitBattle();

  expectServerAgrees();
}

TEST_F(WholeBattle, LostTeamCanBeRevivedForDiamonds) {
  loseBattle();
  const int diamonds = player().credits();

  game.click("BattleRevivePopup/acceptBtn");
  game.click("autoPlayBtn");  // the battle goes on
  game.until("nextBtn");

  EXPECT_LT(player().credits(), diamonds);
  expectServerAgrees();
}

TEST_F(WholeBattle, ReviveOfferSurvivesVisitToShop) {
  loseBattle();
  takeAllDiamonds();

  game.click("BattleRevivePopup/acceptBtn");
  game.click("yesBtn");  // wants to buy diamonds
  game.click("RevampedShopPopup/closeBtn");

  game.expect("BattleRevivePopup");
  game.check();
}

// The player hasn't won any hard battle on the first isle yet.
TEST_F(WholeBattle, FirstHardVictoryMatchesServer) {
  startBattle({.difficulty = HARD, .node = 1});

  autoPlay();

  expectServerAgrees();
}

// The "Go now" button of a quest calls JobRef::navigator, which leads to the screen for the quest.
TEST_F(WholeBattle, GoNowKeepsVictoryWindowOpen) {
  startBattle();
  game.click("autoPlayBtn");
  game.until("RevampedVictoryWindow");

  JobRef::navigator(*JobBook::lookup(1));

  game.expect("RevampedDialogWindow", "Leave the battle");
  EXPECT_TRUE(game.has("RevampedVictoryWindow"));
}

// The player has won only the first three nodes of the first isle.
struct UnwonNodes : WholeBattle {
  void SetUp() override {
    game.account("veteran").state()[CHARACTER_ZONES][0].update(
        {{ZONE_NODE_COMPLETES, {0, 1, 1, 1}}, {ZONE_STARS, {-1, 3, 3, 3}}});
    WholeBattle::SetUp();
  }
  static constexpr int UNWON_NODE = 4;

  void fight(int node) {
    chooseTeam(node);
    game.click("fightIcon");
    game.click("autoPlayBtn");
  }
};

TEST_F(UnwonNodes, RewardsAreKeptAfterNewLogIn) {
  constexpr int reward = 80;  // gold for winning either of the nodes
  const int gold = player().gold(), exp = player().getPet(CINDERCUB)->exp();
  for (int node : {UNWON_NODE, UNWON_NODE + 1}) {
    fight(node);
    leaveVictory();
    game.check();
  }

  expectServerAgrees();
  game.login("veteran");

  EXPECT_EQ(player().gold(), gold + 2 * reward);
  EXPECT_GT(player().getPet(CINDERCUB)->exp(), exp);
  EXPECT_EQ(winsInGame(UNWON_NODE), 1);
  EXPECT_EQ(winsInGame(UNWON_NODE + 1), 1);
}

TEST_F(UnwonNodes, UnfinishedBattleDoesNotCountIfConnectionDrops) {
  fight(UNWON_NODE);

  dropConnection();

  EXPECT_EQ(winsInGame(UNWON_NODE), 0);
}

TEST_F(UnwonNodes, VictoryCountsIfConnectionDropsDuringLastAttack) {
  fight(UNWON_NODE);
  ASSERT_TRUE(game.waitFor(600'000, [this] { return winsOnServer(UNWON_NODE) == 1; }));
  ASSERT_FALSE(game.has("RevampedVictoryWindow")) << "the game is still showing the last attack";

  dropConnection();

  EXPECT_EQ(winsInGame(UNWON_NODE), 1);
}

TEST_F(UnwonNodes, VictoryCountsOnceIfConnectionDropsAfterwards) {
  fight(UNWON_NODE);
  game.until("RevampedVictoryWindow");

  dropConnection();

  EXPECT_EQ(winsInGame(UNWON_NODE), 1);
  expectServerAgrees();
}

// Lost connections and silent servers

// A battle at the node that is interrupted. If the server stays silent, the game gives up after a
// minute.
struct InterruptedBattle : WholeBattle {
  void SetUp() override {
    WholeBattle::SetUp();
    chooseTeam();
    game.click("fightIcon");
  }
  void expectOnlyOfferToReconnect() {
    game.until("RevampedDialogWindow", "disconnected");
    game.wait(5000);
    for (const char* left : {"BattleScreen", "nextBtn", "TransitionScreen"})
      EXPECT_FALSE(game.has(left)) << left;

    tellServer("silence off");
    reconnect();
    game.check();
  }
};

TEST_F(InterruptedBattle, EndsIfConnectionDropsDuringTransition) {
  game.wait(300);

  tellServer("drop");

  expectOnlyOfferToReconnect();
}

TEST_F(InterruptedBattle, EndsIfServerIgnoresSkill) {
  game.until("BattleNotification", "Turn!");

  tellServer("silence on");
  game.click("ability0");

  expectOnlyOfferToReconnect();
}

TEST_F(InterruptedBattle, EndsIfServerIgnoresAutoPlay) {
  game.until("BattleNotification", "Turn!");

  tellServer("silence on");
  game.click("autoPlayBtn");

  expectOnlyOfferToReconnect();
}

// The server records the victory before the game shows it.
TEST_F(InterruptedBattle, VictoryCountsIfServerIsSilentAfterwards) {
  const int wins = winsInGame();
  game.click("autoPlayBtn");
  ASSERT_TRUE(game.waitFor(600'000, [&] { return winsOnServer() == wins + 1; }));

  tellServer("silence on");

  expectOnlyOfferToReconnect();
  EXPECT_EQ(winsInGame(), wins + 1);
}

TEST_F(WholeBattle, RejectedBattleCanBeRequestedAgain) {
  chooseTeam();
  refuseNext(game.server(), GameDALC::NODE_BATTLE, ErrorCode::BATTLE_RESTRICTIONS);
  game.click("fightIcon");
  dismiss("restrictions");

  game.click("fightIcon");

  game.until("ability0");
}

// The game waits a minute for an answer.
TEST_F(WholeBattle, UnansweredBattleRequestEndsSession) {
  chooseTeam();
  tellServer("silence on");

  game.click("fightIcon");
  game.expect("LoadingWindow");
  game.wait(61'000);

  game.expect("RevampedDialogWindow", "disconnected");
  EXPECT_FALSE(game.has("fightIcon"));
}

// Lets the game download from a content host that accepts connections but never answers.
struct SilentHost : WholeBattle {
  void SetUp() override {
    WholeBattle::SetUp();
    Launch hanging = usual;
    hanging.contentUrl = "http://127.0.0.1:" + std::to_string(host.local_endpoint().port()) + "/";
    AppInfo::init(hanging);
    AssetLoader::clearCache();
    game.live = true;
    // Start other downloads first. Otherwise, that of the battle's background would fail before the
    // battle gives up.
    for (int i = 0; i < 12; ++i) AssetLoader::getDisplayAsset("ahead" + std::to_string(i) + ".png");
  }
  // Starts a battle, which waits a minute for its background.
  void waitInVainForBattle() {
    startBattle();
    game.expect("TransitionScreen/percTxt", "0%");
    Loop::step(60'000);
    game.expect("RevampedDialogWindow", "disconnected");
  }
  // Lets the pending downloads fail now. Otherwise, they would fail during the next test.
  void TearDown() override {
    restoreHost();
    game.skip(60'000);
    game.wait(1000);
    WholeBattle::TearDown();
  }
  void restoreHost() {
    AppInfo::init(usual);
    host.close();
    game.live = false;
  }
  void reconnectToWorkingHost() {
    restoreHost();
    reconnect();
    game.unseenFlaws();  // forgets the reports about failed downloads
  }

  asio::ip::tcp::acceptor host{Network::context(), {asio::ip::address_v4::loopback(), 0}};
  const Launch usual = AppInfo::launch();
};

// A battle waits a minute for its background. Chat messages don't prolong this time.
TEST_F(SilentHost, EndsBattleDespiteChatMessages) {
  Client& staff = game.as("staff");
  startBattle();
  game.expect("TransitionScreen/percTxt", "0%");

  constexpr int messages = 7;  // one every ten seconds
  for (int i = 0; i < messages; ++i) {
    staff.ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "Line " + std::to_string(i)}});
    Loop::step(10'000);
  }

  game.expect("RevampedDialogWindow", "disconnected");
}

TEST_F(SilentHost, DoesNotPreventBattleAfterReconnect) {
  waitInVainForBattle();

  reconnectToWorkingHost();
  startBattle();

  game.until("ability0");
  game.check();  // would report missing pictures
}

// Experience and diamonds

// After a victory, the game asks the server to share the experience among the pets.
TEST_F(WholeBattle, ExperienceIsKeptIfItCannotBeShared) {
  const Json before = holdings();
  refuseNext(game.server(), PetDALC::USE_EXP, ErrorCode::BATTLE_RESTRICTIONS);

  startBattle();
  game.click("autoPlayBtn");
  game.until("RevampedDialogWindow", "restrictions");  // reports the rejection
  game.click("RevampedDialogWindow/closeBtn");

  const Json after = holdings();
  EXPECT_EQ(after["pets"], before["pets"]);
  EXPECT_GT(after["experience"], before["experience"]);
  expectServerAgrees();
}

// The victory window shares the experience among the pets. This is enough for Dribblefin's next
// level.
TEST_F(WholeBattle, PetReachesNextLevelEvenIfVictoryWindowClosesAtOnce) {
  startBattle();
  game.click("autoPlayBtn");
  game.until("RevampedVictoryWindow");

  skipVictoryWindow();
  game.untilGone("BattleScreen");

  EXPECT_EQ(player().getPet(DRIBBLEFIN)->level(), NEXT_LEVEL);
  expectServerAgrees();
}

// Leaving the game

// This key is next to the one for screenshots, so players may press it by mistake.
TEST_F(WholeBattle, LogOutKeyOnlyPausesBattle) {
  startBattle();
  game.until("ability0");
  game.wait(1000);  // the skills slide in

  game.key("F9");
  game.expect("RevampedOptionsWindow");
  game.key("F9");
  game.untilGone("RevampedOptionsWindow");

  game.expect("BattleScreen");
  game.check();
}

TEST_F(WholeBattle, LogOutDuringBattleAllowsNewLogIn) {
  startBattle();
  game.click("ability0");

  MenuScreen::current()->doLogout();
  game.until("CharacterLoginWindow");
  game.login("veteran");

  EXPECT_FALSE(game.has("BattleScreen"));
  game.click("storyBtn");
  game.check();
}

TEST_F(WholeBattle, BattlesDoNotLeakObjects) {
  for (int i = 0; i < 2; ++i) fightAndClean();  // also loads art that stays in memory
  const int before = watchedObjects();

  fightAndClean();

  // Pictures of new loot add a few objects, but a leaked battle would add several hundred.
  EXPECT_LT(watchedObjects(), before + 50);
}

}  // namespace
