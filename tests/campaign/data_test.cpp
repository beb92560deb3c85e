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

class LocalCampaign : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    LocalData::loadItems();
    for (const auto init : {DialogBook::init, ZoneBook::init, JobBook::init, AchievementBook::init,
                            DailyBook::init, SocialBook::init, HomePageBook::init})
      init();
  }
};

// Returns the names of the zone files without extension, separated by commas.
std::string zoneFiles() {
  std::string files;
  for (const std::string& file : values("ZoneBook", "//zone/@xml"))
    files += (files.empty() ? "" : ",") + file.substr(0, file.rfind(".xml"));
  return files;
}

TEST_F(LocalCampaign, LoadsWithoutWarnings) { EXPECT_THAT(Project::WARNINGS, IsEmpty()); }

TEST_F(LocalCampaign, RefersToExistingLootAndDialogs) {
  const std::string zones = zoneFiles();
  for (const std::string& table : values(zones.c_str(), "//battle/@loot"))
    EXPECT_TRUE(LootBook::getLootByName(table)) << table;
  for (const char* link : {"dialogEnter", "dialogVictory", "dialogDefeat"})
    for (const std::string& dialog : values(zones.c_str(), std::string("//battle/@") + link))
      EXPECT_TRUE(DialogBook::lookup(dialog)) << dialog;
  for (const std::string& dialog : values("JobBook", "//job/@completeDialog"))
    EXPECT_TRUE(DialogBook::lookup(dialog)) << dialog;
}

TEST_F(LocalCampaign, RefersToExistingPictures) {
  const std::string zones = zoneFiles();
  const struct {
    const char *files, *path, *folder;
  } pictures[] = {{"ZoneBook", "//world/@asset|//@starLevelBKG", AssetURL::ZONE_IMAGE},
                  {"ZoneBook", "//zone/@asset", AssetURL::ZONE_SWF},
                  {"ZoneBook", "//@thumbnail", AssetURL::ZONE_THUMBNAIL},
                  {zones.c_str(), "//@battleBG", AssetURL::BATTLE_SWF},
                  {"DialogBook", "//@image", AssetURL::DIALOG_IMAGE},
                  {"JobBook", "//@icon", AssetURL::JOB_ICON},
                  {"JobBook", "//@thumbnail", AssetURL::JOB_THUMBNAIL},
                  {"JobBook", "//@background", AssetURL::JOB_BG},
                  {"AchievementBook", "//@icon", AssetURL::ACHIEVEMENT_ICON},
                  {"AchievementBook", "//@thumbnail", AssetURL::ACHIEVEMENT_THUMBNAIL}};
  for (const auto& [files, path, folder] : pictures) LocalData::expectPictures(files, path, folder);
}

TEST_F(LocalCampaign, ZonesCanBeCompleted) {
  std::size_t nodes = 0;
  for (const std::string& id : values("ZoneBook", "//zone/@id")) {
    const Record<ZoneRef> zone = ZoneBook::lookup(toInt(id));
    ASSERT_TRUE(zone) << id;
    for (int type = 0; type <= 2; ++type) {
      SCOPED_TRACE(zone->name() + " " + ZoneDifficultyRef::getTypeName(type));
      const Record<ZoneDifficultyRef> difficulty = zone->getDifficulty(type);
      ASSERT_TRUE(difficulty && difficulty->getNodeSize() > 0) << "a zone needs all difficulties";
      EXPECT_TRUE(difficulty->getCompleteNode() == difficulty->getLastNode())
          << "only the last node must have completeZone=\"true\"";
      EXPECT_TRUE(difficulty->getLastNode()->isBossNode())
          << "a pet of the last node must have isBoss=\"true\"";
      nodes += difficulty->getNodeSize();
      for (int node = 1; node <= difficulty->getNodeSize(); ++node) {
        SCOPED_TRACE(node);
        const Record<ZoneNodeRef> record = difficulty->getNode(node);
        ASSERT_TRUE(record && !record->battles().empty());
        for (int before : record->requiredNodes()) EXPECT_TRUE(difficulty->getNode(before));
        for (const Record<ZoneNodeBattleRef>& battle : record->battles()) {
          for (int wave = 0; wave < battle->maxWaveNumber(); ++wave)
            EXPECT_GT(battle->getNextWaveSize(wave), 0) << wave;
          for (const ZoneNodePetRef& pet : battle->pets()) {
            for (int skill : pet.skills) EXPECT_TRUE(pet.petRef->getSkillRef(skill)) << skill;
            // The game looks up a boss by the pet's id.
            EXPECT_EQ(battle->getPetByID(pet.petRef->id())->isBoss, pet.isBoss);
          }
        }
      }
    }
  }
  EXPECT_EQ(nodes, values(zoneFiles().c_str(), "//node/@id").size())
      << "some nodes have the same id";
  EXPECT_EQ(ZoneBook::getStarterZone(), ZoneBook::lookup(1));
}

TEST_F(LocalCampaign, QuestsCanBeCompleted) {
  for (const Record<JobRef>& job : JobBook::records()) {
    if (!job) continue;
    SCOPED_TRACE(job->name());
    EXPECT_NE(job->objective(), JobRef::OBJ_NONE);
    EXPECT_GT(job->count(), 0);
    EXPECT_FALSE(job->getRewards().empty());
    for (int before : job->jobsRequired()) EXPECT_TRUE(JobBook::lookup(before));
    if (job->target() != JobRef::TARGET_NODE_IN_ZONE) continue;
    const Record<ZoneDifficultyRef> zone =
        ZoneBook::lookupDifficulty(job->zoneID(), std::max(0, job->difficulty()));
    EXPECT_TRUE(zone && zone->getNode(job->nodeID()));
  }
  const localserver::StaticData server(LocalData::server / "data");
  for (const pugi::xml_node& job : server.root("JobBook.xml").child("jobs").children("job"))
    EXPECT_TRUE(localserver::canBeDone(job)) << "job " << job.attribute("id").value()
                                             << " of JobBook.xml can't be completed, because "
                                                "nothing counts for its objective and target";
  for (const char* path : {"//dailyJobs/job/@id", "//questline/job/@id"})
    for (const std::string& job : values("JobBook", path))
      EXPECT_TRUE(JobBook::lookup(toInt(job))) << job;
  EXPECT_GE(JobBook::getQuestLineByID(1)->jobs().size(), 12u);

  // Beginners only get tasks that they can complete on the first isle.
  const auto tasks = values(
      "JobBook", "//jobs/job[@id = //dailyJobs/job/@id][not(@jobsReq) and not(@membersOnly)]/@id");
  EXPECT_GT(std::ssize(tasks), JobBook::lookup(JobRef::getCompleteAllTasksJobID())->count());
  for (const std::string& id : tasks) {
    const Record<JobRef> task = JobBook::lookup(toInt(id));
    EXPECT_TRUE(task->zoneID() <= 1 && task->difficulty() <= ZoneDifficultyRef::TYPE_STORY)
        << "beginners can't do task " << id
        << ", so its jobsReq must contain a quest that comes before it";
  }

  // A quest to equip a pet must come after a quest that rewards equipment.
  bool hasEquipment = false;
  for (int id : JobBook::getQuestLineByID(1)->jobs()) {
    const Record<JobRef> job = JobBook::lookup(id);
    EXPECT_TRUE(hasEquipment || job->objective() != JobRef::OBJ_EQUIP) << job->name();
    hasEquipment |= ItemData::containsItemType(job->getRewards(), ItemRef::ITEM_TYPE_EQUIPMENT);
  }

  // The game finds this quest both by its fixed id and by its target.
  const Record<JobRef> allTasks = JobBook::lookup(JobRef::getCompleteAllTasksJobID());
  ASSERT_TRUE(allTasks);
  EXPECT_EQ(allTasks->id(), 1000);
  EXPECT_EQ(allTasks->target(), JobRef::TARGET_JOB_ID);
  EXPECT_TRUE(JobBook::isDaily(1000));
}

TEST_F(LocalCampaign, HasRewardForEveryDay) {
  for (int day = 1; day <= 7; ++day) {
    ASSERT_TRUE(DailyBook::firstWeekLookup(day)) << day;
    EXPECT_FALSE(DailyBook::firstWeekLookup(day)->items().empty()) << day;
  }
  const pugi::xml_node book = XMLBook::getXML("DailyBook.xml");
  EXPECT_EQ(book.select_nodes("month").size(), 12u);
  EXPECT_EQ(book.select_nodes("month/reward").size(), 366u);
  EXPECT_TRUE(book.select_nodes("month/reward[not(items/item)]").empty());
}

}  // namespace
