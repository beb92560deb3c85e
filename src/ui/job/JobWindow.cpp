#include "ui/job/JobWindow.h"

#include <algorithm>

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

// Returns the current step of each unfinished questline, then the finished single quests, and then
// the others.
std::vector<Record<JobRef>> listedJobs() {
  std::vector<Record<JobRef>> listed;
  for (const auto& state : player().questlines()) {
    const Record<QuestlineRef> questline = state->questlineRef();
    if (!questline) continue;
    const auto active = questline->getMostRecentActiveJobData(jobs());
    if (state->isLooted && !active) continue;
    const Record<JobRef> step = active ? active->jobRef() : questline->getNextJobRef(jobs());
    listed.push_back(step ? step : questline->getLastJobRef());
  }
  for (const bool complete : {true, false})
    for (const auto& job : jobs().activeJobs())
      if (job->isComplete() == complete && !JobBook::isDaily(job->id) &&
          !JobBook::getQuestLineForJob(job->id))
        listed.push_back(job->jobRef());
  std::erase(listed, nullptr);
  return listed;
}

std::string progressText(int progress, int total) {
  if (total <= 1) return "";
  return progress >= total ? "COMPLETE"
                           : Util::numberFormat(progress) + "/" + Util::numberFormat(total);
}

void closeQuestWindow() {
  if (auto* window = DialogManager::getDialogByClass<RevampedQuestWindow>()) window->remove();
}

}  // namespace

JobWindow::JobWindow()
    : QuestWindowContent("JobWindow", JobNPCTile::SIZE * tileScale, false),
      info_(child<Sprite>("info")),
      descY_(info_.child("descTxt").y()) {
  Util::onClick(info_.child("lootButton"), this, [this] { collect(); });
  Util::onClick(info_.child("gotoButton"), this, [this] { Record<JobRef>(job_)->gotoObjective(); });
  Util::onClick(info_.child("questlineChest"), this, [this] { collectQuestline(); });
  Util::onClick(info_.child("previewChest"), this, [this] {
    DialogManager::showDialog(make<RevampedItemListWindow>("Rewards", questline_->getRewards()));
  });
  hideInfo(!jobs().activeJobs().empty());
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

// Recreates the tiles. Clears the selection, because the selected quest may no longer be available.
void JobWindow::createTiles() {
  const std::vector<Record<JobRef>> listed = listedJobs();
  hideInfo(!listed.empty());
  for (const Ref<JobNPCTile>& old : std::exchange(tiles_, {})) old->remove();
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
  JobNPCTile* tile = getTile(jobID);
  if (!tile) return;
  select(*tile);
  list().scrollTo(int(std::ranges::find(tiles_, tile, &Ref<JobNPCTile>::get) - tiles_.begin()));
}

void JobWindow::select(JobNPCTile& tile) {
  if (selected_) selected_->setGlow(false);
  selected_ = &tile;
  tile.setGlow(true);
  job_ = tile.jobRef();
  questline_ = JobBook::getQuestLineForJob(job_->id());
  showInfo();
  info_.setAlpha(0.3);
  animate(&info_, 0.4, {.alpha = 1});
}

void JobWindow::hideInfo(bool anyJobs) {
  if (selected_) selected_->setGlow(false);
  selected_ = nullptr;
  info_.setVisible(false);
  child("idle").setVisible(true);
  write(*this, "activeTxt", LangBook::lookupString("job", anyJobs ? "job_active" : "job_inactive"))
      .setVisible(true);
}

void JobWindow::showInfo() {
  const std::shared_ptr<JobData> active = jobs().getActiveJob(job_->id());
  const bool chest = !active && questline_ && questline_->isComplete(jobs());
  for (const char* name : {"idle", "activeTxt"}) child(name).setVisible(false);
  info_.setVisible(true);
  Util::adjustColor(&info_, active || chest ? 0 : 0.6);
  showPictures();
  showProgress(active.get());

  for (const char* name : {"questlineChest", "chestTxt"}) info_.child(name).setVisible(chest);
  Util::setGlow(&info_.child("questlineChest"), chest, {.color = 0xFFB030});
  info_.child("rewardsNameTxt").setVisible(bool(active));
  QuestParts::showRewards(info_.child("placeholderReward"),
                          active ? job_->getRewards() : ItemList());
  lootButton().setVisible(active && active->isComplete());
  lootButton().visible() ? Util::addButtonSparkleTo(&lootButton())
                         : Util::removeButtonSparkleFrom(&lootButton());
  gotoButton().setVisible(active && !active->isComplete());
  if (active)
    showActive(*active);
  else if (chest)
    showTexts(questline_->name(), "", "");
  else
    showTexts(BaseRef::BLANK, BaseRef::BLANK, BaseRef::BLANK);

  if (active && !active->beenSeen) markSeen(*active);
  if (HomePageQuestButton* button = HomePageQuestButton::current())
    button->removeTileForJob(job_->id());
}

void JobWindow::markSeen(JobData& job) {
  job.beenSeen = true;
  JobDALC::doSeenJob(job.id);
  if (!job_->startDialog()) return dispatch(event::change);
  DialogPopup::play(job_->startDialog())->once(event::close, this, [this] {
    dispatch(event::change);
  });
}

void JobWindow::showPictures() {
  Util::showPicture(info_.child("placeholderBG"), job_->background());
  Util::showPicture(info_.child("placeholderNPC"), job_->thumbnail());
}

void JobWindow::showProgress(const JobData* active) {
  std::string own, ofQuestline;
  if (questline_) {
    QuestParts::showBar(info_.child("placeholderProgress"),
                        questline_->getPercentageCompletion(jobs()));
    ofQuestline = progressText(questline_->getProgress(jobs()), int(questline_->jobs().size()));
  } else if (active) {
    own = progressText(active->progress, job_->count());
  }
  const auto begun =
      questline_ ? player().getQuestlineDataByQuestlineID(questline_->id()) : nullptr;
  info_.child("placeholderProgress").setVisible(bool(questline_));
  info_.child("previewChest").setVisible(begun && !begun->isLooted);
  write(info_, "questlineTxt", ofQuestline);
  write(info_, "progressTxt", own.empty() ? "" : "Progress: " + own);
  info_.child("descTxt").setY(questline_ || !own.empty() ? descY_
                                                         : info_.child("placeholderDesc").y());
}

void JobWindow::showActive(const JobData& active) {
  std::string desc = job_->desc();
  if (questline_ && job_->count() > 1)
    desc += " (" + std::to_string(active.progress) + "/" + std::to_string(job_->count()) + ")";
  showTexts(questline_ ? questline_->name() : job_->name(), desc,
            Util::parseString(job_->lore(), nullptr, Util::Ground::light));
}

void JobWindow::showTexts(const std::string& name, const std::string& desc,
                          const std::string& lore) {
  write(info_, "nameTxt", name);
  write(info_, "descTxt", desc);
  write(info_, "loreTxt", lore);
}

// Collects the reward. JobPushes handles the reply and shows errors.
void JobWindow::collect() {
  MenuPushes::of<JobPushes>()->delegateNotice(*this, job_->id());
  ask(JobDALC::getLoot(job_->id()), this, &JobWindow::onCollected,
      {.accepts = Jobs::payment(job_->id()), .showError = false, .failed = [this] {
         hideInfo(true);
       }});
}

void JobWindow::onCollected(DALCEvent& reply) {
  MenuScreen* menu = MenuScreen::current();
  if (jobs().completeJobs().empty()) return;
  const Record<JobRef> job = JobBook::lookup(jobs().completeJobs().back());
  if (!job) return;
  const auto window = make<RevampedJobCompleteWindow>(itemsOf(reply.esob));
  if (job->completeDialog())
    window->once(event::close, menu, [job] { DialogPopup::play(job->completeDialog()); });
  DialogManager::showOn(GameContainer::LAYER_CHAT, window);
}

void JobWindow::collectQuestline() {
  const auto collected = [questline = questline_](DALCEvent& reply) {
    creditReward(reply.esob);
    player().setQuestlinesFromEsObject(reply.esob);
    closeQuestWindow();
    DialogManager::showDialog(RevampedItemListWindow::collected(questline->name(), reply.esob));
  };
  ask(JobDALC::getQuestlineLoot(questline_->id()), &player(), collected,
      {.failed = [] { closeQuestWindow(); }});
}
