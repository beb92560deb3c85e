// Checks the events in the local server's data files.

#include <gmock/gmock.h>

#include "../LocalData.h"
#include "localserver/StaticData.h"
#include "localserver/Wire.h"
#include "model/arena/ArenaGuildEventBook.h"
#include "model/assets/AssetURL.h"
#include "model/battlefield/BattlefieldEventBook.h"
#include "model/battlefield/BattlefieldUnitBook.h"
#include "model/bosspvp/BossPvPEventBook.h"
#include "model/dailydungeon/DailyDungeonEventBook.h"
#include "model/event/EventInfoBook.h"
#include "runtime/core/Loop.h"
#include "utility/Dates.h"

using testing::IsEmpty;

namespace {

// Checks the data in two ways. Some tests read the event books, which are loaded once for the
// whole suite, and follow their references to pets, skills, loot and pictures. Others first call
// loadSchedule, which sets the clock, lets the local server work out the runs for that moment and
// feeds them to EventInfoBook as if they had been received. The expect functions hold the checks
// that several events or books share.
constexpr double MINUTE = 60'000, DAY = 24 * 60 * MINUTE;

constexpr int GAUNTLET = EventRef::EVENT_TYPE_PVP, TITANS = EventRef::EVENT_TYPE_BOSS_PVP,
              ARENA = EventRef::EVENT_TYPE_ARENA, GUILD_ARENA = EventRef::EVENT_TYPE_ARENA_GUILD,
              DUNGEON = EventRef::EVENT_TYPE_DAILY_DUNGEON;

// The books are reached through static functions and outlive a test, whereas each test gets a new
// `server`, so data that one test puts there doesn't reach the next.
class LocalEvents : public testing::Test {
 protected:
  // Runs once, before the first test. EventInfoBook is missing from the list because its content
  // depends on the date, so loadSchedule initializes it.
  static void SetUpTestSuite() {
    LocalData::loadItems();
    for (const auto init :
         {BattlefieldUnitBook::init, PvPEventBook::init, BattlefieldAreaBook::init,
          BattlefieldEventBook::init, BossPvPEventBook::init, ArenaEventBook::init,
          ArenaGuildEventBook::init, DailyDungeonEventBook::init})
      init();
  }

  // Loads the schedule that players receive at this time. The server calculates it from the
  // events that repeat.
  void loadSchedule(double now) {
    // The time has to be set before the server renews its data, because the runs are calculated
    // from it.
    Loop::setWallClock(now);
    ServerPlugin::setDate(now, "1.0");
    server.renew();
    pugi::xml_document schedule;
    // addXML takes over the document that it gets, so it receives a deep copy and the server keeps
    // its own.
    schedule.append_copy(server.root("EventInfoBook.xml"));
    XMLBook::addXML("EventInfoBook.xml", std::move(schedule));
    EventInfoBook::init();
  }

  // Thirty days from here reach 18 January, so tests that count days from it also cross the end of
  // a year.
  const double anyNoon = Util::parseDate("2031-12-20T12:00:00Z");
  localserver::StaticData server{LocalData::server / "data"};
};

TEST_F(LocalEvents, ReferOnlyToKnownItemsPetsAndAreas) {
  // The books were already loaded in SetUpTestSuite, so this only looks at what that left behind.
  EXPECT_THAT(Project::WARNINGS, IsEmpty());  // each unknown one causes a warning
}

TEST_F(LocalEvents, AreKnownIfTheyAreScheduled) {
  loadSchedule(anyNoon);

  EXPECT_THAT(Project::WARNINGS, IsEmpty());
  for (const Record<EventInfoRef>& row : EventInfoBook::records())
    EXPECT_TRUE(EventInfoBook::lookupEvent(row))
        << "EventInfoBook.xml has an unknown eventID: " << row->eventID();
}

// If two events had the same id, players would start one with their points from the other.
TEST_F(LocalEvents, HaveIdsOfTheirOwn) {
  loadSchedule(anyNoon);

  // A lookup can return only one of two rows with the same type and id, so the other row differs
  // from its result. Events of different types may share an id.
  for (const Record<EventInfoRef>& row : EventInfoBook::records())
    EXPECT_EQ(EventInfoBook::lookup(row->type(), row->id()), row)
        << "EventInfoBook.xml has two events with the id " << row->id();
}

TEST_F(LocalEvents, HaveTheirPictures) {
  for (const char* book :
       {"PvPEventBook", "BossPvPEventBook", "ArenaEventBook", "ArenaGuildEventBook",
        "DailyDungeonEventBook", "BattlefieldEventBook", "BattlefieldAreaBook"})
    LocalData::expectPictures(book, "//@battleBG", AssetURL::BATTLE_SWF);

  LocalData::expectPictures("BattlefieldEventBook", "//@mapAsset", AssetURL::BATTLEFIELD_MAP);
  LocalData::expectPictures("EventInfoBook", "//image/@src", AssetURL::EVENTS_IMAGE_BANNER);
}

void expectKnownSkills(const pugi::xml_node& enemy) {
  const int id = XMLReader::integer(enemy, "id");
  const Record<PetRef> pet = PetBook::lookup(id);
  // ASSERT_TRUE leaves only this function, so a missing pet isn't dereferenced and the caller goes
  // on with the next enemy.
  ASSERT_TRUE(pet) << "there is no pet " << id;
  for (int skill : XMLReader::ids(enemy, "skillSlots"))
    EXPECT_TRUE(pet->getSkillRef(skill)) << pet->name() << " has no skill " << skill;
}

TEST_F(LocalEvents, HaveEnemiesWithKnownSkills) {
  for (const char* file : {"DailyDungeonEventBook.xml", "BattlefieldAreaBook.xml"}) {
    SCOPED_TRACE(file);
    const pugi::xpath_node_set enemies = XMLBook::getXML(file).select_nodes("//pets/pet");
    // Without this, a path that matches nothing would let the loop pass without checking an enemy.
    EXPECT_FALSE(enemies.empty());
    for (const pugi::xpath_node& enemy : enemies) expectKnownSkills(enemy.node());
  }
}

// Tiers must be sorted and must not overlap, but may leave gaps. After tiers 1 to 1 and 2 to 10,
// `last` is 10, so the next must begin above 10. As `last` starts at 0, the first minimum must be
// positive.
void expectRisingTiers(const std::string& event, const EventRewards& rewards) {
  ASSERT_FALSE(rewards.rewards().empty()) << event;
  double last = 0;
  for (const EventRewardRef& tier : rewards.rewards()) {
    EXPECT_GT(tier.min, last) << event;
    EXPECT_GE(tier.max, tier.min) << event;
    EXPECT_FALSE(tier.items.empty()) << event;
    // A tier without a maximum ends where the next one begins.
    last = tier.max == ANY_VALUE.max ? tier.min : tier.max;
  }
}

// Fits books whose events have rewards for rank, points and percent. Battlefields have other
// lists, so HaveRisingRewards checks them separately.
template <class Book>
void expectRisingRewards() {
  for (const auto& event : Book::records()) {
    expectRisingTiers(event->name(), *event->rankRewards());
    expectRisingTiers(event->name(), *event->pointRewards());
    expectRisingTiers(event->name(), *event->percentRewards());
  }
}

TEST_F(LocalEvents, HaveRisingRewards) {
  expectRisingRewards<PvPEventBook>();
  expectRisingRewards<BossPvPEventBook>();
  expectRisingRewards<ArenaEventBook>();
  expectRisingRewards<ArenaGuildEventBook>();
  for (const auto& arena : ArenaGuildEventBook::records())
    expectRisingTiers(arena->name() + ", for guilds", arena->guildPointRewards());
  for (const auto& battlefield : BattlefieldEventBook::records()) {
    expectRisingTiers("battlefield, for guilds", battlefield->points());
    expectRisingTiers("battlefield, for players", battlefield->personal());
  }
}

TEST_F(LocalEvents, HaveVisibleBossesWithLevels) {
  for (const auto& gauntlet : BossPvPEventBook::records()) {
    EXPECT_TRUE(gauntlet->createBoss({})) << gauntlet->name();
    EXPECT_GT(gauntlet->bossScaleAmount(), 0) << gauntlet->name();
    EXPECT_GT(gauntlet->bossLevelMult(), 0) << gauntlet->name();
  }
}

void expectLevelsWithEnemiesAndLoot(const DailyDungeonEventRef& dungeon) {
  SCOPED_TRACE(dungeon.name());
  // Looks levels up by number instead of walking through the list, which reveals gaps: of three
  // levels numbered 1, 2 and 4, the lookup of 3 fails.
  for (int level = 1; level <= dungeon.challenges().size(); ++level) {
    const auto challenge = dungeon.challenges().lookup(level);
    ASSERT_TRUE(challenge) << "levels must be numbered from 1";
    EXPECT_FALSE(challenge->battlePets().empty()) << level;
    EXPECT_FALSE(challenge->loot().empty()) << level;
  }
}

TEST_F(LocalEvents, HaveDungeonsWithEnemiesAndLoot) {
  for (const auto& dungeon : DailyDungeonEventBook::records()) {
    EXPECT_GT(dungeon->maxAttempts(), 0) << dungeon->name();
    expectLevelsWithEnemiesAndLoot(*dungeon);
  }
  // Takes the names straight from the XML, so a name without a table is reported itself.
  for (const std::string& table : LocalData::values("DailyDungeonEventBook", "//@loot"))
    EXPECT_TRUE(LootBook::getLootByName(table)) << table;
}

void expectEventOfEveryType() {
  for (int type : {GAUNTLET, TITANS, ARENA, GUILD_ARENA, DUNGEON}) {
    EXPECT_TRUE(EventInfoBook::getPreviousEventInfoRef(type)) << type;
    EXPECT_TRUE(EventInfoBook::getCurrentEventRef(type)) << type;
    EXPECT_TRUE(EventInfoBook::getNextEventInfoRef(type)) << type;
  }
}

// Players can't enter an event in its last ten minutes, so events must overlap.
TEST_F(LocalEvents, IncludeEveryTypeAtAnyTime) {
  for (int day = 0; day < 30; ++day) {
    // Half a day after noon is midnight in UTC. The times are noon, 23:55, and one millisecond
    // before and after midnight, which covers the change of day from both sides.
    const double noon = anyNoon + day * DAY, midnight = noon + DAY / 2;
    for (double time : {noon, midnight - 5 * MINUTE, midnight - 1, midnight + 1}) {
      SCOPED_TRACE(localserver::dateText(time));
      loadSchedule(time);
      expectEventOfEveryType();
    }
  }
}

// If a run had the id of the previous one, players would start it with their old points.
TEST_F(LocalEvents, HaveNewIdForEachRun) {
  for (int type : {GAUNTLET, TITANS, ARENA, GUILD_ARENA}) {
    loadSchedule(anyNoon);
    // Both values are copied out here, because the next loadSchedule replaces the content of the
    // book.
    const int id = EventInfoBook::getCurrentEventInfoRef(type)->id();
    const double nextStart = EventInfoBook::getNextEventInfoRef(type)->startDate();

    // A minute after its start, the next run must already count as the current one. If the old run
    // were still returned, the ids would be equal and the test would fail.
    loadSchedule(nextStart + MINUTE);

    EXPECT_NE(EventInfoBook::getCurrentEventInfoRef(type)->id(), id) << type;
  }
}

// Both events take place every week. The server gives each run an id of its own, even if the data
// file contains one.
TEST_F(LocalEvents, HaveUniqueIdsIfTheyRepeat) {
  // The events share their id, their day and their period of seven days, and differ only in their
  // hours. An id made from just the given id and the date would therefore occur twice.
  server.put("EventInfoBook.xml", R"(<x>
      <event id="8" repeat="7" startDate="2024-01-01T00:00:00Z" endDate="2024-01-01T08:00:00Z"/>
      <event id="8" repeat="7" startDate="2024-01-01T12:00:00Z" endDate="2024-01-01T20:00:00Z"/>
    </x>)");

  std::set<int> ids;
  for (const pugi::xml_node& run : server.root("EventInfoBook.xml")) {
    const int id = run.attribute("id").as_int();
    EXPECT_TRUE(ids.insert(id).second) << "two runs have the id " << id;
  }
  // The file has two events, so more than two ids prove that the server has added repetitions.
  // Otherwise the loop might have compared just one run of each.
  EXPECT_GT(ids.size(), 2) << "the events don't repeat";
}

}  // namespace
