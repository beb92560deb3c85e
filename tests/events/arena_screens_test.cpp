#include "dalcs/EventDALC.h"
#include "es/EsConstants.h"
#include "model/arena/ArenaVictoryData.h"
#include "model/pet/PetData.h"
#include "tests/PlayTest.h"
#include "ui/arena/ArenaVictoryWindow.h"
#include "ui/arena/OpponentSelectWindow.h"
#include "ui/dialog/DialogManager.h"

namespace {

const std::string CARD = "EventTile\"Arena of the Isles\"";

struct ArenaScreens : PlayTest {
  void enter() {
    tellServer("set veteran cha39 2");
    play({"login veteran", "click eventsBtn", "scroll strip " + CARD + "/enterBtn",
          "click " + CARD + "/enterBtn", "expect fightIcon"});
  }
  void chooseTeam() {
    for (const char* slot : {"slot1", "slot2", "slot3", "slot4"})
      play({std::string("drag roster/PetPortraitSmall#1 ") + slot});
    play({"click fightIcon", "expect OpponentSelectWindow"});
  }
  void win() {
    play({"click autoPlayBtn", "until RevampedVictoryWindow", "click nextBtn",
          "expect ArenaVictoryWindow"});
  }
  void beforeTheEnd() {
    tellServer("clock 2026-12-27 23:59:00");
    game.restart();
  }
};

TEST_F(ArenaScreens, CardShowsDifficultyAndPoints) {
  play({"login veteran"});
  const struct {
    int own, power;
    const char *difficulty, *points;
  } cases[] = {{1000, 800, "EASY", "2,700"},
               {1000, 801, "MEDIUM", "2,702"},
               {1000, 1199, "MEDIUM", "3,299"},
               {1000, 1200, "HARD", "3,300"},
               {0, 0, "EASY", "0"},
               {0, 1, "HARD", "2"}};
  for (const auto& [own, power, difficulty, points] : cases) {
    const auto card =
        make<OpponentSelectTeamPanel>(own, ArenaOpponentInfo{1, "Pip", {}, power}, 1.5);
    EXPECT_EQ(card->child<TextField>("difficultyTxt").text(), difficulty) << power;
    EXPECT_EQ(card->child<TextField>("pointsTxt").text(), std::string("POINTS: ") + points);
  }
}

TEST_F(ArenaScreens, GuildArenaVictoryShowsGuildStanding) {
  play({"login veteran"});
  for (const bool ofGuilds : {true, false}) {
    ServerObject result = ServerObject()
                              .setInteger(EsConstants::EVENT_RANK, 3)
                              .setInteger(EsConstants::EVENT_POINTS, 500)
                              .setNumber(EsConstants::EVENT_MULTIPLIER, 1);
    if (ofGuilds) result.setInteger(EsConstants::EVENT_GUILD_POINTS, 9000);
    ArenaVictoryData victory(std::make_shared<ArenaPlayerInfo>(), nullptr);
    victory.updateNextValuesFromEsObject(result);
    DialogManager::showDialog(make<ArenaVictoryWindow>(victory));
    play({ofGuilds ? "expect EventLeaderboardTile Skywardens" : "expect EventLeaderboardTile Rowan",
          ofGuilds ? "expect pointsTxt 9,000" : "expect pointsTxt 500",
          "click ArenaVictoryWindow/nextBtn"});
  }
}

TEST_F(ArenaScreens, PlayNeedsOpponentsAndRejectionClosesWindow) {
  play({"login veteran"});
  const auto open = [](int opponents) {
    const auto arena = std::make_shared<ArenaPlayerInfo>();
    arena->opponents.resize(opponents);
    DialogManager::showDialog(make<OpponentSelectWindow>(
        EventInfoBook::getCurrentEventInfoRef(EventRef::EVENT_TYPE_ARENA), arena));
  };
  open(0);
  play({"greyed playBtn", "expect noOpponentsTxt", "check", "click OpponentSelectWindow/backBtn"});
  open(2);
  play({"gone OpponentSelectTeamPanel#3", "click playBtn", "gone OpponentSelectWindow"});
  dismiss("The Arena isn't open");
}

TEST_F(ArenaScreens, RejectedFightShowsErrorAndClosesWindow) {
  enter();
  chooseTeam();
  play({"server refuse 92 21 4", "click playBtn"});
  dismiss("short break");
  play({"gone OpponentSelectWindow", "click " + CARD + "/enterBtn", "expect fightIcon"});
}

TEST_F(ArenaScreens, RepeatedClicksOnSlowConnectionStartOneFight) {
  enter();
  chooseTeam();
  play(
      {"server lag 300", "click newMatchBtn", "click \"Yes\"", "expect newMatchBtn 5", "wait 500"});
  const std::string promised = text("OpponentSelectTeamPanel#1/pointsTxt");
  const Point button = game.aim("playBtn");
  for (int i = 0; i < 8; ++i) {
    game.click(button);
    game.wait(100);
  }
  play({"until ability0", "gone RevampedDialogWindow", "server lag 0"});
  win();
  play({"expect currentPointsTxt " + promised.substr(promised.find(' ') + 1), "audit"});
}

TEST_F(ArenaScreens, BattleThatNeverStartsOffersReconnect) {
  enter();
  chooseTeam();
  DataAccess::transport = [](const ServerObject&) {};
  game.click("playBtn");
  DataAccess::transport = ServerPlugin::send;
  EventDALC::parse(ServerObject().setInteger(EsConstants::ACTION_TYPE, 4));
  game.skip(61'000);
  game.expect("\"Reconnect\"");
}

TEST_F(ArenaScreens, RestCountdownContinuesWhileComputerSleeps) {
  enter();
  chooseTeam();
  play({"click playBtn", "until ability0", "restart"});
  enter();
  play({"click darkTab", "click roster/Voidmaw", "expect rechargeTxt TIME REMAINING", "skip 600000",
        "expect rechargeTxt TIME REMAINING: 9", "skip 600000",
        "expect rechargeTxt VOIDMAW IS READY", "greyed rechargeBtn",
        "click HeroCooldownWindow/closeBtn", "gone roster/lockIcon", "check"});
}

TEST_F(ArenaScreens, PetWhoseRestEndedDuringSleepIsFreedByClick) {
  enter();
  chooseTeam();
  play({"click playBtn", "until ability0", "restart"});
  enter();
  play({"click darkTab", "wait 3000", "skip 1200000", "click roster/Voidmaw",
        "expect rechargeTxt VOIDMAW IS READY", "click HeroCooldownWindow/closeBtn",
        "gone roster/lockIcon"});
}

TEST_F(ArenaScreens, ClickOnCardAfterBattleWorksOnSlowConnection) {
  enter();
  chooseTeam();
  play({"click playBtn", "until ability0"});
  win();
  play({"server lag 2000", "click ArenaVictoryWindow/nextBtn", "until gone BattleScreen",
        "click " + CARD + "/rewardsBtn", "until ArenaRewardsWindow"});
}

TEST_F(ArenaScreens, FightAfterEndOfRunIsRejectedWithMessage) {
  beforeTheEnd();
  enter();
  chooseTeam();
  play({"wait 61000", "expect OpponentSelectWindow", "skip 3600000", "click playBtn"});
  dismiss("isn't open");
  play({"gone OpponentSelectWindow", "check"});
}

TEST_F(ArenaScreens, BattleThatOutlastsItsRunCountsForThatRun) {
  beforeTheEnd();
  enter();
  chooseTeam();
  play({"click playBtn", "until ability0", "wait 70000"});
  win();
  play({"expect winStreakTxt WIN STREAK: 1", "click ArenaVictoryWindow/nextBtn",
        "until gone BattleScreen", "scroll strip " + CARD + "/enterBtn",
        "expect " + CARD + " Win Streak: 0", "expect " + CARD + " 0/1,000", "check"});
}

}  // namespace
