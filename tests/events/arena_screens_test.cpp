// Plays the arena.

#include "es/EsConstants.h"
#include "localserver/game/EventRun.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventRef.h"
#include "tests/events/EventGame.h"

using namespace EsConstants;

namespace {

constexpr int ARENA = EventRef::EVENT_TYPE_ARENA;
constexpr double SECOND = 1000, MINUTE = 60 * SECOND, HOUR = 60 * MINUTE;

const std::string NAME = "Arena of the Isles";

struct ArenaScreens : EventGame {
  // Opens the arena. Players choose their team there before they see any opponents.
  void enterArena() {
    tellServer("set veteran cha39 2");  // doubles the speed of battles
    openPage();
    clickOnCard(NAME, "enterBtn");
    game.expect("fightIcon");
  }
  void chooseTeam() {
    for (const char* slot : {"slot1", "slot2", "slot3", "slot4"})
      game.drag("roster/PetPortraitSmall#1", slot);
    game.click("fightIcon");
    game.expect("OpponentSelectWindow");
  }
  // Answers the request for a fight in place of the server.
  void acceptFight() { push(EventDALC::EVENT_BATTLE); }
  void startBattle() {
    game.click("playBtn");
    game.until("ability0");
  }
  void win() {
    game.click("autoPlayBtn");
    game.until("RevampedVictoryWindow");
    game.click("nextBtn");
    game.expect("ArenaVictoryWindow");
  }
};

TEST_F(ArenaScreens, CanBeEnteredAgainAfterRejectedFight) {
  enterArena();
  chooseTeam();
  refuseNext(game.server(), EventDALC::EVENT_BATTLE, ErrorCode::BATTLES_DISABLED);

  game.click("playBtn");

  dismiss("short break");
  clickOnCard(NAME, "enterBtn");
  game.expect("fightIcon");
}

TEST_F(ArenaScreens, RepeatedClicksOnSlowConnectionStartOneFight) {
  enterArena();
  chooseTeam();
  tellServer("lag 300");

  const Point button = game.aim("playBtn");
  for (int click = 0; click < 8; ++click) {
    game.click(button);
    game.wait(100);
  }

  game.until("ability0");
  game.gone("RevampedDialogWindow");  // the server would reject a second fight
}

// The server accepts the fight, but then its message that starts the battle is lost.
TEST_F(ArenaScreens, BattleThatNeverStartsOffersReconnect) {
  enterArena();
  chooseTeam();
  tellServer("silence on");  // the server sends nothing by itself

  game.click("playBtn");
  acceptFight();
  game.skip(ServerPlugin::TIMEOUT + SECOND);

  game.expect("\"Reconnect\"");
}

TEST_F(ArenaScreens, VictoryBringsPromisedPoints) {
  enterArena();
  chooseTeam();
  const std::string promise = text("OpponentSelectTeamPanel#1/pointsTxt");  // "POINTS: 1,234"
  const std::string points = promise.substr(promise.find(' ') + 1);

  startBattle();
  win();

  game.expect("currentPointsTxt", points);
}

// The card asks for the new points after the battle, but the player needn't wait for the answer.
TEST_F(ArenaScreens, CardCanBeUsedRightAfterBattleOnSlowConnection) {
  enterArena();
  chooseTeam();
  startBattle();
  win();
  tellServer("lag 2000");

  game.click("ArenaVictoryWindow/nextBtn");
  game.untilGone("BattleScreen");
  game.click(card(NAME) + "/rewardsBtn");

  game.until("ArenaRewardsWindow");
}

// Voidmaw has to rest for ten minutes, as after a fight.
struct RestingPet : ArenaScreens {
  RestingPet() {
    const double end = (Loop::wallClock() + 10 * MINUTE) / SECOND;
    localserver::Server& server = game.server();
    server.change([&] {
      const auto run = localserver::EventRun::current(server, localserver::kindOf(ARENA));
      run->editStanding(game.account("veteran"))[EVENT_COOLDOWNS] = {
          {{PET_UID, VOIDMAW}, {EVENT_COOLDOWN_TIME, end}}};
    });
    enterArena();
    game.click("darkTab");  // shows the dark pets
    game.expect(PORTRAIT + "/lockIcon");
  }

  static constexpr int VOIDMAW = 37;  // uid of the veteran's pet
  static inline const std::string PORTRAIT = "roster/Voidmaw";
};

TEST_F(RestingPet, CountdownContinuesWhileComputerSleeps) {
  game.click(PORTRAIT);
  game.expect("rechargeTxt", "TIME REMAINING: 9");  // minutes, and some seconds

  game.skip(10 * MINUTE);

  game.expect("rechargeTxt", "VOIDMAW IS READY");
  game.expectGreyed("rechargeBtn");
}

TEST_F(RestingPet, CanBeFreedByClickAfterComputerHasSlept) {
  game.skip(10 * MINUTE);  // the computer sleeps

  game.click(PORTRAIT);

  game.expect("rechargeTxt", "VOIDMAW IS READY");
  game.click("HeroCooldownWindow/closeBtn");
  game.gone("roster/lockIcon");
}

TEST_F(RestingPet, CanBeRechargedForDiamonds) {
  const int diamonds = player().credits();
  game.click(PORTRAIT);

  game.click("rechargeBtn");
  game.click("\"Yes\"");

  game.expect("rechargeTxt", "VOIDMAW IS READY");
  EXPECT_LT(player().credits(), diamonds);
  EXPECT_EQ(player().credits(), game.account("veteran").saved().at(CHARACTER_CREDITS));
}

struct ArenaAtEndOfRun : ArenaScreens {
  ArenaAtEndOfRun() {
    restartAt("2026-12-27 23:59:00");  // a minute before the end
    enterArena();
    chooseTeam();
  }
};

TEST_F(ArenaAtEndOfRun, FightAfterEndIsRejectedWithMessage) {
  game.skip(HOUR);

  game.click("playBtn");

  dismiss("isn't open");
  game.gone("OpponentSelectWindow");
}

TEST_F(ArenaAtEndOfRun, BattleThatOutlastsRunDoesNotCountForNextOne) {
  startBattle();
  game.wait(70 * SECOND);  // the next run begins
  win();
  game.expect("winStreakTxt", "WIN STREAK: 1");

  game.click("ArenaVictoryWindow/nextBtn");
  game.untilGone("BattleScreen");

  scrollToCard(NAME);
  game.expect(card(NAME), "Win Streak: 0");
}

}  // namespace
