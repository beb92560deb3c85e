// Tests when the server's events begin and end, and how it pays their rewards.

#include <filesystem>

#include "model/error/ErrorCode.h"
#include "tests/events/EventServer.h"
#include "tests/server/Database.h"

using testing::HasSubstr, testing::IsEmpty, testing::Not, testing::SizeIs;

namespace {

struct Gauntlet {
  int event = 1;  // id in the catalogue
  std::string start = "2026-12-26T00:00:00Z", end = "2026-12-30T00:00:00Z";
  std::string fee = "";
};

// The current date is Saturday, 26 December 2026.
struct EventRuns : EventServer {
  // Replaces the schedule with a single gauntlet.
  void schedule(const Gauntlet& gauntlet) {
    const std::string attributes = "id='7' eventID='" + std::to_string(gauntlet.event) +
                                   "' startDate='" + gauntlet.start + "' endDate='" + gauntlet.end +
                                   "'";
    server->data.put("EventInfoBook.xml", "<x><events><type id='pvp'><event " + attributes + ">" +
                                              gauntlet.fee + "</event></type></events></x>");
  }
  void scheduleDungeons(const std::string& events) {
    server->data.put("EventInfoBook.xml",
                     "<x><events><type id='dailydungeon'>" + events + "</type></events></x>");
  }
  void addToCatalogue(int event) {
    replaceInData("PvPEventBook.xml", "<events>",
                  "<events><event id='" + std::to_string(event) + "'/>");
  }
  // Commands that set the clock
  static constexpr const char *SATURDAY_NOON = "clock 2026-12-26 12:00:00",
                              *SUNDAY_NOON = "clock 2026-12-27 12:00:00";

  // Returns the id of the current gauntlet in the catalogue.
  int currentEvent() { return run(GAUNTLET).definition().attribute("id").as_int(); }
};

TEST_F(EventRuns, AcceptAmericanDates) {
  schedule({.start = "12/25/2026 00:00:00 GMT", .end = "12/30/2026 00:10:00 GMT"});
  EXPECT_EQ(errorFor(EventDALC::EVENT_ENTER, GAUNTLET), 0);
}

TEST_F(EventRuns, OfDungeonsDependOnWeekday) {
  scheduleDungeons("<event id='3' dayOfWeek='SATURDAY'/><event id='4' dayOfWeek='sunday'/>");

  tellServer(SATURDAY_NOON);
  EXPECT_EQ(run(DUNGEON).id(), 3);

  tellServer(SUNDAY_NOON);
  EXPECT_EQ(run(DUNGEON).id(), 4);
}

TEST_F(EventRuns, OfDungeonsWithUnknownWeekdayAreOnSundays) {
  scheduleDungeons("<event id='5' dayOfWeek='funday'/>");

  tellServer(SUNDAY_NOON);

  EXPECT_EQ(run(DUNGEON).id(), 5);
}

// The end and the fee of an event are fixed when it starts, so both must be valid by then.
TEST_F(EventRuns, DoNotStartWithInvalidEndOrFee) {
  const int closed = ErrorCode::NO_CURRENT_PVP_EVENT;
  schedule({.end = "soon"});
  EXPECT_EQ(errorFor(EventDALC::EVENT_ENTER, GAUNTLET), closed);

  schedule({.fee = "<entry type='nonsense' id='1' qty='50'/>"});
  EXPECT_EQ(errorFor(EventDALC::EVENT_ENTER, GAUNTLET), closed);

  schedule({.fee = "<entry type='currency' id='1' qty='50'/>"});
  EXPECT_EQ(errorFor(EventDALC::EVENT_ENTER, GAUNTLET), 0);
}

TEST_F(EventRuns, FollowChangedScheduleAndKeepPoints) {
  constexpr int oldEvent = 1, newEvent = 2;
  addToCatalogue(newEvent);
  schedule({.event = oldEvent});
  setStanding(GAUNTLET, EVENT_POINTS, 100);

  schedule({.event = newEvent});

  EXPECT_EQ(currentEvent(), newEvent);
  EXPECT_EQ(standing(GAUNTLET, EVENT_POINTS), 100);
}

TEST_F(EventRuns, KeepTheirEventIfNewOneIsUnknown) {
  constexpr int known = 1, unknown = 99;
  schedule({.event = known});
  ASSERT_EQ(currentEvent(), known);

  schedule({.event = unknown});

  EXPECT_EQ(currentEvent(), known);
}

TEST_F(EventRuns, KeepTheirFeeIfScheduleChanges) {
  schedule({});
  ASSERT_FALSE(run(GAUNTLET).fee());

  schedule({.fee = "<entry type='currency' id='1' qty='50'/>"});

  EXPECT_FALSE(run(GAUNTLET).fee());
}

TEST_F(EventRuns, KeepTheirEndIfScheduleChanges) {
  schedule({.end = "2026-12-28T00:00:00Z"});
  setStanding(GAUNTLET, EVENT_POINTS, 100);  // begins the run

  schedule({.end = "2026-12-30T00:00:00Z"});
  run(GAUNTLET);  // lets the server read the new schedule
  tellServer("clock 2026-12-28 00:00:01");
  letServerPay();

  EXPECT_THAT(mail(), SizeIs(1)) << "the run was to end on 28 December when it began";
}

// The gauntlet ends in ten seconds, and another one begins right after it.
struct EndOfGauntlet : EventServer {
  EndOfGauntlet() { setClockBeforeEnd(); }

  void setClockBeforeEnd() { tellServer("clock 2026-12-27 23:59:50"); }
  void skipToNextRun() { tellServer("clock +60"); }
  // The server pays the rewards ten minutes after the end.
  void skipToPayment() {
    tellServer("clock +" + std::to_string(11 * 60));
    letServerPay();
  }

  // Lets the server choose an opponent, and returns its offer.
  ServerObject meetOpponent() { return ask(EventDALC::EVENT_ENTER, GAUNTLET); }
};

// Players have another ten minutes to begin their last fight.
TEST_F(EndOfGauntlet, LastFightCountsForOldRun) {
  const EventRun oldRun = run(GAUNTLET);
  const int pointsForVictory = meetOpponent().getInteger(PVP_PLAYER_WIN_POINTS);
  skipToNextRun();

  ask(EventDALC::EVENT_BATTLE, GAUNTLET);
  ASSERT_TRUE(client->playOut());

  EXPECT_EQ(oldRun.standingOf(me()).at(EVENT_POINTS), pointsForVictory);
  EXPECT_EQ(standing(GAUNTLET, EVENT_POINTS), 0) << "in the new run";
}

TEST_F(EndOfGauntlet, RewardWaitsForLongBattle) {
  const int pointsForVictory = meetOpponent().getInteger(PVP_PLAYER_WIN_POINTS);
  ask(EventDALC::EVENT_BATTLE, GAUNTLET);
  skipToPayment();
  EXPECT_THAT(mail(), IsEmpty()) << "the player is still fighting";

  ASSERT_TRUE(client->playOut());
  letServerPay();

  ASSERT_THAT(mail(), SizeIs(1));
  EXPECT_THAT(mail()[0].getString(MESSAGE_TEXT), HasSubstr(std::to_string(pointsForVictory)));
}

// A clock that was ahead may be corrected after the rewards were paid.
TEST_F(EndOfGauntlet, CannotBeEnteredAgainAfterClockIsSetBack) {
  meetOpponent();
  skipToPayment();

  setClockBeforeEnd();

  EXPECT_EQ(errorFor(EventDALC::EVENT_ENTER, GAUNTLET), ErrorCode::NO_CURRENT_PVP_EVENT);
}

// Ranks in the lower half aren't worth a mention.
TEST_F(EventServer, LetterOmitsLowRank) {
  setStanding(TITANS, EVENT_POINTS, 1);
  skipEightDays();
  letServerPay();

  ASSERT_THAT(mail(), SizeIs(1));
  EXPECT_EQ(mail()[0].getString(MESSAGE_TEXT), "You scored 1 point. Better luck next time!");
}

// The gauntlet is over, but its rewards can't be read.
struct UnreadableRewards : EventServer {
  UnreadableRewards() {
    setStanding(GAUNTLET, EVENT_POINTS, 100'000);
    skipEightDays();
  }
  void expectRewardAfterRepair() {
    letServerPay();
    EXPECT_THAT(mail(), IsEmpty());

    server->data = StaticData(server->settings.data);
    letServerPay();
    ASSERT_THAT(mail(), SizeIs(1));
    EXPECT_THAT(mail()[0].getObjects(ITEM_LIST), Not(IsEmpty()));
  }
};

TEST_F(UnreadableRewards, ArePaidAfterMisspelledTypeIsCorrected) {
  replaceInData("PvPEventBook.xml", "type=\"currency\"", "type=\"curency\"");
  expectRewardAfterRepair();
}

TEST_F(UnreadableRewards, ArePaidAfterMissingEventIsRestored) {
  server->data.put("PvPEventBook.xml", "<x/>");
  expectRewardAfterRepair();
}

// Returns the rewards in gold for a result in an event with all four kinds of rewards. The amounts
// show which of them were paid.
int goldFor(int rank, int points, int guildPoints) {
  pugi::xml_document book;
  book.load_string(R"(<event><rewards>
      <ranks>
        <reward min="1" max="3"><item type="currency" id="1" qty="1"/></reward>
      </ranks>
      <percents>
        <reward min="1" max="50"><item type="currency" id="1" qty="2"/></reward>
      </percents>
      <points>
        <reward min="10"><item type="currency" id="1" qty="10"/></reward>
        <reward min="20"><item type="currency" id="1" qty="20"/></reward>
      </points>
      <guildPoints>
        <reward min="5"><item type="currency" id="1" qty="100"/></reward>
      </guildPoints>
    </rewards></event>)");
  int gold = 0;
  for (const Item& item : rewardsOf(book.first_child(), rank, points, guildPoints))
    gold += item.count;
  return gold;
}

TEST(EventRewards, DependOnPlaceOrPercentage) {
  constexpr int topTwoPercent = -2;
  EXPECT_EQ(goldFor(3, 0, 0), 1);
  EXPECT_EQ(goldFor(4, 0, 0), 0);
  EXPECT_EQ(goldFor(topTwoPercent, 0, 0), 2);
  EXPECT_EQ(goldFor(EventBoard::UNRANKED, 0, 0), 0);
}

TEST(EventRewards, IncludeAllTiersThatPointsHaveReached) {
  EXPECT_EQ(goldFor(EventBoard::UNRANKED, 19, 0), 10);
  EXPECT_EQ(goldFor(EventBoard::UNRANKED, 20, 0), 10 + 20);
  EXPECT_EQ(goldFor(EventBoard::UNRANKED, 0, 5), 100);
}

struct EventsInDatabase : WithDatabase {
  void scoreInGauntlet(int points) {
    server->change([&] {
      const auto gauntlet = EventRun::current(*server, kindOf(EventServer::GAUNTLET));
      gauntlet->editStanding(account("veteran"))[EVENT_POINTS] = points;
    });
  }
  // Starts the server again this many days after the start of the test.
  void restartOnDay(int day) {
    constexpr double milliseconds = 24 * 3600 * 1000;
    Loop::setWallClock(SCRIPT_DATE + day * milliseconds);
    restart();
    EventServer::letServerPay();
  }
  // Returns the letters about events that the veteran has received.
  std::vector<ServerObject> mail() { return logIn("veteran")->lettersFrom("Master of Games"); }
};

// The gauntlet ends while the server is off.
TEST_F(EventsInDatabase, RewardIsPaidOnceAfterServerWasOff) {
  scoreInGauntlet(100'000);

  restartOnDay(20);
  ASSERT_THAT(mail(), SizeIs(1));
  EXPECT_THAT(mail()[0].getString(MESSAGE_TEXT), HasSubstr("100,000 points"));

  restartOnDay(21);
  EXPECT_THAT(mail(), SizeIs(1));

  restartOnDay(45);  // the server deletes finished events after a month
  EXPECT_THAT(mail(), SizeIs(1));
}

}  // namespace
