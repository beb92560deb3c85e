/*
 * Lists the player's active daily tasks with their rewards and progress, and lets the player go to
 * a task or claim its reward. Each time the player's jobs change, the list is rebuilt from the
 * current data, so a tile shows the state at the time it was made and never updates itself.
 * Claiming only sends a request; the tile doesn't change its own buttons. If no tasks are left, a
 * banner and two texts take the place of the list.
 */
#include "ui/job/DailyTasksWindow.h"

#include <algorithm>

#include "dalcs/JobDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/job/JobBook.h"
#include "model/job/Jobs.h"
#include "runtime/art/Art.h"
#include "ui/job/QuestParts.h"
#include "ui/utility/ButtonSparkle.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"

namespace {

class DailyTaskTile : public GameSprite {
 public:
  static constexpr double HEIGHT = 68;

  explicit DailyTaskTile(const JobData& task) {
    Art::fill(*this, "DailyTaskTile");
    const Record<JobRef> job = task.jobRef();
    Util::showPicture(child("placeholderIcon"), job->icon());
    Util::setCenteredHtml(child<TextField>("descTxt"), job->desc());
    QuestParts::showRewards(child("placeholderItem"), job->getRewards(), {.centered = true});
    showProgress(task, job->count());
    showButtons(task, job);
  }

 private:
  // Shows a button to go to the task's screen, or to claim the reward.
  void showButtons(const JobData& task, const Record<JobRef>& job) {
    // The task to complete all others has no screen of its own.
    const bool hasScreen = task.id != JobRef::getCompleteAllTasksJobID();
    // At most one of goBtn and claimBtn is visible: the first needs an unfinished task and the
    // second a complete one. An unfinished task without a screen shows neither.
    child("goBtn").setVisible(!task.isComplete() && hasScreen);
    Util::onClick(child("goBtn"), this, [job] { job->gotoObjective(); });

    child("ready").setVisible(task.isComplete());
    child("claimBtn").setVisible(task.isComplete());
    if (task.isComplete()) Util::addButtonSparkleTo(&child("claimBtn"));
    // Only the ID is captured, so the click doesn't depend on `task`, which is a reference that
    // may no longer be valid by then.
    Util::onClick(child("claimBtn"), this, [this, id = job->id()] { claim(id); });
  }

  void showProgress(const JobData& task, int count) {
    // Progress can go past the goal: 9 of 7 is shown as 7/7.
    const int done = std::min(task.progress, count);
    QuestParts::write(*this, "progressTxt",
                      "PROGRESS: " + std::to_string(done) + "/" + std::to_string(count));
    // A complete task has a full bar whatever its count is. Otherwise 3 of 4 gives 0.75; without
    // the conversion to double, the division would give 0.
    const double share = task.isComplete() ? 1 : double(done) / count;
    QuestParts::showBar(child("placeholderBar"), share);
  }

  // JobPushes handles the reply, even if it is an error.
  void claim(int jobID) {
    // Nothing is left to do here on success, so the callback is empty.
    ask(JobDALC::getLoot(jobID), this, [] {},
        {.accepts = Jobs::containsRewardFor(jobID), .showError = false});
  }
};

// Returns the player's daily tasks, first those that are complete.
Jobs::Active dailyTasks() {
  Jobs::Active tasks;
  for (const auto& job : player().jobs()->activeJobs())
    if (job->jobRef() && JobBook::isDaily(job->id)) tasks.push_back(job);

  // The IDs give tasks of equal state a fixed order, which this sort alone doesn't promise. If 5
  // and 9 are complete and 3 isn't, the order is 5, 9, 3.
  std::ranges::sort(tasks, [](const auto& a, const auto& b) {
    if (a->isComplete() != b->isComplete()) return a->isComplete();
    return a->id < b->id;
  });
  return tasks;
}

}  // namespace

DailyTasksWindow::DailyTasksWindow()
    : QuestWindowContent("DailyTasksWindow", DailyTaskTile::HEIGHT) {}

void DailyTasksWindow::setup() {
  player().on(CharacterEvent::JOB_CHANGE, this, &DailyTasksWindow::createTiles);
}

void DailyTasksWindow::createTiles() {
  const Jobs::Active tasks = dailyTasks();
  // The function holds its own copy of the tasks, so it stays valid after this method returns.
  list().renew(int(tasks.size()), [tasks](int i) { return make<DailyTaskTile>(*tasks[i]); });
  list().setVisible(!tasks.empty());

  for (const char* name : {"dailyCompleteBanner", "dailyCompleteTitleTxt", "dailyCompleteMsgTxt"})
    child(name).setVisible(tasks.empty());
}
