#include "ui/job/JobNotices.h"

#include "Droskans.h"
#include "model/character/CurrentPlayer.h"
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
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"

using QuestParts::write;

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
  Art::fill(*this, "QuestCompleteSlideOut");
  const Record<JobRef> record = job.jobRef();
  write(*this, "nameText", record->name());
  write(*this, "descText", record->desc());
  mouseChildren = false;
  setVisible(false);
  endWithReward(record->id());
  Loop::later(0.5, this, [this, record] {
    const auto* told = DialogManager::getDialogByClass<JobCompletePopup>();
    told && told->job() == record ? remove() : seekRoom();
  });
  on(event::click, this, [this, record] {
    if (record->completeDialog()) DialogPopup::play(record->completeDialog());
    slideOut();
  });
}

// One after another: several tasks may end at once.
std::optional<Rect> QuestCompleteSlideOut::settle(const FreeRoom& room) {
  if (Util::getChildByClass<QuestCompleteSlideOut>(parent()) != this) return {};
  // Seen before something came in its way.
  if (timeLeft_ <= STAY - ENOUGH) {
    Loop::nextFrame(this, [this] { remove(); });
    return {};
  }
  constexpr double top = 70;
  const Rect screen = Droskans::BOUNDS();
  auto place = room.find({screen.x, screen.y + top, width(), height()}, screen.bottom(), false);
  for (bool anywhere : {false, true})
    if (!place) place = room.findForSign(width(), height(), anywhere);
  if (!place && MenuScreen::current()->battleScreen()) place = besideResult(room);
  if (place) setPosition(place->x, place->y);
  return place;
}

// A battle's result fills the screen, but beside its stars only the battle's buttons are dimmed.
std::optional<Rect> QuestCompleteSlideOut::besideResult(const FreeRoom& room) const {
  const Rect edge = room.findOnEdge(width(), height());
  return room.harm(edge) <= FreeRoom::HARMLESS ? std::optional(edge) : std::nullopt;
}

// Who has collected the reward needs no more telling.
void QuestCompleteSlideOut::endWithReward(int job) {
  if (!player().jobs()->getActiveJob(job)) return;
  player().on(CharacterEvent::JOB_CHANGE, this, [this, job] {
    if (!player().jobs()->getActiveJob(job)) remove();
  });
}

void QuestCompleteSlideOut::enter() { Util::tweenIn(this, {.dx = way()}); }

void QuestCompleteSlideOut::stay(double milliseconds) {
  timeLeft_ -= milliseconds;
  if (timeLeft_ <= 0) slideOut();
}

void QuestCompleteSlideOut::slideOut() {
  leave();
  Util::tweenOut(this, {.dx = way()});
}

// From the edge, but past nothing that stands before it.
double QuestCompleteSlideOut::way() const { return x() > Droskans::BOUNDS().x ? 0 : -width(); }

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
