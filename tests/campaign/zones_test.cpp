#include "model/zone/Zones.h"

#include <gmock/gmock.h>

#include "../Load.h"
#include "Project.h"
#include "model/dialog/DialogBook.h"
#include "model/pet/PetBook.h"
#include "model/zone/ZoneBook.h"
#include "runtime/display/Events.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

constexpr int STORY = ZoneDifficultyRef::TYPE_STORY, HARD = ZoneDifficultyRef::TYPE_HARD;

class Campaign : public testing::Test {
 protected:
  Campaign() {
    Project::WARNINGS.clear();
    load<PetBook>("PetBook.xml",
                  "<x><pets><pet id='1' name='a'/><pet id='2' name='b'/></pets></x>");
    load<DialogBook>("DialogBook.xml", "<x><dialogs><dialog link='Hello'/></dialogs></x>");
    XMLBook::addXML("One.xml", std::string_view(R"(<x><zone name="First" desc="d">
      <difficulty type="Story"><nodes>
        <node id="1" name="n1" energy="3"><battles>
          <battle name="b0" health="2" loot="a,b" dialogEnter="HELLO" dialogVictory="nobody"><pets>
            <pet id="1"/><pet id="9" wave="7"/><pet id="2" wave="3" skillSlots="1,2"/></pets></battle>
          <battle name="b1" health="3" loot="b,c"><pets><pet id="2" isBoss="True"/></pets></battle>
        </battles></node>
        <node id="2" requiredNodes="1,77" lockNodes="4"><battles><battle/></battles></node>
        <node id="3" requiredNodes="1"><battles><battle/></battles></node>
        <node id="4"/>
        <node id="5" unlockNodes="2,3"/>
        <node id="7" completeZone="true"/>
      </nodes></difficulty>
      <difficulty type="HARD" requiredDifficulties="story," resetTimer="1.5"><nodes>
        <node id="1"/></nodes></difficulty>
      <difficulty type="any"/>
    </zone></x>)"));
    XMLBook::addXML("Three.xml", std::string_view(R"(<x><zone name="Third">
      <difficulty requiredDifficulties="heroic"/><difficulty type="hard"/></zone></x>)"));
    load<ZoneBook>("ZoneBook.xml", R"(<x>
      <world name="Old"/><world name="World" width="1800" height="800" thumbnail="w.png"/>
      <zones><zone id="1" xml="One.xml" hitbox="10,20" thumbnail="one.png"/>
        <zone id="3" xml="Three.xml" requiredZones="1" starter="true"/>
        <zone id="4" xml="Three.xml" locked="true"/>
        <zone id="5" xml="None.xml"/></zones></x>)");
  }

  static Record<ZoneNodeRef> node(int id, int difficulty = STORY) {
    return ZoneBook::lookupDifficulty(1, difficulty)->getNode(id);
  }
  static Ref<ZoneData> progress(int zone, int difficulty = STORY) {
    return make<ZoneData>(*ZoneBook::lookupDifficulty(zone, difficulty));
  }
};

TEST_F(Campaign, IsReadFromZoneListAndZoneFiles) {
  EXPECT_EQ(ZoneBook::worldRef()->name(), "World");
  EXPECT_EQ(ZoneBook::worldRef()->thumbnail(), "zembo_assets/images/zones/thumbnail/w.png");
  EXPECT_EQ(ZoneBook::size(), 5);
  for (int id : {-1, 0, 2, 5}) EXPECT_FALSE(ZoneBook::lookup(id)) << id;
  EXPECT_THAT(Project::WARNINGS, Contains(HasSubstr("None.xml")));
  EXPECT_EQ(ZoneBook::getStarterZone(), ZoneBook::lookup(3));

  const Record<ZoneRef> zone = ZoneBook::lookup(1);
  EXPECT_EQ(zone->name(), "First");
  EXPECT_EQ(zone->thumbnail(), "zembo_assets/images/zones/thumbnail/one.png");
  EXPECT_EQ(zone->hitbox(), (Rect{10, 20, 140, 140}));
  EXPECT_EQ(ZoneBook::lookup(3)->hitbox(), (Rect{-70, -70, 140, 140}));
  EXPECT_EQ(zone->difficulties().size(), 2);
  EXPECT_FALSE(zone->getDifficulty(ZoneDifficultyRef::TYPE_ANY));

  const Record<ZoneDifficultyRef> story = zone->getDifficulty(STORY),
                                  hard = zone->getDifficulty(HARD);
  EXPECT_EQ(story->zoneRef(), zone);
  EXPECT_FALSE(story->canReset());
  EXPECT_TRUE(hard->canReset());
  EXPECT_THAT(hard->requiredDifficulties(), ElementsAre(STORY));
  EXPECT_EQ(story->getNodeSize(), 6);
  EXPECT_EQ(story->getCompleteNode(), story->getNode(7));
  EXPECT_EQ(story->getLastNode(), story->getNode(7));
  EXPECT_FALSE(hard->getCompleteNode());
  EXPECT_FALSE(ZoneBook::lookupDifficulty(3, STORY)->getLastNode());
}

TEST_F(Campaign, HealthIsNumberOfRequiredVictories) {
  const Record<ZoneNodeRef> first = node(1);
  EXPECT_THAT(first->loot(), ElementsAre("a", "b", "c"));
  EXPECT_EQ(first->totalHealth(), 5);
  EXPECT_TRUE(first->isBossNode());
  EXPECT_FALSE(node(2)->isBossNode());
  std::string met;
  for (int count = 0; count <= 5; ++count) {
    const Record<ZoneNodeBattleRef> battle = first->getCurrentBattleRef(count);
    met += battle ? battle->name() : "-";
  }
  EXPECT_EQ(met, "b0b0b1b1b1-");

  // A battle without a health value stays available, however often the player wins it.
  EXPECT_EQ(node(2)->totalHealth(), 1);
  EXPECT_EQ(node(2)->getCurrentBattleRef(99), node(2)->getBattleRef(0));

  const Record<ZoneNodeBattleRef> battle = first->getBattleRef(0);
  EXPECT_EQ(battle->nodeRef(), first);
  EXPECT_EQ(battle->dialogEnter(), DialogBook::lookup("hello"));
  EXPECT_FALSE(battle->dialogVictory());
  EXPECT_FALSE(first->getBattleRef(2));
  // Pet 9 isn't in the catalogue, so it is skipped together with its wave.
  ASSERT_EQ(battle->pets().size(), 2u);
  EXPECT_EQ(battle->maxWaveNumber(), 3);
  EXPECT_EQ(battle->pets()[0].wave, 1);
  EXPECT_THAT(battle->pets()[0].skills, ElementsAre(0));
  EXPECT_THAT(battle->pets()[1].skills, ElementsAre(1, 2));
  EXPECT_EQ(ZoneNodePetRef::getMaxWave({}), 1);
}

TEST_F(Campaign, NodesUnlockAfterRequiredVictories) {
  const Ref<ZoneData> data = progress(1);
  Zones zones({data});
  const auto open = [&] {
    std::string ids;
    for (int id = 1; id <= 7; ++id)
      if (zones.nodeIsUnlocked(node(id))) ids += std::to_string(id);
    return ids;
  };

  EXPECT_EQ(open(), "147");
  data->setNodeCompleteCount(1, 4);
  EXPECT_FALSE(zones.nodeIsCompleted(node(1)));
  EXPECT_EQ(open(), "147");
  data->setNodeCompleteCount(1, 5);
  EXPECT_TRUE(zones.nodeIsCompleted(node(1)));
  EXPECT_EQ(open(), "12347");
  data->setNodeCompleteCount(3, 1);  // node 5 needs either 2 or 3
  EXPECT_EQ(open(), "123457");
  data->setNodeCompleteCount(2, 1);  // node 2 locks node 4
  EXPECT_EQ(open(), "12357");

  data->setNodeCompleteCount(7, 1);
  data->setCompletes(1);
  data->setStarsForNode(7, 2);
  const Record<ZoneDifficultyRef> story = ZoneBook::lookupDifficulty(1, STORY);
  EXPECT_TRUE(zones.zoneIsCompleted(story));
  data->clearNodes();
  EXPECT_EQ(open(), "147");
  EXPECT_FALSE(zones.zoneIsCompleted(story));
  EXPECT_EQ(data->completes(), 1);
  EXPECT_EQ(data->getStarCount(), 2);

  EXPECT_FALSE(zones.nodeIsUnlocked(nullptr));
  EXPECT_FALSE(zones.nodeIsCompleted(node(1, HARD)));  // no progress in hard mode
}

TEST_F(Campaign, ZonesUnlockAfterRequiredZones) {
  const Ref<ZoneData> first = progress(1);
  Zones zones({first});
  const auto open = [&](int zone, int difficulty) {
    return zones.zoneIsUnlocked(ZoneBook::lookupDifficulty(zone, difficulty));
  };
  EXPECT_TRUE(open(1, STORY));
  EXPECT_FALSE(open(1, HARD));
  EXPECT_FALSE(open(3, HARD));
  first->setCompletes(1);
  EXPECT_TRUE(open(1, HARD));
  EXPECT_TRUE(open(3, HARD));
  EXPECT_FALSE(open(3, STORY));  // requires the heroic difficulty
  EXPECT_FALSE(open(4, HARD));   // always locked
  EXPECT_FALSE(open(9, STORY));
}

TEST_F(Campaign, ProgressCountsNodesAndStars) {
  int message = 0, starNews = 0;
  const Ref<ZoneData> data = progress(1);
  data->on(event::change, nullptr, [&] { ++message; });
  ZoneData::starsChanged = [&] { ++starNews; };

  EXPECT_EQ(data->getNodeCompleteCount(5), 0);
  EXPECT_EQ(data->getStarsForNode(5), ZoneData::noDataExists);
  EXPECT_FALSE(data->getIfOneNodeIsComplete());
  data->setNodeCompleteCount(2, 1);
  data->setStarsForNode(3, 2);
  EXPECT_THAT(data->nodeCompletes(), ElementsAre(0, 0, 1));
  EXPECT_TRUE(data->getIfOneNodeIsComplete());
  EXPECT_EQ(data->getStarsForNode(2), ZoneData::noDataExists);
  EXPECT_EQ(data->getStarCount(), 2);
  EXPECT_EQ(message, 1);
  EXPECT_EQ(starNews, 1);
  ZoneData::starsChanged = nullptr;

  data->setStarsForNode(-1, 3);  // an invalid node from the server
  data->setNodeCompleteCount(2'000'000'000, 1);
  EXPECT_EQ(data->getStarCount(), 2);
  EXPECT_EQ(data->nodeCompletes().size(), 3u);

  Zones zones({data});
  zones.addZoneData(progress(1));
  zones.addZoneData(progress(1, HARD));
  EXPECT_EQ(zones.zones().size(), 2u);
  EXPECT_EQ(zones.getZoneData(1, STORY), data);
  EXPECT_EQ(zones.getStarCountByZoneAndDifficulty(1, STORY), 2);
  EXPECT_EQ(zones.getStarCountByZoneAndDifficulty(3, STORY), 0);
}

TEST(Difficulties, NamesIgnoreCase) {
  for (const auto& [word, type] : std::initializer_list<std::pair<const char*, int>>{
           {"HEROIC", 2}, {"hard", 1}, {"Any", -1}, {"", 0}, {"nightmare", 0}})
    EXPECT_EQ(ZoneDifficultyRef::getType(word), type) << word;
  EXPECT_EQ(ZoneDifficultyRef::getTypeName(2), "Heroic");
  EXPECT_EQ(ZoneDifficultyRef::getTypeName(3), "");
}

}  // namespace
