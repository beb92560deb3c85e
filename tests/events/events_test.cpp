// Tests how the game reads events, their rewards and the player's results.

#include <gmock/gmock.h>

#include "../Load.h"
#include "Project.h"
#include "es/EsConstants.h"
#include "model/arena/ArenaGuildEventBook.h"
#include "model/arena/ArenaVictoryData.h"
#include "model/battlefield/BattlefieldEventBook.h"
#include "model/battlefield/BattlefieldUnitBook.h"
#include "model/bosspvp/BossPvPEventBook.h"
#include "model/event/EventInfoData.h"
#include "model/event/EventPlayerInfo.h"
#include "model/item/CurrencyBook.h"
#include "model/pet/PetBook.h"
#include "model/variable/VariableBook.h"

using namespace EsConstants;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

// Loads a catalogue that contains only this event, and returns the event. Its id must be 1.
template <class Book>
auto loadEvent(const char* file, const std::string& event) {
  // The book is filled through static functions, so it outlives the test; a later call replaces
  // its content, and records should be fetched again after that.
  load<Book>(file, ("<x><events>" + event + "</events></x>").c_str());
  return Book::lookup(1);
}

// Returns all backgrounds that an event with this list of files may choose at random.
std::set<std::string> backgroundsFrom(const std::string& files) {
  const auto event =
      loadEvent<PvPEventBook>("PvPEventBook.xml", "<event id='1' battleBG='" + files + "'/>");
  // A set drops repeated names. The result tells which files can be chosen, but not how often.
  std::set<std::string> names;
  // The draws are random, so a file could be missed by chance. If three files are equally likely,
  // the chance that a certain one never appears in 200 draws is (2/3)^200, which is less than 1 in
  // 10^35.
  for (int i = 0; i < 200; ++i) {
    // The name is read before the first new pick, so the choice that the event makes on its own
    // counts too.
    names.insert(event->battleBGAssetName());
    event->pickNewRandom();
  }
  return names;
}

TEST(EventBackground, IsChosenFromList) {
  EXPECT_THAT(backgroundsFrom("a.jpg"), UnorderedElementsAre("a.jpg"));
  // The list is split at the commas, and names with different extensions may be mixed.
  EXPECT_THAT(backgroundsFrom("a.jpg,b.jpg,c.svg"),
              UnorderedElementsAre("a.jpg", "b.jpg", "c.svg"));
}

TEST(EventBackground, IsChosenFromGeneralListIfEventHasNone) {
  // The general list comes from the game's variables, not from the event's catalogue. It is loaded
  // first so that it is there when the event makes its first choice.
  load<VariableBook>("VariableBook.xml",
                     "<x><variables><arenaBackgroundPool>p.jpg,q.jpg</arenaBackgroundPool>"
                     "</variables></x>");

  // An empty battleBG attribute counts as no list. It doesn't produce a background with an empty
  // name.
  EXPECT_THAT(backgroundsFrom(""), UnorderedElementsAre("p.jpg", "q.jpg"));
}

// Returns the lowest and the highest number of points for each reward.
std::vector<std::pair<int, int>> pointsFor(const EventRewards& rewards) {
  std::vector<std::pair<int, int>> bounds;
  // The order of the table is kept, so the tests can compare the bounds with ElementsAre.
  for (const EventRewardRef& tier : rewards.rewards()) bounds.emplace_back(tier.min, tier.max);
  return bounds;
}

// Both catalogues get this same text, so a difference between their results comes from how they
// read it. The first reward lacks its upper bound, the second its lower one.
constexpr const char* REWARDS_WITH_ONE_BOUND = R"(<event id="1"><rewards><points>
      <reward min="100"/>
      <reward max="7"/>
    </points></rewards></event>)";

TEST(EventRewards, HaveNoLimitWhereBoundIsMissing) {
  const auto gauntlet = loadEvent<PvPEventBook>("PvPEventBook.xml", REWARDS_WITH_ONE_BOUND);

  // A missing bound becomes the matching end of ANY_VALUE: the first reward is for 100 points or
  // more, the second for 7 or fewer.
  EXPECT_THAT(pointsFor(*gauntlet->pointRewards()),
              ElementsAre(Pair(100, ANY_VALUE.max), Pair(ANY_VALUE.min, 7)));
}

TEST(EventRewards, InArenaHaveZeroWhereBoundIsMissing) {
  const auto arena = loadEvent<ArenaEventBook>("ArenaEventBook.xml", REWARDS_WITH_ONE_BOUND);

  // The arena reads a missing bound as 0, so the first reward goes from 100 to 0, a range that
  // contains no number. Tables for the arena therefore need both bounds.
  EXPECT_THAT(pointsFor(*arena->pointRewards()), ElementsAre(Pair(100, 0), Pair(0, 7)));
}

TEST(EventRewards, AreReadFromLastTable) {
  // A second table replaces the first. The tiers aren't merged, so 1 to 2 must be missing from the
  // result.
  const auto gauntlet = loadEvent<PvPEventBook>("PvPEventBook.xml", R"(<event id="1">
      <rewards><points><reward min="1" max="2"/></points></rewards>
      <rewards><points><reward min="3" max="4"/></points></rewards>
    </event>)");

  EXPECT_THAT(pointsFor(*gauntlet->pointRewards()), ElementsAre(Pair(3, 4)));
}

// The three ranges adjoin without gaps: 249 is followed by 250, and 499 by 500. The tests use
// these borders, so changing a bound here changes what they expect.
struct ThreeRewards : testing::Test {
  ThreeRewards() {
    table.load_string(R"(<points>
        <reward min="100" max="249"/>
        <reward min="250" max="499"/>
        <reward min="500" max="900"/>
      </points>)");
    // This passes the <points> element itself, not the document node around it.
    rewards = EventRewards({table.document_element()});
  }

  // A pugixml node is just a handle into its document. The table is declared before the rewards so
  // that it is destroyed after them.
  pugi::xml_document table;
  EventRewards rewards;
};

// Both bounds belong to the range: 249 still gets the first reward, and 250 the second. Below the
// first range and above the last one, the result is null.
TEST_F(ThreeRewards, AreFoundByPoints) {
  EXPECT_EQ(rewards.getRewardRef(99), nullptr);
  EXPECT_EQ(rewards.getRewardRef(100)->min, 100);
  EXPECT_EQ(rewards.getRewardRef(249)->min, 100);
  EXPECT_EQ(rewards.getRewardRef(250)->min, 250);
  EXPECT_EQ(rewards.getRewardRef(901), nullptr);
}

// The goal is the lowest number of points of the first tier that hasn't been reached. With exactly
// 100 points the first tier is done, so the goal is 250. At 500 nothing is left to reach, although
// the last range goes on to 900.
TEST_F(ThreeRewards, HaveNextGoalUntilLastIsReached) {
  EXPECT_EQ(rewards.getNextTierGoal(0), 100);
  EXPECT_EQ(rewards.getNextTierGoal(100), 250);
  EXPECT_EQ(rewards.getNextTierGoal(499), 500);
  EXPECT_EQ(rewards.getNextTierGoal(500), EventRewards::MAXED_OUT);
}

// The arena's rewards are for 100 and 200 points. The second consists of 9 gold.
struct ArenaVictory : testing::Test {
  // These points are below the first reward, so a victory can cross its border.
  static constexpr int POINTS_BEFORE = 90, STREAK_BEFORE = 2;
  // These must equal the min attributes in the constructor's XML, which can't use the constants.
  static constexpr int FIRST_REWARD = 100, LAST_REWARD = 200;  // the points that they need

  ArenaVictory() {
    // The second reward refers to currency 1, and a test asks for its name, so the currency must
    // exist.
    load<CurrencyBook>("CurrencyBook.xml",
                       "<x><currencies><currency id='1' name='Gold'/></currencies></x>");
    // Both bounds are given because this book reads a missing one as 0.
    arena = loadEvent<ArenaEventBook>("ArenaEventBook.xml", R"(<event id="1">
        <rewards><points>
          <reward min="100" max="199"/>
          <reward min="200" max="299"><item type="currency" id="1" qty="9"/></reward>
        </points></rewards></event>)");
  }

  // Returns the data for a victory that brings a player to this number of points.
  ArenaVictoryData winUpTo(int points) const {
    const auto before = std::make_shared<ArenaPlayerInfo>();
    before->points = POINTS_BEFORE;
    before->streak = STREAK_BEFORE;

    // The constructor takes the values from before the victory, and the server's answer then
    // supplies those from after it. Both stay available side by side.
    ArenaVictoryData victory(before, arena);
    // The answer contains no streak. The victory has to work it out from the old one: 2 becomes 3.
    victory.updateNextValuesFromEsObject(ServerObject()
                                             .setInteger(EVENT_RANK, 5)
                                             .setInteger(EVENT_POINTS, points)
                                             .setNumber(EVENT_MULTIPLIER, 1.5));
    return victory;
  }

  Record<ArenaEventRef> arena;
};

TEST_F(ArenaVictory, HasPointsAndStreakFromBeforeAndAfter) {
  const ArenaVictoryData victory = winUpTo(150);

  EXPECT_EQ(victory.getCurrentPoints(), POINTS_BEFORE);
  EXPECT_EQ(victory.getNewPoints(), 150);
  EXPECT_EQ(victory.getCurrentWinStreak(), STREAK_BEFORE);
  EXPECT_EQ(victory.getNewWinStreak(), STREAK_BEFORE + 1);
}

TEST_F(ArenaVictory, HasNextRewardFromBeforeAndAfter) {
  // Exactly 100 points is the border case. At 90 points the goal was still 100, but reaching it
  // moves the goal to 200.
  const ArenaVictoryData victory = winUpTo(FIRST_REWARD);

  EXPECT_EQ(victory.getCurrentNextPoints(), FIRST_REWARD) << "before the victory";
  EXPECT_EQ(victory.getNewNextPoints(), LAST_REWARD) << "after the victory";
}

TEST_F(ArenaVictory, ListsItemsOfNextReward) {
  const ArenaVictoryData victory = winUpTo(FIRST_REWARD);

  // The reward is the one still to be won, not the one just reached. The tier for 100 points has
  // no items, so finding gold shows that this is the tier for 200.
  const EventRewardRef* next = victory.getNewEventRewardRef();
  ASSERT_TRUE(next);
  EXPECT_EQ(next->items.at(0)->itemRef()->name(), "Gold");
}

TEST_F(ArenaVictory, HasNoNextRewardAfterLastOne) {
  const ArenaVictoryData victory = winUpTo(LAST_REWARD);

  // The goal and the reward agree at the end: one is MAXED_OUT and the other null, so callers must
  // check before they use the reward.
  EXPECT_EQ(victory.getNewNextPoints(), EventRewards::MAXED_OUT);
  EXPECT_FALSE(victory.getNewEventRewardRef());
}

// In the titan gauntlet, pet 3 leads every team.
struct TitanGauntlet : testing::Test {
  TitanGauntlet() {
    // The events below name their boss by bossID, which is looked up among the pets.
    load<PetBook>("PetBook.xml", "<x><pets><pet id='3' name='Colossus'/></pets></x>");
  }

  static Ref<PetData> petOfLevel(int level) {
    // The level also serves as uid, so pets of different levels in one team are told apart.
    return make<PetData>(PetBook::lookup(3), PetState{.uid = level, .rank = 1, .level = level});
  }
};

TEST_F(TitanGauntlet, BossLevelDependsOnAverageOfTeam) {
  const auto gauntlet = loadEvent<BossPvPEventBook>(
      "BossPvPEventBook.xml", "<event id='1' bossID='3' bossLevelMult='1.5'/>");

  const Ref<PetData> boss = gauntlet->createBoss({petOfLevel(10), petOfLevel(30)});

  ASSERT_TRUE(boss);
  EXPECT_EQ(boss->name(), "Colossus");
  // The levels 10 and 30 have the average 20, and the event's factor of 1.5 raises this to 30.
  constexpr double average = 20;
  EXPECT_EQ(boss->level(), average * 1.5);
}

TEST_F(TitanGauntlet, BossHasSkillsOfEvent) {
  const auto gauntlet = loadEvent<BossPvPEventBook>("BossPvPEventBook.xml",
                                                    "<event id='1' bossID='3' skillSlots='1,4'/>");

  // The list in the attribute becomes numbers in the same order.
  EXPECT_THAT(gauntlet->createBoss({petOfLevel(10)})->skillSlots(), ElementsAre(1, 4));
}

TEST_F(TitanGauntlet, HasNoBossIfPetIsUnknown) {
  const auto gauntlet =
      loadEvent<BossPvPEventBook>("BossPvPEventBook.xml", "<event id='1' bossID='99'/>");

  // The event itself is loaded even though its boss doesn't exist. The failure shows as null when
  // the boss is created.
  EXPECT_FALSE(gauntlet->createBoss({petOfLevel(10)}));
}

struct BattlefieldUnits : testing::Test {
  BattlefieldUnits() {
    // The pets must be loaded before the units, because a unit whose pet is unknown is skipped.
    load<PetBook>("PetBook.xml", R"(<x><pets>
        <pet id="1" name="Fox"/>
        <pet id="2" name="Owl"/>
        <pet id="3" name="Cat"/>
      </pets></x>)");
  }
};

TEST_F(BattlefieldUnits, IncludeTroopsButNotHeroes) {
  // Three cases: a pet listed as a troop, one listed with another type, and one that exists but
  // isn't listed. Being a pet isn't enough to be a unit.
  constexpr int troop = 1, hero = 2, petOutsideList = 3;
  load<BattlefieldUnitBook>("BattlefieldUnitBook.xml", R"(<x><units>
      <unit id="1" type="troop"/>
      <unit id="2" type="hero"/>
    </units></x>)");

  EXPECT_TRUE(BattlefieldUnitBook::isBattlefieldUnit(troop));
  EXPECT_FALSE(BattlefieldUnitBook::isBattlefieldUnit(hero));
  EXPECT_FALSE(BattlefieldUnitBook::isBattlefieldUnit(petOutsideList));
}

TEST_F(BattlefieldUnits, AreDescribedByTheirType) {
  load<BattlefieldUnitBook>("BattlefieldUnitBook.xml",
                            "<x><units><unit id='1' type='troop'/></units></x>");

  EXPECT_THAT(BattlefieldUnitBook::lookup(1)->desc(), HasSubstr("Use this Troop"));
}

TEST_F(BattlefieldUnits, AreSkippedIfPetIsUnknown) {
  // The warnings are shared by all tests in the program. Older ones would break the comparison
  // with exactly one warning below.
  Project::WARNINGS.clear();

  load<BattlefieldUnitBook>("BattlefieldUnitBook.xml",
                            "<x><units><unit id='99' type='troop'/></units></x>");

  EXPECT_EQ(BattlefieldUnitBook::records().size(), 0);
  // The warning must name the id, so that the wrong row can be found in the data.
  EXPECT_THAT(Project::WARNINGS, ElementsAre(HasSubstr("99")));
}

struct BattlefieldArea : testing::Test {
  static constexpr int GATE = 7;            // id of the area
  static constexpr int EASY = 1, HARD = 2;  // ids of difficulties

  BattlefieldArea() {
    load<PetBook>("PetBook.xml", "<x><pets><pet id='1' name='Fox'/></pets></x>");
    // The area has no easy difficulty, which one of the tests relies on. The first enemy has no
    // wave number, the second is in wave 2.
    load<BattlefieldAreaBook>("BattlefieldAreaBook.xml", R"(<x><areas><area id="7" name="Gate">
        <difficulty id="2" name="Hard" points="25"><pets>
          <pet id="1"/>
          <pet id="1" wave="2"/>
        </pets></difficulty>
      </area></areas></x>)");
  }
};

TEST_F(BattlefieldArea, HasWavesAndPointsForItsDifficulty) {
  const auto hard = BattlefieldAreaBook::lookup(GATE)->getDifficultyRefByID(HARD);

  ASSERT_TRUE(hard);
  EXPECT_EQ(hard->maxWaveNumber(), 2);
  EXPECT_EQ(hard->points(), 25);
}

TEST_F(BattlefieldArea, NeedNotHaveEveryDifficulty) {
  // A difficulty that the area lacks gives null, not another difficulty in its place.
  EXPECT_FALSE(BattlefieldAreaBook::lookup(GATE)->getDifficultyRefByID(EASY));
}

// The guild's rewards and the player's are in separate tables of the same event. Their ranges
// differ, so a mix-up would be noticed.
TEST(Battlefield, HasRewardsForGuildAndPlayer) {
  const auto battlefield = loadEvent<BattlefieldEventBook>("BattlefieldEventBook.xml", R"(
    <event id="1"><rewards>
      <points><reward min="10" max="19"/></points>
      <personal><reward min="5" max="9"/></personal>
    </rewards></event>)");

  EXPECT_THAT(pointsFor(battlefield->points()), ElementsAre(Pair(10, 19)));
  EXPECT_THAT(pointsFor(battlefield->personal()), ElementsAre(Pair(5, 9)));
}

TEST(Battlefield, KeepsPlacesOfUnknownAreas) {
  load<BattlefieldAreaBook>("BattlefieldAreaBook.xml", "<x><areas><area id='7'/></areas></x>");
  const auto battlefield = loadEvent<BattlefieldEventBook>("BattlefieldEventBook.xml", R"(
    <event id="1"><nodes><node id="4"><area id="99"/><area id="7"/></node></nodes></event>)");

  // The unknown area 99 leaves a null in the list, so area 7 stays in second place. Code that goes
  // through the areas must expect nulls.
  EXPECT_THAT(battlefield->lookupNode(4)->areas(),
              ElementsAre(nullptr, BattlefieldAreaBook::lookup(7)));
}

// The data file lists only a bag with the id 2, which contains troops.
TEST(Battlefield, SellsOnlyListedBags) {
  load<BattlefieldEventBook>("BattlefieldEventBook.xml",
                             "<x><bags><bag id='2' battlefieldTokenCost='20'/></bags></x>");

  const auto troops =
      BattlefieldEventBook::lookupBattlefieldBundleCost(BattlefieldBundleRef::TROOP);
  const auto titans =
      BattlefieldEventBook::lookupBattlefieldBundleCost(BattlefieldBundleRef::TITAN);

  ASSERT_TRUE(troops);
  EXPECT_EQ(troops->tokenCost, 20);
  // A bag that isn't listed gives null rather than a price of 0.
  EXPECT_FALSE(titans);
}

// Only the rank matters to the test. The other results are sent as 0 so that the answer is
// complete.
ServerObject resultWithRank(int rank) {
  return ServerObject()
      .setInteger(EVENT_RANK, rank)
      .setInteger(EVENT_POINTS, 0)
      .setInteger(EVENT_STREAK, 0)
      .setInteger(EVENT_WINS, 0)
      .setInteger(EVENT_LOSSES, 0);
}

// The server sends the rank -5 to players who are in the top 5 %.
TEST(EventResult, TakesNegativeRankForPercentage) {
  const auto fifth = EventPlayerInfo::fromEsObject(resultWithRank(5));
  EXPECT_EQ(fifth->rank, 5);
  EXPECT_FALSE(fifth->isPercent);

  // The sign is moved into a flag: -5 becomes rank 5 with isPercent set. Code that shows a rank
  // must look at both.
  const auto topFivePercent = EventPlayerInfo::fromEsObject(resultWithRank(-5));
  EXPECT_EQ(topFivePercent->rank, 5);
  EXPECT_TRUE(topFivePercent->isPercent);
}

constexpr int ARENA = EventRef::EVENT_TYPE_ARENA;

// The type and the id together identify a run. An entry with just these two can be read.
ServerObject runWithId(int id) {
  return ServerObject().setInteger(EVENT_TYPE, ARENA).setInteger(EVENT_ID, id);
}

TEST(EventStandings, SkipUnreadableEntries) {
  // An empty object has neither type nor id. It stands between two good entries, so reading must
  // go on after it.
  const ServerObject unreadable;
  const ServerObject answer =
      ServerObject().setObjects(EVENT_OBJ, {runWithId(1), unreadable, runWithId(2)});

  EXPECT_THAT(EventInfoData::fromEsObjectList(answer), SizeIs(2));
  // An answer without a list gives an empty result.
  EXPECT_THAT(EventInfoData::fromEsObjectList({}), IsEmpty());
}

TEST(EventStandings, AreUpdatedOnlyByAnswersForSameRun) {
  EventInfoData standing{.eventType = ARENA, .eventID = 1, .points = 0};

  // The answer has the right type but another id, so its 5 points must not be taken over.
  standing.updateFromEsObject(runWithId(2).setInteger(EVENT_POINTS, 5));
  EXPECT_EQ(standing.points, 0);

  standing.updateFromEsObject(runWithId(1).setInteger(EVENT_POINTS, 5));
  EXPECT_EQ(standing.points, 5);
}

}  // namespace
