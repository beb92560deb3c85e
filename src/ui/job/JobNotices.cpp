#include "ui/job/JobNotices.h"

#include <algorithm>

#include "model/gameanalytics/GameAnalytics.h"
#include "model/gameanalytics/GameAnalyticsEventIDs.h"
#include "model/job/JobBook.h"
#include "model/job/Jobs.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Motion.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/game/GameContainer.h"
#include "ui/item/ItemListWindow.h"
#include "ui/job/QuestParts.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"

using QuestParts::write;

namespace {

// One battle may finish several jobs: each banner takes the first free line.
int takeLine(GameSprite* banner) {
  static auto& lines = *new std::vector<Weak<GameSprite>>;
  auto line = std::ranges::find_if(lines, [](const auto& at) { return !at || at->isRemoved(); });
  if (line == lines.end()) line = lines.emplace(line);
  *line = banner;
  return int(line - lines.begin());
}

}  // namespace

JobCompletePopup::JobCompletePopup(const JobData& job, const std::optional<ItemList>& given)
    : Celebration("JobCompletePopup"), job_(job.jobRef()) {
  write(*this, "titleTxt", JobBook::isDaily(job.id) ? "TASK COMPLETE" : "QUEST COMPLETE");
  write(*this, "jobNameText", job_->name());
  write(*this, "jobDescText", job_->desc());
  Util::showPicture(child("placeholderIcon"), job_->thumbnail());
  const auto look = [this](const ItemData& item) {
    DialogManager::showItem(
        item.itemRef(),
        {.parent = this, .quantity = item.qty(), .layer = GameContainer::LAYER_WARNINGS});
  };
  QuestParts::showRewards(child("placeholderReward"), given.value_or(job_->getRewards()),
                          {.centered = true, .onClick = look});
  Util::fadeIn(this, 1);
}

void JobCompletePopup::remove() {
  if (isRemoved()) return;
  const Record<DialogRef> story = job_->completeDialog();
  GameSprite::remove();
  if (story) DialogManager::showOn(GameContainer::LAYER_WARNINGS, make<DialogPopup>(story));
}

QuestCompleteSlideOut::QuestCompleteSlideOut(const JobData& job) {
  constexpr double top = 110, gap = 4;
  constexpr int lines = 5;  // as many as fit the screen
  Art::fill(*this, "QuestCompleteSlideOut");
  const Record<JobRef> record = job.jobRef();
  write(*this, "nameText", record->name());
  write(*this, "descText", record->desc());
  mouseChildren = false;
  setPosition(-width(), top + takeLine(this) % lines * (height() + gap));
  Util::anchor(this, Util::POSITION_TOP_LEFT);
  animate(this, 0.5, {.x = x() + width()}, {.delay = 0.5});
  Loop::later(2, this, [this] { slideOut(); });
  on(event::click, this, [this, record] {
    if (record->completeDialog()) DialogPopup::play(record->completeDialog());
    slideOut();
  });
}

void QuestCompleteSlideOut::slideOut() {
  if (!std::exchange(mouseEnabled, false)) return;
  Tween::stop(this);
  animate(this, 1, {.x = x() - width()}, {.ease = ease::backIn, .done = [this] { remove(); }});
}

RevampedJobCompleteWindow::RevampedJobCompleteWindow(const ItemList& given)
    : BasicWindow({.title = "Job Complete"}) {
  const Ref<Sprite> content = Art::create("JobCompleteContent");
  DisplayObject& place = content->child("placeholderList");
  Util::showNew<RevampedItemListPanel>(place, given, place.height())
      .setTilesCustomParentClass<RevampedJobCompleteWindow>();
  setContent(content);
}

void RevampedJobCompleteWindow::remove() {
  BasicWindow::remove();
  GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_CLOSE_QUEST_LOOT);
}
