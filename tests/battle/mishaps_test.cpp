#include <asio/ip/tcp.hpp>
#include <gmock/gmock.h>

#include "dalcs/PetDALC.h"
#include "model/app/AppInfo.h"
#include "model/character/Character.h"
#include "model/pet/PetData.h"
#include "model/zone/Zones.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Census.h"
#include "runtime/core/Loop.h"
#include "runtime/net/Network.h"
#include "tools/Driver.h"
#include "tools/Script.h"
#include "ui/assets/AssetLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"

// Battles against the real rules of the local server, and what can go wrong on their way.

namespace {

using Json = localserver::Json;

// All that a battle may change, as the client has it.
Json record() {
  const Character& player = *Character::current();
  Json all = {{"gold", player.gold()},
              {"credits", player.credits()},
              {"bps", player.bps()},
              {"level", player.level()},
              {"bank", player.exp()},
              {"pieces", player.equipment().size()},
              {"stars", player.zones()->getStarCount()}};
  for (const auto& pet : player.pets())
    all["pets"][std::to_string(pet->uid())] = {pet->level(), pet->exp(), pet->skillSlots()};
  for (const auto& item : player.inventory().items())
    if (item->qty())
      all["items"][item->itemRef()->name() + std::to_string(item->itemType())] = item->qty();
  for (const auto& zone : player.zones()->zones()) {
    Json& entry = all["zones"][std::to_string(zone->zoneID() * 10 + zone->difficulty())];
    entry = {zone->completes(), zone->resetStamp()};
    for (int node = 1; node <= 10; ++node) entry.push_back(zone->getNodeCompleteCount(node));
  }
  return all;
}

struct BattleRoad : testing::Test {
  void SetUp() override {
    // A young team that is about to rise, and a node that lacks stars.
    run("server set veteran cha31/0/tea2 [1,2,4,8]");
    run("server set veteran cha12/7/pet1 9");
    run("server set veteran cha12/7/pet2 1690");
    game.login("veteran");
    Character::current()->zones()->getZoneData(1, 0)->setStarsForNode(2, 1);
    (*progress())["zon7"][2] = 1;
    game.server().accounts.save();
  }

  // The server's, in the story of the first zone.
  Json* progress() {
    for (Json& zone : game.account("veteran").state()["cha13"])
      if (zone["zon0"] == 1 && zone["zon4"] == 0) return &zone;
    return nullptr;
  }
  void run(const std::string& line) { Script(game).run(line); }
  int wins() { return Character::current()->zones()->getZoneData(1, 0)->getNodeCompleteCount(2); }

  void chooseTeam() {
    game.click("storyBtn");
    game.click("zone1/hitbox");
    game.scroll("RevampedZoneWindow", "node2/battleBtn");
    game.click("node2/battleBtn");
    game.expect("fightIcon");
  }
  void leaveVictory() {
    game.until("RevampedVictoryWindow");
    game.wait(3000);
    while (game.has("RevampedPetSkillUnlockWindow")) {
      game.click("RevampedPetSkillUnlockWindow/closeBtn");
      game.wait(1000);
    }
    game.click("nextBtn");
    game.untilGone("BattleScreen");
    game.wait(2000);
  }
  // What the server has, by a new log-in.
  Json serversRecord() {
    game.restart();
    game.login("veteran");
    return record();
  }

  Driver game;
};

TEST_F(BattleRoad, BetterStarsAndANewSkillAreKept) {
  const Json before = record();
  const int energy = Character::current()->energy();
  chooseTeam();
  game.click("fightIcon");
  game.click("ability0");
  EXPECT_EQ(Character::current()->energy(), energy - 3);
  game.click("autoPlayBtn");
  game.until("RevampedPetSkillUnlockWindow");
  leaveVictory();
  EXPECT_TRUE(game.has("node2"));
  game.check();

  const Json after = record();
  EXPECT_EQ(after["stars"], before["stars"].get<int>() + 2);
  EXPECT_EQ(after["pets"]["8"][0], 10);
  for (const char* grown : {"gold", "bps", "items", "zones"})
    EXPECT_NE(after[grown], before[grown]);
  EXPECT_EQ(Json::diff(serversRecord(), after), Json::array());
}

TEST_F(BattleRoad, EveryNewSkillIsToldToWhoIsInAHurry) {
  run("server set veteran cha31/0/tea2 [5,6,7,8]");
  for (const std::string pet : {"4", "5", "6", "7"}) {
    run("server set veteran cha12/" + pet + "/pet1 9");
    run("server set veteran cha12/" + pet + "/pet2 1695");
  }
  game.restart();
  game.login("veteran");
  for (const char* step : {"server fight veteran 1 0 1", "click autoPlayBtn",
                           "until RevampedPetSkillUnlockWindow", "wait 3000"})
    run(step);
  const Point next = game.find("nextBtn").toGlobal({});
  for (int told = 1; told < 4; ++told) {
    game.click("RevampedPetSkillUnlockWindow/closeBtn");
    game.click(next);
    game.wait(1000);
    ASSERT_TRUE(game.has("RevampedPetSkillUnlockWindow")) << told;
  }
}

TEST_F(BattleRoad, TheRecordIsTheServersAfterEveryKindOfEnd) {
  const std::vector<std::string> battles[] = {
      {"server fight veteran 1 0 10", "click autoPlayBtn"},
      {"server fight veteran 1 0 1", "click ability0", "wait 9000", "click quitBtn",
       "click supportBtn", "click yesBtn"},
      {"server fight veteran 2 1 6", "click autoPlayBtn", "until acceptBtn", "click acceptBtn",
       "wait 3000", "click autoPlayBtn"},
      {"server fight veteran 2 0 7", "click autoPlayBtn"}};  // fewer stars than before
  for (const auto& steps : battles) {
    SCOPED_TRACE(steps[0]);
    for (const std::string& step : steps) run(step);
    game.until("nextBtn");
    game.wait(1000);
    const Json shown = record();
    EXPECT_EQ(Json::diff(serversRecord(), shown), Json::array());
  }
}

// The connection is cut, or the server falls silent, at some moment of the road.
struct Mishap {
  const char* name;
  std::vector<const char*> before, after;  // around the moment
  int wins;                                // that the server has counted by then
};

void PrintTo(const Mishap& mishap, std::ostream* out) { *out << mishap.name; }

class BattleMishaps : public BattleRoad,
                      public testing::WithParamInterface<std::tuple<Mishap, bool>> {};

TEST_P(BattleMishaps, LeaveAWayOnAndCountAWinOnce) {
  const auto& [mishap, cut] = GetParam();
  const int before = wins();
  chooseTeam();
  for (const char* step : mishap.before) run(step);
  // A win: the last move is made, and its replay has yet to come to the results.
  for (int i = 0; i < 1000 && (*progress())["zon3"][2] < before + mishap.wins; ++i) game.wait(100);
  run(cut ? "server drop" : "server silence on");
  if (!cut)
    for (const char* step : mishap.after) run(step);
  game.until("RevampedDialogWindow", "disconnected");
  game.wait(5000);
  EXPECT_FALSE(game.has("BattleScreen") || game.has("nextBtn") || game.has("TransitionScreen"));

  run("server silence off");
  game.click("\"Reconnect\"");
  game.until("storyBtn");
  game.wait(3000);
  DialogManager::clearDialogs();
  EXPECT_EQ(wins(), before + mishap.wins);
  run("server fight veteran 1 0 2");
  game.click("autoPlayBtn");
  leaveVictory();
  EXPECT_EQ(wins(), before + mishap.wins + 1);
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

TEST_F(BattleRoad, ATurnLeftToTheServerIsPlayedOnceOverASlowLine) {
  chooseTeam();
  game.click("fightIcon");
  const Point skill = game.aim("ability0"), autoPlay = game.aim("autoPlayBtn");
  game.wait(5000);
  int answers = 0;
  const auto listener = make<Object>();
  ServerPlugin::engine().on(event::pluginMessage, listener.get(),
                            [&](PluginMessageEvent& event) { answers += event.roomLevel; });
  run("server lag 1000");
  for (int i = 0; i < 4; ++i) game.click(autoPlay);  // on, off, on, off
  game.click(skill);
  game.wait(20'000);
  EXPECT_EQ(answers, 1);
  game.click("ability0");
  game.wait(1500);
  EXPECT_EQ(answers, 2);
}

TEST_F(BattleRoad, ARefusedFightCanBeAskedForAgain) {
  chooseTeam();
  for (const char* request : {"2 22", "1 1"}) {
    if (!game.has("fightIcon")) game.click("node2/battleBtn");
    run(std::string("server refuse 29 ") + request);
    game.click("fightIcon");
    game.expect("RevampedDialogWindow", "restrictions");
    game.click("RevampedDialogWindow/closeBtn");
    game.gone("RevampedDialogWindow");
    EXPECT_FALSE(game.has("BattleScreen") || game.has("LoadingWindow"));
  }
  if (!game.has("fightIcon")) game.click("node2/battleBtn");
  game.click("fightIcon");
  game.until("ability0");
}

TEST_F(BattleRoad, AnUnansweredFightIsWaitedForAndThenEndsTheSessionAsACutOneDoes) {
  for (const char* then : {"wait 61000", "server drop"}) {
    chooseTeam();
    run("server silence on");
    game.click("fightIcon");
    game.expect("LoadingWindow");
    run(then);
    game.expect("RevampedDialogWindow", "disconnected");
    EXPECT_FALSE(game.has("fightIcon"));
    run("server silence off");
    game.restart();
    game.login("veteran");
  }
}

TEST_F(BattleRoad, AHangingContentHostEndsTheLoadingHoweverBusyTheChatIs) {
  asio::ip::tcp::acceptor silent(Network::context(), {asio::ip::address_v4::loopback(), 0});
  const Launch usual = AppInfo::launch();
  Launch hanging = usual;
  hanging.contentUrl = "http://127.0.0.1:" + std::to_string(silent.local_endpoint().port()) + "/";
  run("as staff enter");
  AppInfo::init(hanging);
  AssetLoader::clearCache();
  // The ground waits behind these, or it would be given up before the minute is over.
  for (int i = 0; i < 12; ++i) AssetLoader::getDisplayAsset("ahead" + std::to_string(i) + ".png");
  game.live = true;
  run("server fight veteran 1 0 2");
  for (int i = 0; i < 10 && !game.has("RevampedDialogWindow"); ++i) {
    game.expect("TransitionScreen/percTxt", "0%");
    run(R"(as staff ask 5 1 {"chat0": "Line )" + std::to_string(i) + R"("})");
    Loop::step(7000);
  }
  game.expect("RevampedDialogWindow", "disconnected");

  // What hung is neither in the way nor missing.
  AppInfo::init(usual);
  game.click("\"Reconnect\"");
  game.until("MenuScreen");
  silent.close();
  game.live = false;
  game.wait(3000);
  game.unseenFlaws();
  run("server fight veteran 1 0 2");
  game.until("ability0");
  game.check();
}

TEST_F(BattleRoad, ExperienceThatIsRefusedStaysInTheBank) {
  const Json before = record();
  run("server fight veteran 1 0 2");
  run("server refuse 29 8 " + std::to_string(PetDALC::USE_EXP.code));
  game.click("autoPlayBtn");
  game.until("RevampedDialogWindow");
  game.click("RevampedDialogWindow/closeBtn");
  game.expect("VictoryPetTile");
  leaveVictory();
  const Json after = record();
  EXPECT_EQ(after["pets"], before["pets"]);
  EXPECT_GT(after["bank"], before["bank"]);
  EXPECT_EQ(Json::diff(serversRecord(), after), Json::array());
}

TEST_F(BattleRoad, PetsKeepTheirLevelsWhenTheWindowClosesAtOnce) {
  run("server fight veteran 1 0 2");
  game.click("autoPlayBtn");
  game.until("RevampedVictoryWindow");
  dynamic_cast<GameSprite&>(game.find("RevampedVictoryWindow")).doBack();
  game.untilGone("BattleScreen");
  const Json shown = record();
  EXPECT_EQ(shown["pets"]["8"][0], 10);
  EXPECT_EQ(Json::diff(serversRecord(), shown), Json::array());
}

TEST_F(BattleRoad, GemsForAReviveCanBeBoughtWhileTheOfferWaits) {
  game.account("veteran").state()["cha9"] = 3;
  Character::current()->setCredits(3);
  for (const char* step :
       {"server fight veteran 2 1 6", "click autoPlayBtn", "until acceptBtn", "click acceptBtn",
        "click yesBtn", "expect RevampedShopPopup", "click RevampedShopPopup/closeBtn",
        "click cancelBtn", "click RevampedDefeatWindow/nextBtn", "until gone BattleScreen"})
    run(step);
  EXPECT_EQ(Character::current()->credits(), 3);
  game.check();
}

// It lies beside the one for a picture.
TEST_F(BattleRoad, TheKeyForTheLogOutOnlyPausesAFight) {
  run("server fight veteran 1 0 2");
  game.until("ability0");
  game.wait(1000);  // it slides in
  game.key("F9");
  game.expect("RevampedOptionsWindow");
  game.key("F9");
  game.untilGone("RevampedOptionsWindow");
  game.expect("BattleScreen");
  game.check();
}

TEST_F(BattleRoad, ALogOutInABattleLeadsToTheNextMainScreen) {
  run("server fight veteran 1 0 2");
  game.click("ability0");
  MenuScreen::current()->doLogout();
  game.until("CharacterLoginWindow");
  game.login("veteran");
  EXPECT_FALSE(game.has("BattleScreen"));
  game.click("storyBtn");
  game.check();
}

TEST_F(BattleRoad, BattlesLeaveNothingBehind) {
  std::vector<int> objects;
  for (int i = 0; i < 5; ++i) {
    run("server fight veteran 1 0 2");
    game.click("autoPlayBtn");
    leaveVictory();
    game.wait(5000);
    DialogManager::clearDialogs();
    game.wait(1000);
    objects.push_back(watchedObjects());
  }
  // Loot that was not seen before brings its picture. A battle has some hundred objects.
  EXPECT_LT(objects[4], objects[2] + 20) << testing::PrintToString(objects);
}

}  // namespace
