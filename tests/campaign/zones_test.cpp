// Tests the catalogue of zones, and the rules by which the player's progress unlocks them.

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

// GoogleTest builds a new fixture for each test, so the constructor below runs again before every
// one of them. Tests reach the data through the static functions of the books, not through members
// of the fixture.
class Campaign : public testing::Test {
 protected:
  // The ids of the zones.
  enum { FIRST = 1, SECOND = 3, LOCKED = 4, WITHOUT_FILE = 5, UNKNOWN = 9 };

  Campaign() {
    // The list of warnings is static and outlives a test. Without this, a warning about None.xml
    // from an earlier test could satisfy WarnsAboutMissingZoneFile.
    Project::WARNINGS.clear();
    // Pet 9, which First.xml mentions, is left out here on purpose.
    load<PetBook>("PetBook.xml",
                  "<x><pets><pet id='1' name='a'/><pet id='2' name='b'/></pets></x>");
    load<DialogBook>("DialogBook.xml", "<x><dialogs><dialog link='Hello'/></dialogs></x>");
    // The data holds the edge cases that the tests rely on: there is no node 6, node 2 requires a
    // node 77 that doesn't exist, pet 9 is unknown, and the list "story," ends with a comma.
    // Changing an attribute here changes the expected numbers in many tests.
    XMLBook::addXML("First.xml", std::string_view(R"(<x><zone name="First" desc="d">
      <difficulty type="Story"><nodes>
        <node id="1" name="n1" energy="3"><battles>
          <battle name="early" health="2" loot="a,b" dialogEnter="HELLO" dialogVictory="nobody"><pets>
            <pet id="1"/><pet id="9" wave="7"/><pet id="2" wave="3" skillSlots="1,2"/></pets></battle>
          <battle name="late" health="3" loot="b,c"><pets><pet id="2" isBoss="True"/></pets></battle>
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
    // Zones 3 and 4 share this file. Its first difficulty has no type and is therefore read as the
    // story.
    XMLBook::addXML("Other.xml", std::string_view(R"(<x><zone name="Other">
      <difficulty/><difficulty type="hard" requiredDifficulties="story"/></zone></x>)"));
    // The list refers to the zone files by name, so they are added before it. Zone 5 names a file
    // that was never added.
    load<ZoneBook>("ZoneBook.xml", R"(<x>
      <world name="Old"/><world name="World" width="1800" height="800" thumbnail="w.png"/>
      <zones><zone id="1" xml="First.xml" hitbox="10,20" thumbnail="one.png"/>
        <zone id="3" xml="Other.xml" requiredZones="1" starter="true"/>
        <zone id="4" xml="Other.xml" locked="true"/>
        <zone id="5" xml="None.xml"/></zones></x>)");
  }

  // Returns a node of the first zone.
  static Record<ZoneNodeRef> node(int id, int difficulty = STORY) {
    // The difficulty is dereferenced without a check, so it has to exist. An unknown node id is
    // fine: unlockedNodes() asks for node 6, too.
    return ZoneBook::lookupDifficulty(FIRST, difficulty)->getNode(id);
  }
  static Ref<ZoneData> noProgress(int zone, int difficulty = STORY) {
    return make<ZoneData>(*ZoneBook::lookupDifficulty(zone, difficulty));
  }
};

TEST_F(Campaign, ReadsLastWorldInFile) {
  // The file has two worlds, and the second one counts.
  EXPECT_EQ(ZoneBook::worldRef()->name(), "World");
  EXPECT_EQ(ZoneBook::worldRef()->thumbnail(), "zembo_assets/images/zones/thumbnail/w.png");
}

TEST_F(Campaign, WarnsAboutMissingZoneFile) {
  EXPECT_FALSE(ZoneBook::lookup(WITHOUT_FILE));
  EXPECT_THAT(Project::WARNINGS, Contains(HasSubstr("None.xml")));
}

TEST_F(Campaign, CombinesZoneListWithZoneFiles) {
  const Record<ZoneRef> zone = ZoneBook::lookup(FIRST);

  EXPECT_EQ(zone->name(), "First");                                             // its file
  EXPECT_EQ(zone->thumbnail(), "zembo_assets/images/zones/thumbnail/one.png");  // the list
  EXPECT_EQ(ZoneBook::getStarterZone(), ZoneBook::lookup(SECOND));
  // Ids -1 and 0 lie below the first zone, and 2 falls into the gap between zones 1 and 3.
  for (int missing : {-1, 0, 2}) EXPECT_FALSE(ZoneBook::lookup(missing)) << missing;
}

TEST_F(Campaign, HitboxHasDefaultSizeAndPosition) {
  // The file gives only the position "10,20". The size of 140 by 140 is the default.
  EXPECT_EQ(ZoneBook::lookup(FIRST)->hitbox(), (Rect{10, 20, 140, 140}));
  // Without a hitbox in the file, the default rectangle is centred on the origin: -70 is minus
  // half of 140.
  EXPECT_EQ(ZoneBook::lookup(SECOND)->hitbox(), (Rect{-70, -70, 140, 140}));
}

TEST_F(Campaign, DifficultiesHaveTheirOwnRules) {
  const Record<ZoneRef> zone = ZoneBook::lookup(FIRST);

  // Only the hard difficulty has a resetTimer.
  EXPECT_FALSE(zone->getDifficulty(STORY)->canReset());
  EXPECT_TRUE(zone->getDifficulty(HARD)->canReset());
  // The comma at the end of "story," doesn't add a second entry.
  EXPECT_THAT(zone->getDifficulty(HARD)->requiredDifficulties(), ElementsAre(STORY));
  EXPECT_FALSE(zone->getDifficulty(ZoneDifficultyRef::TYPE_ANY));  // not a real difficulty
}

TEST_F(Campaign, DifficultyFindsItsZoneAndNodes) {
  const Record<ZoneDifficultyRef> story = ZoneBook::lookupDifficulty(FIRST, STORY);

  EXPECT_EQ(story->zoneRef(), ZoneBook::lookup(FIRST));
  EXPECT_EQ(story->getNodeSize(), 6);  // nodes 1 to 7, without 6
  EXPECT_EQ(story->getLastNode(), node(7));
  EXPECT_FALSE(ZoneBook::lookupDifficulty(SECOND, STORY)->getLastNode());  // it has no nodes
}

TEST_F(Campaign, OnlyMarkedNodeCompletesItsZone) {
  EXPECT_EQ(ZoneBook::lookupDifficulty(FIRST, STORY)->getCompleteNode(), node(7));
  // The only node of the hard difficulty is also its last one, but without completeZone it doesn't
  // count as the completing node.
  EXPECT_FALSE(ZoneBook::lookupDifficulty(FIRST, HARD)->getCompleteNode());
}

// The first node has an early battle with 2 health, and a late one with 3.
TEST_F(Campaign, NextBattleStartsWhenHealthOfPreviousOneIsUsedUp) {
  // The argument is the number of victories in the whole node, not in one battle. Victories 0 and
  // 1 lead to the early battle, and 2 to 4 to the late one. At 5, which is 2 + 3, no battle is
  // left.
  const auto battleAfter = [](int victories) { return node(1)->getCurrentBattleRef(victories); };

  EXPECT_EQ(battleAfter(0)->name(), "early");
  EXPECT_EQ(battleAfter(1)->name(), "early");
  EXPECT_EQ(battleAfter(2)->name(), "late");
  EXPECT_EQ(battleAfter(4)->name(), "late");
  EXPECT_FALSE(battleAfter(5));
}

TEST_F(Campaign, BattleWithoutHealthStaysAvailable) {
  // A battle without a health attribute counts as 1, so a single victory completes the node.
  EXPECT_EQ(node(2)->totalHealth(), 1);
  // Unlike node 1, which has no battle left after 5 victories, this node still offers its battle
  // after 99.
  EXPECT_EQ(node(2)->getCurrentBattleRef(99), node(2)->getBattleRef(0));
}

TEST_F(Campaign, NodeSumsUpItsBattles) {
  // Both battles list "b", but the node names it once.
  EXPECT_THAT(node(1)->loot(), ElementsAre("a", "b", "c"));
  // A boss in the second battle is enough.
  EXPECT_TRUE(node(1)->isBossNode());
  EXPECT_FALSE(node(2)->isBossNode());
}

TEST_F(Campaign, BattleFindsItsNodeAndConversations) {
  const Record<ZoneNodeBattleRef> battle = node(1)->getBattleRef(0);

  EXPECT_EQ(battle->nodeRef(), node(1));
  // The zone file says "HELLO", the book "Hello" and the test "hello": capitals make no
  // difference.
  EXPECT_EQ(battle->dialogEnter(), DialogBook::lookup("hello"));
  EXPECT_FALSE(battle->dialogVictory());  // there is no such conversation
  EXPECT_FALSE(node(1)->getBattleRef(2));
}

TEST_F(Campaign, UnknownEnemiesAreSkippedWithTheirWave) {
  const Record<ZoneNodeBattleRef> battle = node(1)->getBattleRef(0);

  // This has to be an ASSERT, because the access to the first pet below needs a list that isn't
  // empty.
  ASSERT_EQ(battle->pets().size(), 2u);  // without pet 9
  // Pet 9 is in wave 7. If its wave still counted, the result would be 7 instead of 3.
  EXPECT_EQ(battle->maxWaveNumber(), 3);
  EXPECT_EQ(battle->pets()[0].wave, 1);
}

TEST_F(Campaign, EnemiesHaveSkillsFromFile) {
  const Record<ZoneNodeBattleRef> battle = node(1)->getBattleRef(0);

  EXPECT_THAT(battle->pets()[0].skills, ElementsAre(0));  // by default
  // This is pet 2. It moves up to index 1 because pet 9 is skipped.
  EXPECT_THAT(battle->pets()[1].skills, ElementsAre(1, 2));
}

TEST_F(Campaign, HealthOfNodeIsSumOfItsBattles) {
  constexpr int early = 2, late = 3;

  EXPECT_EQ(node(1)->totalHealth(), early + late);
}

// The player's progress in the story of the first zone.
class StoryProgress : public Campaign {
 protected:
  // The callback is static, and AnnouncesNewStars stores a lambda there that refers to a local
  // variable. If it stayed, a later test that sets stars would call it after that variable is
  // gone.
  ~StoryProgress() override { ZoneData::starsChanged = nullptr; }

  // Returns the ids in ascending order, which the tests expect. Id 6 has no node and never appears
  // in the result.
  std::vector<int> unlockedNodes() const {
    std::vector<int> ids;
    for (int id = 1; id <= 7; ++id)
      if (zones.nodeIsUnlocked(node(id))) ids.push_back(id);
    return ids;
  }

  // Passes the result of the lookup on without dereferencing it, so that a test can also ask about
  // an unknown zone.
  bool isUnlocked(int zone, int difficulty) const {
    return zones.zoneIsUnlocked(ZoneBook::lookupDifficulty(zone, difficulty));
  }

  // Tests change this object and then question `zones`, which shares it. It must be declared
  // before `zones`, because members are initialized in the order of their declaration.
  const Ref<ZoneData> progress = noProgress(FIRST);
  Zones zones{{progress}};
};

// Nodes 2 and 3 require node 1. Nodes 1, 4 and 7 are unlocked from the beginning.
TEST_F(StoryProgress, UnlocksNodesAfterAllRequiredVictories) {
  const int victoriesNeeded = node(1)->totalHealth();
  EXPECT_THAT(unlockedNodes(), ElementsAre(1, 4, 7));

  // Node 1 needs 2 + 3 = 5 victories, so 4 must not change anything yet.
  progress->setNodeCompleteCount(1, victoriesNeeded - 1);
  EXPECT_FALSE(zones.nodeIsCompleted(node(1)));
  EXPECT_THAT(unlockedNodes(), ElementsAre(1, 4, 7));

  progress->setNodeCompleteCount(1, victoriesNeeded);
  EXPECT_TRUE(zones.nodeIsCompleted(node(1)));
  // Node 2 is unlocked although it also requires the nonexistent node 77. Node 5 stays locked,
  // because neither 2 nor 3 is completed.
  EXPECT_THAT(unlockedNodes(), ElementsAre(1, 2, 3, 4, 7));
}

TEST_F(StoryProgress, UnlocksNodeThatNeedsOneOfSeveral) {
  progress->setNodeCompleteCount(3, 1);  // node 5 needs either 2 or 3

  // Node 3 itself is missing here: its own victory doesn't replace the one it requires in node 1.
  EXPECT_THAT(unlockedNodes(), ElementsAre(1, 4, 5, 7));
}

TEST_F(StoryProgress, LocksNodesOfOtherPath) {
  progress->setNodeCompleteCount(2, 1);  // node 2 locks node 4

  // Node 5 appears because node 2 is also one of the two nodes that can unlock it.
  EXPECT_THAT(unlockedNodes(), ElementsAre(1, 5, 7));
}

TEST_F(StoryProgress, CompletesZoneWithItsLastNode) {
  const Record<ZoneDifficultyRef> story = ZoneBook::lookupDifficulty(FIRST, STORY);
  EXPECT_FALSE(zones.zoneIsCompleted(story));

  // Node 7 has no battles, yet one victory completes it. The other nodes needn't be completed.
  progress->setNodeCompleteCount(story->getLastNode()->id(), 1);

  EXPECT_TRUE(zones.zoneIsCompleted(story));
}

TEST_F(StoryProgress, ResetKeepsStars) {
  progress->setNodeCompleteCount(1, 5);
  progress->setStarsForNode(1, 3);
  progress->setCompletes(1);

  // Only the victories go back to 0. The number of completions has to survive, because hard mode
  // and the next zone are unlocked by it.
  progress->clearNodes();

  EXPECT_EQ(progress->getNodeCompleteCount(1), 0);
  EXPECT_EQ(progress->getStarCount(), 3);
  EXPECT_EQ(progress->completes(), 1);
}

TEST_F(StoryProgress, SaysNothingAboutOtherDifficulties) {
  progress->setNodeCompleteCount(1, 5);

  // Both difficulties have a node 1, so the id alone must not decide whose victories count.
  EXPECT_FALSE(zones.nodeIsCompleted(node(1, HARD)));
  EXPECT_FALSE(zones.nodeIsUnlocked(nullptr));
}

TEST_F(StoryProgress, UnlocksHardMode) {
  EXPECT_FALSE(isUnlocked(FIRST, HARD));

  // No node has any victories here: the number of completions alone unlocks the hard mode.
  progress->setCompletes(1);

  EXPECT_TRUE(isUnlocked(FIRST, HARD));
}

TEST_F(StoryProgress, UnlocksStoryOfNextZone) {
  EXPECT_FALSE(isUnlocked(SECOND, STORY));

  progress->setCompletes(1);

  EXPECT_TRUE(isUnlocked(SECOND, STORY));
  // Hard mode depends on the story of the same zone, so completing the first zone's story isn't
  // enough.
  EXPECT_FALSE(isUnlocked(SECOND, HARD)) << "the player hasn't completed the story there";
}

TEST_F(StoryProgress, NeverUnlocksLockedOrUnknownZone) {
  progress->setCompletes(1);

  // Zone 4 requires no other zone, so only its locked attribute keeps it closed.
  EXPECT_FALSE(isUnlocked(LOCKED, STORY));
  EXPECT_FALSE(isUnlocked(UNKNOWN, STORY));
}

TEST_F(StoryProgress, CountsVictoriesByNode) {
  EXPECT_EQ(progress->getNodeCompleteCount(5), 0);
  EXPECT_FALSE(progress->getIfOneNodeIsComplete());
  int changes = 0;
  progress->on(event::change, nullptr, [&] { ++changes; });

  progress->setNodeCompleteCount(2, 1);

  // The index in this list is the node's id. Setting node 2 fills the places of 0 and 1 with
  // zeros.
  EXPECT_THAT(progress->nodeCompletes(), ElementsAre(0, 0, 1));
  EXPECT_TRUE(progress->getIfOneNodeIsComplete());
  EXPECT_EQ(changes, 1);
}

TEST_F(StoryProgress, CountsStarsByNode) {
  progress->setStarsForNode(3, 2);

  EXPECT_EQ(progress->getStarsForNode(3), 2);
  // Node 2 lies before the node that has stars, and node 5 after it. Both must report that there
  // is no data.
  for (int other : {2, 5}) EXPECT_EQ(progress->getStarsForNode(other), ZoneData::noDataExists);
}

TEST_F(StoryProgress, AddsUpStarsOfZone) {
  progress->setStarsForNode(1, 3);
  progress->setStarsForNode(3, 2);

  // Node 2 lies between these nodes and has no stars. It must not change the sum.
  EXPECT_EQ(progress->getStarCount(), 3 + 2);
  EXPECT_EQ(zones.getStarCountByZoneAndDifficulty(FIRST, STORY), 3 + 2);
  EXPECT_EQ(zones.getStarCountByZoneAndDifficulty(SECOND, STORY), 0);
}

TEST_F(StoryProgress, AnnouncesNewStars) {
  int changes = 0;
  ZoneData::starsChanged = [&] { ++changes; };

  progress->setStarsForNode(3, 2);

  EXPECT_EQ(changes, 1);
}

TEST_F(StoryProgress, IgnoresInvalidNodes) {
  progress->setStarsForNode(-1, 3);
  // As the list is indexed by id, accepting this one would mean two billion entries.
  progress->setNodeCompleteCount(2'000'000'000, 1);

  EXPECT_EQ(progress->getStarCount(), 0);
  EXPECT_THAT(progress->nodeCompletes(), IsEmpty());
}

TEST_F(StoryProgress, IsNotReplacedByEmptyProgress) {
  zones.addZoneData(noProgress(FIRST));
  zones.addZoneData(noProgress(FIRST, HARD));

  // The empty story is dropped, because there is already progress for it. The hard difficulty had
  // none, so it is added as the second entry.
  EXPECT_EQ(zones.zones().size(), 2u);
  EXPECT_EQ(zones.getZoneData(FIRST, STORY), progress);
}

TEST(Difficulties, AreReadFromWordsInAnyCase) {
  EXPECT_EQ(ZoneDifficultyRef::getType("HEROIC"), ZoneDifficultyRef::TYPE_HEROIC);
  EXPECT_EQ(ZoneDifficultyRef::getType("hard"), ZoneDifficultyRef::TYPE_HARD);
  // The word is recognized here, although a zone leaves out a difficulty of this type.
  EXPECT_EQ(ZoneDifficultyRef::getType("Any"), ZoneDifficultyRef::TYPE_ANY);
}

TEST(Difficulties, AreStoryByDefault) {
  EXPECT_EQ(ZoneDifficultyRef::getType(""), ZoneDifficultyRef::TYPE_STORY);
  EXPECT_EQ(ZoneDifficultyRef::getType("nightmare"), ZoneDifficultyRef::TYPE_STORY);
}

TEST(Difficulties, HaveNames) {
  EXPECT_EQ(ZoneDifficultyRef::getTypeName(ZoneDifficultyRef::TYPE_HEROIC), "Heroic");
  EXPECT_EQ(ZoneDifficultyRef::getTypeName(3), "");
}

TEST(Waves, ExistEvenWithoutEnemies) {
  const std::vector<ZoneNodePetRef> noEnemies;

  // Pets without a wave attribute are in wave 1, so 1 is also the lowest result for an empty list.
  EXPECT_EQ(ZoneNodePetRef::getMaxWave(noEnemies), 1);
}

}  // namespace
