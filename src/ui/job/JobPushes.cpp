#include "ui/job/JobPushes.h"

#include <algorithm>

#include "Droskans.h"
#include "dalcs/JobDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/job/JobBook.h"
#include "model/job/Jobs.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/job/JobNotices.h"
#include "ui/menu/GoodNews.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/TransitionScreen.h"
#include "utility/Dates.h"

using namespace EsConstants;

namespace {

using Message = const ServerObject&;

std::shared_ptr<Jobs> readJobs(Message message) {
  return std::make_shared<Jobs>(Jobs::activeJobsFromEsObject(message),
                                Jobs::completeJobsFromEsObject(message));
}

// Sets the questlines first, because setJobs() notifies listeners that read both.
void setJobs(Message message, const std::shared_ptr<Jobs>& jobs) {
  player().setQuestlinesFromEsObject(message);
  player().setJobs(jobs);
}

// Returns the completed jobs that the player's record doesn't contain yet, the most recent one
// first.
std::vector<int> newlyCompletedJobs(Message message) {
  std::vector<int> jobs = Jobs::completeJobsFromEsObject(message);
  const std::size_t known = player().jobs()->completeJobs().size();

  // New jobs are at the end of the list.
  jobs.erase(jobs.begin(), jobs.begin() + std::min(known, jobs.size()));
  std::ranges::reverse(jobs);
  return jobs;
}

// Replaces the jobs, but keeps the record of what the player has done today.
void replaceJobs(Message message) {
  const std::shared_ptr<Jobs> jobs = readJobs(message);
  const std::shared_ptr<Jobs> old = player().jobs();
  jobs->collectedFromTreasury = old->collectedFromTreasury;
  jobs->boughtFromTradingOrTraining = old->boughtFromTradingOrTraining;
  jobs->boughtSummons = old->boughtSummons;
  setJobs(message, jobs);
}

void readJobDate(Message message) {
  if (!message.has(CHARACTER_LAST_DAILY_JOB_UPDATE)) return;
  const std::string date = message.getString(CHARACTER_LAST_DAILY_JOB_UPDATE);
  player().setDailyJobUpdateTime(Util::parseServerDate(date));
}

bool hasJobsToAnnounce() {
  const JobPushes* pushes = MenuPushes::of<JobPushes>();
  return pushes && !pushes->justCompletedJobs.empty();
}

const bool holdsNews = holdNewsWhile(hasJobsToAnnounce);
const bool registered = MenuPushes::add<JobPushes>();

}  // namespace

JobPushes::JobPushes(MenuScreen& menu) : MenuPushes(menu) {
  take<JobDALC>(JobDALCEvent::GET_LOOT, &JobPushes::onJobComplete, errorsToo);
  take<JobDALC>(JobDALCEvent::UPDATE_PROGRESS, &JobPushes::onJobUpdate);
  take<JobDALC>(JobDALCEvent::LOAD_START_JOBS, &JobPushes::onJobStart);
  take<JobDALC>(JobDALCEvent::NEXT_JOB, &JobPushes::onNextJob, errorsToo);
  take<JobDALC>(JobDALCEvent::DAILY_JOB_RESET, &JobPushes::onDailyReset, errorsToo);
  take<JobDALC>(JobDALCEvent::JOB_SLIDEOUT, &JobPushes::onJobSlideOut);
  Droskans::CONTAINER()->on(event::transitionEnd, this, &JobPushes::showCompletedJobs);
  menu.on(MenuScreen::SHOW_POPUPS, this, &JobPushes::showCompletedJobs);
}

void JobPushes::delegateNotice(GameSprite& window, int jobID) {
  announcer_ = &window;
  delegatedJob_ = jobID;
}

void JobPushes::onJobComplete(Message message) {
  if (message.has(ACTION_ERROR)) {
    DialogManager::showErrorCode(errorOf(message));
    return;
  }

  const ItemList items = creditReward(message);
  const std::vector<int> newJobs = newlyCompletedJobs(message);
  replaceJobs(message);
  readJobDate(message);

  // If several jobs were completed at once, it is unknown which items belong to which job. In that
  // case, show the rewards listed for each job.
  const bool isSingleJob = newJobs.size() <= 1;
  std::optional<ItemList> given;
  if (isSingleJob && !items.empty()) given = items;

  for (const int id : newJobs) {
    const Record<JobRef> job = JobBook::lookup(id);
    if (job && !JobBook::isDaily(job->id())) announceJob(job, given);
  }
}

void JobPushes::announceJob(const Record<JobRef>& job, const std::optional<ItemList>& given) {
  // The window in which the player has collected the reward announces it, unless it has closed.
  const bool isAnnouncedByWindow =
      job->id() == delegatedJob_ && announcer_ && !announcer_->isRemoved();
  if (isAnnouncedByWindow) return;

  // Don't cover the end of a battle or the celebration of an improved pet. showCompletedJobs() is
  // called after them.
  const bool waitsForAnimation =
      JobRef::isJobABattle(*job) || JobRef::isJobATrainEquipOrFuse(*job) || menu_.battleScreen();
  if (waitsForAnimation) {
    justCompletedJobs.push_back({job, given});
    return;
  }
  DialogManager::whenUndisturbed(this, [job, given] {
    DialogManager::showOn(GameContainer::LAYER_OVERLAY, make<JobCompletePopup>(job, given));
  });
}

void JobPushes::onJobUpdate(Message message) {
  for (const ServerObject& entry : message.getObjects(JOBS_UPDATED))
    player().jobs()->updateActiveJobProgress(*JobData::fromEsObject(entry));
  player().dispatch(CharacterEvent::JOB_CHANGE);
  readJobDate(message);
}

void JobPushes::onJobStart(Message message) {
  replaceJobs(message);
  readJobDate(message);
}

void JobPushes::onNextJob(Message message) {
  if (!message.has(ACTION_ERROR)) replaceJobs(message);
  readJobDate(message);
}

void JobPushes::onDailyReset(Message message) {
  if (message.has(ACTION_ERROR)) {
    DialogManager::whenUndisturbed(this, [code = errorOf(message)] {
      DialogManager::showErrorCode(code, {.closeApp = true});
    });
  } else {
    // Unlike replaceJobs(), this forgets what the player has done today.
    setJobs(message, readJobs(message));
    readJobDate(message);
  }
  // The task bar updates its countdown even after an error.
  menu_.dispatch(DALCEvent(MenuScreen::DAILY_RESET, message));
}

void JobPushes::onJobSlideOut(Message message) {
  const Record<JobRef> job = JobBook::lookup(message.getInteger(JOB_ID));
  if (!job) return;

  // Don't show the banner as a window, because windows take the keyboard focus and the back key.
  const auto banner = make<QuestCompleteSlideOut>(job);
  menu_.once(event::close, banner.get(), [banner = banner.get()] { banner->remove(); });
  Droskans::CONTAINER()->addToLayer(banner, GameContainer::LAYER_OVERLAY);
}

void JobPushes::showCompletedJobs() {
  if (menu_.battleScreen()) return;  // the transition may have opened a battle

  // Each popup covers the previous one, so show the first job last.
  const std::vector<Paid> jobs = std::exchange(justCompletedJobs, {});
  for (auto paid = jobs.rbegin(); paid != jobs.rend(); ++paid)
    DialogManager::showOn(GameContainer::LAYER_WARNINGS,
                          make<JobCompletePopup>(paid->job, paid->given));
}
