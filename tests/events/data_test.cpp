// Checks the events in the local server's data files.

#include <gmock/gmock.h>

#include "../LocalData.h"
#include "localserver/StaticData.h"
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

constexpr double MINUTE = 60'000, DAY = 24 * 60 * MINUTE;

constexpr int GAUNTLET = EventRef::EVENT_TYPE_PVP, TITANS = EventRef::EVENT_TYPE_BOSS_PVP,
              ARENA = EventRef::EVENT_TYPE_ARENA, GUILD_ARENA = EventRef::EVENT_TYPE_ARENA_GUILD,
              DUNGEON = EventRef::EVENT_TYPE_DAILY_DUNGEON;

class LocalEvents : public testing::Test {
 protected:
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
    Loop::setWallClock(now);
    ServerPlugin::setDate(now, "1.0");
    server.renew();
    pugi::xml_document schedule;
    schedule.append_copy(server.root("EventInfoBook.xml"));
    XMLBook::addXML("EventInfoBook.xml", std::move(schedule));
    EventInfoBook::init();
  }

  localserver::StaticData server{LocalData::server / "data"};
};

TEST_F(LocalEvents, ReferOnlyToKnownItemsPetsAndAreas) {
  EXPECT_THAT(Project::WARNINGS, IsEmpty());  // each unknown one causes a warning
}

TEST_F(LocalEvents, AreScheduledWithKnownIds) {
  loadSchedule(Util::parseDate("2030-01-01T12:00:00Z"));

  EXPECT_THAT(Project::WARNINGS, IsEmpty());
  for (const Record<EventInfoRef>& row : EventInfoBook::records()) {
    SCOPED_TRACE("in EventInfoBook.xml, \"" + row->banner().title + "\" with the eventID " +
                 std::to_string(row->eventID()));
    EXPECT_TRUE(EventInfoBook::lookupEvent(row)) << "there is no event with this eventID";
    EXPECT_EQ(EventInfoBook::lookup(row->type(), row->id()), row)
        << "an event without `repeat` needs an id of its own";
  }
}

TEST_F(LocalEvents, HaveTheirPictures) {
  constexpr const char* events =
      "PvPEventBook,BossPvPEventBook,ArenaEventBook,ArenaGuildEventBook,DailyDungeonEventBook,"
      "BattlefieldEventBook";
  LocalData::expectPictures(events, "//@battleBG", AssetURL::BATTLE_SWF);
  LocalData::expectPictures("BattlefieldAreaBook", "//@battleBG", AssetURL::BATTLE_SWF);
  LocalData::expectPictures("BattlefieldEventBook", "//@mapAsset", AssetURL::BATTLEFIELD_MAP);
  LocalData::expectPictures("EventInfoBook", "//image/@src", AssetURL::EVENTS_IMAGE_BANNER);
}

TEST_F(LocalEvents, HaveEnemiesWithKnownSkills) {
  for (const char* file : {"DailyDungeonEventBook.xml", "BattlefieldAreaBook.xml"}) {
    for (const pugi::xpath_node& found : XMLBook::getXML(file).select_nodes("//pets/pet")) {
      const pugi::xml_node enemy = found.node();
      const Record<PetRef> pet = PetBook::lookup(XMLReader::integer(enemy, "id"));
      for (int skill : XMLReader::ids(enemy, "skillSlots"))
        EXPECT_TRUE(pet->getSkillRef(skill)) << file << ": " << pet->name() << " " << skill;
    }
  }
}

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
    expectRisingTiers(arena->name(), arena->guildPointRewards());
  for (const auto& battlefield : BattlefieldEventBook::records()) {
    expectRisingTiers("battlefield", battlefield->points());
    expectRisingTiers("battlefield", battlefield->personal());
  }
}

TEST_F(LocalEvents, HaveVisibleBossesWithLevels) {
  for (const auto& gauntlet : BossPvPEventBook::records()) {
    EXPECT_TRUE(gauntlet->createBoss({})) << gauntlet->name();
    EXPECT_GT(gauntlet->bossScaleAmount(), 0) << gauntlet->name();
    EXPECT_GT(gauntlet->bossLevelMult(), 0) << gauntlet->name();
  }
}

TEST_F(LocalEvents, HaveDungeonsWithEnemiesAndLoot) {
  for (const std::string& table : LocalData::values("DailyDungeonEventBook", "//@loot"))
    EXPECT_TRUE(LootBook::getLootByName(table)) << table;

  for (const auto& dungeon : DailyDungeonEventBook::records()) {
    SCOPED_TRACE(dungeon->name());
    EXPECT_GT(dungeon->maxAttempts(), 0);
    for (int level = 1; level <= dungeon->challenges().size(); ++level) {
      const auto challenge = dungeon->challenges().lookup(level);
      ASSERT_TRUE(challenge) << "levels must be numbered from 1";
      EXPECT_FALSE(challenge->battlePets().empty()) << level;
      EXPECT_FALSE(challenge->loot().empty()) << level;
    }
  }
}

// Players can't enter an event in its last ten minutes, so runs must overlap.
TEST_F(LocalEvents, IncludeEveryTypeAtAnyTime) {
  const double firstDay = Util::parseDate("2031-12-20T00:00:00Z");
  for (int day = 0; day < 30; ++day) {
    for (double time : {1.0, DAY / 2, DAY - 5 * MINUTE, DAY - 1}) {
      SCOPED_TRACE("day " + std::to_string(day) + ", millisecond " + std::to_string(time));
      loadSchedule(firstDay + day * DAY + time);
      for (int type : {GAUNTLET, TITANS, ARENA, GUILD_ARENA, DUNGEON}) {
        EXPECT_TRUE(EventInfoBook::getPreviousEventInfoRef(type)) << type;
        EXPECT_TRUE(EventInfoBook::getCurrentEventRef(type)) << type;
        EXPECT_TRUE(EventInfoBook::getNextEventInfoRef(type)) << type;
      }
    }
  }
}

// Otherwise, players would start a run with their points from the previous one.
TEST_F(LocalEvents, HaveNewIdForEachRun) {
  const double now = Util::parseDate("2031-12-20T12:00:00Z");
  for (int type : {GAUNTLET, TITANS, ARENA, GUILD_ARENA}) {
    loadSchedule(now);
    const int id = EventInfoBook::getCurrentEventInfoRef(type)->id();
    const double start = EventInfoBook::getNextEventInfoRef(type)->startDate();

    loadSchedule(start + MINUTE);
    EXPECT_NE(EventInfoBook::getCurrentEventInfoRef(type)->id(), id) << type;
  }
}

// The id of a run depends on the day on which it starts, and both events start on the same day. An
// id in the schedule is ignored, because it would be the same for all runs.
TEST_F(LocalEvents, HaveUniqueIdsIfTheyRepeat) {
  server.put("EventInfoBook.xml", R"(<x>
      <event id="8" repeat="7"
          startDate="2024-01-01T00:00:00Z" endDate="2024-01-01T08:00:00Z"/>
      <event repeat="7"
          startDate="2024-01-01T12:00:00Z" endDate="2024-01-01T20:00:00Z"/>
    </x>)");

  std::set<int> ids;
  for (const pugi::xml_node& run : server.root("EventInfoBook.xml")) {
    const int id = run.attribute("id").as_int();
    EXPECT_TRUE(ids.insert(id).second) << id;
  }
  EXPECT_GT(ids.size(), 1u);
}

}  // namespace
