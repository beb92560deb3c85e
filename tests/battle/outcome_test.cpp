// Checks how battles are quit, revived, won and lost. The test sends the server's messages.

#include <climits>

#include "dalcs/AchievementDALC.h"
#include "dalcs/EventDALC.h"
#include "dalcs/FriendDALC.h"
#include "model/arena/ArenaPlayerInfo.h"
#include "model/arena/ArenaVictoryData.h"
#include "model/dialog/DialogBook.h"
#include "model/error/ErrorCode.h"
#include "model/item/CurrencyBook.h"
#include "model/pet/PetData.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "plugins/ServerPlugin.h"
#include "tests/battle/Stadium.h"
#include "ui/dialog/DialogManager.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

constexpr int BOSS_NODE = 10;  // three waves and a boss

// Unanswered and rejected moves

TEST_F(Stadium, RejectedMoveCanBeRepeated) {
  startNodeBattle();
  game.click("ability0");

  room->send({{ACTION_ERROR, "Not now."}});
  dismiss("Not now.");
  game.click("ability0");

  EXPECT_THAT(sentActions(), ElementsAre(A::SKILL, A::SKILL));
}

TEST_F(Stadium, UnansweredMoveIsReportedAfterHalfMinute) {
  startNodeBattle();
  game.click("ability0");

  game.wait(31'000);

  ASSERT_THAT(sentActions(), ElementsAre(A::SKILL, A::SKILL_TIMEOUT));
  const ServerObject& report = moves.back();
  EXPECT_EQ(report.getObject(EsConstants::SKILL_TIMEOUT).getInteger(BATTLE_SKILL_ID), VINE_WHIP);
}

// With this action, the server says that the battle has taken too long.
TEST_F(Stadium, TimeOutOfServerConcedesBattle) {
  startNodeBattle();
  serverSends({action(A::SKILL_TIMEOUT)});

  game.click("RevampedDialogWindow/closeBtn");

  EXPECT_THAT(sentActions(), ElementsAre(A::CONCEDE));
}

TEST_F(Stadium, UnansweredMoveEndsSession) {
  startNodeBattle();
  game.click("ability0");

  game.wait(ServerPlugin::TIMEOUT - 1000);
  EXPECT_TRUE(game.has("BattleScreen"));

  game.expect("RevampedDialogWindow", "disconnected");
}

TEST_F(Stadium, BothSidesMayThinkLongerThanServerMayTakeToAnswer) {
  constexpr double longTime = ServerPlugin::TIMEOUT + 1000;
  startNodeBattle();

  game.wait(longTime);
  serverSends({turnOf(ENEMY)});
  game.wait(longTime);
  serverSends({turnOf(OWN)});

  game.click("ability0");
  EXPECT_THAT(sentActions(), ElementsAre(A::SKILL));
}

// Quitting

TEST_F(Stadium, BackKeyClosesLogWithoutPausing) {
  startNodeBattle();
  game.click("logBtn");

  MenuScreen::current()->doBack();

  EXPECT_FALSE(game.has("BattleLog"));
  EXPECT_FALSE(game.has("RevampedOptionsWindow"));
}

TEST_F(Stadium, BackKeyPausesOnlyOnOwnTurn) {
  startNodeBattle();

  serverSends({turnOf(ENEMY)});
  MenuScreen::current()->doBack();
  EXPECT_FALSE(game.has("RevampedOptionsWindow"));

  serverSends({turnOf(OWN)});
  MenuScreen::current()->doBack();
  EXPECT_TRUE(game.has("RevampedOptionsWindow"));
}

TEST_F(Stadium, TurnThatServerPlaysCannotBePaused) {
  startNodeBattle();
  game.click("autoPlayBtn");

  MenuScreen::current()->doBack();

  EXPECT_FALSE(game.has("RevampedOptionsWindow"));
}

// With auto-play, the player can only pause while the banner of a new wave is visible.
TEST_F(Stadium, AutoPlayedBattleCanBeQuitDuringBanner) {
  startNodeBattle();
  game.click("autoPlayBtn");
  serverSends({nextWave()}, 300);

  chooseToQuit();
  game.click("yesBtn");
  game.wait(2000);

  EXPECT_EQ(sentActions().back(), A::CONCEDE);
}

TEST_F(Stadium, QuitStillWorksAfterOwnTurnHasEnded) {
  startNodeBattle();
  chooseToQuit();

  serverSends({turnOf(ENEMY)});
  game.click("yesBtn");
  game.wait(100);

  EXPECT_THAT(sentActions(), ElementsAre(A::CONCEDE));
}

// The server doesn't answer players who concede after the end.
TEST_F(Stadium, ConfirmingQuitAfterVictoryKeepsSession) {
  startNodeBattle();
  chooseToQuit();

  room->send({{MESSAGE_LIST, {battleWonBy(OWN), results()}}});
  game.click("yesBtn");
  game.wait(ServerPlugin::TIMEOUT + 1000);

  EXPECT_TRUE(game.has("RevampedVictoryWindow"));
}

TEST_F(Stadium, BattleCanBeLeftAfterServerHasClosedIt) {
  startNodeBattle();
  session().leaveRoom();   // as if the server had closed the battle
  game.click("ability0");  // has no effect, because nobody receives it

  chooseToQuit();
  game.click("yesBtn");
  game.click("RevampedDefeatWindow/homeBtn");

  game.untilGone("BattleScreen");
  EXPECT_THAT(moves, IsEmpty());
}

TEST_F(Stadium, BattleWithoutWinnerCanBeLeft) {
  startNodeBattle();

  serverSends({action(A::COMPLETE)});
  game.click("quitBtn");

  game.untilGone("BattleScreen");
}

// The offer to revive the team

// Neither the back key nor a long silence closes the offer.
TEST_F(Stadium, ReviveOfferWaitsForAnswer) {
  startNodeBattle();
  serverSends({faint(OWN, 0), faint(OWN, 1), reviveOffer()});

  dynamic_cast<GameSprite&>(game.find("BattleRevivePopup")).doBack();
  game.wait(ServerPlugin::TIMEOUT + 1000);

  game.click("acceptBtn");
  EXPECT_EQ(moves.back().getInteger(BATTLE_REVIVE_ACTION), A::RES_BUY);
}

TEST_F(Stadium, RejectedRevivalIsOfferedAgain) {
  startNodeBattle();
  serverSends({reviveOffer()});
  game.click("acceptBtn");
  game.gone("BattleRevivePopup");

  constexpr int diamonds = 3;  // that the player has according to the server
  serverSends({action(A::REVIVE, {{BATTLE_REVIVE_ACTION, A::RES_STATUS},
                                  {ACTION_ERROR, ErrorCode::INSUFFICIENT_FUNDS},
                                  {CHARACTER_CREDITS, diamonds}})});

  EXPECT_TRUE(game.has("BattleRevivePopup"));
  EXPECT_EQ(player().credits(), diamonds);
}

TEST_F(Stadium, LostTeamIsReportedAfterDefeat) {
  startNodeBattle();

  serverSends({faint(OWN, 0), faint(OWN, 1), battleWonBy(ENEMY)});

  EXPECT_THAT(sentActions(), ElementsAre(A::RESULTS));
  EXPECT_TRUE(moves.back().getBoolean(BATTLE_DEAD));
  EXPECT_THAT(room->sessions, IsEmpty()) << "the game must leave the battle's room";
}

TEST_F(Stadium, ReviveOfferIgnoresClicksBeforeItIsVisible) {
  startNodeBattle();
  room->send({{MESSAGE_LIST, {reviveOffer()}}});
  game.until("BattleRevivePopup");

  clickAnyway("quitBtn");  // would pause the battle
  game.wait(100);
  clickAnyway("acceptBtn");

  EXPECT_THAT(moves, IsEmpty());
  EXPECT_FALSE(game.has("RevampedOptionsWindow"));
}

TEST_F(Stadium, ReviveOfferAcceptsOneAnswer) {
  startNodeBattle();
  serverSends({reviveOffer(), reviveOffer()});  // sent twice, as after a time-out
  const Point accept = game.aim("acceptBtn"), cancel = game.aim("cancelBtn");

  for (const Point at : {cancel, accept, cancel}) game.click(at);
  game.wait(1000);

  EXPECT_THAT(sentActions(), ElementsAre(A::CONCEDE));
  EXPECT_FALSE(game.has("BattleRevivePopup"));
}

// The result windows

TEST_F(Stadium, VictoryClosesChatAndKeepsUnsentText) {
  // Accept the chat's terms first.
  game.click("Chat");
  game.click("yesBtn");
  game.click("RevampedChatAgreementWindow/yesBtn");
  game.click("RevampedChatWindow/closeBtn");
  startNodeBattle();
  game.click("chatBtn");
  game.type("Well pl");

  serverSends({battleWonBy(OWN), results()});
  game.gone("RevampedChatWindow");
  game.click("nextBtn");
  game.untilGone("BattleScreen");
  game.click("Chat");

  game.expect("RevampedChatWindow/inputTxt", "Well pl");
}

// The victory window lets clicks through for a moment, because they are meant for what was there
// before.
struct NewVictoryWindow : Stadium {
  // Ends the battle, and returns as soon as the window appears.
  void win() {
    room->send({{MESSAGE_LIST, {battleWonBy(OWN), results()}}});
    constexpr int mostFrames = 300;
    for (int i = 0; i < mostFrames && !game.has("RevampedVictoryWindow"); ++i) game.wait(33);
    ASSERT_TRUE(game.has("RevampedVictoryWindow"));
  }
};

TEST_F(NewVictoryWindow, LetsClickThroughToProfile) {
  Client& tansy = game.as("Tansy");
  startNodeBattle();
  play({"profile K100005"});  // Tansy's
  const Point addFriend = game.aim("addFriendBtn");

  win();
  game.click(addFriend);
  game.wait(100);

  EXPECT_TRUE(tansy.heard(FriendDALC::RECEIVE_REQUEST));
}

// After a victory, the pause button opens the victory window if it is missing, and reports that.
// Here, the window is already open.
TEST_F(NewVictoryWindow, IsNotOpenedAgainByPauseButton) {
  startLiveBattle();
  const Point pause = game.aim("quitBtn");

  win();
  ASSERT_TRUE(game.waitFor(1000, [this] { return screen().plugin().isIdle(); }));
  game.click(pause);

  EXPECT_THAT(game.unseenFlaws(), IsEmpty());
}

// The end of a campaign battle

// The server repeats the end of the battle, as after a time-out.
TEST_F(Stadium, RepeatedVictoryCountsOnce) {
  const auto progress = player().zones()->getZoneData(1, 0);
  const int wins = progress->getNodeCompleteCount(BOSS_NODE), zones = progress->completes();
  const int gold = player().gold();
  startNodeBattle(BOSS_NODE);

  serverSends({battleWonBy(OWN), results(), battleWonBy(OWN), results()}, 6000);

  EXPECT_EQ(progress->getNodeCompleteCount(BOSS_NODE), wins + 1);
  EXPECT_EQ(progress->completes(), zones + 1) << "the boss is the last enemy of the isle";
  EXPECT_EQ(player().gold(), gold + BATTLE_REWARD);
}

TEST_F(Stadium, LostVictoryWindowCanBeOpenedAgain) {
  const int gold = player().gold();
  startNodeBattle();
  serverSends({battleWonBy(OWN), results()}, 4000);
  DialogManager::clearDialogs();

  game.click("quitBtn");

  EXPECT_TRUE(game.has("RevampedVictoryWindow"));
  EXPECT_THAT(game.unseenFlaws(), ElementsAre(HasSubstr("victory screen never displayed")));
  EXPECT_EQ(player().gold(), gold + BATTLE_REWARD) << "the reward must not be paid again";
}

TEST_F(Stadium, VictoryWindowWaitsUntilBossHasFallen) {
  startNodeBattle(BOSS_NODE);

  serverSends({battleWonBy(OWN), results()}, 2000);
  EXPECT_FALSE(game.has("RevampedVictoryWindow"));

  game.expect("RevampedVictoryWindow");
}

TEST_F(Stadium, PlayerKeepsBestStars) {
  const auto progress = player().zones()->getZoneData(1, 0);
  progress->setStarsForNode(3, 2);
  startNodeBattle(3);

  serverSends({battleWonBy(OWN), results({{ZONE_STARS, 1}})});

  EXPECT_EQ(progress->getStarsForNode(3), 2);
}

// The battle against the boss, which has a story for each outcome.
struct BossStory : Stadium {
  void endBattle(Side winner) {
    startNodeBattle(BOSS_NODE);
    serverSends({battleWonBy(winner), results()}, 6000);
    game.click("nextBtn");
    game.untilGone("BattleScreen");
    game.wait(2000);
  }
  Record<ZoneNodeBattleRef> battle =
      ZoneBook::lookupDifficulty(1, 0)->getNode(BOSS_NODE)->getBattleRef(0);
};

TEST_F(BossStory, OfDefeatIsToldOnce) {
  battle->dialogDefeat()->setShown(false);

  endBattle(ENEMY);
  EXPECT_TRUE(game.has("DialogPopup"));
  DialogManager::clearDialogs();

  endBattle(ENEMY);
  EXPECT_FALSE(game.has("DialogPopup"));
}

TEST_F(BossStory, OfVictoryIsTold) {
  battle->dialogVictory()->setShown(false);

  endBattle(OWN);

  EXPECT_TRUE(game.has("DialogPopup"));
}

// After a victory in the arena, a second window shows the player's new rank and points. Here, the
// server doesn't send the points.
TEST_F(Stadium, ArenaVictoryWithoutNewStandingSkipsItsWindow) {
  startBattle(battleMessage(BattleType::TYPE_ARENA, eventOf(EventRef::EVENT_TYPE_ARENA)));
  const auto standingBefore = std::make_shared<ArenaPlayerInfo>();
  EventDALC::createArenaVictoryData(standingBefore, nullptr);

  serverSends({battleWonBy(OWN), results({{EVENT_RANK, 2}, {EVENT_MULTIPLIER, 1.5}})}, 4000);
  game.click("nextBtn");

  game.untilGone("BattleScreen");
  EXPECT_FALSE(game.has("ArenaVictoryWindow"));
}

// Rewards

TEST_F(Stadium, InvalidResultsPayNothingAndLetPlayerLeave) {
  const int gold = player().gold();
  const Json itemWithoutType{{ITEM_ID, 1}};
  const Json flaws[] = {{{ACTION_ERROR, 1}},     {{BATTLE_GOLD, nullptr}},
                        {{BATTLE_EXP, "much"}},  {{BATTLE_BPS, nullptr}},
                        {{ZONE_STARS, "three"}}, {{ITEM_LIST, {itemWithoutType}}}};
  for (const Json& flaw : flaws) {
    SCOPED_TRACE(flaw.dump());
    Json spoilt = results();
    spoilt.merge_patch(flaw);  // removes keys whose new value is null
    startNodeBattle();

    serverSends({battleWonBy(OWN), spoilt});
    game.click("RevampedDialogWindow/closeBtn");

    game.untilGone("BattleScreen");
    EXPECT_EQ(player().gold(), gold);
  }
}

TEST_F(Stadium, GoldInLootIsAddedToBattleGold) {
  const Json bag{{ITEM_TYPE, ItemRef::ITEM_TYPE_CURRENCY},
                 {ITEM_ID, CurrencyRef::CURRENCY_GOLD},
                 {ITEM_QTY, 200}};
  startNodeBattle();

  serverSends({battleWonBy(OWN), results({{ITEM_LIST, {bag}}})});

  game.expect("RevampedVictoryWindow/loot", "x" + std::to_string(BATTLE_REWARD + 200));
}

// The results have arrived, but the game is still showing the last hit. If the server sends the
// player's total gold now, it already includes the reward, so the game must not add it again.
TEST_F(Stadium, GoldTotalSentAfterResultsIncludesReward) {
  constexpr int achievementReward = 7;
  const int total = player().gold() + BATTLE_REWARD + achievementReward;
  startNodeBattle();

  room->send({{MESSAGE_LIST, {faint(ENEMY, 0), battleWonBy(OWN), results()}}});
  pushToAll(game.server(), AchievementDALC::GET_REWARD,
            {{ACHIEVEMENT_ID, 9999},
             {ACHIEVEMENT_PROGRESS, 1},
             {ACHIEVEMENT_RANK, 1},
             {CHARACTER_GOLD, total}});
  game.until("RevampedVictoryWindow");

  EXPECT_EQ(player().gold(), total);
}

TEST_F(Stadium, HugeRewardsDoNotOverflow) {
  needsNewGame = true;  // the player can't receive any more gold
  Json huge = results();
  for (const auto key : {BATTLE_GOLD, BATTLE_EXP, BATTLE_BPS, ZONE_STARS}) huge[key] = INT_MAX;
  startNodeBattle();

  serverSends({battleWonBy(OWN), huge}, 8000);

  game.expect("RevampedVictoryWindow");
  EXPECT_EQ(player().gold(), INT_MAX);
}

}  // namespace
