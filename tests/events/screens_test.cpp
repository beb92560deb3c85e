// Tests the events page, the gauntlets and the daily dungeon.

#include "localserver/Wire.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventInfoBook.h"
#include "model/item/CurrencyBook.h"
#include "model/seasonal/Seasonal.h"
#include "model/variable/VariableBook.h"
#include "tests/TimeZone.h"
#include "tests/events/EventGame.h"
#include "ui/assets/AssetLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/event/EventTile.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/RowList.h"

using namespace EsConstants;

namespace {

const std::string GAUNTLET = "Trade Wind Gauntlet";
constexpr double SECOND = 1000, MINUTE = 60 * SECOND, HOUR = 60 * MINUTE, DAY = 24 * HOUR;

// The dungeon and the gauntlet of SUNDAY end at midnight. "Drill Yard" is the dungeon of Mondays.
const std::string SUNDAY = "Festival Green", MONDAY = "Drill Yard";

// Plays at midnight UTC in a time zone that is 14 hours ahead, where the date is another one.
struct EventsAtMidnight : EventGame {
  EventsAtMidnight() { restartAt("2026-12-27 23:59:00"); }

  void setGauntletPoints(int points) { tellServer("score veteran 1 " + std::to_string(points)); }
  void waitUntilAfterMidnight() { game.wait(65 * SECOND); }

  // Starts a battle in the dungeon of this day.
  void fightInDungeon(const std::string& day) {
    game.click(card(day) + "/enterBtn");  // without scrolling, which may take until midnight
    game.click("fightIcon");
    game.click("\"Yes\"");  // fights without a full team
    game.until("ability0");
  }
  void winBattle() {
    game.click("autoPlayBtn");
    game.until("RevampedVictoryWindow");
    game.click("nextBtn");
    game.untilGone("BattleScreen");
  }

  const TimeZone ahead{"<+14>-14"};
};

TEST_F(EventsAtMidnight, PageSwitchesToNextDungeon) {
  openPage();
  game.expect(card(SUNDAY));

  waitUntilAfterMidnight();

  game.gone(card(SUNDAY));
  scrollToCard(MONDAY);
  game.expect(card(MONDAY));
}

TEST_F(EventsAtMidnight, CardOfGauntletSwitchesToNextRun) {
  setGauntletPoints(320);
  openPage();
  scrollToCard(GAUNTLET);
  game.expect(card(GAUNTLET), "320/600");  // the next reward is for 600 points

  waitUntilAfterMidnight();

  scrollToCard(GAUNTLET);
  game.expect(card(GAUNTLET), "0/50");
}

TEST_F(EventsAtMidnight, GauntletWindowSwitchesToNextRun) {
  const std::string ownPoints = "PvPLeaderboardPanel/LeaderboardTile#1/valueTxt";
  setGauntletPoints(320);
  openPage();
  clickOnCard(GAUNTLET, "enterBtn");
  game.expect(ownPoints, "320");

  waitUntilAfterMidnight();
  game.expect(ownPoints, "0");

  game.click("previousBtn");
  game.expect(ownPoints, "320");
}

TEST_F(EventsAtMidnight, DungeonBattleCanOutlastDay) {
  openPage();
  fightInDungeon(SUNDAY);

  waitUntilAfterMidnight();
  winBattle();

  game.gone(card(SUNDAY));
  game.expect(card(MONDAY) + "/progressTxt", "3/3");  // attempts that are left on Monday
}

// The times are in milliseconds from now. By default, the gauntlet has begun.
struct GauntletTimes {
  double startsIn = -HOUR, endsIn = HOUR;
};

struct EventScreens : EventGame {
  // Replaces the schedule with a single gauntlet.
  void scheduleGauntlet(const GauntletTimes& times, const std::string& fee = "") {
    // Clients end events early, so the scheduled end is later.
    const double scheduledEnd = times.endsIn + EventInfoBook::EVENT_END_BUFFER_MINUTES * MINUTE;
    const std::string dates =
        "startDate='" + dateIn(times.startsIn) + "' endDate='" + dateIn(scheduledEnd) + "'";
    const std::string banner =
        "<banner><text title='Gauntlet'/><image src='gauntlet.png'/></banner>";
    const std::string gauntlet = "<event id='" + std::to_string(SCHEDULED) + "' eventID='1' " +
                                 dates + ">" + banner + fee + "</event>";
    game.server().data.put("EventInfoBook.xml",
                           "<x><events><type id='pvp'>" + gauntlet + "</type></events></x>");
    game.restart();
  }
  static std::string dateIn(double milliseconds) {
    return localserver::dateText(Loop::wallClock() + milliseconds) + " GMT";
  }

  void skipToRightBeforeStart() {
    constexpr double rest = 800;  // milliseconds
    game.skip(EventInfoBook::records()[0]->getMillisecondsUntilStart() - rest);
  }

  // Opens a gauntlet that costs this much gold.
  void openGauntletWithFee(int gold) {
    scheduleGauntlet({}, "<entry type='currency' id='1' qty='" + std::to_string(gold) + "'/>");
    openPage();
    game.click("enterBtn");
  }

  // Opens the page, and answers its request in place of the server. The answer lists this gauntlet.
  void openPageWithGauntlet(int id) {
    game.login("veteran");
    tellServer("silence on");
    game.click("eventsBtn");
    const localserver::Json gauntlet = {{EVENT_TYPE, EventRef::EVENT_TYPE_PVP}, {EVENT_ID, id}};
    push(EventDALC::EVENT_ALL_STATS, {{EVENT_OBJ, {gauntlet}}});
    tellServer("silence off");
  }

  // Lets the page load its events again, but without success.
  void failToUpdatePage() {
    refuseNext(game.server(), EventDALC::EVENT_ALL_STATS, ErrorCode::EVENT_ERROR);
    MenuScreen::current()->currentPage()->update();
    game.click("RevampedDialogWindow/closeBtn");
  }

  void unlockEvents(const std::string& name) {
    for (std::string_view progress : {TUTORIAL_ALL_RAILS, CHARACTER_ZONES, CHARACTER_ZONE_ID})
      tellServer("copy veteran " + name + " " + std::string(progress));
  }

  static constexpr int SCHEDULED = 1;  // id of the gauntlet in the schedule
};

TEST_F(EventScreens, CardAppearsWhenEventStarts) {
  scheduleGauntlet({.startsIn = 30 * SECOND});
  openPage();
  game.expect("EventPage", "No event is on");

  game.until(card(GAUNTLET));
}

TEST_F(EventScreens, GauntletCannotBePlayedAfterEnd) {
  scheduleGauntlet({.endsIn = 30 * SECOND});
  openPage();
  clickOnCard(GAUNTLET, "enterBtn");
  game.expect("eventLabelTxt", "ENDS:");

  game.wait(30 * SECOND);

  game.expectGreyed("playBtn");
  game.expectGreyed("historyBtn");  // shows the player's fights in the current gauntlet
}

// The page loads the card of the new event without a loading window in front of the message.
TEST_F(EventScreens, StartOfEventDoesNotCoverMessage) {
  scheduleGauntlet({.startsIn = 30 * SECOND});
  openPage();
  DialogManager::showMessage("News", "The player reads this.");
  tellServer("lag 500");  // long enough to notice the loading window

  EXPECT_FALSE(game.waitFor(35 * SECOND, DialogManager::isLoading));

  EXPECT_TRUE(game.has("EventTile"));
}

// The page loads its events less than a second before the start, so it has to load them again.
TEST_F(EventScreens, EventStartingRightAfterPageOpensGetsCard) {
  scheduleGauntlet({.startsIn = MINUTE});
  game.login("veteran");
  const Point button = game.aim("eventsBtn");
  skipToRightBeforeStart();

  game.click(button);
  game.expect("EventPage", "No event is on");

  game.until(card(GAUNTLET));
}

// This server lists events only after they have started, but others may list them earlier.
TEST_F(EventScreens, CardCountsDownToStartOfEvent) {
  scheduleGauntlet({.startsIn = 40 * SECOND});
  openPageWithGauntlet(SCHEDULED);
  game.expect("EventTile", "Starts In:");
  game.gone("enterBtn");

  game.until("enterBtn");

  game.gone("startsIn");
}

TEST_F(EventScreens, EventMissingFromScheduleGetsNoCard) {
  constexpr int unknown = 2;
  scheduleGauntlet({});

  openPageWithGauntlet(unknown);

  game.expect("EventPage", "No event is on");
}

std::string pageBackground() {
  return Seasonal::getAssetURL(VariableBook::season(), Seasonal::ASSET_EVENT_PAGE);
}

TEST_F(EventScreens, PageIsPreloadedAtLogIn) {
  AssetLoader::clearCache();
  game.login("veteran", {.keepWindows = true});
  EXPECT_TRUE(AssetLoader::urlIsCached(pageBackground()));
}

// Newcomers can't open the page yet.
TEST_F(EventScreens, PageIsNotPreloadedForNewcomer) {
  AssetLoader::clearCache();
  game.login("newcomer", {.keepWindows = true});
  EXPECT_FALSE(AssetLoader::urlIsCached(pageBackground()));
}

TEST_F(EventScreens, PageShowsLoadingWindowUntilBackgroundIsLoaded) {
  game.login("veteran");
  AssetLoader::clearCache();

  MenuScreen::current()->setPage(Page::PAGE_EVENTS);
  EXPECT_TRUE(DialogManager::isLoading());

  game.wait(100);
  EXPECT_FALSE(DialogManager::isLoading());
}

TEST_F(EventScreens, FailedUpdateCanBeRepeated) {
  openPage();
  game.expect("EventTile");
  failToUpdatePage();
  game.gone("EventTile");

  game.click("retryBtn");

  game.expect("EventTile");
}

// The page arranges its cards again for each size. If it has none after an error, that doesn't mean
// that no event is on.
TEST_F(EventScreens, FailedUpdateStaysVisibleInNewSize) {
  openPage();
  failToUpdatePage();
  game.expect("retryBtn");

  game.setSize(1280, 600);

  game.gone("\"No event is on right now.\"");
  game.expect("retryBtn");
}

// The game loads the schedule only when it starts, and may run for weeks.
TEST_F(EventScreens, EventsCanBeEnteredAfterWeeksWithoutLogIn) {
  openPage();
  game.skip(30 * DAY);
  game.wait(5 * SECOND);  // the page loads the current events

  clickOnCard(GAUNTLET, "enterBtn");
  game.click("playBtn");

  game.expect("PvPPlayerWindow");
}

TEST_F(EventScreens, DungeonThatHasClosedCanBeLeft) {
  openPage();
  clickOnCard("Lantern Vault", "enterBtn");
  game.expect("fightIcon");
  game.skip(DAY);

  game.click("fightIcon");
  game.click("\"Yes\"");  // fights without a full team
  dismiss("The Daily Dungeon isn't open");

  game.click("RevampedPreBattleSelectWindow/closeBtn");
  game.gone("fightIcon");
}

// A newcomer has only three pets, but there are four places in the team.
TEST_F(EventScreens, DungeonWarnsOfIncompleteTeam) {
  unlockEvents("newcomer");
  openPage("newcomer");
  clickOnCard("Daily Dungeon", "enterBtn");
  for (const char* slot : {"slot1", "slot2", "slot3"}) game.drag("roster/PetPortraitSmall", slot);

  game.click("fightIcon");

  game.expect("RevampedDialogWindow", "There is still room");
}

TEST_F(EventScreens, DoubleClickOnSlowConnectionEntersGauntletOnce) {
  constexpr int fee = 50;
  openGauntletWithFee(fee);
  const int gold = player().gold();
  tellServer("lag 400");

  const Point button = game.aim("playBtn");
  game.click(button);
  game.click(button);
  game.wait(3000);

  EXPECT_EQ(player().gold(), gold - fee);
  game.expect("PvPPlayerWindow");
  game.gone("PvPPlayerWindow#2");  // no second opponent
}

TEST_F(EventScreens, FleeingFromOpponentCostsOneTicket) {
  openPage();
  clickOnCard(GAUNTLET, "enterBtn");
  game.expect("PvPWindowContent", "TICKETS: 5/5");
  game.click("playBtn");

  game.click("fleeBtn");
  game.click("\"Yes\"");

  game.expect("PvPWindowContent", "TICKETS: 4/5");
}

// Opens the gauntlet and clicks on its "Play" button. The test answers instead of the server.
struct GauntletWithoutAnswer : EventGame {
  GauntletWithoutAnswer() {
    openPage();
    clickOnCard(GAUNTLET, "enterBtn");
    tellServer("silence on");
    game.click("playBtn");
  }
};

TEST_F(GauntletWithoutAnswer, StaysOpenIfServerFindsNoOpponent) {
  push(EventDALC::EVENT_ENTER);

  dismiss("No available opponents.");
  game.expect("PvPWindowContent");
}

TEST_F(GauntletWithoutAnswer, AdoptsTicketsFromRejection) {
  push(EventDALC::EVENT_ENTER,
       {{ACTION_ERROR, ErrorCode::NOT_ENOUGH_TICKETS}, {CHARACTER_TICKETS, 0}});
  dismiss("out of tickets");
  game.expect("PvPWindowContent", "TICKETS: 0/5");

  game.click("playBtn");

  dismiss("out of tickets");  // this time, the game knows it without asking the server
}

// A server may charge the fee before it notices that there is no opponent.
TEST_F(GauntletWithoutAnswer, AdoptsFeeFromRejection) {
  const int gold = player().gold();

  push(EventDALC::EVENT_ENTER, {{ACTION_ERROR, ErrorCode::NO_OPPONENT_FOUND},
                                {ITEM_TYPE, ItemRef::ITEM_TYPE_CURRENCY},
                                {ITEM_ID, CurrencyRef::CURRENCY_GOLD},
                                {ITEM_QTY, 50}});

  EXPECT_EQ(player().gold(), gold - 50);
}

struct EventStrip : EventGame {
  static constexpr double PITCH = EventTile::WIDTH + 10;  // distance between cards

  RowList& strip() { return dynamic_cast<RowList&>(game.find("strip")); }
  // Returns how many cards are scrolled out of view at the left.
  double hiddenCards() { return strip().scrollBar().scrollPosition(); }
  void scrollBy(double cards) {
    constexpr double notches = 3;  // of the mouse wheel for each card
    game.wheel(game.aim("strip"), -notches * cards);
  }
  void swipeLeft() { game.drag(Point{700, 200}, Point{200, 200}); }
  // Returns the horizontal positions of the visible cards.
  std::vector<double> cardPositions() {
    const Sprite& cards = strip().panel().contents();
    std::vector<double> positions;
    for (int i = 0; i < cards.count(); ++i) positions.push_back(cards.at(i)->x());
    std::ranges::sort(positions);
    return positions;
  }
  void expectCardsSideBySide() {
    const std::vector<double> positions = cardPositions();
    ASSERT_GE(positions.size(), 2u);
    for (std::size_t i = 1; i < positions.size(); ++i)
      EXPECT_NEAR(positions[i] - positions[i - 1], PITCH, 0.01) << i;
  }
  // Opens the page half a minute before the first event ends.
  void openBeforeEnd() {
    restartAt("2026-12-27 23:59:30");
    openPage();
  }
};

TEST_F(EventStrip, KeepsScrollPositionWhenResized) {
  openPage();
  scrollBy(0.5);  // half a card
  game.wait(500);

  game.setSize(900, 480);

  EXPECT_EQ(hiddenCards(), 0.5);
}

// The strip needs a moment to scroll. A new size takes it to its goal at once.
TEST_F(EventStrip, FinishesScrollingWhenResized) {
  openPage();
  scrollBy(1);
  EXPECT_LT(hiddenCards(), 1);

  game.setSize(900, 480);

  EXPECT_EQ(hiddenCards(), 1);
}

TEST_F(EventStrip, SlidesCardsSmoothlyWhenEventEnds) {
  openBeforeEnd();
  const DisplayObject& neighbor = game.find("EventTile#2");
  const double before = neighbor.x();

  game.untilGone(card(SUNDAY));
  EXPECT_GT(neighbor.x(), before - PITCH / 2) << "the card has jumped";

  game.wait(1500);
  expectCardsSideBySide();
}

// When an event ends, its card disappears, and the others slide to the left.
TEST_F(EventStrip, CanBeScrolledWhileCardsSlide) {
  openBeforeEnd();
  game.untilGone(card(SUNDAY));

  swipeLeft();
  game.wait(1500);

  EXPECT_GT(hiddenCards(), 0);
  expectCardsSideBySide();
}

}  // namespace
