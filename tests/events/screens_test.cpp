// Tests the events page, the gauntlets and the daily dungeon.

#include "localserver/Wire.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventInfoBook.h"
#include "model/item/CurrencyBook.h"
#include "model/seasonal/Seasonal.h"
#include "model/variable/VariableBook.h"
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
constexpr const char* MINUTE_BEFORE_MIDNIGHT = "2026-12-27 23:59:00";

// Plays at midnight UTC in a time zone in which the day is another one.
struct EventsAtMidnight : EventGame, testing::WithParamInterface<const char*> {
  EventsAtMidnight() { moveTo(GetParam()); }
  ~EventsAtMidnight() override { moveTo("UTC"); }

  static void moveTo(const char* timeZone) {
    setenv("TZ", timeZone, 1);
    tzset();
  }
};

INSTANTIATE_TEST_SUITE_P(FarEastAndWest, EventsAtMidnight, testing::Values("<+14>-14", "<-11>11"));

// The gauntlet's card shows the player's points and those for the next reward. The first reward is
// for 50 points.
TEST_P(EventsAtMidnight, PageSwitchesToNextEvents) {
  tellServer("score veteran 1 320");  // points in the gauntlet
  restartAt(MINUTE_BEFORE_MIDNIGHT);
  openPage();
  game.expect(card(SUNDAY));
  scrollToCard(GAUNTLET);
  game.expect(card(GAUNTLET), "320/600");

  game.wait(65 * SECOND);

  scrollToCard(MONDAY);
  game.gone(card(SUNDAY));
  scrollToCard(GAUNTLET);
  game.expect(card(GAUNTLET), "0/50");
}

TEST_P(EventsAtMidnight, GauntletWindowSwitchesToNextRun) {
  tellServer("score veteran 1 320");  // points in the gauntlet
  restartAt(MINUTE_BEFORE_MIDNIGHT);
  openPage();
  clickOnCard(GAUNTLET, "enterBtn");
  const std::string ownPoints = "PvPLeaderboardPanel/LeaderboardTile#1/valueTxt";
  game.expect(ownPoints, "320");

  game.wait(65 * SECOND);
  game.expect(ownPoints, "0");

  game.click("previousBtn");
  game.expect(ownPoints, "320");
}

// The battle began on Sunday, so it doesn't count as one of the three attempts on Monday.
TEST_P(EventsAtMidnight, DungeonBattleCanOutlastDay) {
  constexpr int twice = 2;
  game.account("veteran").state()[CHARACTER_BATTLE_SPEED] = twice;
  restartAt(MINUTE_BEFORE_MIDNIGHT);
  openPage();
  game.click(card(SUNDAY) + "/enterBtn");  // without scrolling, which may take until midnight
  game.click("fightIcon");
  game.click("\"Yes\"");  // fights without a full team
  game.until("ability0");

  game.wait(70 * SECOND);
  game.click("autoPlayBtn");
  game.until("RevampedVictoryWindow");
  game.click("nextBtn");
  game.untilGone("BattleScreen");

  game.expect(card(MONDAY) + "/progressTxt", "3/3");
  game.gone(card(SUNDAY));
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
    const std::string gauntlet =
        "<event id='1' eventID='1' " + dates + ">" + banner + fee + "</event>";
    game.server().data.put("EventInfoBook.xml",
                           "<x><events><type id='pvp'>" + gauntlet + "</type></events></x>");
    game.restart();
  }
  static std::string dateIn(double milliseconds) {
    return localserver::dateText(Loop::wallClock() + milliseconds) + " GMT";
  }
};

TEST_F(EventScreens, CardAppearsWhenEventStarts) {
  scheduleGauntlet({.startsIn = 30 * SECOND});
  openPage();
  game.expect("EventPage", "No event is on");

  game.until(card(GAUNTLET));
}

TEST_F(EventScreens, GauntletWindowStaysOpenAfterEnd) {
  scheduleGauntlet({.endsIn = 30 * SECOND});
  openPage();
  clickOnCard(GAUNTLET, "enterBtn");
  game.expect("eventLabelTxt", "ENDS:");

  game.wait(30 * SECOND);

  game.expectGreyed("playBtn");
  game.expectGreyed("historyBtn");
  game.click("PvPWindowContent/backBtn");
  game.gone("EventTile");
  game.check();
}

// The event starts while the player reads a message, which the loading window would cover.
TEST_F(EventScreens, CardAppearsBehindWindowWithoutLoadingWindow) {
  scheduleGauntlet({.startsIn = 30 * SECOND});
  openPage();
  DialogManager::showMessage("News", "The player reads this.");
  tellServer("lag 500");  // long enough to notice the loading window

  game.waitFor(MINUTE, [&] { return game.has("EventTile") || DialogManager::isLoading(); });

  EXPECT_TRUE(game.has("EventTile"));
  EXPECT_FALSE(DialogManager::isLoading());
}

// The page opens less than a second before the start, so its first answer doesn't contain the
// event.
TEST_F(EventScreens, EventStartingRightAfterPageOpensGetsCard) {
  scheduleGauntlet({.startsIn = MINUTE});
  game.login("veteran");
  const Point button = game.aim("eventsBtn");
  game.skip(EventInfoBook::records()[0]->getMillisecondsUntilStart() - 800);

  game.click(button);

  game.expect("EventPage", "No event is on");
  game.wait(5 * SECOND);
  game.expect(card(GAUNTLET));
}

// The local server doesn't list events before they start, so the test answers instead.
TEST_F(EventScreens, CardCountsDownToEventThatHasNotStarted) {
  scheduleGauntlet({.startsIn = 40 * SECOND});
  game.login("veteran");
  tellServer("silence on");
  game.click("eventsBtn");
  const localserver::Json gauntlet = {{EVENT_TYPE, EventRef::EVENT_TYPE_PVP}, {EVENT_ID, 1}};
  push(EventDALC::EVENT_ALL_STATS, {{EVENT_OBJ, {gauntlet}}});
  tellServer("silence off");

  game.expect("EventTile", "Starts In:");
  game.gone("enterBtn");

  game.until("enterBtn");
  game.gone("startsIn");
}

// The server names a gauntlet with the id 2, which the schedule doesn't contain.
TEST_F(EventScreens, EventMissingFromScheduleGetsNoCard) {
  scheduleGauntlet({});
  game.login("veteran");
  tellServer("silence on");
  game.click("eventsBtn");

  const localserver::Json unknown = {{EVENT_TYPE, EventRef::EVENT_TYPE_PVP}, {EVENT_ID, 2}};
  push(EventDALC::EVENT_ALL_STATS, {{EVENT_OBJ, {unknown}}});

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

TEST_F(EventScreens, FailedUpdateReplacesCardsWithRetryButton) {
  openPage();
  game.expect("EventTile");

  refuseNext(game.server(), EventDALC::EVENT_ALL_STATS, ErrorCode::EVENT_ERROR);
  MenuScreen::current()->currentPage()->update();
  game.click("RevampedDialogWindow/closeBtn");
  game.expect("unreadTxt");
  game.gone("EventTile");

  game.setSize(1280, 600);
  game.gone("\"No event is on right now.\"");  // a new size must not show the empty list

  game.click("retryBtn");
  game.expect("EventTile");
}

// The game loads the schedule only when it starts, and may run for weeks.
TEST_F(EventScreens, EventsCanBeEnteredAfterWeeksWithoutLogIn) {
  openPage();
  game.skip(30 * DAY);
  game.wait(5 * SECOND);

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
  dismiss("Daily Dungeon");

  game.click("RevampedPreBattleSelectWindow/closeBtn");
  game.gone("fightIcon");
}

// The newcomer has only three pets.
TEST_F(EventScreens, DungeonWarnsOfIncompleteTeamEvenWithoutMorePets) {
  for (std::string_view progress : {TUTORIAL_ALL_RAILS, CHARACTER_ZONES, CHARACTER_ZONE_ID})
    tellServer("copy veteran newcomer " + std::string(progress));  // unlocks the events
  openPage("newcomer");
  clickOnCard("Daily Dungeon", "enterBtn");
  for (const char* slot : {"slot1", "slot2", "slot3"}) game.drag("roster/PetPortraitSmall", slot);
  game.gone("roster/PetPortraitSmall");

  game.click("fightIcon");

  game.expect("RevampedDialogWindow", "There is still room");
}

TEST_F(EventScreens, DoubleClickOnSlowConnectionPaysFeeAndTicketOnce) {
  scheduleGauntlet({}, "<entry type='currency' id='1' qty='50'/>");
  openPage();
  const int gold = player().gold();
  game.click("enterBtn");
  tellServer("lag 400");

  const Point button = game.aim("playBtn");
  game.click(button);
  game.click(button);
  game.click("fleeBtn");  // costs the ticket
  game.click("\"Yes\"");
  game.untilGone("PvPPlayerWindow");

  EXPECT_EQ(player().gold(), gold - 50);
  EXPECT_EQ(game.account("veteran").saved().at(CHARACTER_GOLD), gold - 50);
  EXPECT_EQ(game.account("veteran").saved().at(CHARACTER_TICKETS), 5 - 1);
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

// The answer contains what the server has charged and how many tickets are left.
TEST_F(GauntletWithoutAnswer, AdoptsFeeAndTicketsFromRejection) {
  const int gold = player().gold();

  push(EventDALC::EVENT_ENTER, {{ACTION_ERROR, ErrorCode::NOT_ENOUGH_TICKETS},
                                {CHARACTER_TICKETS, 0},
                                {CHARACTER_TICKET_MILLISECONDS, -MINUTE},  // until the next one
                                {ITEM_ID, CurrencyRef::CURRENCY_GOLD},
                                {ITEM_TYPE, ItemRef::ITEM_TYPE_CURRENCY},
                                {ITEM_QTY, 50}});
  dismiss("out of tickets");

  EXPECT_EQ(player().gold(), gold - 50);
  game.expect("PvPWindowContent", "TICKETS: 0/5");
  game.click("playBtn");  // now the game knows that there is no ticket, and doesn't ask the server
  dismiss("out of tickets");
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
  scrollBy(0.5);
  game.wait(500);
  game.setSize(900, 480);
  EXPECT_EQ(hiddenCards(), 0.5);

  scrollBy(1);
  game.setSize(800, 480);  // the strip is still moving
  EXPECT_EQ(hiddenCards(), 0.5 + 1);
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

TEST_F(EventStrip, CanBeScrolledWhileCardsSlide) {
  openBeforeEnd();
  game.untilGone(card(SUNDAY));

  game.drag(Point{700, 200}, Point{200, 200});
  game.wait(1500);

  EXPECT_GT(hiddenCards(), 0);
  expectCardsSideBySide();
}

}  // namespace
