// Tests the catalogue of quests and daily tasks, and the player's progress in them.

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
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Gives each test the same small catalogue. The books are reached through static functions, so
// tests look jobs up by id instead of getting them from the fixture.
class JobsFixture : public testing::Test {
 protected:
  // The ids of the jobs below.
  enum {
    // These numbers have to match the XML in the constructor, where UNKNOWN must stay undefined.
    DEFEAT_NODE = 1,
    WITHOUT_GOAL = 2,
    SOCIAL = 5,
    FIRST_STEP = 7,
    SECOND_STEP = 8,  // also a daily task
    LAST_STEP = 9,
    UNKNOWN = 99
  };
  enum { THREE_STEPS = 3, NO_STEPS = 4 };  // the ids of the questlines

  JobsFixture() {
    // Rewards in a currency that this book lacks are left out, so without it the questline below
    // would have no reward.
    load<CurrencyBook>("CurrencyBook.xml",
                       "<x><currencies><currency id='1' name='Gold'/></currencies></x>");
    // The counts decide when a job is done: 3 for job 1, 2 for job 8, and 1 for jobs 5, 7 and 9.
    // Job 2 has no count and a goal that the game doesn't know. Questline 4 is empty, and daily
    // task 33 has no definition.
    load<JobBook>("JobBook.xml", R"(<x><jobs>
      <job id="1" objective="defeat" count="3" icon="i.png"><lore>Long, <i>long</i> ago</lore></job>
      <job id="2" objective="dance" target="all night"/>
      <job id="5" objective="facebook" target="fblogin" count="1"/>
      <job id="7" objective="equip" count="1"/><job id="8" count="2"/><job id="9" count="1"/>
      <dailyJobs><job id="8"/><job id="33"/></dailyJobs></jobs>
      <questlines><questline id="4"/>
        <questline id="3" name="Line"><job id="7"/><job id="8"/><job id="9"/>
          <rewards><item type="currency" id="1"/></rewards></questline></questlines></x>)");
  }

  // Fields other than these two keep their defaults, so the job counts as not yet seen.
  static std::shared_ptr<JobData> job(int id, int progress) {
    return std::make_shared<JobData>(JobData{.id = id, .progress = progress});
  }
};

using JobCatalogue = JobsFixture;

TEST_F(JobCatalogue, ReadsGoalAndPlace) {
  pugi::xml_document data;
  // The goal is in capitals here but in small letters in the fixture's catalogue; both spellings
  // have to be understood.
  data.load_string(R"(<job id="1" objective="DEFEAT" target="ZoneNode" zoneID="2" nodeID="3"/>)");

  const JobRef job(data.document_element());

  EXPECT_EQ(job.objective(), JobRef::OBJ_DEFEAT);
  EXPECT_EQ(job.target(), JobRef::TARGET_NODE_IN_ZONE);
  EXPECT_EQ(job.zoneID(), 2);
  EXPECT_EQ(job.nodeID(), 3);
}

TEST_F(JobCatalogue, ReadsRequiredJobsAndKnownRewards) {
  pugi::xml_document data;
  data.load_string(R"(<job id="1" jobsReq="4,5"><rewards>
      <item type="currency" id="1"/><item type="currency" id="8"/></rewards></job>)");

  const JobRef job(data.document_element());

  // Required jobs are kept as bare ids: job 4 is listed although the catalogue doesn't define it.
  EXPECT_THAT(job.jobsRequired(), ElementsAre(4, 5));
  EXPECT_THAT(job.getRewards(), SizeIs(1));  // currency 8 doesn't exist
}

TEST_F(JobCatalogue, ReadsTextAndPictures) {
  const Record<JobRef> job = JobBook::lookup(DEFEAT_NODE);

  // Markup inside the lore stays part of the text instead of being dropped or split off.
  EXPECT_EQ(job->lore(), "Long, <i>long</i> ago");
  EXPECT_EQ(job->icon(), "zembo_assets/images/jobs/icon/i.png");
  // A missing picture gives an empty path, not the bare folder that is put before the name of an
  // icon.
  EXPECT_EQ(job->background(), "");
}

TEST_F(JobCatalogue, IgnoresUnknownGoals) {
  // An unknown goal doesn't keep the job out of the catalogue; it is found, but with neither goal
  // nor target.
  const Record<JobRef> job = JobBook::lookup(WITHOUT_GOAL);

  EXPECT_EQ(job->objective(), JobRef::OBJ_NONE);
  EXPECT_EQ(job->target(), JobRef::TARGET_NONE);
  EXPECT_THAT(job->jobsRequired(), IsEmpty());
}

TEST_F(JobCatalogue, DistinguishesBattlesFromCareForPets) {
  const JobRef& battle = *JobBook::lookup(DEFEAT_NODE);
  const JobRef& equip = *JobBook::lookup(FIRST_STEP);

  EXPECT_TRUE(JobRef::isJobABattle(battle));
  EXPECT_FALSE(JobRef::isJobATrainEquipOrFuse(battle));
  EXPECT_TRUE(JobRef::isJobATrainEquipOrFuse(equip));
}

TEST_F(JobCatalogue, KnowsDailyTasks) {
  EXPECT_TRUE(JobBook::isDaily(SECOND_STEP));
  EXPECT_FALSE(JobBook::isDaily(FIRST_STEP));
  EXPECT_FALSE(JobBook::lookup(33));  // listed as a daily task, but not defined
}

// Replaces the function that opens the screen for a job, until the end of the test.
class JobNavigation : public JobsFixture {
 protected:
  JobNavigation() {
    JobRef::navigator = [this](const JobRef& job) { openedJob = job.id(); };
  }
  // The navigator is static and outlives the test, while the function put there holds a pointer to
  // this fixture. Left in place, it would write to a destroyed object when a later test opens a
  // job.
  ~JobNavigation() override { JobRef::navigator = original_; }

  int openedJob = 0;

 private:
  // Initialised before the constructor's body runs, so it holds the old function and not the
  // replacement.
  const std::function<void(const JobRef&)> original_ = JobRef::navigator;
};

TEST_F(JobNavigation, OpensScreenForJob) {
  JobBook::lookup(DEFEAT_NODE)->gotoObjective();

  EXPECT_EQ(openedJob, DEFEAT_NODE);
}

// A questline with three steps.
class Questline : public JobsFixture {
 protected:
  // The base class has loaded the catalogue by the time this is initialised, so the lookup finds
  // the questline.
  const Record<QuestlineRef> line = JobBook::getQuestLineByID(THREE_STEPS);
  // Holds just the id; the steps come from the catalogue when isComplete() is asked.
  const QuestlineData state{.id = THREE_STEPS};  // the player's progress

  // All steps are done, but the player still has to collect the reward for the last one.
  const Jobs lastRewardWaits{{job(LAST_STEP, 1)}, {FIRST_STEP, SECOND_STEP}};
  // The first list holds the active jobs, the second the ids of those whose reward was collected.
  const Jobs allCollected{{}, {FIRST_STEP, SECOND_STEP, LAST_STEP}};
};

TEST_F(Questline, IsFoundByItsJobs) {
  EXPECT_EQ(JobBook::getQuestLineForJob(SECOND_STEP), line);
  EXPECT_FALSE(JobBook::getQuestLineForJob(DEFEAT_NODE));
  EXPECT_THAT(line->getRewards(), SizeIs(1));
}

TEST_F(Questline, CountsStepsWhoseRewardWasCollected) {
  const Jobs jobs({job(SECOND_STEP, 0)}, {FIRST_STEP});

  EXPECT_EQ(line->getProgress(jobs), 1);
  // One of three steps is collected, and the active second step adds nothing, so the share is 1/3.
  // The point in "1." keeps the division from being done in integers, which would give 0.
  EXPECT_DOUBLE_EQ(line->getPercentageCompletion(jobs), 1. / 3);
  EXPECT_FALSE(state.isComplete(jobs));
}

TEST_F(Questline, KnowsActiveNextAndLastStep) {
  const Jobs jobs({job(SECOND_STEP, 0)}, {FIRST_STEP});

  EXPECT_EQ(line->getMostRecentActiveJobData(jobs)->id, SECOND_STEP);
  // Next means the step after the active one: step 8 is active, so 9 follows, although 8 itself
  // isn't done.
  EXPECT_EQ(line->getNextJobRef(jobs), JobBook::lookup(LAST_STEP));
  EXPECT_EQ(line->getLastJobRef(), JobBook::lookup(LAST_STEP));
}

TEST_F(Questline, IsCompleteOnceAllRewardsAreCollected) {
  // Step 9 has reached its count of 1 but is still in the active list, so only two of three steps
  // count here.
  EXPECT_FALSE(line->isComplete(lastRewardWaits));
  EXPECT_TRUE(line->isComplete(allCollected));
}

TEST_F(Questline, HasNoNextStepAfterLastOne) { EXPECT_FALSE(line->getNextJobRef(lastRewardWaits)); }

// Unlike the questline itself, the player's progress in it doesn't depend on collected rewards.
TEST_F(Questline, ProgressIsCompleteOnceAllStepsAreDone) {
  // Steps 7 and 8 count because they were collected, step 9 because its progress of 1 reaches its
  // count of 1.
  EXPECT_TRUE(state.isComplete(lastRewardWaits));
}

TEST_F(Questline, IsNeverCompleteWithoutSteps) {
  const Jobs noJobs({}, {});
  const Record<QuestlineRef> empty = JobBook::getQuestLineByID(NO_STEPS);

  // With no steps the share would be 0 divided by 0, so this case has to give a plain 0. Nor may
  // "no step is left open" be taken for complete.
  EXPECT_EQ(empty->getPercentageCompletion(noJobs), 0);
  EXPECT_FALSE(QuestlineData{.id = NO_STEPS}.isComplete(noJobs));
  EXPECT_FALSE(empty->getLastJobRef());
}

TEST_F(Questline, IsNotCompleteIfUnknown) {
  // The id leads to no questline, which has to give false and not a failure.
  EXPECT_FALSE(QuestlineData{.id = UNKNOWN}.isComplete(Jobs({}, {})));
}

using PlayersJobs = JobsFixture;

TEST_F(PlayersJobs, AreCompleteWithEnoughProgress) {
  // Job 1 has 2 of 3 and isn't done, job 7 has 1 of 1 and is. Job 2 is done because it is in the
  // completed list, whatever its count. Job 99 has no entry that says how much is enough, so even
  // 50 doesn't complete it.
  const Jobs jobs({job(DEFEAT_NODE, 2), job(FIRST_STEP, 1), job(UNKNOWN, 50)}, {WITHOUT_GOAL});

  EXPECT_TRUE(jobs.isJobComplete(WITHOUT_GOAL));
  EXPECT_TRUE(jobs.isJobComplete(FIRST_STEP));
  EXPECT_FALSE(jobs.isJobComplete(DEFEAT_NODE));
  EXPECT_FALSE(jobs.isJobComplete(UNKNOWN));
}

TEST_F(PlayersJobs, CountOnlyUnfinishedQuestsAsActive) {
  const auto dailyTask = job(SECOND_STEP, 1), completed = job(FIRST_STEP, 1);

  // Of these four, the daily task is left out even though it has only 1 of 2, and job 7 because it
  // is done. Job 1 and the unknown job 99 remain, which makes 2.
  const Jobs jobs({job(DEFEAT_NODE, 2), job(UNKNOWN, 50), dailyTask, completed}, {});

  EXPECT_EQ(jobs.getActiveJobCount(), 2);
}

TEST_F(PlayersJobs, CountAsSeenOnceCompleted) {
  const Jobs jobs({job(DEFEAT_NODE, 0)}, {FIRST_STEP});

  EXPECT_TRUE(jobs.isJobSeen(FIRST_STEP));
  EXPECT_FALSE(jobs.isJobSeen(DEFEAT_NODE));
}

TEST_F(PlayersJobs, TakeOnlyProgressFromUpdate) {
  Jobs jobs({job(DEFEAT_NODE, 0)}, {});

  // The update also says that the job was seen; only its progress may reach the stored job.
  jobs.updateActiveJobProgress({.id = DEFEAT_NODE, .progress = 2, .beenSeen = true});

  EXPECT_EQ(jobs.getActiveJob(DEFEAT_NODE)->progress, 2);
  EXPECT_FALSE(jobs.isJobSeen(DEFEAT_NODE));
}

TEST_F(PlayersJobs, IgnoreUpdateOfInactiveJob) {
  Jobs jobs({job(DEFEAT_NODE, 0)}, {});

  jobs.updateActiveJobProgress({.id = SOCIAL, .progress = 2});

  // Job 5 isn't active, so the update must not add it: the list keeps its one entry.
  EXPECT_THAT(jobs.activeJobs(), SizeIs(1));
}

// The server's messages about the player's jobs.
class JobMessages : public JobsFixture {
 protected:
  // The platform is shared by the whole program, so it is set back here before other tests run.
  ~JobMessages() override { AppInfo::init({}); }

  static ServerObject entry(int id, const char* createDate = "") {
    return ServerObject()
        .setInteger(JOB_ID, id)
        .setInteger(JOB_PROGRESS, 1)
        .setBoolean(JOB_ISLOOTED, false)
        .setBoolean(JOB_BEEN_SEEN, true)
        .setBoolean(JOB_IS_ACTIVE, true)
        .setString(JOB_CREATE_DATE, createDate);
  }
  // Dates are numbers, and NaN stands for a date that is missing or can't be read.
  static double readDate(const char* text) {
    return JobData::fromEsObject(entry(DEFEAT_NODE, text))->createDate;
  }
};

// Only phones have the social network that these jobs are about.
TEST_F(JobMessages, AddSocialJobsOnlyOnPhones) {
  // Job 5 is social through its objective in the catalogue; the message itself carries only the
  // id.
  const ServerObject message = ServerObject().setObjects(CHARACTER_JOBS_ACTIVE, {entry(SOCIAL)});
  const auto hasSocialJobOn = [&](int platform) {
    Launch launch;
    launch.platform = platform;
    AppInfo::init(launch);
    return !Jobs::activeJobsFromEsObject(message).empty();
  };

  EXPECT_FALSE(hasSocialJobOn(AppInfo::PLATFORM_LOCAL));
  EXPECT_FALSE(hasSocialJobOn(AppInfo::PLATFORM_STEAM));
  EXPECT_TRUE(hasSocialJobOn(AppInfo::PLATFORM_IOS));
}

TEST_F(JobMessages, MayContainJobsThatCatalogueLacks) {
  // An unknown job is kept, so code that handles active jobs has to cope with a failed lookup.
  const ServerObject message = ServerObject().setObjects(CHARACTER_JOBS_ACTIVE, {entry(UNKNOWN)});

  EXPECT_THAT(Jobs::activeJobsFromEsObject(message), SizeIs(1));
}

TEST_F(JobMessages, ContainLocalDatesWhateverTheirTimeZone) {
  const struct {
    const char *text, *date;
  } rows[] = {{"2016-03-21 14:05:09", "2016-03-21 14:05:09"},
              {"2016-03-21 14:05:09.0", "2016-03-21 14:05:09"},
              {"2016.03.21_14-05-09", "2016-03-21 14:05:09"},
              {"Mon Apr 04 09:30:00 PDT 2016", "2016-04-04 09:30:00"},
              {"Sun May 01 00:00:00 UTC 2016", "2016-05-01 00:00:00"}};

  // The zone in the text is passed over: 09:30 PDT is read as 09:30 local time. Comparing with
  // parseDate() instead of a fixed number lets the test pass in any time zone.
  for (const auto& row : rows) EXPECT_EQ(readDate(row.text), Util::parseDate(row.date)) << row.text;
}

TEST_F(JobMessages, MayContainNoDate) {
  // A day without a time counts as no date, too. The check needs isnan because NaN doesn't equal
  // itself.
  for (const char* text : {"", "soon", "2016-03-21"})
    EXPECT_TRUE(std::isnan(readDate(text))) << text;
}

// The server's message with the reward for a job contains the player's new lists of jobs.
class RewardMessage : public JobMessages {
 protected:
  struct JobLists {
    std::vector<int> completed, active;
  };
  static bool isRewardFor(int job, const JobLists& lists) {
    std::vector<ServerObject> active;
    for (int id : lists.active) active.push_back(entry(id));
    const ServerObject message = ServerObject()
                                     .setIntegers(CHARACTER_JOBS_COMPLETE, lists.completed)
                                     .setObjects(CHARACTER_JOBS_ACTIVE, active);
    // containsRewardFor() returns a function that judges a message, which is called at once here.
    return Jobs::containsRewardFor(job)(message);
  }
};

TEST_F(RewardMessage, IsNotMistakenForRewardOfOtherJob) {
  // Job 7 is still active and not among the completed ones, so the message must belong to another
  // job.
  EXPECT_FALSE(isRewardFor(FIRST_STEP, {.completed = {DEFEAT_NODE}, .active = {FIRST_STEP}}));
}

TEST_F(RewardMessage, CanAssignSameJobAgain) {
  // Being in the completed list decides, even if the job is active again at the same time.
  EXPECT_TRUE(isRewardFor(FIRST_STEP, {.completed = {FIRST_STEP}, .active = {FIRST_STEP}}));
}

TEST_F(RewardMessage, MayOmitCompletedJob) {
  // Job 7 is in neither list. That it is no longer active is enough to show that its reward was
  // given.
  EXPECT_TRUE(isRewardFor(FIRST_STEP, {.completed = {}, .active = {DEFEAT_NODE}}));
}

}  // namespace
