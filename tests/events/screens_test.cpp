#include "dalcs/EventDALC.h"
#include "model/arena/ArenaEventBook.h"
#include "model/event/EventInfoBook.h"
#include "model/pvp/PvPEventBook.h"
#include "model/seasonal/Seasonal.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "runtime/display/TextField.h"
#include "tests/PlayTest.h"
#include "ui/assets/AssetLoader.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/event/EventPage.h"
#include "ui/event/EventReward.h"
#include "ui/event/EventRewardsPanels.h"
#include "ui/event/EventRewardsWindow.h"
#include "ui/event/EventTile.h"
#include "ui/leaderboard/LeaderboardTile.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/OneLine.h"
#include "ui/utility/RowList.h"

using namespace EsConstants;

namespace {

const std::string GAUNTLET = "EventTile\"Trade Wind Gauntlet\"";

struct EventScreens : PlayTest {
  ~EventScreens() override { moveTo("UTC"); }
  static void moveTo(const char* zone) {
    setenv("TZ", zone, 1);
    tzset();
  }
  // Replaces the schedule with a single gauntlet on 26 December, between these times.
  void schedule(const std::string& start, const std::string& end, const std::string& more = "") {
    game.server().data.put(
        "EventInfoBook.xml",
        "<x><events><type id='pvp'><event id='1' eventID='1' startDate='2026-12-26T" + start +
            "Z' endDate='2026-12-26T" + end +
            "Z'><banner><text title='Gauntlet'/><image src='gauntlet.png'/></banner>" + more +
            "</event></type></events></x>");
    game.restart();
  }
  void openPage() { play({"login veteran", "click eventsBtn", "expect EventPage"}); }
  void show(const Ref<Sprite>& content) {
    DialogManager::clearDialogs();
    DialogManager::showDialog(make<BasicContentWrapperWindow>(BasicWindowOptions{}, content));
  }
};

struct EventsAtMidnight : EventScreens, testing::WithParamInterface<const char*> {
  // Starts a minute before midnight UTC on Sunday, when both the dungeon and the gauntlet end.
  void SetUp() override {
    moveTo(GetParam());
    tellServer("clock 2026-12-27 23:59:00");
    tellServer("set veteran cha39 2");
    tellServer("score veteran 1 320");
    game.restart();
    openPage();
  }
};

TEST_P(EventsAtMidnight, PageAndWindowSwitchToNextRun) {
  play({"expect EventTile\"Festival Green\"/timerTxt", "scroll strip " + GAUNTLET + "/enterBtn",
        "expect " + GAUNTLET + " 320/600", "click " + GAUNTLET + "/enterBtn",
        "expect PvPLeaderboardPanel/LeaderboardTile#1 320", "wait 65000",
        "expect PvPLeaderboardPanel/LeaderboardTile#1/valueTxt 0", "click previousBtn",
        "expect PvPLeaderboardPanel/LeaderboardTile#1 320", "click PvPWindowContent/backBtn",
        "scroll strip EventTile\"Drill Yard\"/enterBtn", "gone EventTile\"Festival Green\"",
        "scroll strip " + GAUNTLET + "/enterBtn", "expect " + GAUNTLET + " 0/50", "check"});
}

TEST_P(EventsAtMidnight, BattleCanOutlastItsRun) {
  play({"click EventTile\"Festival Green\"/enterBtn", "click fightIcon", "click \"Yes\"",
        "until ability0", "wait 70000", "click autoPlayBtn", "until RevampedVictoryWindow",
        "click nextBtn", "until gone BattleScreen",
        "expect EventTile\"Drill Yard\"/progressTxt 3/3", "gone EventTile\"Festival Green\"",
        "check"});
}

INSTANTIATE_TEST_SUITE_P(FarEastAndWest, EventsAtMidnight, testing::Values("<+14>-14", "<-11>11"));

TEST_F(EventScreens, CardAppearsWithEventAndWindowStaysOpenAfterIt) {
  schedule("12:00:30", "12:11:00");
  openPage();
  play({"expect EventPage No event is on", "until " + GAUNTLET, "click enterBtn",
        "expect eventLabelTxt ENDS:", "wait 30000", "greyed playBtn", "greyed historyBtn",
        "click PvPWindowContent/backBtn", "gone EventTile", "check"});
}

TEST_F(EventScreens, EventStartingBehindWindowDoesNotBlockInput) {
  schedule("12:00:30", "13:00:00");
  openPage();
  game.expect("EventPage", "No event is on");
  DialogManager::showMessage("Over it", "still reading");
  play({"server lag 500"});
  for (int i = 0; i < 250 && !game.has("EventTile"); ++i) {
    game.wait(200);
    ASSERT_FALSE(DialogManager::isLoading());
  }
  play({"server lag 0", "expect EventTile"});
}

TEST_F(EventScreens, PageIsPreloadedOnlyIfUnlockedAndShowsLoading) {
  const std::string ground =
      Seasonal::getAssetURL(VariableBook::season(), Seasonal::ASSET_EVENT_PAGE);
  for (const char* name : {"newcomer", "veteran"}) {
    AssetLoader::clearCache();
    play({std::string("login ") + name + " keep"});
    EXPECT_EQ(AssetLoader::urlIsCached(ground), name == std::string("veteran"));
    game.restart();
  }
  game.login("veteran");
  AssetLoader::clearCache();
  MenuScreen::current()->setPage(Page::PAGE_EVENTS);
  EXPECT_TRUE(DialogManager::isLoading());
  game.wait(100);
  EXPECT_FALSE(DialogManager::isLoading());
}

TEST_F(EventScreens, FailedUpdateRemovesOldCardsAndOffersRetry) {
  openPage();
  play({"expect EventTile", "server refuse 147 21 0"});
  MenuScreen::current()->currentPage()->update();
  play({"click RevampedDialogWindow/closeBtn", "expect unreadTxt", "gone EventTile",
        "size 1280 600", "gone \"No event is on right now.\"", "click retryBtn",
        "expect EventTile"});
}

TEST_F(EventScreens, EventStartingRightAfterPageOpensGetsCard) {
  schedule("12:01:00", "13:00:00");
  game.login("veteran");
  const Point button = game.aim("eventsBtn");
  game.skip(EventInfoBook::records()[0]->getMillisecondsUntilStart() - 800);
  game.click(button);
  play({"expect EventPage No event is on", "wait 5000", "expect " + GAUNTLET});
}

TEST_F(EventScreens, EventsCanBeEnteredAfterWeeksWithoutLogIn) {
  openPage();
  game.skip(30 * 24 * 3600'000.0);
  play({"wait 5000", "scroll strip " + GAUNTLET + "/enterBtn", "click " + GAUNTLET + "/enterBtn",
        "click playBtn", "expect PvPPlayerWindow"});
}

TEST_F(EventScreens, DungeonThatHasClosedCanBeLeft) {
  openPage();
  play({"click EventTile\"Lantern Vault\"/enterBtn", "expect fightIcon", "skip 86400000",
        "click fightIcon", "click \"Yes\""});
  dismiss("Daily Dungeon");
  play({"click RevampedPreBattleSelectWindow/closeBtn", "gone fightIcon", "check"});
}

TEST_F(EventScreens, FourthDungeonChallengeShowsScrollBar) {
  pugi::xml_document dungeons;
  dungeons.append_copy(game.server().data.root("DailyDungeonEventBook.xml"));
  for (const auto& found : dungeons.select_nodes("//challenges"))
    found.node().append_copy(found.node().last_child()).attribute("id") = 4;
  std::ostringstream text;
  dungeons.save(text);
  game.server().data.put("DailyDungeonEventBook.xml", text.str());
  openPage();
  for (const char* opener : {"rewardsBtn", "challengeBtn"}) {
    play({std::string("click EventTile\"Daily Dungeon\"/") + opener, "wait 600"});
    const Rect row = game.find("RowList/placeholderMaster").parent()->bounds(nullptr);
    EXPECT_LE(row.right(), game.find("RowList/ScrollBar").bounds(nullptr).x);
    play({"click closeBtn"});
  }
}

TEST_F(EventScreens, DungeonWarnsOfIncompleteTeamEvenWithoutMorePets) {
  for (const char* key : {"rail1", "cha13", "cha14"})
    tellServer(std::string("copy veteran newcomer ") + key);
  play({"login newcomer", "click eventsBtn", "click EventTile\"Daily Dungeon\"/enterBtn",
        "drag roster/PetPortraitSmall slot1", "drag roster/PetPortraitSmall slot2",
        "drag roster/PetPortraitSmall slot3", "gone roster/PetPortraitSmall", "click fightIcon",
        "expect RevampedDialogWindow There is still room"});
}

TEST_F(EventScreens, EarlyCardCountsDownAndUnknownEventsAreSkipped) {
  schedule("12:00:40", "13:00:00");
  game.login("veteran");
  tellServer("silence on");
  game.click("eventsBtn");
  tellServer(R"(push 21 0 {"eve0": [{"eve1": 1, "eve2": 1}, {"eve1": 1, "eve2": 2}]})");
  tellServer("silence off");
  play({"expect EventTile Starts In:", "gone EventTile#2", "gone enterBtn", "until enterBtn",
        "gone startsIn", "check"});
}

TEST_F(EventScreens, DoubleClickOnSlowConnectionPaysFeeAndTicketOnce) {
  schedule("11:00:00", "14:00:00", "<entry type='currency' id='1' qty='50'/>");
  openPage();
  const int gold = player().gold();
  play({"expect enterBtn 50", "click enterBtn", "server lag 400"});
  const Point button = game.aim("playBtn");
  game.click(button);
  game.click(button);
  play({"click fleeBtn", "gone PvPPlayerWindow#2", "click \"Yes\"", "until gone PvPPlayerWindow",
        "expect PvPWindowContent TICKETS: 4/5", "click PvPWindowContent/backBtn",
        "expect enterBtn ENTER", "server has veteran cha28 4", "check"});
  EXPECT_EQ(player().gold(), gold - 50);
  EXPECT_EQ(game.account("veteran").saved().at(CHARACTER_GOLD), gold - 50);
}

TEST_F(EventScreens, WindowStaysOpenIfEntryFindsNoOpponentOrIsRejected) {
  openPage();
  play({"click " + GAUNTLET + "/enterBtn", "server silence on", "click playBtn",
        "server push 21 1 {}"});
  dismiss("No available opponents.");
  const int gold = player().gold();
  play({"click playBtn", R"(server push 21 1 {"act1": 34, "cha28": 0, "cha29": -60000.5, )"
                         R"("ite1": 1, "ite2": 3, "ite3": 50})"});
  dismiss("out of tickets");
  EXPECT_EQ(player().gold(), gold - 50) << "the server has charged the fee";
  play({"expect PvPWindowContent TICKETS: 0/5", "expect nextTicket", "click playBtn"});
  dismiss("out of tickets");
}

TEST_F(EventScreens, GauntletShowsPercentileRewardsWithOpenTiers) {
  play({"restart data=tests/othergame"});
  openPage();
  play({"scroll strip EventTile\"Regatta\"/rewardsBtn", "server silence on",
        "click EventTile\"Regatta\"/rewardsBtn", R"(server push 21 5 {"eve4": 14000})",
        "server silence off", "expect EventRewardsPanel 14,000", "expect \"1-5%\"",
        "expect \"6-25%\"", "expect \"26-100%\"", "gone borderActive"});
  for (int percent : {100, 101}) {  // 101 is the rank of a player who hasn't fought
    DialogManager::clearDialogs();
    DialogManager::showDialog(make<EventRewardsWindow>(
        PvPEventBook::lookup(5), EventPlayerInfo{.rank = percent, .isPercent = true}));
    EXPECT_EQ(game.has("EventRewardsTile\"26-100%\"/borderActive"), percent == 100);
  }
  const auto span = [](int min, int max) {
    return spanOf({min, max, {}}, false, [](int number) { return std::to_string(number); });
  };
  EXPECT_EQ(span(ANY_VALUE.min, 1), "1");
  EXPECT_EQ(span(1000, ANY_VALUE.max), "1000+");
}

TEST_F(EventScreens, LeaderboardRowsShowRankOrPercentile) {
  game.login("veteran");
  const struct {
    int rank;
    bool percent;
    const char *withBadge, *plain;
  } cases[] = {{7, false, "7", "7"},  {1234, false, "999+", "1234"}, {0, false, "-", "-"},
               {-5, false, "-", "-"}, {-12, true, "12%", "12%"},     {150, true, "-", "-"}};
  for (const auto& [rank, percent, withBadge, plain] : cases) {
    const LeaderboardData row{9, "Kit", "AB", 5, rank};
    const auto tile = make<LeaderboardTile>(row, percent);
    EXPECT_EQ(tile->child<TextField>("placeTxt").text(), withBadge);
    EXPECT_EQ(tile->child<TextField>("nameTxt").text(), "[AB]Kit");
    EXPECT_EQ(make<EventLeaderboardTile>(row, EventLeaderboardTileOptions{.percent = percent})
                  ->child<TextField>("rankTxt")
                  .text(),
              plain);
  }
}

TEST_F(EventScreens, HistoryFitsLongDateFormats) {
  const auto tile = Art::create("PvPEventHistoryTile");
  auto& date = tile->child<TextField>("dateTxt");
  for (const char* text : {"2026년 12월 26일 21시 58분 58초", "12/26/2026 10:58:58 PM"}) {
    Util::writeName(date, text);
    EXPECT_EQ(date.text(), text);
  }
}

TEST_F(EventScreens, ArenaRewardPanelsShowWhoIsEligible) {
  game.login("veteran");
  const auto run = EventInfoBook::getCurrentEventInfoRef(EventRef::EVENT_TYPE_ARENA);
  const auto arena = ArenaEventBook::lookup(run->eventID());
  const int least = arena->minRankPoints();
  show(make<EventRewardsRankPanel>(*arena, 2, least, false));
  play({"expect labelTxt Not eligible", "gone bluePanel", "check"});
  show(make<EventRewardsRankPanel>(*arena, 2, least + 1, false));
  play({"gone labelTxt", "expect EventRankRewardsTile\"2-3\"/bluePanel", "gone bluePanel#2"});
  show(make<EventRewardsPointsPanel>(*arena->pointRewards(), 2500));
  play({"expect EventPointsRewardsTile#1 COMPLETE!", "expect EventPointsRewardsTile#2 50%",
        "check"});

  const auto board = make<EventRewardsLeaderboardPanel>(LeaderboardData::ofPlayer(0, 0));
  show(board);
  const std::vector<LeaderboardData> rows{{8, "Ann", "", least, 1}, {9, "Kit", "", least - 1, 2}};
  board->populateWithData(rows, least);
  play({"expect labelTxt Not eligible", "expect \"Ann\"", "gone \"Kit\""});
  board->populateWithData(rows);
  play({"gone labelTxt", "expect \"Kit\"", "expect EventLeaderboardTile\"Rowan\"/bluefill",
        "check"});
  board->populateWithData(std::vector(20, rows[0]));
  play({"expect EventLeaderboardTile\"Rowan\"", "wheel EventLeaderboardTile\"Rowan\" -3"});
  EXPECT_FALSE(dynamic_cast<RowList&>(game.find("RowList")).atStart());
}

TEST_F(EventScreens, StripKeepsScrollPositionWhenResized) {
  openPage();
  const auto place = [&] {
    return dynamic_cast<RowList&>(game.find("strip")).scrollBar().scrollPosition();
  };
  play({"wheel strip -1.5", "wait 500", "size 900 480"});
  EXPECT_EQ(place(), 0.5);
  play({"wheel strip -3", "size 800 480"});  // while the strip is still moving
  EXPECT_EQ(place(), 1.5);
}

TEST_F(EventScreens, CardsSlideSmoothlyWhenEventEnds) {
  tellServer("clock 2026-12-27 23:59:30");
  game.restart();
  openPage();
  const auto places = [&] {
    std::map<int, double> places;
    const auto& page = dynamic_cast<EventPage&>(game.find("EventPage"));
    for (const auto& run : EventInfoBook::records())
      if (EventTile* tile = page.getTileByID(run->type(), run->id()); tile && tile->stage())
        places[100 * run->type() + run->id()] = tile->toGlobal({}).x;
    return places;
  };
  auto before = places();
  ASSERT_GT(before.size(), 2u);
  const int ending =
      std::ranges::min_element(before, {}, &std::pair<const int, double>::second)->first;
  for (int frame = 0; before.contains(ending); ++frame) {
    ASSERT_LT(frame, 2000);
    game.wait(33);
    const auto now = places();
    for (const auto& [id, x] : now)
      if (before.contains(id)) EXPECT_NEAR(x, before[id], 60) << id;
    before = now;
  }
}

TEST_F(EventScreens, CardScrolledIntoViewDuringSlideIsInPlace) {
  tellServer("clock 2026-12-27 23:59:30");
  game.restart();
  openPage();
  play({"until gone EventTile\"Festival Green\"", "drag 700 200 200 200", "wait 1500",
        "click 650 385", "expect PvPLeaderboardPanel"});
}

TEST_F(EventScreens, CustomActionsAreParsedByEventType) {
  game.login("veteran");
  const auto read = [](const char* json) {
    return EventCustomActionResponse::fromEsob(
        localserver::toServerObject(localserver::Json::parse(json)));
  };
  const int before = player().credits();
  EXPECT_FALSE(read(R"({"eve1": 8, "eve20": 0, "cha9": 1, "act1": 5})"));
  EXPECT_FALSE(read(R"({"eve1": 8, "eve20": 2})"));
  EXPECT_EQ(player().credits(), before);
  EXPECT_TRUE(read(R"({"eve1": 8, "eve20": 0, "cha9": 120})"));
  EXPECT_EQ(player().credits(), 120);
  const auto members = std::dynamic_pointer_cast<EventActionGuildLeaderboardResponse>(
      read(R"({"eve1": 9, "eve20": 2, "lea2": [{"cha0": 4, "cha1": "Kit", "lea1": 3}, {}]})"));
  ASSERT_TRUE(members);
  EXPECT_THAT(members->leaderboard, testing::SizeIs(1));
}

TEST(EventMultiplier, ShowsFloatWithoutRoundingError) {
  EXPECT_EQ(multiplierText(1.1f), "1.1");
  EXPECT_EQ(multiplierText(2), "2");
}

}  // namespace
