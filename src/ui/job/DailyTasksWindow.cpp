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
    const int done = std::min(task.progress, job->count());
    const bool complete = task.isComplete();
    Util::showPicture(child("placeholderIcon"), job->icon());
    Util::setCenteredHtml(child<TextField>("descTxt"), job->desc());
    QuestParts::write(*this, "progressTxt",
                      "PROGRESS: " + std::to_string(done) + "/" + std::to_string(job->count()));
    QuestParts::showBar(child("placeholderBar"), complete ? 1 : double(done) / job->count());
    QuestParts::showRewards(child("placeholderItem"), job->getRewards(), {.centered = true});

    child("ready").setVisible(complete);
    child("claimBtn").setVisible(complete);
    child("goBtn").setVisible(!complete && task.id != JobRef::getCompleteAllTasksJobID());
    if (complete) Util::addButtonSparkleTo(&child("claimBtn"));
    Util::onClick(child("claimBtn"), this, [this, job] {
      // JobPushes handles the reply, even if it is an error.
      ask(JobDALC::getLoot(job->id()), this, [] {},
          {.accepts = Jobs::payment(job->id()), .showError = false});
    });
    Util::onClick(child("goBtn"), this, [job] { job->gotoObjective(); });
  }
};

}  // namespace

DailyTasksWindow::DailyTasksWindow()
    : QuestWindowContent("DailyTasksWindow", DailyTaskTile::HEIGHT) {}

void DailyTasksWindow::setup() {
  player().on(CharacterEvent::JOB_CHANGE, this, &DailyTasksWindow::createTiles);
}

void DailyTasksWindow::createTiles() {
  Jobs::Active tasks = player().jobs()->activeJobs();
  std::erase_if(tasks,
                [](const auto& job) { return !job->jobRef() || !JobBook::isDaily(job->id); });
  std::ranges::sort(tasks, {},
                    [](const auto& job) { return std::pair(!job->isComplete(), job->id); });
  list().renew(int(tasks.size()), [tasks](int i) { return make<DailyTaskTile>(*tasks[i]); });
  list().setVisible(!tasks.empty());
  for (const char* name : {"dailyCompleteBanner", "dailyCompleteTitleTxt", "dailyCompleteMsgTxt"})
    child(name).setVisible(tasks.empty());
}
