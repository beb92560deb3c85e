/*
 * Builds three notices about finished jobs: a popup, a banner and a reward window. Each fills
 * itself in its constructor and ends in remove(), which the popup and the window override to add a
 * step of their own. Popup and banner can both lead on to the job's completion dialog, the popup
 * when it is removed and the banner only when it is clicked.
 */
#include "ui/job/JobNotices.h"

#include "model/gameanalytics/GameAnalytics.h"
#include "model/gameanalytics/GameAnalyticsEventIDs.h"
#include "model/job/JobBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Motion.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/game/GameContainer.h"
#include "ui/item/ItemListWindow.h"
#include "ui/job/QuestParts.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Slot.h"

using QuestParts::write;

JobCompletePopup::JobCompletePopup(Record<JobRef> job, const std::optional<ItemList>& given)
    : Celebration("JobCompletePopup"), job_(std::move(job)) {
  write(*this, "titleTxt", JobBook::isDaily(job_->id()) ? "TASK COMPLETE" : "QUEST COMPLETE");
  write(*this, "jobNameText", job_->name());
  write(*this, "jobDescText", job_->desc());
  Util::showPicture(child("placeholderIcon"), job_->thumbnail());

  const auto showItem = [this](const ItemData& item) {
    DialogManager::showItem(
        item.itemRef(),
        {.parent = this, .quantity = item.qty(), .layer = GameContainer::LAYER_WARNINGS});
  };
  // Only a missing `given` falls back to the job's listed rewards; an empty list is used as it is.
  QuestParts::showRewards(child("placeholderReward"), given.value_or(job_->getRewards()),
                          {.centered = true, .onClick = showItem});
  Util::fadeIn(this, 1);
}

void JobCompletePopup::remove() {
  // Without this check, a repeated call would open the story again.
  if (isRemoved()) return;

  const Record<DialogRef> story = job_->completeDialog();
  GameSprite::remove();
  if (story) DialogManager::showOn(GameContainer::LAYER_WARNINGS, make<DialogPopup>(story));
}

QuestCompleteSlideOut::QuestCompleteSlideOut(const Record<JobRef>& job) {
  Art::fill(*this, "QuestCompleteSlideOut");
  mouseChildren = false;
  write(*this, "nameText", job->name());
  const TextField& description = write(*this, "descText", job->desc());
  if (description.lineCount() > 1) {
    DisplayObject& plate = child("plate");
    plate.setHeight(plate.height() + 8);
  }

  slideIn();
  on(event::click, this, [this, job] {
    if (job->completeDialog()) DialogPopup::play(job->completeDialog());
    slideOut();
  });
}

// Shows the banner for a moment. It comes from the left edge of the screen.
void QuestCompleteSlideOut::slideIn() {
  setX(-width());
  animate(this, 0.5, {.x = 0}, {.delay = 0.5});
  // The slide-in ends at 0.5 + 0.5 = 1, so the banner rests until 2 unless a click sends it away
  // sooner.
  Loop::later(2, this, [this] { slideOut(); });
}

void QuestCompleteSlideOut::slideOut() {
  // Ignore further clicks while leaving, as each would play the dialog again.
  mouseEnabled = false;
  // After an early click the slide-in may still be running, and the timer calls this method a
  // second time.
  Tween::stop(this);
  animate(this, 1, {.x = -width()}, {.done = [this] { remove(); }});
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
