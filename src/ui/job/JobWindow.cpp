#include "ui/job/JobWindow.h"

#include "dalcs/JobDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/job/JobBook.h"
#include "model/job/Jobs.h"
#include "model/lang/Descriptions.h"
#include "model/lang/LangBook.h"
#include "runtime/core/Loop.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/game/GameContainer.h"
#include "ui/item/ItemListWindow.h"
#include "ui/job/HomePageQuestButton.h"
#include "ui/job/JobNPCTile.h"
#include "ui/job/JobNotices.h"
#include "ui/job/JobPushes.h"
#include "ui/job/QuestParts.h"
#include "ui/job/RevampedQuestWindow.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/ButtonSparkle.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

using QuestParts::write;

namespace {

constexpr double tileScale = 1.15;

const Jobs& jobs() { return *player().jobs(); }

// Returns the job that represents a questline in the list: the active one, the next one, or the
// last one if all are completed. Returns null if the questline isn't listed.
Record<JobRef> currentJobOf(const QuestlineData& state) {
  const Record<QuestlineRef> questline = state.questlineRef();
  if (!questline) return nullptr;

  const auto active = questline->getMostRecentActiveJobData(jobs());
  if (state.isLooted && !active) return nullptr;

  const Record<JobRef> current = active ? active->jobRef() : questline->getNextJobRef(jobs());
  return current ? current : questline->getLastJobRef();
}

// Returns the current job of each questline, then the completed single quests, and then the others.
std::vector<Record<JobRef>> listedJobs() {
  std::vector<Record<JobRef>> questlines, completed, others;
  for (const auto& state : player().questlines()) questlines.push_back(currentJobOf(*state));

  for (const auto& job : jobs().activeJobs()) {
    const bool isSingleQuest = !JobBook::isDaily(job->id) && !JobBook::getQuestLineForJob(job->id);
    if (!isSingleQuest) continue;
    auto& group = job->isComplete() ? completed : others;
    group.push_back(job->jobRef());
  }

  std::vector<Record<JobRef>> listed;
  for (const auto& group : {questlines, completed, others})
    for (const Record<JobRef>& job : group)
      if (job) listed.push_back(job);
  return listed;
}

std::string progressText(int progress, int total) {
  if (total <= 1) return "";
  if (progress >= total) return "COMPLETE";
  return Util::numberFormat(progress) + "/" + Util::numberFormat(total);
}

void closeQuestWindow() {
  if (auto* window = DialogManager::getDialogByClass<RevampedQuestWindow>()) window->remove();
}

}  // namespace

JobWindow::JobWindow()
    : QuestWindowContent("JobWindow", JobNPCTile::SIZE * tileScale, ScrollBar::HIDDEN),
      info_(child<Sprite>("info")),
      descY_(info_.child("descTxt").y()) {
  Util::onClick(info_.child("lootButton"), this, [this] { collect(); });
  Util::onClick(info_.child("gotoButton"), this, [this] {
    const Record<JobRef> job = job_;  // keeps the job if this window closes
    job->gotoObjective();
  });
  Util::onClick(info_.child("questlineChest"), this, [this] { collectQuestline(); });
  Util::onClick(info_.child("previewChest"), this, [this] {
    DialogManager::showDialog(make<RevampedItemListWindow>("Rewards", questline_->getRewards()));
  });

  const bool anyJobs = !jobs().activeJobs().empty();
  hideInfo(anyJobs);
}

StateButton& JobWindow::lootButton() const { return info_.child<StateButton>("lootButton"); }
StateButton& JobWindow::gotoButton() const { return info_.child<StateButton>("gotoButton"); }

void JobWindow::setup() {
  player().on(CharacterEvent::JOB_CHANGE, this, &JobWindow::createTiles);
  // Wait a frame, because the caller may select another tile first.
  Loop::nextFrame(this, [this] {
    if (!selected_ && !tiles_.empty()) select(*tiles_.front());
  });
}

void JobWindow::createTiles() {
  const std::vector<Record<JobRef>> listed = listedJobs();
  const bool anyJobs = !listed.empty();
  hideInfo(anyJobs);  // the selected quest may no longer be available

  for (const Ref<JobNPCTile>& old : tiles_) old->remove();
  tiles_.clear();
  for (const Record<JobRef>& job : listed) {
    JobNPCTile& tile = *tiles_.emplace_back(make<JobNPCTile>(job));
    const auto active = jobs().getActiveJob(job->id());
    tile.setScale(tileScale);
    tile.setGlow(active && active->isComplete());
    tile.on(event::change, this, [this, &tile] { select(tile); });
  }
  list().renew(int(tiles_.size()), [tiles = tiles_](int i) { return tiles[i]; });
}

JobNPCTile* JobWindow::getTile(int jobID) const {
  for (const Ref<JobNPCTile>& tile : tiles_)
    if (tile->jobRef()->id() == jobID) return tile;
  return nullptr;
}

void JobWindow::setTile(int jobID) {
  for (int i = 0; i < std::ssize(tiles_); ++i) {
    if (tiles_[i]->jobRef()->id() != jobID) continue;
    select(*tiles_[i]);
    list().scrollTo(i);
    return;
  }
}

void JobWindow::select(JobNPCTile& tile) {
  if (selected_) selected_->setGlow(false);
  selected_ = &tile;
  tile.setGlow(true);

  job_ = tile.jobRef();
  questline_ = JobBook::getQuestLineForJob(job_->id());
  showInfo();
  markSeen();
  info_.setAlpha(0.3);
  animate(&info_, 0.4, {.alpha = 1});
}

void JobWindow::hideInfo(bool anyJobs) {
  if (selected_) selected_->setGlow(false);
  selected_ = nullptr;
  info_.setVisible(false);

  const char* message = anyJobs ? "job_active" : "job_inactive";
  write(*this, "activeTxt", LangBook::lookupString("job", message)).setVisible(true);
  child("idle").setVisible(true);
}

void JobWindow::showInfo() {
  const std::shared_ptr<JobData> active = jobs().getActiveJob(job_->id());
  const bool hasChest = !active && questline_ && questline_->isComplete(jobs());

  child("idle").setVisible(false);
  child("activeTxt").setVisible(false);
  info_.setVisible(true);

  // Grey out the quest if there is nothing to do or to collect.
  const double grey = active || hasChest ? 0 : 0.6;
  Util::adjustColor(&info_, grey);

  Util::showPicture(info_.child("placeholderBG"), job_->background());
  Util::showPicture(info_.child("placeholderNPC"), job_->thumbnail());
  showProgress(active.get());
  showRewards(active.get());
  showChest(hasChest);
  describe(active.get(), hasChest);
}

void JobWindow::describe(const JobData* active, bool hasChest) {
  if (active)
    showActive(*active);
  else if (hasChest)
    showTexts(questline_->name(), "", "");
  else  // the next quest of this questline isn't available yet
    showTexts(BaseRef::BLANK, BaseRef::BLANK, BaseRef::BLANK);
}

// Shows the rewards of an active job, with a button to collect them or to go to the job's screen.
void JobWindow::showRewards(const JobData* active) {
  info_.child("rewardsNameTxt").setVisible(active != nullptr);
  QuestParts::showRewards(info_.child("placeholderReward"),
                          active ? job_->getRewards() : ItemList());

  const bool canCollect = active && active->isComplete();
  lootButton().setVisible(canCollect);
  if (canCollect)
    Util::addButtonSparkleTo(&lootButton());
  else
    Util::removeButtonSparkleFrom(&lootButton());
  gotoButton().setVisible(active && !active->isComplete());
}

// Shows or hides the chest with the rewards of a completed questline.
void JobWindow::showChest(bool shown) {
  constexpr Color orange = 0xFFB030;
  info_.child("questlineChest").setVisible(shown);
  info_.child("chestTxt").setVisible(shown);
  Util::setGlow(&info_.child("questlineChest"), shown, {.color = orange});
}

// Removes the selected job from the new ones, and tells its story if it was new.
void JobWindow::markSeen() {
  const std::shared_ptr<JobData> active = jobs().getActiveJob(job_->id());
  if (active && !active->beenSeen) {
    active->beenSeen = true;
    JobDALC::doSeenJob(active->id);
    tellStory();
  }

  if (HomePageQuestButton* button = HomePageQuestButton::current())
    button->removeTileForJob(job_->id());
}

void JobWindow::tellStory() {
  const auto onStoryClosed = [this] { dispatch(event::change); };
  if (job_->startDialog())
    DialogPopup::play(job_->startDialog())->once(event::close, this, onStoryClosed);
  else
    onStoryClosed();
}

// Shows the progress of the questline, or of the job if it isn't part of a questline.
void JobWindow::showProgress(const JobData* active) {
  std::string jobProgress;
  if (!questline_ && active) jobProgress = progressText(active->progress, job_->count());
  write(info_, "progressTxt", jobProgress.empty() ? "" : "Progress: " + jobProgress);
  showQuestlineProgress();

  // Without any progress, the description moves up.
  const bool hasProgress = questline_ || !jobProgress.empty();
  info_.child("descTxt").setY(hasProgress ? descY_ : info_.child("placeholderDesc").y());
}

void JobWindow::showQuestlineProgress() {
  DisplayObject& bar = info_.child("placeholderProgress");
  if (!questline_) {
    bar.setVisible(false);
    info_.child("previewChest").setVisible(false);
    write(info_, "questlineTxt", "");
    return;
  }

  QuestParts::showBar(bar, questline_->getPercentageCompletion(jobs()));
  bar.setVisible(true);
  const int steps = int(questline_->jobs().size());
  write(info_, "questlineTxt", progressText(questline_->getProgress(jobs()), steps));

  const auto started = player().getQuestlineDataByQuestlineID(questline_->id());
  info_.child("previewChest").setVisible(started && !started->isLooted);
}

void JobWindow::showActive(const JobData& active) {
  const std::string name = questline_ ? questline_->name() : job_->name();
  std::string description = job_->desc();
  // The progress bar belongs to the questline, so add the job's own progress here.
  if (questline_ && job_->count() > 1)
    description +=
        " (" + std::to_string(active.progress) + "/" + std::to_string(job_->count()) + ")";
  const std::string lore = Util::parseString(job_->lore(), nullptr, Util::Ground::light);
  showTexts(name, description, lore);
}

void JobWindow::showTexts(const std::string& name, const std::string& desc,
                          const std::string& lore) {
  write(info_, "nameTxt", name);
  write(info_, "descTxt", desc);
  write(info_, "loreTxt", lore);
}

// Collects the reward. JobPushes credits it and shows errors, but this window announces it.
void JobWindow::collect() {
  MenuPushes::of<JobPushes>()->delegateNotice(*this, job_->id());

  ask(JobDALC::getLoot(job_->id()), this, &JobWindow::onCollected,
      {.accepts = Jobs::containsRewardFor(job_->id()), .showError = false, .failed = [this] {
         hideInfo();
       }});
}

void JobWindow::onCollected(DALCEvent& reply) {
  if (jobs().completeJobs().empty()) return;
  const Record<JobRef> job = JobBook::lookup(jobs().completeJobs().back());
  if (!job) return;

  const auto window = make<RevampedJobCompleteWindow>(itemsOf(reply.esob));
  // The main screen owns this listener, because the quest window may close first.
  if (job->completeDialog()) {
    window->once(event::close, MenuScreen::current(),
                 [job] { DialogPopup::play(job->completeDialog()); });
  }
  DialogManager::showOn(GameContainer::LAYER_CHAT, window);
}

void JobWindow::collectQuestline() {
  const auto onCollected = [questline = questline_](DALCEvent& reply) {
    creditReward(reply.esob);
    player().setQuestlinesFromEsObject(reply.esob);
    closeQuestWindow();
    DialogManager::showDialog(RevampedItemListWindow::collected(questline->name(), reply.esob));
  };
  ask(JobDALC::getQuestlineLoot(questline_->id()), &player(), onCollected,
      {.failed = [] { closeQuestWindow(); }});
}
