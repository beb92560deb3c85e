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

constexpr const char* eventFiles =
    "PvPEventBook,BossPvPEventBook,ArenaEventBook,ArenaGuildEventBook,DailyDungeonEventBook,"
    "BattlefieldEventBook";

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

  void loadSchedule(double date) {
    Loop::setWallClock(date);
    ServerPlugin::setDate(date, "1.0");
    server.renew();
    pugi::xml_document schedule;
    schedule.append_copy(server.root("EventInfoBook.xml"));
    XMLBook::addXML("EventInfoBook.xml", std::move(schedule));
    EventInfoBook::init();
  }

  localserver::StaticData server{LocalData::server / "data"};
};

void expectRisingTiers(const std::string& event, const EventRewards& rewards) {
  double last = 0;
  for (const EventRewardRef& tier : rewards.rewards()) {
    EXPECT_GT(tier.min, last) << event;
    EXPECT_GE(tier.max, tier.min) << event;
    EXPECT_FALSE(tier.items.empty()) << event;
    // A tier without a maximum ends where the next one begins.
    last = tier.max == ANY_VALUE.max ? tier.min : tier.max;
  }
  EXPECT_GT(last, 0) << event;
}

TEST_F(LocalEvents, ReferOnlyToExistingData) {
  loadSchedule(Util::parseDate("2030-01-01T12:00:00Z"));
  EXPECT_THAT(Project::WARNINGS, IsEmpty());  // unknown items, pets or areas would cause warnings
  for (const Record<EventInfoRef>& row : EventInfoBook::records()) {
    SCOPED_TRACE("in EventInfoBook.xml, \"" + row->banner().title + "\" with the eventID " +
                 std::to_string(row->eventID()));
    ASSERT_TRUE(EventInfoBook::lookupEvent(row)) << "there is no event with this eventID";
    ASSERT_TRUE(EventInfoBook::lookup(row->type(), row->id()) == row)
        << "an event without `repeat` needs an id of its own";
  }
  LocalData::expectPictures(eventFiles, "//@battleBG", AssetURL::BATTLE_SWF);
  LocalData::expectPictures("BattlefieldAreaBook", "//@battleBG", AssetURL::BATTLE_SWF);
  LocalData::expectPictures("BattlefieldEventBook", "//@mapAsset", AssetURL::BATTLEFIELD_MAP);
  LocalData::expectPictures("EventInfoBook", "//image/@src", AssetURL::EVENTS_IMAGE_BANNER);
  for (const std::string& table : LocalData::values("DailyDungeonEventBook", "//@loot"))
    EXPECT_TRUE(LootBook::getLootByName(table)) << table;
  for (const char* file : {"DailyDungeonEventBook", "BattlefieldAreaBook"})
    for (const pugi::xpath_node& enemy :
         XMLBook::getXML(std::string(file) + ".xml").select_nodes("//pets/pet"))
      for (int skill : XMLReader::ids(enemy.node(), "skillSlots"))
        EXPECT_TRUE(PetBook::lookup(XMLReader::integer(enemy.node(), "id"))->getSkillRef(skill));
}

TEST_F(LocalEvents, HaveRewardsAndOpponents) {
  const auto expectRewards = [](const EventRef& event) {
    expectRisingTiers(event.name(), *event.rankRewards());
    expectRisingTiers(event.name(), *event.pointRewards());
    expectRisingTiers(event.name(), *event.percentRewards());
  };
  for (const auto& event : PvPEventBook::records()) expectRewards(*event);
  for (const auto& event : ArenaEventBook::records()) expectRewards(*event);
  for (const auto& event : ArenaGuildEventBook::records()) {
    expectRewards(*event);
    expectRisingTiers(event->name(), event->guildPointRewards());
  }
  for (const auto& event : BossPvPEventBook::records()) {
    expectRewards(*event);
    EXPECT_TRUE(event->createBoss({})) << event->name();
    EXPECT_GT(event->bossScaleAmount() * event->bossLevelMult(), 0) << event->name();
  }
  for (const auto& event : BattlefieldEventBook::records()) {
    expectRisingTiers("battlefield", event->points());
    expectRisingTiers("battlefield", event->personal());
  }
  for (const auto& event : DailyDungeonEventBook::records()) {
    EXPECT_GT(event->maxAttempts(), 0) << event->name();
    for (int level = 1; level <= event->challenges().size(); ++level) {
      const auto challenge = event->challenges().lookup(level);  // levels are numbered from 1
      ASSERT_TRUE(challenge) << event->name() << level;
      EXPECT_FALSE(challenge->battlePets().empty() || challenge->loot().empty()) << event->name();
    }
  }
}

TEST_F(LocalEvents, IncludeEveryTypeAtAnyTime) {
  constexpr int types[] = {EventRef::EVENT_TYPE_PVP, EventRef::EVENT_TYPE_ARENA,
                           EventRef::EVENT_TYPE_ARENA_GUILD, EventRef::EVENT_TYPE_BOSS_PVP,
                           EventRef::EVENT_TYPE_DAILY_DUNGEON};
  const double start = Util::parseDate("2031-12-20T00:00:00Z");
  std::map<int, std::set<int>> runs;
  for (int day = 0; day < 30; ++day)
    for (double time : {1.0, DAY / 2, DAY - 5 * MINUTE, DAY - 1}) {
      const double now = start + day * DAY + time;
      loadSchedule(now);
      for (int type : types) {
        const auto last = EventInfoBook::getPreviousEventInfoRef(type),
                   present = EventInfoBook::getCurrentEventInfoRef(type),
                   next = EventInfoBook::getNextEventInfoRef(type);
        ASSERT_TRUE(last && present && next) << type << " on day " << day << " at " << time;
        EXPECT_TRUE(EventInfoBook::lookupEvent(present)) << type;
        EXPECT_EQ(EventInfoBook::lookup(type, present->id()), present) << type;
        runs[type].insert(present->id());
      }
    }
  // Each run needs its own id. Otherwise players would start with the points of the previous run.
  EXPECT_GE(runs[EventRef::EVENT_TYPE_PVP].size(), 10u);
  EXPECT_GE(runs[EventRef::EVENT_TYPE_BOSS_PVP].size(), 5u);
}

TEST_F(LocalEvents, HaveUniqueRunIds) {
  server.put("EventInfoBook.xml", R"(<x><event id="8" repeat="7" startDate="2024-01-01T00:00:00Z"
      endDate="2024-01-01T08:00:00Z"/><event repeat="7" startDate="2024-01-01T12:00:00Z"
      endDate="2024-01-01T20:00:00Z"/></x>)");
  std::set<int> ids;
  for (const pugi::xml_node& run : server.root("EventInfoBook.xml"))
    EXPECT_TRUE(ids.insert(run.attribute("id").as_int()).second);
  EXPECT_GT(ids.size(), 1u);
}

}  // namespace
