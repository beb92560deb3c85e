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

TEST_F(Stadium, UnansweredMoveIsReportedAndCanEndBattle) {
  startNodeBattle();
  game.click("ability0");

  game.wait(31'000);
  ASSERT_THAT(sentActions(), ElementsAre(A::SKILL, A::SKILL_TIMEOUT));
  EXPECT_EQ(moves[1].getObject(EsConstants::SKILL_TIMEOUT).getInteger(BATTLE_SKILL_ID), VINE_WHIP);

  room->send(action(A::SKILL_TIMEOUT));
  game.click("RevampedDialogWindow/closeBtn");
  EXPECT_EQ(sentActions().back(), A::CONCEDE);
}

TEST_F(Stadium, OnlyUnansweredMovesTimeOut) {
  constexpr double beyondTimeout = 130'000;
  startNodeBattle();
  game.wait(beyondTimeout);
  serverSends({turnOf(ENEMY)}, beyondTimeout);
  serverSends({turnOf(OWN)});

  game.click("ability0");
  game.wait(59'000);
  EXPECT_TRUE(game.has("BattleScreen"));
  game.until("RevampedDialogWindow", "disconnected");
}

// Quitting

TEST_F(Stadium, BackKeyClosesLogAndPausesOnlyOnOwnTurn) {
  startNodeBattle();
  game.click("logBtn");
  MenuScreen::current()->doBack();
  EXPECT_FALSE(game.has("BattleLog"));
  EXPECT_FALSE(DialogManager::hasPopup());

  serverSends({turnOf(ENEMY)});
  MenuScreen::current()->doBack();
  EXPECT_FALSE(DialogManager::hasPopup());

  serverSends({turnOf(OWN)});
  MenuScreen::current()->doBack();
  game.expect("supportBtn", "Quit");
}

TEST_F(Stadium, AutoPlayedBattleCanBeQuitDuringBanner) {
  startNodeBattle();
  game.click("autoPlayBtn");
  MenuScreen::current()->doBack();
  EXPECT_FALSE(DialogManager::hasPopup()) << "the server is playing this turn";

  serverSends({nextWave(), health(ENEMY, 0)}, 300);
  moves.clear();
  MenuScreen::current()->doBack();
  game.wait(5000);
  game.click("supportBtn");
  game.click("yesBtn");
  game.wait(2000);
  EXPECT_THAT(sentActions(), ElementsAre(A::AUTO_PLAY, A::CONCEDE));
}

TEST_F(Stadium, QuitStillWorksAfterOwnTurnHasEnded) {
  startNodeBattle();
  game.click("quitBtn");
  game.click("supportBtn");

  serverSends({turnOf(ENEMY)});
  game.click("yesBtn");
  game.wait(100);

  EXPECT_THAT(sentActions(), ElementsAre(A::CONCEDE));
}

TEST_F(Stadium, ConfirmingQuitAfterVictoryKeepsSession) {
  startNodeBattle();
  game.click("quitBtn");
  game.click("supportBtn");

  serverSends({battleWonBy(OWN), results()}, 0);
  game.click("yesBtn");
  game.wait(62'000);  // longer than the game waits for an answer

  EXPECT_TRUE(game.has("RevampedVictoryWindow"));
}

TEST_F(Stadium, BattleCanBeLeftAfterServerHasClosedIt) {
  startNodeBattle();
  session().leaveRoom();
  game.click("autoPlayBtn");
  game.click("ability0");

  play({"click quitBtn", "click supportBtn", "click yesBtn", "click RevampedDefeatWindow/homeBtn"});

  game.untilGone("BattleScreen");
  EXPECT_THAT(moves, IsEmpty());
  game.expect("storyBtn");
}

TEST_F(Stadium, BattleWithoutWinnerCanBeLeft) {
  startNodeBattle();
  game.allow("victory screen never displayed");

  serverSends({action(A::COMPLETE)});
  game.click("quitBtn");

  game.untilGone("BattleScreen");
}

// The offer to revive the team

TEST_F(Stadium, ReviveOfferWaitsForAnswer) {
  startNodeBattle();
  serverSends({faint(OWN, 0), faint(OWN, 1), reviveOffer()});

  dynamic_cast<GameSprite&>(game.find("BattleRevivePopup")).doBack();
  game.wait(70'000);  // longer than the server's time limit for a move

  game.click("acceptBtn");
  EXPECT_EQ(moves.back().getInteger(BATTLE_REVIVE_ACTION), A::RES_BUY);
}

TEST_F(Stadium, RejectedRevivalIsOfferedAgain) {
  startNodeBattle();
  serverSends({faint(OWN, 0), faint(OWN, 1), reviveOffer()});
  game.click("acceptBtn");
  serverSends({reviveOffer()});  // repeated, as after a time-out
  EXPECT_FALSE(game.has("BattleRevivePopup"));

  serverSends(
      {action(A::REVIVE,
              {{BATTLE_REVIVE_ACTION, A::RES_STATUS}, {ACTION_ERROR, 5}, {CHARACTER_CREDITS, 3}})});
  EXPECT_EQ(player().credits(), 3);
  game.click("RevampedDialogWindow/closeBtn");
  game.click("cancelBtn");
  EXPECT_THAT(sentActions(), ElementsAre(A::REVIVE, A::CONCEDE));
}

TEST_F(Stadium, LostTeamIsReportedWhenBattleEnds) {
  startNodeBattle();
  serverSends({faint(OWN, 0), faint(OWN, 1)});

  serverSends({petAction(A::CONCEDE, OWN, 0), battleWonBy(ENEMY)});

  EXPECT_THAT(sentActions(), ElementsAre(A::RESULTS));
  EXPECT_TRUE(moves.back().getBoolean(BATTLE_DEAD));
  EXPECT_THAT(room->sessions, IsEmpty());
}

TEST_F(Stadium, ReviveOfferIgnoresClicksBeforeItIsVisible) {
  startNodeBattle();
  serverSends({reviveOffer()}, 0);
  game.until("BattleRevivePopup");

  clickAnyway("quitBtn");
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
  play({"click Chat", "click yesBtn", "click RevampedChatAgreementWindow/yesBtn",
        "click RevampedChatWindow/closeBtn"});
  startNodeBattle();
  play({"click chatBtn", "type Well pl"});

  serverSends({battleWonBy(OWN), results()});
  play({"gone RevampedChatWindow", "click nextBtn", "until gone BattleScreen", "click Chat"});

  game.expect("RevampedChatWindow/inputTxt", "Well pl");
}

TEST_F(Stadium, NewVictoryWindowLetsClickThroughToProfile) {
  startNodeBattle();
  game.as("Tansy");
  play({"profile K100005"});
  const Point addFriend = game.aim("addFriendBtn");

  serverSends({battleWonBy(OWN), results()}, 0);
  while (!game.has("RevampedVictoryWindow")) game.wait(33);
  game.click(addFriend);
  game.wait(100);

  EXPECT_TRUE(game.as("Tansy").heard(FriendDALC::RECEIVE_REQUEST));
}

TEST_F(Stadium, PauseClickDoesNotCloseNewVictoryWindow) {
  startLiveBattle();
  const Point pause = game.aim("quitBtn");

  serverSends({battleWonBy(OWN), results()}, 0);
  while (!game.has("RevampedVictoryWindow") || !screen().plugin().isIdle()) game.wait(33);
  game.click(pause);

  EXPECT_THAT(game.flaws(), IsEmpty());
  game.click("nextBtn");
  game.untilGone("BattleScreen");
}

// The server repeats the end of the battle, and the victory window is lost.
TEST_F(Stadium, VictoryCountsOnceEvenIfItsWindowCloses) {
  const auto progress = player().zones()->getZoneData(1, 0);
  const int wins = progress->getNodeCompleteCount(BOSS_NODE), zones = progress->completes();
  const int gold = player().gold();
  progress->setStarsForNode(BOSS_NODE, 2);
  startNodeBattle(BOSS_NODE);

  serverSends({battleWonBy(OWN), results({{ZONE_STARS, 1}}), battleWonBy(ENEMY),
               results({{ZONE_STARS, 3}})},
              50);
  clickAnyway("quitBtn");  // has no effect before the results are shown
  game.wait(2000);
  EXPECT_FALSE(game.has("RevampedVictoryWindow")) << "the boss is still falling";
  game.expect("RevampedVictoryWindow");
  DialogManager::clearDialogs();
  game.wait(3000);
  game.click("quitBtn");  // opens the window again
  EXPECT_THAT(game.unseenFlaws(), ElementsAre(HasSubstr("victory screen never displayed")));
  game.click("nextBtn");
  game.untilGone("BattleScreen");

  EXPECT_EQ(progress->getNodeCompleteCount(BOSS_NODE), wins + 1);
  EXPECT_EQ(progress->completes(), zones + 1);
  EXPECT_EQ(progress->getStarsForNode(BOSS_NODE), 2) << "the player had more stars before";
  EXPECT_EQ(player().gold(), gold + BATTLE_REWARD);
}

TEST_F(Stadium, StoryOfEachOutcomeIsShownOnce) {
  const auto battle = ZoneBook::lookupDifficulty(1, 0)->getNode(BOSS_NODE)->getBattleRef(0);
  const Record<DialogRef> afterVictory = battle->dialogVictory();
  afterVictory->setShown(false);
  battle->dialogDefeat()->setShown(false);

  const struct {
    Side winner;
    bool tellsStory;
  } battles[] = {{ENEMY, true}, {ENEMY, false}, {OWN, true}};
  for (const auto& [winner, tellsStory] : battles) {
    startNodeBattle(BOSS_NODE);
    serverSends({battleWonBy(winner), results()}, 6000);
    game.click("nextBtn");
    game.untilGone("BattleScreen");
    game.wait(2000);

    EXPECT_EQ(game.has("DialogPopup"), tellsStory);
    EXPECT_EQ(afterVictory->shown(), winner == OWN);
    DialogManager::clearDialogs();
  }
}

TEST_F(Stadium, ArenaVictoryWithoutNewStandingSkipsItsWindow) {
  game.allow("eve4");  // the missing points are reported
  startBattle(battleMessage(BattleType::TYPE_ARENA, eventOf(EventRef::EVENT_TYPE_ARENA)));
  EventDALC::createArenaVictoryData(std::make_shared<ArenaPlayerInfo>(), nullptr);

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
    spoilt.merge_patch(flaw);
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

TEST_F(Stadium, GoldTotalSentAfterResultsIncludesReward) {
  const int gold = player().gold();
  constexpr int achievementReward = 7;
  startNodeBattle();

  serverSends({faint(ENEMY, 0), battleWonBy(OWN), results()}, 0);
  push(AchievementDALC::GET_REWARD, {{ACHIEVEMENT_ID, 9999},
                                     {ACHIEVEMENT_PROGRESS, 1},
                                     {ACHIEVEMENT_RANK, 1},
                                     {CHARACTER_GOLD, gold + BATTLE_REWARD + achievementReward}});
  game.until("RevampedVictoryWindow");

  EXPECT_EQ(player().gold(), gold + BATTLE_REWARD + achievementReward);
}

TEST_F(Stadium, HugeRewardsDoNotOverflow) {
  Json huge = results();
  for (const auto key : {BATTLE_GOLD, BATTLE_EXP, BATTLE_BPS, ZONE_STARS}) huge[key] = INT_MAX;
  startNodeBattle();

  serverSends({battleWonBy(OWN), huge}, 8000);

  game.expect("RevampedVictoryWindow");
  EXPECT_EQ(player().gold(), INT_MAX);
}

}  // namespace
