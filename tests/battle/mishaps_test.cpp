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
  enum { STORY, HARD };                                                // difficulties
  enum { MOSSBACK = 1, CINDERCUB = 2, GLIMMOTH = 4, DRIBBLEFIN = 8 };  // uids of the team
  static constexpr int NODE = 2;         // on the first isle, where most tests fight
  static constexpr int STARS = 1;        // that the player has at this node
  static constexpr int NEXT_LEVEL = 10;  // that Dribblefin reaches with the next victory

  void SetUp() override {
    setTeam({MOSSBACK, CINDERCUB, GLIMMOTH, DRIBBLEFIN});
    bringToNextLevel(DRIBBLEFIN);
    game.account("veteran").state()[CHARACTER_ZONES][0][ZONE_STARS][NODE] = STARS;
    game.login("veteran");
  }

  // These functions change the player's account. Call them before the log-in.
  void setTeam(const std::vector<int>& uids) {
    game.account("veteran").state()[CHARACTER_TEAMS][0][TEAM_PET_UIDS] = uids;
  }
  // Lets a pet reach the NEXT_LEVEL, and learn a skill, with the next victory.
  void bringToNextLevel(int uid) {
    game.account("veteran").state()[CHARACTER_PETS][uid - 1].update(
        {{PET_LEVEL, NEXT_LEVEL - 1}, {PET_EXP, 1690}});
  }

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

  // Starts a battle at once, without the team editor and without using energy.
  void startBattle(int node = NODE, int zone = 1, int difficulty = STORY) {
    tellServer("fight veteran " + std::to_string(zone) + " " + std::to_string(difficulty) + " " +
               std::to_string(node));
  }
  // Opens the team editor for a node of the first isle.
  void chooseTeam(int node = NODE) {
    const std::string button = "node" + std::to_string(node) + "/battleBtn";
    if (!game.has("RevampedZoneWindow")) play({"click storyBtn", "click zone1/hitbox"});
    play({"scroll RevampedZoneWindow " + button, "click " + button, "expect fightIcon"});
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
  // Presses the button of the message that the connection is lost.
  void reconnect() {
    game.click("\"Reconnect\"");
    game.until("MenuScreen");
    game.wait(3000);
    DialogManager::clearDialogs();
  }
};

// Victories

TEST_F(WholeBattle, VictoryBringsStarsLevelsAndRewards) {
  const Json before = holdings();
  chooseTeam();

  game.click("fightIcon");
  game.click("autoPlayBtn");
  leaveVictory();

  game.expect("RevampedZoneWindow/node2");
  const Json after = holdings();
  constexpr int bestStars = 3;
  EXPECT_EQ(after["stars"], before["stars"].get<int>() + bestStars - STARS);
  EXPECT_EQ(after["pets"][std::to_string(DRIBBLEFIN)]["level"], NEXT_LEVEL);
  for (const char* grown : {"gold", "battlePoints", "items", "zones"})
    EXPECT_NE(after[grown], before[grown]) << grown;
  game.audit();
}

TEST_F(WholeBattle, EveryNewSkillIsAnnouncedDespiteQuickClicks) {
  const std::vector<int> team{5, 6, 7, 8};
  setTeam(team);
  for (int pet : team) bringToNextLevel(pet);
  game.restart();
  game.login("veteran");
  startBattle(1);
  game.click("autoPlayBtn");
  game.until("RevampedPetSkillUnlockWindow");
  game.wait(3000);

  // The first click closes the announcement. The second one is meant for it, too, but hits the
  // button below, which would leave the victory window.
  const Point next = game.find("nextBtn").toGlobal({});
  for (int announced = 1; announced < std::ssize(team); ++announced) {
    game.click("RevampedPetSkillUnlockWindow/closeBtn");
    game.click(next);
    game.wait(1000);
    ASSERT_TRUE(game.has("RevampedPetSkillUnlockWindow")) << announced;
  }
}

TEST_F(WholeBattle, VictoriesMatchServer) {
  constexpr int boss = 10;
  startBattle(boss);
  game.click("autoPlayBtn");
  game.until("nextBtn");
  game.wait(1000);
  game.audit();

  game.login("veteran");
  constexpr int node = 7, secondIsle = 2;
  startBattle(node, secondIsle);  // earns fewer stars than the player already has
  game.click("autoPlayBtn");
  game.until("nextBtn");
  game.wait(1000);
  game.audit();
}

TEST_F(WholeBattle, QuitBattleMatchesServer) {
  startBattle(1);

  game.click("ability0");
  game.wait(9000);
  game.click("quitBtn");
  game.click("supportBtn");
  game.click("yesBtn");

  game.until("nextBtn");
  game.wait(1000);
  game.audit();
}

TEST_F(WholeBattle, RevivalMatchesServer) {
  startBattle(6, 2, HARD);

  game.click("autoPlayBtn");
  game.until("acceptBtn");
  game.click("acceptBtn");
  game.wait(3000);
  game.click("autoPlayBtn");

  game.until("nextBtn");
  game.wait(1000);
  game.audit();
}

TEST_F(WholeBattle, FirstVictoryOnNewDifficultyMatchesServer) {
  game.account("veteran").state()[CHARACTER_ZONES].erase(HARD);  // the first isle's record for HARD
  game.restart();
  game.login("veteran");

  startBattle(1, 1, HARD);

  game.click("autoPlayBtn");
  game.until("nextBtn");
  game.wait(1000);
  game.audit();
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
  void fight(int node) {
    chooseTeam(node);
    game.click("fightIcon");
    game.click("autoPlayBtn");
  }
};

TEST_F(UnwonNodes, RewardsAreKeptAfterNewLogIn) {
  constexpr int reward = 80;  // gold for winning either of the nodes
  const int gold = player().gold(), exp = player().getPet(CINDERCUB)->exp();
  for (int node : {4, 5}) {
    fight(node);
    leaveVictory();
    game.check();
  }

  game.audit();
  game.login("veteran");

  EXPECT_EQ(player().gold(), gold + 2 * reward);
  EXPECT_GT(player().getPet(CINDERCUB)->exp(), exp);
  EXPECT_GE(player().zones()->getZoneData(1, STORY)->getStarsForNode(5), 1);
}

TEST_F(UnwonNodes, VictoryCountsOnceWheneverConnectionDrops) {
  fight(4);
  tellServer("drop");  // during the first turn
  reconnect();
  EXPECT_EQ(winsInGame(4), 0);

  fight(4);
  ASSERT_TRUE(game.waitFor(600'000, [this] { return winsOnServer(4) == 1; }));
  ASSERT_FALSE(game.has("RevampedVictoryWindow"));
  tellServer("drop");  // while the game still shows the last attack
  reconnect();
  EXPECT_EQ(winsInGame(4), 1);

  fight(4);
  game.until("RevampedVictoryWindow");
  tellServer("drop");
  reconnect();
  EXPECT_EQ(winsInGame(4), 2);
  game.audit();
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
  game.click("own1/hitbox");
  game.click("ability0");  // asks for a target, because an own pet is marked
  game.expect("BattlePetSelectWindow");

  tellServer("silence on");
  game.click("foe0/hitbox");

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

// The answer to the first click takes a second, and the game ignores all clicks until then. The
// server sends one message for each move.
TEST_F(WholeBattle, ServerPlaysOneTurnDespiteImpatientClicks) {
  startBattle();
  const Point skill = game.aim("ability0"), autoPlay = game.aim("autoPlayBtn");
  game.wait(5000);
  int answers = 0;
  const auto listener = make<Object>();
  ServerPlugin::engine().on(event::pluginMessage, listener.get(), [&](PluginMessageEvent& event) {
    if (event.roomLevel) ++answers;  // a message of the battle
  });

  tellServer("lag 1000");
  for (int i = 0; i < 4; ++i) game.click(autoPlay);  // on, off, on, off
  game.click(skill);
  game.wait(20'000);
  EXPECT_EQ(answers, 1);

  game.click("ability0");
  game.wait(1500);
  EXPECT_EQ(answers, 2) << "the player must be able to go on";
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
  void restoreHost() {
    AppInfo::init(usual);
    host.close();
    game.live = false;
  }

  asio::ip::tcp::acceptor host{Network::context(), {asio::ip::address_v4::loopback(), 0}};
  const Launch usual = AppInfo::launch();
};

// A battle waits a minute for its background. Messages from the server don't prolong this time.
TEST_F(SilentHost, EndsBattleDespiteChatMessages) {
  Client& staff = game.as("staff");
  startBattle();
  game.expect("TransitionScreen/percTxt", "0%");

  constexpr int pause = 7;  // seconds between two messages
  for (int seconds = 0; seconds <= 60; seconds += pause) {
    staff.ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "Line " + std::to_string(seconds)}});
    Loop::step(pause * 1000);
  }

  game.expect("RevampedDialogWindow", "disconnected");
}

TEST_F(SilentHost, MissingFilesAreRequestedAgainAfterReconnect) {
  startBattle();
  game.expect("TransitionScreen/percTxt", "0%");
  Loop::step(60'000);
  game.expect("RevampedDialogWindow", "disconnected");

  restoreHost();
  reconnect();
  game.unseenFlaws();  // forgets the reports about failed downloads
  startBattle();

  game.until("ability0");
  game.check();
}

// Experience and diamonds

TEST_F(WholeBattle, ExperienceIsKeptWhenItsDistributionIsRejected) {
  const Json before = holdings();
  chooseTeam();
  game.click("fightIcon");
  refuseNext(game.server(), PetDALC::USE_EXP, ErrorCode::BATTLE_RESTRICTIONS);

  game.click("autoPlayBtn");
  game.until("RevampedDialogWindow");
  game.click("RevampedDialogWindow/closeBtn");
  game.expect("VictoryPetTile");
  leaveVictory();

  const Json after = holdings();
  EXPECT_EQ(after["pets"], before["pets"]);
  EXPECT_GT(after["experience"], before["experience"]);
  game.audit();
}

// The pets rise when the server has answered the request that the victory window sends.
TEST_F(WholeBattle, PetsReachNewLevelsEvenIfVictoryWindowClosesImmediately) {
  startBattle();
  game.click("autoPlayBtn");
  game.until("RevampedVictoryWindow");

  dynamic_cast<GameSprite&>(game.find("RevampedVictoryWindow")).doBack();
  game.untilGone("BattleScreen");

  EXPECT_EQ(player().getPet(DRIBBLEFIN)->level(), NEXT_LEVEL);
  game.audit();
}

TEST_F(WholeBattle, ReviveOfferSurvivesVisitToShop) {
  constexpr int tooFew = 3;  // a revival costs more diamonds
  game.account("veteran").state()[CHARACTER_CREDITS] = tooFew;
  player().setCredits(tooFew);  // the game doesn't know of the change on the server
  startBattle(6, 2, HARD);
  game.click("autoPlayBtn");
  game.until("acceptBtn");

  game.click("acceptBtn");
  game.click("yesBtn");
  game.click("RevampedShopPopup/closeBtn");

  game.click("cancelBtn");
  game.click("RevampedDefeatWindow/nextBtn");
  game.untilGone("BattleScreen");
  EXPECT_EQ(player().credits(), tooFew);
  game.check();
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
  std::vector<int> objects;
  for (int i = 0; i < 5; ++i) {
    startBattle();
    game.click("autoPlayBtn");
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
