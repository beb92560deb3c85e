#include "model/job/Jobs.h"

#include <gmock/gmock.h>

#include "../Load.h"
#include "es/EsConstants.h"
#include "model/app/AppInfo.h"
#include "model/item/CurrencyBook.h"
#include "model/job/JobBook.h"
#include "utility/Dates.h"

using namespace EsConstants;
using testing::ElementsAre;

namespace {

class JobsTest : public testing::Test {
 protected:
  JobsTest() {
    load<CurrencyBook>("CurrencyBook.xml",
                       "<x><currencies><currency id='1' name='Gold'/></currencies></x>");
    load<JobBook>("JobBook.xml", R"(<x><jobs>
      <job id="1" name="One" objective="DEFEAT" target="ZoneNode" zoneID="2" nodeID="3" count="3"
          icon="i.png" jobsReq="4,5"><lore>Long, <i>long</i> ago</lore>
        <rewards><item type="currency" id="1" qty="5"/><item type="currency" id="8"/></rewards></job>
      <job id="2" objective="dance" target="all night"/>
      <job id="5" objective="facebook" target="fblogin" count="1"/>
      <job id="7" objective="equip" count="1"/><job id="8" count="2"/><job id="9" count="1"/>
      <dailyJobs><job id="8"/><job id="33"/></dailyJobs></jobs>
      <questlines><questline id="4"/>
        <questline id="3" name="Line"><job id="7"/><job id="8"/><job id="9"/>
          <rewards><item type="currency" id="1"/></rewards></questline></questlines></x>)");
  }
  ~JobsTest() override { AppInfo::init({}); }

  static std::shared_ptr<JobData> job(int id, int progress) {
    return std::make_shared<JobData>(JobData{.id = id, .progress = progress});
  }
  static ServerObject entry(int id, const char* date = "") {
    return ServerObject()
        .setInteger(JOB_ID, id)
        .setInteger(JOB_PROGRESS, 1)
        .setBoolean(JOB_ISLOOTED, false)
        .setBoolean(JOB_BEEN_SEEN, true)
        .setBoolean(JOB_IS_ACTIVE, true)
        .setString(JOB_CREATE_DATE, date);
  }
};

TEST_F(JobsTest, ReadsObjectiveAndPlace) {
  const Record<JobRef> one = JobBook::lookup(1);
  EXPECT_EQ(one->objective(), JobRef::OBJ_DEFEAT);
  EXPECT_EQ(one->target(), JobRef::TARGET_NODE_IN_ZONE);
  EXPECT_EQ(one->nodeID(), 3);
  EXPECT_EQ(one->difficulty(), 0);
  EXPECT_EQ(one->lore(), "Long, <i>long</i> ago");
  EXPECT_EQ(one->icon(), "zembo_assets/images/jobs/icon/i.png");
  EXPECT_EQ(one->background(), "");
  EXPECT_THAT(one->jobsRequired(), ElementsAre(4, 5));
  EXPECT_EQ(one->getRewards().size(), 1u);  // the other item does not exist

  const Record<JobRef> two = JobBook::lookup(2);
  EXPECT_EQ(two->objective(), JobRef::OBJ_NONE);
  EXPECT_EQ(two->target(), JobRef::TARGET_NONE);
  EXPECT_TRUE(two->jobsRequired().empty());

  EXPECT_TRUE(JobRef::isJobABattle(*one));
  EXPECT_TRUE(JobRef::isJobATrainEquipOrFuse(*JobBook::lookup(7)));
  EXPECT_FALSE(JobRef::isJobATrainEquipOrFuse(*one));
  EXPECT_FALSE(JobBook::lookup(33));  // listed as a daily task, but not defined
  EXPECT_TRUE(JobBook::isDaily(8));
  EXPECT_FALSE(JobBook::isDaily(7));

  const JobRef* gone = nullptr;
  one->gotoObjective();  // does nothing without a navigator
  const auto before = std::exchange(JobRef::navigator, [&](const JobRef& job) { gone = &job; });
  one->gotoObjective();
  EXPECT_EQ(gone, one.get());
  JobRef::navigator = before;
}

TEST_F(JobsTest, QuestlinesAdvanceStepByStep) {
  const Record<QuestlineRef> line = JobBook::getQuestLineForJob(8);
  ASSERT_TRUE(line);
  EXPECT_EQ(line, JobBook::getQuestLineByID(3));
  EXPECT_FALSE(JobBook::getQuestLineForJob(1));
  EXPECT_EQ(line->getRewards().size(), 1u);
  const QuestlineData state{.id = 3};

  const Jobs working({job(8, 0)}, {7});
  EXPECT_EQ(line->getProgress(working), 1);
  EXPECT_DOUBLE_EQ(line->getPercentageCompletion(working), 1. / 3);
  EXPECT_EQ(line->getMostRecentActiveJobData(working)->id, 8);
  EXPECT_EQ(line->getNextJobRef(working), JobBook::lookup(9));
  EXPECT_EQ(line->getLastJobRef(), JobBook::lookup(9));
  EXPECT_FALSE(state.isComplete(working));

  // The reward of the last step has not been collected yet.
  const Jobs done({job(9, 1)}, {7, 8});
  EXPECT_FALSE(line->isComplete(done));
  EXPECT_TRUE(state.isComplete(done));
  EXPECT_FALSE(line->getNextJobRef(done));
  EXPECT_TRUE(line->isComplete(Jobs({}, {9, 8, 7})));

  const Record<QuestlineRef> empty = JobBook::getQuestLineByID(4);
  EXPECT_EQ(empty->getPercentageCompletion(done), 0);
  EXPECT_FALSE(empty->getLastJobRef());
  EXPECT_FALSE(QuestlineData{.id = 4}.isComplete(done));
  EXPECT_FALSE(QuestlineData{.id = 99}.isComplete(done));
}

TEST_F(JobsTest, TracksCompletedAndSeenJobs) {
  Jobs jobs({job(1, 2), job(8, 1), job(7, 1), job(99, 50)}, {2});
  // Counts job 1 and the unknown job 99, but not the daily task 8 or the completed job 7.
  EXPECT_EQ(jobs.getActiveJobCount(), 2);
  EXPECT_TRUE(jobs.isJobComplete(2));
  EXPECT_TRUE(jobs.isJobComplete(7));
  EXPECT_FALSE(jobs.isJobComplete(1));
  EXPECT_FALSE(jobs.isJobComplete(99));
  EXPECT_TRUE(jobs.isJobSeen(2));
  EXPECT_FALSE(jobs.isJobSeen(1));

  jobs.updateActiveJobProgress({.id = 1, .progress = 4, .beenSeen = true});
  jobs.updateActiveJobProgress({.id = 5, .progress = 4});
  EXPECT_TRUE(jobs.isJobComplete(1));
  EXPECT_FALSE(jobs.isJobSeen(1));
  EXPECT_EQ(jobs.activeJobs().size(), 4u);
}

TEST_F(JobsTest, SocialJobsAppearOnlyOnPhones) {
  const ServerObject answer =
      ServerObject().setObjects(CHARACTER_JOBS_ACTIVE, {entry(5), entry(99), entry(1)});
  for (const auto& [platform, jobs] :
       std::initializer_list<std::pair<int, std::size_t>>{{AppInfo::PLATFORM_LOCAL, 2},
                                                          {AppInfo::PLATFORM_STEAM, 2},
                                                          {AppInfo::PLATFORM_IOS, 3}}) {
    Launch launch;
    launch.platform = platform;
    AppInfo::init(launch);
    EXPECT_EQ(Jobs::activeJobsFromEsObject(answer).size(), jobs) << platform;
  }
}

TEST_F(JobsTest, CreationDateIgnoresTimeZone) {
  for (const auto& [text, date] : std::initializer_list<std::pair<const char*, const char*>>{
           {"2016-03-21 14:05:09", "2016-03-21 14:05:09"},
           {"2016-03-21 14:05:09.0", "2016-03-21 14:05:09"},
           {"2016.03.21_14-05-09", "2016-03-21 14:05:09"},
           {"Mon Abc 04 09:30:00 CET 2016", "2015-12-04 09:30:00"},
           {"Mon Apr 04 09:30:00 PDT 2016", "2016-04-04 09:30:00"},
           {"Sun May 01 00:00:00 UTC 2016", "2016-05-01 00:00:00"}})
    EXPECT_EQ(JobData::fromEsObject(entry(1, text))->createDate, Util::parseDate(date)) << text;
  for (const char* text : {"", "soon", "2016-03-21"})
    EXPECT_TRUE(std::isnan(JobData::fromEsObject(entry(1, text))->createDate)) << text;
}

}  // namespace
