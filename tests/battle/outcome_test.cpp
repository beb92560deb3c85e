// Checks how battles are quit, revived, won and lost. The test sends the server's messages.

#include <climits>

#include "dalcs/AchievementDALC.h"
#include "dalcs/EventDALC.h"
#include "dalcs/FriendDALC.h"
#include "model/arena/ArenaPlayerInfo.h"
#include "model/arena/ArenaVictoryData.h"
#include "model/dialog/DialogBook.h"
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

// Returns the player's progress on the first isle.
ZoneData& firstIsle() { return *player().zones()->getZoneData(1, 0); }

// Unanswered and rejected moves

TEST_F(Stadium, RejectedMoveCanBeRepeated) {
  startNodeBattle();
  game.click("ability0");

  room->send({{ACTION_ERROR, "Not now."}});
  dismiss("Not now.");
  game.click("ability0");

  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::SKILL, BattleAction::SKILL));
}

TEST_F(Stadium, UnansweredMoveIsReportedAfterHalfMinute) {
  startNodeBattle();
  game.click("ability0");

  game.wait(31'000);

  ASSERT_THAT(sentActions(), ElementsAre(BattleAction::SKILL, BattleAction::SKILL_TIMEOUT));
  const ServerObject& report = moves.back();
  EXPECT_EQ(report.getObject(EsConstants::SKILL_TIMEOUT).getInteger(BATTLE_SKILL_ID), VINE_WHIP);
}

// With this action, the server says that the battle has taken too long.
TEST_F(Stadium, TimeOutOfServerConcedesBattle) {
  startNodeBattle();
  serverSends({action(BattleAction::SKILL_TIMEOUT)});

  game.click("RevampedDialogWindow/closeBtn");

  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::CONCEDE));
}

TEST_F(Stadium, UnansweredMoveEndsSession) {
  startNodeBattle();
  game.click("ability0");

  game.wait(ServerPlugin::TIMEOUT - 1000);
  EXPECT_TRUE(game.has("BattleScreen"));

  game.wait(2000);
  EXPECT_FALSE(game.has("BattleScreen"));
  game.expect("RevampedDialogWindow", "disconnected");
}

// The session ends if the server takes longer than TIMEOUT to answer a request. Players may think
// for as long as they like.
TEST_F(Stadium, LongTurnsDoNotEndSession) {
  constexpr double longTurn = ServerPlugin::TIMEOUT + 1000;
  startNodeBattle();

  game.wait(longTurn);
  serverSends({turnOf(ENEMY)});
  game.wait(longTurn);
  serverSends({turnOf(OWN)});

  game.click("ability0");
  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::SKILL));
}

// Quitting

TEST_F(Stadium, BackKeyClosesLogWithoutPausing) {
  startNodeBattle();
  game.click("logBtn");
  game.expect("BattleLog");

  pressBackKey();

  EXPECT_FALSE(game.has("BattleLog"));
  EXPECT_FALSE(game.has("RevampedOptionsWindow"));
}

TEST_F(Stadium, BackKeyPausesOnlyOnOwnTurn) {
  startNodeBattle();

  serverSends({turnOf(ENEMY)});
  pressBackKey();
  EXPECT_FALSE(game.has("RevampedOptionsWindow"));

  serverSends({turnOf(OWN)});
  pressBackKey();
  EXPECT_TRUE(game.has("RevampedOptionsWindow"));
}

TEST_F(Stadium, TurnThatServerPlaysCannotBePaused) {
  startNodeBattle();
  game.click("autoPlayBtn");

  pressBackKey();

  EXPECT_FALSE(game.has("RevampedOptionsWindow"));
}

// With auto-play, the player can only pause while the banner of a new wave is visible.
TEST_F(Stadium, AutoPlayedBattleCanBeQuitDuringBanner) {
  startNodeBattle();
  game.click("autoPlayBtn");
  startShowing({nextWave()});

  chooseToQuit();
  game.click("yesBtn");
  game.wait(2000);

  EXPECT_EQ(sentActions().back(), BattleAction::CONCEDE);
}

TEST_F(Stadium, QuitStillWorksAfterOwnTurnHasEnded) {
  startNodeBattle();
  chooseToQuit();

  serverSends({turnOf(ENEMY)});
  game.click("yesBtn");
  game.wait(100);

  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::CONCEDE));
}

// The game disconnects if the server doesn't answer. But nobody answers players who quit while the
// game is still showing the last hit.
TEST_F(Stadium, QuittingDuringLastHitKeepsSession) {
  startNodeBattle();
  chooseToQuit();
  const Point confirm = game.aim("yesBtn");

  startShowing({faint(ENEMY, FIRST), battleWonBy(OWN), results()});
  game.click(confirm);
  game.wait(ServerPlugin::TIMEOUT + 1000);

  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::CONCEDE));
  EXPECT_TRUE(game.has("RevampedVictoryWindow"));
}

TEST_F(Stadium, BattleCanBeLeftAfterServerHasClosedIt) {
  startNodeBattle();
  session().leaveRoom();  // as if the server had closed the battle

  game.click("ability0");  // has no effect, and must not make the game wait for an answer
  chooseToQuit();
  game.click("yesBtn");
  game.click("RevampedDefeatWindow/homeBtn");

  game.untilGone("BattleScreen");
  EXPECT_THAT(moves, IsEmpty());
}

TEST_F(Stadium, BattleWithoutWinnerCanBeLeft) {
  startNodeBattle();

  serverSends({action(BattleAction::COMPLETE)});
  game.click("quitBtn");

  game.untilGone("BattleScreen");
}

// The offer to revive the team

TEST_F(Stadium, BackKeyDoesNotCloseReviveOffer) {
  startNodeBattle();
  serverSends({reviveOffer()});

  pressBackKey();
  game.wait(1000);

  EXPECT_TRUE(game.has("BattleRevivePopup"));
}

TEST_F(Stadium, ReviveOfferWaitsForAnswer) {
  startNodeBattle();
  serverSends({reviveOffer()});

  game.wait(ServerPlugin::TIMEOUT + 1000);
  game.click("acceptBtn");

  ASSERT_THAT(sentActions(), ElementsAre(BattleAction::REVIVE));
  EXPECT_EQ(moves[0].getInteger(BATTLE_REVIVE_ACTION), BattleAction::RES_BUY);
}

TEST_F(Stadium, RejectedRevivalIsOfferedAgain) {
  startNodeBattle();
  serverSends({reviveOffer()});
  game.click("acceptBtn");
  game.gone("BattleRevivePopup");

  serverSends({tooFewDiamonds(3)});

  EXPECT_TRUE(game.has("BattleRevivePopup"));
  EXPECT_EQ(player().credits(), 3) << "the game must adopt the server's number of diamonds";
}

TEST_F(Stadium, LostTeamIsReportedAfterDefeat) {
  startNodeBattle();

  serverSends({faint(OWN, FIRST), faint(OWN, SECOND), battleWonBy(ENEMY)});

  ASSERT_THAT(sentActions(), ElementsAre(BattleAction::RESULTS));
  EXPECT_TRUE(moves[0].getBoolean(BATTLE_DEAD));
  EXPECT_THAT(room->sessions, IsEmpty()) << "the game must leave the battle's room";
}

TEST_F(Stadium, ReviveOfferIgnoresClicksBeforeItIsVisible) {
  startNodeBattle();
  seeReviveOfferAppear();

  game.wait(150);  // too short to read the offer
  clickAnyway("acceptBtn");

  EXPECT_THAT(moves, IsEmpty());
}

TEST_F(Stadium, ReviveOfferBlocksPauseButton) {
  startNodeBattle();
  seeReviveOfferAppear();

  clickAnyway("quitBtn");  // the pause button

  EXPECT_FALSE(game.has("RevampedOptionsWindow"));
}

TEST_F(Stadium, ReviveOfferAcceptsOneAnswer) {
  startNodeBattle();
  serverSends({reviveOffer()});
  const Point accept = game.aim("acceptBtn");

  game.click("cancelBtn");
  game.click(accept);  // too late, because the player has already declined
  game.wait(1000);

  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::CONCEDE));
}

// The server repeats the offer after a time-out.
TEST_F(Stadium, RepeatedReviveOfferOpensOneWindow) {
  startNodeBattle();
  serverSends({reviveOffer(), reviveOffer()});

  game.click("cancelBtn");
  game.wait(1000);

  EXPECT_FALSE(game.has("BattleRevivePopup"));
}

// The result windows

// Players can't write before they have accepted the terms.
void acceptChatTerms(Driver& game) {
  game.click("Chat");
  game.click("yesBtn");
  game.click("RevampedChatAgreementWindow/yesBtn");
  game.click("RevampedChatWindow/closeBtn");
}

TEST_F(Stadium, UnsentChatMessageSurvivesVictory) {
  acceptChatTerms(game);
  startNodeBattle();
  game.click("chatBtn");
  game.type("Well pl");

  win();  // closes the chat
  game.click("nextBtn");
  game.untilGone("BattleScreen");
  game.click("Chat");

  game.expect("RevampedChatWindow/inputTxt", "Well pl");
}

// The victory window opens just before the player clicks a button in the profile of another player.
TEST_F(Stadium, NewVictoryWindowDoesNotInterceptFriendRequest) {
  Client& tansy = game.as("Tansy");
  startNodeBattle();
  openProfileOf("Tansy");
  const Point addFriend = game.aim("addFriendBtn");

  winAndSeeWindowAppear();
  game.click(addFriend);
  game.wait(100);

  EXPECT_TRUE(tansy.heard(FriendDALC::RECEIVE_REQUEST));
}

// The player wants to pause the battle when the victory window opens.
TEST_F(Stadium, PauseButtonDoesNotSkipNewVictoryWindow) {
  startLiveBattle();
  const Point pause = game.aim("quitBtn");

  winAndSeeWindowAppear();
  ASSERT_TRUE(game.waitFor(1000, [this] { return screen().plugin().isIdle(); }));
  game.click(pause);
  game.wait(2000);

  EXPECT_TRUE(game.has("BattleScreen")) << "the battle ends when the player closes the window";
  EXPECT_TRUE(game.has("RevampedVictoryWindow"));
}

// The end of a campaign battle

// The server repeats the end of the battle after a time-out.
TEST_F(Stadium, RepeatedVictoryCountsOnce) {
  constexpr int node = 3;
  const int wins = firstIsle().getNodeCompleteCount(node);
  const int gold = player().gold();
  startNodeBattle(node);

  serverSends({battleWonBy(OWN), results(), battleWonBy(OWN), results()});

  EXPECT_EQ(firstIsle().getNodeCompleteCount(node), wins + 1);
  EXPECT_EQ(player().gold(), gold + BATTLE_REWARD);
}

TEST_F(Stadium, VictoryOverBossCompletesIsle) {
  const int completed = firstIsle().completes();
  startNodeBattle(BOSS_NODE);

  win();

  EXPECT_EQ(firstIsle().completes(), completed + 1);
}

// Without the victory window, nothing else would lead out of the battle.
TEST_F(Stadium, PauseButtonOpensMissingVictoryWindow) {
  startNodeBattle();
  win();
  DialogManager::clearDialogs();  // removes the victory window
  const int gold = player().gold();

  game.click("quitBtn");

  EXPECT_TRUE(game.has("RevampedVictoryWindow"));
  EXPECT_EQ(player().gold(), gold) << "the reward must not be paid again";
  EXPECT_THAT(game.unseenFlaws(), ElementsAre(HasSubstr("victory screen never displayed")));
}

TEST_F(Stadium, VictoryWindowWaitsUntilBossHasFallen) {
  startNodeBattle(BOSS_NODE);

  serverSends({battleWonBy(OWN), results()}, 2000);
  EXPECT_FALSE(game.has("RevampedVictoryWindow"));

  game.expect("RevampedVictoryWindow");
}

TEST_F(Stadium, WorseVictoryKeepsBestStars) {
  constexpr int node = 3;
  firstIsle().setStarsForNode(node, 2);
  startNodeBattle(node);

  const Json oneStar{{ZONE_STARS, 1}};
  win(results(oneStar));

  EXPECT_EQ(firstIsle().getStarsForNode(node), 2);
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

// Stores the player's rank and points before an arena battle.
void storeStanding() {
  const auto standing = std::make_shared<ArenaPlayerInfo>();
  EventDALC::createArenaVictoryData(standing, nullptr);
}

// After a victory in the arena, a second window shows how the player's rank and points have
// changed. Here, the server doesn't send the points.
TEST_F(Stadium, ArenaVictoryWithoutPointsSkipsSecondWindow) {
  storeStanding();
  startBattle(battleMessage(BattleType::TYPE_ARENA, eventOf(EventRef::EVENT_TYPE_ARENA)));

  const Json rankWithoutPoints{{EVENT_RANK, 2}};
  win(results(rankWithoutPoints));
  game.click("nextBtn");

  game.untilGone("BattleScreen");
  EXPECT_FALSE(game.has("ArenaVictoryWindow"));
}

// Rewards

std::vector<Json> invalidResults() {
  Json withoutGold = Stadium::results(), withoutPoints = Stadium::results();
  withoutGold.erase(std::string(BATTLE_GOLD));
  withoutPoints.erase(std::string(BATTLE_BPS));
  const Json itemWithoutType{{ITEM_ID, 1}};
  return {withoutGold,
          withoutPoints,
          Stadium::results({{ACTION_ERROR, 1}}),
          Stadium::results({{BATTLE_EXP, "much"}}),
          Stadium::results({{ZONE_STARS, "three"}}),
          Stadium::results({{ITEM_LIST, {itemWithoutType}}})};
}

TEST_F(Stadium, InvalidResultsPayNothingAndLetPlayerLeave) {
  const int gold = player().gold();
  for (const Json& invalid : invalidResults()) {
    SCOPED_TRACE(invalid.dump());
    startNodeBattle();

    serverSends({battleWonBy(OWN), invalid});
    game.click("RevampedDialogWindow/closeBtn");

    game.untilGone("BattleScreen");
    EXPECT_EQ(player().gold(), gold);
  }
}

TEST_F(Stadium, GoldInLootIsAddedToBattleGold) {
  const Json bagOfGold{{ITEM_TYPE, ItemRef::ITEM_TYPE_CURRENCY},
                       {ITEM_ID, CurrencyRef::CURRENCY_GOLD},
                       {ITEM_QTY, 200}};
  startNodeBattle();

  win(results({{BATTLE_GOLD, 50}, {ITEM_LIST, {bagOfGold}}}));

  game.expect("RevampedVictoryWindow/loot", "x250");
}

// Sends the player's total gold together with the reward for an achievement.
void sendTotalGold(localserver::Server& server, int total) {
  pushToAll(server, AchievementDALC::GET_REWARD,
            {{ACHIEVEMENT_ID, 9999},
             {ACHIEVEMENT_PROGRESS, 1},
             {ACHIEVEMENT_RANK, 1},
             {CHARACTER_GOLD, total}});
}

// While the game is still showing the last hit, the server sends the player's new total gold.
TEST_F(Stadium, RewardIsNotPaidTwiceIfTotalArrivesDuringLastHit) {
  constexpr int totalWithReward = 1'000'000;
  startNodeBattle();

  room->send({{MESSAGE_LIST, {faint(ENEMY, FIRST), battleWonBy(OWN), results()}}});
  sendTotalGold(game.server(), totalWithReward);
  game.until("RevampedVictoryWindow");

  EXPECT_EQ(player().gold(), totalWithReward);
}

TEST_F(Stadium, HugeRewardsDoNotOverflow) {
  needsNewGame = true;  // afterwards, the player can't receive any more rewards
  ASSERT_GT(player().gold(), 0);
  ASSERT_GT(player().bps(), 0);
  startNodeBattle();

  win(results({{BATTLE_GOLD, INT_MAX}, {BATTLE_BPS, INT_MAX}, {BATTLE_EXP, INT_MAX}}));

  EXPECT_EQ(player().gold(), INT_MAX);
  EXPECT_EQ(player().bps(), INT_MAX);
  EXPECT_GE(player().exp(), 0) << "the pets have received a part of it";
}

}  // namespace
