// Tests the schedule of the events.

#include <gmock/gmock.h>

#include "../Load.h"
#include "Project.h"
#include "model/arena/ArenaGuildEventBook.h"
#include "model/dailydungeon/DailyDungeonEventBook.h"
#include "model/event/EventInfoBook.h"
#include "model/item/CurrencyBook.h"
#include "model/pet/PetBook.h"
#include "model/variable/VariableBook.h"
#include "tests/TimeZone.h"
#include "utility/Dates.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// EVENT_TYPE_NONE works as a wildcard in searches: it matches events of every type instead of
// none.
constexpr int ANY = EventRef::EVENT_TYPE_NONE, ARENA = EventRef::EVENT_TYPE_ARENA,
              GUILD_ARENA = EventRef::EVENT_TYPE_ARENA_GUILD,
              DUNGEON = EventRef::EVENT_TYPE_DAILY_DUNGEON;

// The date is kept outside the tests and carries over from one to the next, so a test that depends
// on the date must set it.
void setNow(const char* date) { ServerPlugin::setDate(Util::parseDate(date), "1.0"); }

// The schedules below number their events from 1, so 0 can't be mistaken for one of them.
constexpr int NONE = 0;
int idOf(const Record<EventInfoRef>& occurrence) { return occurrence ? occurrence->id() : NONE; }

// Returns the ids of the previous, the current and the next event, or NONE.
std::vector<int> eventsAround(int type) {
  return {idOf(EventInfoBook::getPreviousEventInfoRef(type)),
          idOf(EventInfoBook::getCurrentEventInfoRef(type)),
          idOf(EventInfoBook::getNextEventInfoRef(type))};
}

// Loads a schedule. Adds a banner to each row, because rows without a banner are skipped.
void loadSchedule(std::string events) {
  // This text replaces the "/>" of a row, so it begins with the ">" that closes the opening tag
  // and ends with the closing tag. Rows must therefore be written as empty elements.
  const std::string banner = "><banner><text/><image src='a.png'/></banner></event>";
  // The banner contains "/>" itself. The search must continue behind the inserted text, or it
  // would find its own insertion and never end.
  for (std::size_t end = 0; (end = events.find("/>", end)) != events.npos; end += banner.size())
    events.replace(end, 2, banner);
  // Warnings from earlier loads are dropped, so afterwards the list tells about this schedule
  // alone.
  Project::WARNINGS.clear();
  load<EventInfoBook>("EventInfoBook.xml", ("<x><events>" + events + "</events></x>").c_str());
}

struct ArenaSchedule : testing::Test {
  ArenaSchedule() {
    // The rows cover the difficult cases: 1 and 2 start together, 3 and 4 overlap, 5 is listed
    // before the earlier 6, and 6 and 7 have the same dates. Event 8 is of another type and starts
    // before 6.
    loadSchedule(R"(<type id="arena">
        <event id="1" startDate="2024-05-01T00:00:00Z" endDate="2024-05-01T10:00:00Z"/>
        <event id="2" startDate="2024-05-01T00:00:00Z" endDate="2024-05-01T12:00:00Z"/>
        <event id="3" startDate="2024-05-01T14:00:00Z" endDate="2024-05-01T20:00:00Z"/>
        <event id="4" startDate="2024-05-01T19:00:00Z" endDate="2024-05-02T00:00:00Z"/>
        <event id="5" startDate="2024-05-09T00:00:00Z" endDate="2024-05-10T00:00:00Z"/>
        <event id="6" startDate="2024-05-03T00:00:00Z" endDate="2024-05-04T00:00:00Z"/>
        <event id="7" startDate="2024-05-03T00:00:00Z" endDate="2024-05-04T00:00:00Z"/>
      </type>
      <type id="pvp">
        <event id="8" startDate="2024-05-02T00:00:00Z" endDate="2024-05-03T00:00:00Z"/>
      </type>)");
  }
};

TEST_F(ArenaSchedule, FindsNearestEvents) {
  setNow("2024-05-01T13:00:00Z");
  // Events 1 and 2 are both over. Event 2 ended later, so it is the previous one. Event 3 starts
  // in an hour.
  EXPECT_THAT(eventsAround(ARENA), ElementsAre(2, NONE, 3));

  setNow("2024-05-01T15:00:00Z");
  EXPECT_THAT(eventsAround(ARENA), ElementsAre(2, 3, 4));
}

TEST_F(ArenaSchedule, EndsEventsTenMinutesEarly) {
  setNow("2024-05-01T19:50:00Z");
  // Event 3 ends at 20:00 by the schedule, so 19:50 is its last moment and still belongs to it.
  // Event 4 has been running since 19:00, but the earlier one stays current. The next event must
  // not have begun yet, which leaves 6 and 7, and the first in the list is taken.
  EXPECT_THAT(eventsAround(ARENA), ElementsAre(2, 3, 6));

  setNow("2024-05-01T19:50:00.001Z");
  // One millisecond later, event 3 is the previous one and event 4 takes its place.
  EXPECT_THAT(eventsAround(ARENA), ElementsAre(3, 4, 6));
}

TEST_F(ArenaSchedule, CanIncludeAllTypes) {
  setNow("2024-05-01T19:50:00Z");

  // Across all types, the next event is 8 on May 2, before the arena's event 6 on May 3.
  EXPECT_THAT(eventsAround(ANY), ElementsAre(2, 3, 8));
  // A type that the schedule doesn't contain gives no events.
  EXPECT_THAT(eventsAround(GUILD_ARENA), ElementsAre(NONE, NONE, NONE));
}

// The current date is Wednesday, May 1, 2024.
struct DungeonSchedule : testing::Test {
  // MONDAY is 2. The numbers must match the ids in the XML below. Days without a dungeon are left
  // out.
  enum { SUNDAY = 1, MONDAY, WEDNESDAY = 4, SATURDAY = 7 };  // ids of the dungeons of these days

  DungeonSchedule() {
    // The date is set before the schedule is loaded, because the dungeons have weekdays instead of
    // dates and their dates are worked out from the current one.
    setNow("2024-05-01T15:00:00Z");
    loadSchedule(R"(<type id="dailydungeon">
        <event id="1" dayOfWeek="SUNDAY"/>
        <event id="2" dayOfWeek="monday"/>
        <event id="4" dayOfWeek="wednesday"/>
        <event id="7" dayOfWeek="saturday"/>
      </type>)");
  }

  static int currentDungeon() { return idOf(EventInfoBook::getCurrentEventInfoRef(DUNGEON)); }
};

// Dungeons close ten seconds before midnight.
TEST_F(DungeonSchedule, OpensDungeonOnNextMatchingWeekday) {
  const Record<EventInfoRef> ofMondays = EventInfoBook::lookup(DUNGEON, MONDAY);

  // From Wednesday, May 1, the next Monday is May 6.
  EXPECT_EQ(ofMondays->startDate(), Util::parseDate("2024-05-06T00:00:00Z"));
  EXPECT_EQ(ofMondays->endDate(), Util::parseDate("2024-05-06T23:59:50Z"));
}

TEST_F(DungeonSchedule, HasOpenedDungeonOfToday) {
  const Record<EventInfoRef> ofWednesdays = EventInfoBook::lookup(DUNGEON, WEDNESDAY);

  // It is 15:00 already, but today's dungeon began at midnight and isn't moved to the following
  // week.
  EXPECT_EQ(ofWednesdays->startDate(), Util::parseDate("2024-05-01T00:00:00Z"));
}

// The weekday counts in UTC, wherever the player is.
TEST_F(DungeonSchedule, IsSameInAllTimeZones) {
  // In this notation the number after the name is what must be added to local time to get UTC, so
  // its sign is the reverse of the usual one. 23:30 on Saturday in UTC is 13:30 on Sunday here.
  const TimeZone ahead("<+14>-14");  // 14 hours ahead, where it is Sunday already
  setNow("2024-05-04T23:30:00Z");
  EXPECT_EQ(currentDungeon(), SATURDAY);

  // 00:30 on Sunday in UTC is 13:30 on Saturday here.
  const TimeZone behind("<-11>11");  // 11 hours behind, where it is still Saturday
  setNow("2024-05-05T00:30:00Z");
  EXPECT_EQ(currentDungeon(), SUNDAY);
}

// There is no dungeon on Fridays.
TEST_F(DungeonSchedule, FindsDungeonsOfYesterdayTodayAndTomorrow) {
  setNow("2024-05-04T12:00:00Z");  // a Saturday
  // The search looks no further than one day back. Yesterday was Friday, so there is no previous
  // dungeon, although Wednesday had one.
  EXPECT_THAT(eventsAround(DUNGEON), ElementsAre(NONE, SATURDAY, SUNDAY));

  // Only the date changes; the schedule isn't loaded again. The results follow the date.
  setNow("2024-05-05T12:00:00Z");
  EXPECT_THAT(eventsAround(DUNGEON), ElementsAre(SATURDAY, SUNDAY, MONDAY));
}

// Part of every event, because events without a banner are skipped.
constexpr const char* BANNER = "<banner><text/><image src='a.png'/></banner>";

// Loads a schedule that contains only this arena.
Record<EventInfoRef> arenaWith(const std::string& content, const std::string& attributes = "") {
  // The space at the end separates the dates from the attributes that follow.
  const std::string dates = "startDate='2024-05-01T00:00:00Z' endDate='2024-05-09T00:00:00Z' ";
  Project::WARNINGS.clear();
  const std::string arena = "<event id='1' " + dates + attributes + ">" + content + "</event>";
  load<EventInfoBook>("EventInfoBook.xml",
                      ("<x><events><type id='arena'>" + arena + "</type></events></x>").c_str());
  // The result is null if the event was skipped, which the tests of invalid events rely on.
  return EventInfoBook::lookup(ARENA, 1);
}

// Returns an arena for which the schedule contains nothing but the necessary.
Record<EventInfoRef> plainArena() { return arenaWith(BANNER); }

TEST(Schedule, HasUsualTeamSizeAndNoFeeByDefault) {
  // An event without the attribute teamSize takes its size from this variable.
  load<VariableBook>("VariableBook.xml",
                     "<x><variables><petTeamSize>4</petTeamSize></variables></x>");

  const Record<EventInfoRef> arena = plainArena();

  // The fee is optional: leaving it out causes no warning, unlike a fee that can't be read.
  EXPECT_THAT(Project::WARNINGS, IsEmpty());
  EXPECT_EQ(arena->teamSize(), 4);
  EXPECT_FALSE(arena->entryFee());
}

TEST(Schedule, CanSetTeamSizeAndFee) {
  // The currency must be known before the schedule is loaded, or the fee would be invalid and the
  // event skipped.
  load<CurrencyBook>("CurrencyBook.xml",
                     "<x><currencies><currency id='1' name='Gold'/></currencies></x>");
  const std::string fee = "<entry type='currency' id='1' qty='50'/>";

  const Record<EventInfoRef> arena = arenaWith(BANNER + fee, "teamSize='5'");

  EXPECT_EQ(arena->teamSize(), 5);
  ASSERT_TRUE(arena->entryFee());
  EXPECT_EQ(arena->entryFee()->qty(), 50);
}

TEST(Schedule, HasBannerWithTitleAndPicture) {
  const Record<EventInfoRef> cup = arenaWith(
      "<banner><text title='Cup' offsetX='3' offsetY='-4'/><image src='a.png'/></banner>");

  EXPECT_EQ(cup->banner().title, "Cup");
  // The extra parentheses keep the macro from taking the comma between the braces as the start of
  // another argument.
  EXPECT_EQ(cup->banner().textOffset, (Point{3, -4}));
  EXPECT_EQ(cup->banner().getBannerURL(), "zembo_assets/images/events/banners/a.png");
}

// Drawings and other pictures are in different folders.
TEST(Schedule, CanHaveDrawingsAsBanners) {
  // The extension decides on the folder. This banner has no text element, which is allowed.
  const Record<EventInfoRef> arena = arenaWith("<banner><image src='b.svg'/></banner>");
  EXPECT_EQ(arena->banner().getBannerURL(), "zembo_assets/swfs/events/banners/b.svg");
}

TEST(Schedule, FindsNoEventForUnknownId) {
  load<ArenaEventBook>("ArenaEventBook.xml", "<x><events><event id='7'/></events></x>");
  // The event in the arena's catalogue is found by eventID. The id of the row is 1 in both cases.
  EXPECT_TRUE(EventInfoBook::lookupEvent(arenaWith(BANNER, "eventID='7'")));
  EXPECT_FALSE(EventInfoBook::lookupEvent(arenaWith(BANNER, "eventID='8'")));
}

// The event starts at noon, and is announced 90 seconds before.
TEST(Schedule, AnnouncesMainEventBeforeItsStart) {
  loadSchedule(R"(<type id="arena"><event id="1" mainEventMin="1.5"
      startDate="2024-05-01T12:00:00Z" endDate="2024-05-09T00:00:00Z"/></type>)");
  const Record<EventInfoRef> event = EventInfoBook::lookup(ARENA, 1);

  // 90 seconds before noon is 11:58:30. That moment itself doesn't count yet, but the next second
  // does.
  setNow("2024-05-01T11:58:30Z");
  EXPECT_FALSE(event->isMainEvent());

  setNow("2024-05-01T11:58:31Z");
  EXPECT_TRUE(event->isMainEvent());
}

// Invalid events are skipped, because they must not keep everybody out of the game.
TEST(InvalidEvent, WithoutBannerIsSkipped) {
  EXPECT_FALSE(arenaWith(""));
  // The dates are valid, so the missing banner is the sole complaint.
  EXPECT_THAT(Project::WARNINGS, ElementsAre(HasSubstr("no banner")));
}

TEST(InvalidEvent, WithUnknownFeeIsSkipped) {
  // No currency with this id is loaded, so the fee can't be resolved. The event is dropped instead
  // of becoming free.
  const std::string unknownItem = "<entry type='currency' id='77' qty='1'/>";

  EXPECT_FALSE(arenaWith(BANNER + unknownItem));
  // Other warnings may accompany this one, so the test doesn't ask for an exact list.
  EXPECT_THAT(Project::WARNINGS, testing::Contains(HasSubstr("no valid entry fee")));
}

TEST(InvalidEvent, DoesNotRemoveOtherEvents) {
  // The bad row comes first, so loading must continue after it. A single warning shows that the
  // second row had no problem.
  loadSchedule(R"(<type id='arena'>
    <event id='1' startDate='soon'/>
    <event id='2' startDate='2024-05-01T00:00:00Z' endDate='2024-05-09T00:00:00Z'/></type>)");

  EXPECT_FALSE(EventInfoBook::lookup(ARENA, 1));
  EXPECT_THAT(Project::WARNINGS, ElementsAre(HasSubstr("no valid dates")));
  EXPECT_TRUE(EventInfoBook::lookup(ARENA, 2));
}

// Dungeon 5 takes place on Mondays and Wednesdays, with teams of different sizes.
struct DailyDungeon : testing::Test {
  DailyDungeon() {
    load<PetBook>("PetBook.xml", "<x><pets><pet id='1' name='Rex'/></pets></x>");
    load<LootBook>("LootBook.xml", "<x><table link='hard'/></x>");
    // The second challenge lists its waves out of order, as 3 before 2, so the last enemy isn't in
    // the last wave. The first challenge names two loot tables, of which only "hard" was loaded.
    load<DailyDungeonEventBook>("DailyDungeonEventBook.xml", R"(<x><events>
      <event id="5" maxAttempts="3"><challenges>
        <challenge id="1" loot="easy,hard"><pets><pet id="1"/></pets></challenge>
        <challenge id="2" minStars="9"><pets>
          <pet id="1"/><pet id="1" wave="3"/><pet id="1" wave="2"/></pets></challenge>
        <challenge id="3"/></challenges></event>
      <event id="6"/></events></x>)");
    setNow("2024-05-01T15:00:00Z");  // a Wednesday
    // The ids in the schedule have nothing to do with those of the dungeons.
    loadSchedule(R"(<type id="dailydungeon">
        <event id="5" eventID="9" teamSize="1" dayOfWeek="sunday"/>
        <event id="6" eventID="5" teamSize="2" dayOfWeek="monday"/>
        <event id="7" eventID="5" teamSize="3" dayOfWeek="wednesday"/></type>)");
    dungeon = DailyDungeonEventBook::lookup(5);
  }

  Record<DailyDungeonEventRef> dungeon;
};

TEST_F(DailyDungeon, HasAttemptsAndChallenges) {
  ASSERT_TRUE(dungeon);
  EXPECT_EQ(dungeon->maxAttempts(), 3);
  EXPECT_EQ(dungeon->challenges().size(), 3);
  // Names of unknown loot tables are left out of the list.
  EXPECT_EQ(dungeon->challenges().lookup(1)->loot().size(), 1u) << "only one table exists";
  EXPECT_EQ(dungeon->challenges().lookup(2)->minStars(), 9);
}

// The second challenge consists of three waves with one enemy each.
TEST_F(DailyDungeon, CreatesBattleForChallenge) {
  const Record<DailyDungeonBattleRef> battle = dungeon->getBattleRef(2);

  ASSERT_TRUE(battle);
  // The battle refers to the dungeon by its id in the catalogue, not by that of the challenge or
  // of a row in the schedule.
  EXPECT_EQ(battle->eventID(), dungeon->id());
  EXPECT_EQ(battle->maxWaveNumber(), 3);
  EXPECT_EQ(battle->pets().size(), 3u);
}

TEST_F(DailyDungeon, HasNoBattleForUnknownChallengeOrWithoutDate) {
  // The row with the id 6 belongs to dungeon 5 through its eventID, so dungeon 6 has no date.
  constexpr int unknown = 4, unscheduled = 6;

  EXPECT_FALSE(dungeon->getBattleRef(unknown));
  EXPECT_FALSE(DailyDungeonEventBook::lookup(unscheduled)->getBattleRef(1));
}

TEST_F(DailyDungeon, HasTeamSizeOfTodayOrElseOfFirstDate) {
  // Today is Wednesday, so the row for Wednesdays counts, with teams of 3. Row 5 shares the
  // dungeon's id but has another eventID; its size of 1 must not appear.
  EXPECT_EQ(dungeon->getBattleRef(1)->teamSize(), 3);

  setNow("2024-05-03T15:00:00Z");  // a Friday
  // No row is for Fridays, so the size comes from the row for Mondays. It is the first one of this
  // dungeon in the list, and also the next to take place.
  EXPECT_EQ(dungeon->getBattleRef(1)->teamSize(), 2);
}

}  // namespace
