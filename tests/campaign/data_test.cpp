// Tests the local server's data files: everything that they refer to has to exist, and players must
// be able to complete all zones and quests.

#include <gmock/gmock.h>

#include "../LocalData.h"
#include "localserver/game/Progress.h"
#include "model/achievements/AchievementBook.h"
#include "model/assets/AssetURL.h"
#include "model/daily/DailyBook.h"
#include "model/dialog/DialogBook.h"
#include "model/home/HomePageBook.h"
#include "model/job/JobBook.h"
#include "model/social/SocialBook.h"
#include "model/zone/ZoneBook.h"
#include "runtime/core/Numbers.h"

using LocalData::values;
using testing::IsEmpty;

namespace {

// Returns the names of the zone files without extension, separated by commas.
std::string zoneFiles() {
  // Joins the names for `values`, which takes several files in one text: "a.xml" and "b.xml"
  // become "a,b". A name without the extension is kept whole, because `rfind` then returns `npos`.
  std::string files;
  for (const std::string& file : values("ZoneBook", "//zone/@xml")) {
    if (!files.empty()) files += ",";
    files += file.substr(0, file.rfind(".xml"));
  }
  return files;
}

// Holds the books that the tests share and the helpers that walk through them, from zones to
// difficulties, nodes and battles. The books are loaded once for all tests, so a test may read
// them but must not change them.
class LocalCampaign : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    // Items come first, so that the rewards in the books can refer to them.
    LocalData::loadItems();
    // The functions are called in the order of this list. They need the same signature, because
    // the list has a single element type; a book whose `init` takes arguments must be loaded
    // separately.
    for (const auto init : {DialogBook::init, ZoneBook::init, JobBook::init, AchievementBook::init,
                            DailyBook::init, SocialBook::init, HomePageBook::init})
      init();
  }

  // Returns all difficulties of all zones.
  static std::vector<Record<ZoneDifficultyRef>> difficulties() {
    std::vector<Record<ZoneDifficultyRef>> found;
    for (const Record<ZoneRef>& zone : ZoneBook::records()) {
      // Lists of records may contain empty ones, which must not be dereferenced.
      if (!zone) continue;
      for (const Record<ZoneDifficultyRef>& difficulty : zone->difficulties())
        if (difficulty) found.push_back(difficulty);
    }
    return found;
  }
  // Returns all nodes of all zones.
  static std::vector<Record<ZoneNodeRef>> nodes() {
    std::vector<Record<ZoneNodeRef>> found;
    // `difficulties` has already left out empty records, so each one can be used without a check.
    for (const Record<ZoneDifficultyRef>& difficulty : difficulties()) {
      for (const Record<ZoneNodeRef>& node : difficulty->nodes())
        if (node) found.push_back(node);
    }
    return found;
  }
  // Returns all battles of all zones.
  static std::vector<Record<ZoneNodeBattleRef>> battles() {
    std::vector<Record<ZoneNodeBattleRef>> found;
    // The two iterators must belong to the same container, so this relies on `battles()` returning
    // a reference and not a new list for each call.
    for (const Record<ZoneNodeRef>& node : nodes())
      found.insert(found.end(), node->battles().begin(), node->battles().end());
    return found;
  }

  // Returns all quests, including the daily tasks, which are jobs in the same book.
  static std::vector<Record<JobRef>> quests() {
    std::vector<Record<JobRef>> found;
    for (const Record<JobRef>& job : JobBook::records())
      if (job) found.push_back(job);  // there is a gap for each id that isn't in use
    return found;
  }

  // Returns the daily tasks that a player without any completed quest can do.
  static std::vector<Record<JobRef>> tasksForBeginners() {
    // This asks whether the attribute exists and not what it says, so a job with
    // membersOnly="false" is left out as well.
    const std::vector<std::string> forMembers = values("JobBook", "//job[@membersOnly]/@id");
    std::vector<Record<JobRef>> tasks;
    for (const Record<JobRef>& job : quests()) {
      const bool isTask = JobBook::isDaily(job->id());
      // A task that requires a quest is closed to beginners, since they haven't completed any.
      if (!isTask || !job->jobsRequired().empty()) continue;
      // The ids are compared as text, so they have to be written plainly in the file: "07" would
      // not match the job with id 7.
      if (!std::ranges::count(forMembers, std::to_string(job->id()))) tasks.push_back(job);
    }
    return tasks;
  }

  // These names tell which entry of the data is wrong when a test fails. They build on each other:
  // a battle is named after its node, and a node after its zone and difficulty, followed by its
  // number.
  static std::string nameOf(const ZoneDifficultyRef& difficulty) {
    return difficulty.zoneRef()->name() + " " + ZoneDifficultyRef::getTypeName(difficulty.type());
  }
  static std::string nameOf(const ZoneNodeRef& node) {
    return nameOf(*node.zoneDifficultyRef()) + ", node " + std::to_string(node.id());
  }
  static std::string nameOf(const ZoneNodeBattleRef& battle) { return nameOf(*battle.nodeRef()); }
};

TEST_F(LocalCampaign, LoadsWithoutWarnings) {
  // Nothing is loaded here. The list must already contain whatever the books complained about in
  // `SetUpTestSuite`.
  const std::vector<std::string>& warnings = Project::WARNINGS;

  EXPECT_THAT(warnings, IsEmpty());
}

TEST_F(LocalCampaign, RefersToExistingLoot) {
  // The attribute is optional: a battle without it contributes no value and passes.
  for (const std::string& table : values(zoneFiles().c_str(), "//battle/@loot"))
    EXPECT_TRUE(LootBook::getLootByName(table)) << table;
}

TEST_F(LocalCampaign, BattlesReferToExistingConversations) {
  // In XPath, "|" unites the three sets of attributes, so a battle may have any of these
  // conversations or none.
  const char* conversations =
      "//battle/@dialogEnter|//battle/@dialogVictory|//battle/@dialogDefeat";

  for (const std::string& dialog : values(zoneFiles().c_str(), conversations))
    EXPECT_TRUE(DialogBook::lookup(dialog)) << dialog;
}

TEST_F(LocalCampaign, QuestsReferToExistingConversations) {
  for (const std::string& dialog : values("JobBook", "//job/@completeDialog"))
    EXPECT_TRUE(DialogBook::lookup(dialog)) << dialog;
}

TEST_F(LocalCampaign, ZonesReferToExistingPictures) {
  // Each attribute goes with its own kind of asset, because the name of a file alone doesn't tell
  // where to look for it. Paths such as "//@thumbnail" find the attribute in elements of any kind.
  LocalData::expectPictures("ZoneBook", "//world/@asset", AssetURL::ZONE_IMAGE);
  LocalData::expectPictures("ZoneBook", "//@starLevelBKG", AssetURL::ZONE_IMAGE);
  LocalData::expectPictures("ZoneBook", "//zone/@asset", AssetURL::ZONE_SWF);
  LocalData::expectPictures("ZoneBook", "//@thumbnail", AssetURL::ZONE_THUMBNAIL);
  // Backgrounds of battles are named in the separate zone files and not in the book.
  LocalData::expectPictures(zoneFiles().c_str(), "//@battleBG", AssetURL::BATTLE_SWF);
}

TEST_F(LocalCampaign, ConversationsReferToExistingPictures) {
  // The path finds pictures at any depth, whether they belong to a conversation or to one of its
  // frames.
  LocalData::expectPictures("DialogBook", "//@image", AssetURL::DIALOG_IMAGE);
}

TEST_F(LocalCampaign, QuestsReferToExistingPictures) {
  LocalData::expectPictures("JobBook", "//@icon", AssetURL::JOB_ICON);
  LocalData::expectPictures("JobBook", "//@thumbnail", AssetURL::JOB_THUMBNAIL);
  LocalData::expectPictures("JobBook", "//@background", AssetURL::JOB_BG);
}

TEST_F(LocalCampaign, AchievementsReferToExistingPictures) {
  LocalData::expectPictures("AchievementBook", "//@icon", AssetURL::ACHIEVEMENT_ICON);
  LocalData::expectPictures("AchievementBook", "//@thumbnail", AssetURL::ACHIEVEMENT_THUMBNAIL);
}

TEST_F(LocalCampaign, HasAllDifficultiesInEachZone) {
  // The ids come from the file and not from the loaded book. A zone that the book has failed to
  // load is therefore noticed, too, instead of just being absent from the loop.
  for (const std::string& id : values("ZoneBook", "//zone/@id")) {
    const Record<ZoneRef> zone = ZoneBook::lookup(toInt(id));
    ASSERT_TRUE(zone) << id;
    EXPECT_TRUE(zone->getDifficulty(ZoneDifficultyRef::TYPE_STORY)) << zone->name();
    EXPECT_TRUE(zone->getDifficulty(ZoneDifficultyRef::TYPE_HARD)) << zone->name();
    EXPECT_TRUE(zone->getDifficulty(ZoneDifficultyRef::TYPE_HEROIC)) << zone->name();
  }
}

TEST_F(LocalCampaign, StartsInFirstZone) {
  // Other tests rely on this: the tasks for beginners must not lead beyond the zone with id 1.
  EXPECT_EQ(ZoneBook::getStarterZone(), ZoneBook::lookup(1));
}

TEST_F(LocalCampaign, ZonesEndWithBoss) {
  for (const Record<ZoneDifficultyRef>& difficulty : difficulties()) {
    // Adds the zone and the difficulty to the message of any failure below, including the
    // assertion, which ends the whole test.
    SCOPED_TRACE(nameOf(*difficulty));
    const Record<ZoneNodeRef> last = difficulty->getLastNode();
    ASSERT_TRUE(last);
    EXPECT_EQ(difficulty->getCompleteNode(), last)
        << "only the last node must have completeZone=\"true\"";
    EXPECT_TRUE(last->isBossNode()) << "a pet of the last node must have isBoss=\"true\"";
  }
}

TEST_F(LocalCampaign, NodesAreNumberedWithoutGaps) {
  for (const Record<ZoneDifficultyRef>& difficulty : difficulties()) {
    // Ids start at 1. If a zone has the nodes 1, 2 and 4, this reports that node 3 is missing.
    for (int id = 1; id <= difficulty->getNodeSize(); ++id)
      EXPECT_TRUE(difficulty->getNode(id)) << nameOf(*difficulty) << " has no node " << id;
  }
}

// If two nodes of a zone have the same id, the game only knows one of them.
TEST_F(LocalCampaign, NodesHaveDifferentIds) {
  // Counts the nodes in the files themselves. If two of ten nodes share an id, the book has nine
  // and the numbers differ.
  const std::size_t nodesInFiles = values(zoneFiles().c_str(), "//node/@id").size();

  EXPECT_EQ(nodes().size(), nodesInFiles);
}

TEST_F(LocalCampaign, NodesHaveBattles) {
  // Tests that loop over battles can't notice a node without any, so it needs this check of its
  // own.
  for (const Record<ZoneNodeRef>& node : nodes())
    EXPECT_FALSE(node->battles().empty()) << nameOf(*node);
}

TEST_F(LocalCampaign, NodesRequireOnlyExistingOnes) {
  for (const Record<ZoneNodeRef>& node : nodes()) {
    // A required node is looked up in the same zone and difficulty, so its id can't refer to a
    // node elsewhere.
    for (int required : node->requiredNodes())
      EXPECT_TRUE(node->zoneDifficultyRef()->getNode(required)) << nameOf(*node);
  }
}

TEST_F(LocalCampaign, BattlesHaveEnemiesInEachWave) {
  for (const Record<ZoneNodeBattleRef>& battle : battles()) {
    SCOPED_TRACE(nameOf(*battle));
    // Waves are counted from 0: a battle with three of them is asked for 0, 1 and 2.
    for (int wave = 0; wave < battle->maxWaveNumber(); ++wave)
      EXPECT_GT(battle->getNextWaveSize(wave), 0) << wave;
  }
}

TEST_F(LocalCampaign, EnemiesHaveValidSkills) {
  for (const Record<ZoneNodeBattleRef>& battle : battles()) {
    SCOPED_TRACE(nameOf(*battle));
    // A skill is looked up in the pet that uses it, so a number that is valid for one pet may be
    // wrong for another. Enemies without a list of skills pass.
    for (const ZoneNodePetRef& pet : battle->pets())
      for (int skill : pet.skills) EXPECT_TRUE(pet.petRef->getSkillRef(skill)) << skill;
  }
}

// The game only knows the id of a pet when it looks up whether that pet is the boss.
TEST_F(LocalCampaign, BossIsNotAlsoOrdinaryEnemy) {
  for (const Record<ZoneNodeBattleRef>& battle : battles()) {
    SCOPED_TRACE(nameOf(*battle));
    // If a battle has a boss and an ordinary enemy with the same id, the lookup finds one of them
    // for both, and the comparison fails for the other. Several ordinary enemies of the same kind
    // are fine.
    for (const ZoneNodePetRef& pet : battle->pets())
      EXPECT_EQ(battle->getPetByID(pet.petRef->id())->isBoss, pet.isBoss) << pet.petRef->name();
  }
}

TEST_F(LocalCampaign, QuestsHaveGoalAndReward) {
  for (const Record<JobRef>& quest : quests()) {
    EXPECT_NE(quest->objective(), JobRef::OBJ_NONE) << quest->name();
    // A count of 0 would leave the player nothing to do.
    EXPECT_GT(quest->count(), 0) << quest->name();
    EXPECT_FALSE(quest->getRewards().empty()) << quest->name();
  }
}

TEST_F(LocalCampaign, QuestsRequireOnlyExistingOnes) {
  // Looks up the ids in the whole book, so a quest may require one from any list.
  for (const Record<JobRef>& quest : quests())
    for (int required : quest->jobsRequired())
      EXPECT_TRUE(JobBook::lookup(required)) << quest->name();
}

TEST_F(LocalCampaign, QuestsForNodesReferToExistingNodes) {
  for (const Record<JobRef>& job : quests()) {
    if (job->target() != JobRef::TARGET_NODE_IN_ZONE) continue;
    // A quest may have a difficulty below the story's, which then counts as story. `max` needs the
    // explicit type because its arguments may differ in theirs.
    const int difficulty = std::max<int>(job->difficulty(), ZoneDifficultyRef::TYPE_STORY);
    const auto zone = ZoneBook::lookupDifficulty(job->zoneID(), difficulty);
    // The zone is checked first, so a quest for an unknown zone fails here with its name instead
    // of crashing.
    EXPECT_TRUE(zone && zone->getNode(job->nodeID())) << job->name();
  }
}

// The server counts what players do. A quest never ends if nothing counts for its objective and
// target.
TEST_F(LocalCampaign, QuestsCanBeCompleted) {
  // This check needs the XML nodes that the server works with and not the records of the game. The
  // nodes are mere handles into a document, so `server` is kept in a variable that outlives the
  // loop.
  const localserver::StaticData server(LocalData::server / "data");

  for (const pugi::xml_node& quest : server.root("JobBook.xml").child("jobs").children("job"))
    EXPECT_TRUE(localserver::canBeDone(quest)) << quest.attribute("name").value();
}

TEST_F(LocalCampaign, ListsOfQuestsContainOnlyExistingOnes) {
  for (const char* ids : {"//dailyJobs/job/@id", "//questline/job/@id"})
    for (const std::string& id : values("JobBook", ids))
      EXPECT_TRUE(JobBook::lookup(toInt(id))) << id;

  // The loops above would also pass if the lists were empty, so the first quest line needs a
  // minimum length.
  EXPECT_GE(JobBook::getQuestLineByID(1)->jobs().size(), 12u);
}

// Beginners can't reach the other isles. A task there must require the quest that leads to it.
TEST_F(LocalCampaign, TasksForBeginnersAreOnFirstIsle) {
  for (const Record<JobRef>& task : tasksForBeginners()) {
    // Values below 1 pass as well, and so do difficulties below the story's, which the test for
    // nodes treats as story.
    EXPECT_LE(task->zoneID(), 1) << task->name();
    EXPECT_LE(task->difficulty(), ZoneDifficultyRef::TYPE_STORY) << task->name();
  }
}

// There is a reward for completing a certain number of daily tasks.
TEST_F(LocalCampaign, BeginnersHaveEnoughDailyTasks) {
  const int tasksToComplete = JobBook::lookup(JobRef::getCompleteAllTasksJobID())->count();

  // More tasks are needed than the reward asks for, because the quest for completing them is
  // itself a daily task and can't count towards its own goal. If it asks for 3, there must be at
  // least 4. `ssize` is signed like the count, which avoids a comparison of mixed signs.
  EXPECT_GT(std::ssize(tasksForBeginners()), tasksToComplete);
}

TEST_F(LocalCampaign, QuestsRewardEquipmentBeforeTheyAskForIt) {
  // Both searches below have to run over this one list, since iterators into different lists can't
  // be compared.
  const std::vector<int> quests = JobBook::getQuestLineByID(1)->jobs();
  const auto rewardsEquipment = [](int id) {
    return ItemData::containsItemType(JobBook::lookup(id)->getRewards(),
                                      ItemRef::ITEM_TYPE_EQUIPMENT);
  };
  const auto asksForEquipment = [](int id) {
    return JobBook::lookup(id)->objective() == JobRef::OBJ_EQUIP;
  };

  // Compares positions in the quest line: a reward at position 2 and a request at position 4 pass.
  // The same position fails, because the reward comes after the quest is done. If no quest rewards
  // equipment, the first search returns the end and the test fails; if none asks for it, any
  // reward is early enough.
  EXPECT_LT(std::ranges::find_if(quests, rewardsEquipment),
            std::ranges::find_if(quests, asksForEquipment));
}

// The game finds this quest both by its fixed id and by its target.
TEST_F(LocalCampaign, QuestForAllDailyTasksHasFixedId) {
  // The number is written out here instead of being taken from the game, so the test fails if just
  // the data or just the game changes it.
  constexpr int fixedId = 1000;
  const Record<JobRef> allTasks = JobBook::lookup(fixedId);

  ASSERT_TRUE(allTasks);
  EXPECT_EQ(JobRef::getCompleteAllTasksJobID(), fixedId);
  EXPECT_EQ(allTasks->target(), JobRef::TARGET_JOB_ID);
  EXPECT_TRUE(JobBook::isDaily(fixedId));
}

TEST_F(LocalCampaign, HasRewardForEachDayOfFirstWeek) {
  for (int day = 1; day <= 7; ++day) {
    // The assertion protects the next check, which uses the reward. Both are needed, because a day
    // can be in the file without any items.
    ASSERT_TRUE(DailyBook::firstWeekLookup(day)) << day;
    EXPECT_FALSE(DailyBook::firstWeekLookup(day)->items().empty()) << day;
  }
}

TEST_F(LocalCampaign, HasRewardForEachDayOfYear) {
  // Counts in the file itself, because the lookups of `DailyBook` take the month from the current
  // date and can't reach the whole year.
  const pugi::xml_node book = XMLBook::getXML("DailyBook.xml");

  EXPECT_EQ(book.select_nodes("month").size(), 12u);
  // These are the 365 days of an ordinary year and February 29.
  EXPECT_EQ(book.select_nodes("month/reward").size(), 366u);
  // The path selects rewards without a single item, so an empty result means that each day gives
  // something.
  EXPECT_TRUE(book.select_nodes("month/reward[not(items/item)]").empty());
}

}  // namespace
