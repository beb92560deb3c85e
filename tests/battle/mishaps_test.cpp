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
#include "tests/PlayTest.h"
#include "ui/assets/AssetLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"

using namespace EsConstants;

namespace {

using Json = localserver::Json;

struct WholeBattle : PlayTest {
  enum { STORY, HARD };           // difficulties
  static constexpr int NODE = 2;  // on the first isle, where most tests fight

  // Starts with a team that is about to level up, and with only one star at the node.
  void SetUp() override {
    Json& account = game.account("veteran").state();
    setTeam({1, 2, 4, 8});
    bringToNextLevel(8);
    account[CHARACTER_ZONES][0][ZONE_STARS][NODE] = 1;
    game.login("veteran");
  }

  // These functions change the player's account. Call them before the log-in.
  void setTeam(const std::vector<int>& uids) {
    game.account("veteran").state()[CHARACTER_TEAMS][0][TEAM_PET_UIDS] = uids;
  }
  // Lets a pet reach level 10, and learn a skill, after the next victory.
  void bringToNextLevel(int uid) {
    game.account("veteran").state()[CHARACTER_PETS][uid - 1].update(
        {{PET_LEVEL, 9}, {PET_EXP, 1690}});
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
    play({"until RevampedVictoryWindow", "wait 3000"});
    while (game.has("RevampedPetSkillUnlockWindow"))
      play({"click RevampedPetSkillUnlockWindow/closeBtn", "wait 1000"});
    play({"click nextBtn", "until gone BattleScreen", "wait 2000"});
  }
  void reconnect() {
    game.click("\"Reconnect\"");
    game.until("MenuScreen");
    game.wait(3000);
    DialogManager::clearDialogs();
  }
};

// Victories

TEST_F(WholeBattle, CostsEnergyAndSavesBetterStarsAndNewSkill) {
  const Json before = holdings();
  const int energy = player().energy();
  chooseTeam();

  play({"click fightIcon", "click ability0"});
  EXPECT_EQ(player().energy(), energy - 3);

  play({"click autoPlayBtn", "until RevampedPetSkillUnlockWindow"});
  leaveVictory();
  EXPECT_TRUE(game.has("node2")) << "the player must return to the isle";
  game.check();

  const Json after = holdings();
  EXPECT_EQ(after["stars"], before["stars"].get<int>() + 3 - 1);
  EXPECT_EQ(after["pets"]["8"]["level"], 10);
  for (const char* grown : {"gold", "battlePoints", "items", "zones"})
    EXPECT_NE(after[grown], before[grown]);
  game.audit();
}

TEST_F(WholeBattle, EveryNewSkillIsAnnouncedDespiteQuickClicks) {
  const std::vector<int> team{5, 6, 7, 8};
  setTeam(team);
  for (int pet : team) bringToNextLevel(pet);
  game.restart();
  game.login("veteran");
  startBattle(1);
  play({"click autoPlayBtn", "until RevampedPetSkillUnlockWindow", "wait 3000"});

  const Point next = game.find("nextBtn").toGlobal({});
  for (int announced = 1; announced < std::ssize(team); ++announced) {
    game.click("RevampedPetSkillUnlockWindow/closeBtn");
    game.click(next);
    game.wait(1000);
    ASSERT_TRUE(game.has("RevampedPetSkillUnlockWindow")) << announced;
  }
}

struct Outcomes : WholeBattle {
  // Leaves the result window, logs in again, and expects that nothing has changed.
  void expectSameAfterNewLogIn() {
    play({"until nextBtn", "wait 1000"});
    game.audit();
    game.login("veteran");
  }
};

TEST_F(Outcomes, MatchServerAfterVictories) {
  startBattle(10);
  game.click("autoPlayBtn");
  expectSameAfterNewLogIn();

  startBattle(7, 2);  // earns fewer stars than before
  game.click("autoPlayBtn");
  expectSameAfterNewLogIn();
}

TEST_F(Outcomes, MatchServerAfterQuitting) {
  startBattle(1);

  play({"click ability0", "wait 9000", "click quitBtn", "click supportBtn", "click yesBtn"});

  expectSameAfterNewLogIn();
}

TEST_F(Outcomes, MatchServerAfterRevival) {
  startBattle(6, 2, HARD);

  play({"click autoPlayBtn", "until acceptBtn", "click acceptBtn", "wait 3000",
        "click autoPlayBtn"});

  expectSameAfterNewLogIn();
}

TEST_F(Outcomes, MatchServerOnDifficultyThatPlayerHasNeverOpened) {
  constexpr int unused = 7;
  game.account("veteran").state()[CHARACTER_ZONES][1][ZONE_DIFFICULTY] = unused;
  game.restart();
  game.login("veteran");

  startBattle(1, 1, HARD);
  game.click("autoPlayBtn");

  expectSameAfterNewLogIn();
}

TEST_F(WholeBattle, GoNowKeepsVictoryWindowOpen) {
  startBattle();
  play({"click autoPlayBtn", "until RevampedVictoryWindow"});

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
    play({"click fightIcon", "click autoPlayBtn"});
  }
};

TEST_F(UnwonNodes, RewardsAreKeptAfterNewLogIn) {
  constexpr int reward = 80;
  const int gold = player().gold(), exp = player().getPet(2)->exp();
  for (int node : {4, 5}) {
    fight(node);
    leaveVictory();
    game.check();
  }

  game.audit();
  game.login("veteran");

  EXPECT_EQ(player().gold(), gold + 2 * reward);
  EXPECT_GT(player().getPet(2)->exp(), exp);
  EXPECT_GE(player().zones()->getZoneData(1, STORY)->getStarsForNode(5), 1);
}

TEST_F(UnwonNodes, LostConnectionNeitherLosesNorDuplicatesVictory) {
  const auto expectWinsAfterCut = [&](int count) {
    tellServer("drop");
    reconnect();
    EXPECT_EQ(winsInGame(4), count);
    game.check();
    game.audit();
    game.login("veteran");
  };

  fight(4);
  expectWinsAfterCut(0);  // disconnects during the first turn

  fight(4);
  for (int i = 0; i < 5000 && winsOnServer(4) == 0; ++i) game.wait(100);
  ASSERT_FALSE(game.has("RevampedVictoryWindow"));
  expectWinsAfterCut(1);  // disconnects while the last attack is shown

  fight(4);
  game.until("RevampedVictoryWindow");
  expectWinsAfterCut(2);
}

// Lost connections and silent servers

// A stage of the battle at which the connection drops or the server stops answering.
struct Mishap {
  const char* name;
  std::vector<std::string> before;  // commands that lead to this stage
  std::vector<std::string> after;   // what the player does while the server is silent
  int wins;                         // wins that the server has recorded before the failure
};

enum class Failure { CUT, SILENCE };

void PrintTo(const Mishap& mishap, std::ostream* out) { *out << mishap.name; }

class BattleMishaps : public WholeBattle,
                      public testing::WithParamInterface<std::tuple<Mishap, Failure>> {};

TEST_P(BattleMishaps, OfferReconnectAndCountWinOnce) {
  const auto& [mishap, failure] = GetParam();
  const int before = winsInGame();
  chooseTeam();
  play(mishap.before);
  // The server records the win before the game shows the results.
  for (int i = 0; i < 1000 && winsOnServer() < before + mishap.wins; ++i) game.wait(100);

  if (failure == Failure::CUT) {
    tellServer("drop");
  } else {
    tellServer("silence on");
    play(mishap.after);
  }
  game.until("RevampedDialogWindow", "disconnected");
  game.wait(5000);
  for (const char* left : {"BattleScreen", "nextBtn", "TransitionScreen"})
    EXPECT_FALSE(game.has(left)) << left;

  tellServer("silence off");
  reconnect();
  EXPECT_EQ(winsInGame(), before + mishap.wins);
  startBattle();
  game.click("autoPlayBtn");
  leaveVictory();
  EXPECT_EQ(winsInGame(), before + mishap.wins + 1) << "the next battle must count, too";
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

std::string nameOf(const testing::TestParamInfo<std::tuple<Mishap, Failure>>& info) {
  const auto& [mishap, failure] = info.param;
  return std::string(failure == Failure::CUT ? "CutAt" : "SilentAt") + mishap.name;
}

INSTANTIATE_TEST_SUITE_P(, BattleMishaps,
                         testing::Combine(testing::ValuesIn(mishaps),
                                          testing::Values(Failure::CUT, Failure::SILENCE)),
                         nameOf);

TEST_F(WholeBattle, AutoPlayRequestIsSentOnceOnSlowConnection) {
  chooseTeam();
  game.click("fightIcon");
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
  for (const DALCAction& request :
       {DALCAction(CharacterDALC::SET_TEAM_PETS), DALCAction(GameDALC::NODE_BATTLE)}) {
    if (!game.has("fightIcon")) game.click("node2/battleBtn");
    refuseNext(game.server(), request, ErrorCode::BATTLE_RESTRICTIONS);

    game.click("fightIcon");

    dismiss("restrictions");
    EXPECT_FALSE(game.has("BattleScreen"));
    EXPECT_FALSE(game.has("LoadingWindow"));
  }

  if (!game.has("fightIcon")) game.click("node2/battleBtn");
  game.click("fightIcon");
  game.until("ability0");
}

TEST_F(WholeBattle, UnansweredBattleRequestEndsSession) {
  for (const char* then : {"wait 61000", "server drop"}) {
    SCOPED_TRACE(then);
    chooseTeam();
    tellServer("silence on");

    play({"click fightIcon", "expect LoadingWindow", then,
          "expect RevampedDialogWindow disconnected"});

    EXPECT_FALSE(game.has("fightIcon"));
    tellServer("silence off");
    game.restart();
    game.login("veteran");
  }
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
  }
  void restoreHost() {
    AppInfo::init(usual);
    host.close();
    game.live = false;
  }

  asio::ip::tcp::acceptor host{Network::context(), {asio::ip::address_v4::loopback(), 0}};
  const Launch usual = AppInfo::launch();
};

TEST_F(SilentHost, EndsBattleDespiteChatMessagesButNotTheNextOne) {
  Client& staff = game.as("staff");
  // Start other downloads first, so that the battle's background times out later.
  for (int i = 0; i < 12; ++i) AssetLoader::getDisplayAsset("ahead" + std::to_string(i) + ".png");
  startBattle();
  for (int i = 0; i < 10 && !game.has("RevampedDialogWindow"); ++i) {
    game.expect("TransitionScreen/percTxt", "0%");
    staff.ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "Line " + std::to_string(i)}});
    Loop::step(7000);
  }
  game.expect("RevampedDialogWindow", "disconnected");

  // After reconnecting, the game must request the missing files again.
  restoreHost();
  reconnect();
  game.unseenFlaws();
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

  play({"click autoPlayBtn", "until RevampedDialogWindow", "click RevampedDialogWindow/closeBtn",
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
  constexpr int tooFew = 3;
  game.account("veteran").state()[CHARACTER_CREDITS] = tooFew;
  player().setCredits(tooFew);
  startBattle(6, 2, HARD);
  play({"click autoPlayBtn", "until acceptBtn"});

  play({"click acceptBtn", "click yesBtn", "expect RevampedShopPopup"});

  play({"click RevampedShopPopup/closeBtn", "click cancelBtn", "click RevampedDefeatWindow/nextBtn",
        "until gone BattleScreen"});
  EXPECT_EQ(player().credits(), tooFew);
  game.check();
}

// Leaving the game

// This key is next to the one for screenshots, so players may press it by mistake.
TEST_F(WholeBattle, LogOutKeyOnlyPausesBattle) {
  startBattle();
  play({"until ability0", "wait 1000"});  // the skills slide in

  play({"key F9", "expect RevampedOptionsWindow"});
  play({"key F9", "until gone RevampedOptionsWindow"});

  play({"expect BattleScreen", "check"});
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
