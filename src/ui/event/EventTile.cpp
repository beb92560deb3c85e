#include "ui/event/EventTile.h"

#include "Droskans.h"
#include "dalcs/EventDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/dailydungeon/DailyDungeonEventBook.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/event/DailyDungeonWindows.h"
#include "ui/item/Inspect.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/ProgressBar.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {
constexpr int NEXT_ITEM_SECONDS = 4;
constexpr int UNRANKED = -101;
}  // namespace

EventTile::EventTile(Record<EventInfoRef> occurrence, const EventInfoData& standing)
    : occurrence_(std::move(occurrence)),
      event_(EventInfoBook::lookupEvent(occurrence_)),
      standing_(standing) {
  Art::fill(*this, "EventTile");
  Util::showPicture(child("placeholderEventImage"), occurrence_->banner().getBannerURL());
  Util::setFittedText(child<TextField>("titleTxt"), Util::upperCase(occurrence_->banner().title));
  Util::setFittedText(child<TextField>("nameTxt"), event_->name());
  TextField& desc = child<TextField>("descTxt");
  Util::setFittedText(desc, description());

  Util::onClick(child("rewardsBtn"), this, &EventTile::showRewards);
  Util::onClick(child("enterBtn"), this, &EventTile::enter);
  Util::onClick(child("challengeBtn"), this, &EventTile::chooseChallenge);
  child("challengeBtn").setVisible(dungeon());
  if (dungeon()) {
    showChallenge();
  } else {
    Util::makeClickable(child<Sprite>("reward"));
    Util::onClick(child("reward"), this,
                  [this] { shownItem_ ? inspect(shownItem_->itemRef()) : showRewards(); });
  }
  MenuScreen::current()->on(BattleEvent::BATTLE_CLOSED, this, &EventTile::onBattleClosed);
  showEnter();
  showTimes();
  setNextRewards(standing_.points);
}

const DailyDungeonEventRef* EventTile::dungeon() const {
  return dynamic_cast<const DailyDungeonEventRef*>(event_.get());
}

int EventTile::challenge() const {
  return dungeon() ? Droskans::SAVE_STATE().getChallengeDifficulty(event_->id()) : 0;
}

std::string EventTile::description() const {
  const bool entered =
      standing_.dataReceived && (standing_.points > 0 || standing_.rank > 0 || standing_.paid);
  if (EventRef::shouldDisplayDescription(event_->type()) ||
      (EventRef::isPvP(event_->type()) && !entered))
    return event_->desc();
  return "Win Streak: " + std::to_string(standing_.streak) +
         "\nMultiplier: " + multiplierText(standing_.multiplier) + "x";
}

std::string EventTile::rankText() const {
  if (standing_.rank <= UNRANKED) return "UNRANKED";
  return "RANK:\n" + std::to_string(std::abs(standing_.rank)) + (standing_.rank < 0 ? "%" : "");
}

// Reads the clock instead of counting ticks, because the device may have been asleep.
void EventTile::showTimes() {
  const double toStart = occurrence_->getMillisecondsUntilStart();
  child<TextField>("timerTxt")
      .setText(Util::timeFormat(occurrence_->getMillisecondsUntilEnd() / 1000));
  child("enterBtn").setVisible(toStart <= 0);
  Sprite& startsIn = child<Sprite>("startsIn");
  startsIn.setVisible(toStart > 0);
  if (toStart > 0) startsIn.child<TextField>("startTxt").setText(Util::timeFormat(toStart / 1000));
}

void EventTile::showEnter() {
  StateButton& button = child<StateButton>("enterBtn");
  const Ref<ItemData> fee = standing_.paid ? nullptr : occurrence_->entryFee();
  Util::setButtonCost(button, fee ? fee->qty() : 0, fee ? fee->itemRef()->icon() : "", "ENTER");
  if (dungeon() && standing_.points >= dungeon()->maxAttempts()) Util::disableButton(&button);
}

void EventTile::showChallenge() {
  Util::setButtonText(child<StateButton>("challengeBtn"), Util::intToRoman(challenge()));
}

void EventTile::setNextRewards(int points) {
  const EventRewards tiers = event_->pointRewards().value_or(EventRewards());
  const auto next = std::ranges::find_if(tiers.rewards(), [=](auto& t) { return t.min > points; });
  const bool hasNext = next != tiers.rewards().end();
  nextItems_ = hasNext ? next->items : ItemList();
  const int goal = dungeon() ? dungeon()->maxAttempts() : hasNext ? next->min : 0;
  const int value = dungeon() ? std::max(goal - points, 0) : points;

  child<TextField>("nextGoalLabel")
      .setText(dungeon()   ? "ATTEMPTS:"
               : goal == 0 ? "TOTAL POINTS:"
                           : "NEXT REWARD:");
  ProgressBar::in(child("placeholderBar"), 0x6CC934, goal > 0 ? double(value) / goal : 1);
  Util::setFittedText(child<TextField>("progressTxt"),
                      Util::numberFormat(value) + (goal > 0 ? "/" + Util::numberFormat(goal) : ""));
  ticks_ = 0;
  setReward(nextItems_.empty() ? nullptr : nextItems_.front());
}

// Shows an item, or the player's rank if `item` is null.
void EventTile::setReward(const Ref<ItemData>& item) {
  const Sprite& reward = child<Sprite>("reward");
  TextField& rank = reward.child<TextField>("maxRewardsTxt");
  rank.setVisible(!item && !dungeon());
  reward.child("difficultyTxt").setVisible(dungeon());
  if (rank.visible()) Util::setCenteredHtml(rank, rankText());
  if (item == shownItem_) return;

  Sprite* prize = &reward.child<Sprite>("prize");
  const auto show = [prize, item] {
    Util::showPicture(prize->child("placeholderReward"), item ? item->itemRef()->thumbnail() : "");
    Util::setFittedText(prize->child<TextField>("rewardQtyTxt"),
                        item ? "x" + Util::numberFormat(item->qty()) : "");
    animate(prize, 0.25, {.alpha = 1});
  };
  Tween::stop(prize);
  if (std::exchange(shownItem_, item) && item)
    animate(prize, 0.5, {.alpha = 0}, {.done = show});
  else
    show();
}

void EventTile::onTick() {
  if (ended_) return;
  if (++ticks_ % NEXT_ITEM_SECONDS == 0 && !nextItems_.empty())
    setReward(nextItems_[ticks_ / NEXT_ITEM_SECONDS % nextItems_.size()]);
  showTimes();
  ended_ = occurrence_->getMillisecondsUntilEnd() <= 0;
  if (ended_) parent() ? tweenOut() : remove();
}

void EventTile::slideFrom(double distance) {
  const double place = x();
  setX(place + distance);
  animate(this, 1, {.x = place});
}

void EventTile::askStats(bool loading, std::function<void(const ServerObject&)> then) {
  ask(EventDALC::doEventStats(occurrence_->type(), occurrence_->id()), this,
      [this, then](DALCEvent& reply) {
        standing_.updateFromEsObject(reply.esob);
        showEnter();
        then(reply.esob);
      },
      {.loading = loading, .showError = loading});
}

void EventTile::showRewards() {
  askStats(true, [this](const ServerObject& stats) {
    EventDALC::handleShowLeaderboard(occurrence_, EventPlayerInfo::fromStats(stats));
  });
}

// Other windows may send the request to enter the event, so listen for all EVENT_ENTER replies.
void EventTile::enter() {
  EventDALC::off(EventDALCEvent::EVENT_ENTER, this);
  EventDALC::on(EventDALCEvent::EVENT_ENTER, this, [this](DALCEvent& reply) {
    const int type = occurrence_->type();
    if (reply.error() || reply.esob.getInteger(EsConstants::EVENT_TYPE, type) != type) return;
    standing_.paid = true;
    showEnter();
  });
  EventDALC::handleEnter(occurrence_, challenge());
}

void EventTile::chooseChallenge() {
  const auto window = make<DailyDungeonChallengesWindow>(*dungeon());
  window->once(BasicWindow::START_TWEEN, this, &EventTile::showChallenge);
  DialogManager::showDialog(window);
}

void EventTile::onBattleClosed(BattleEvent& event) {
  if (event.params.eventType != event_->type() || event.params.eventID != event_->id()) return;
  child<TextField>("progressTxt").setText("...");  // until the new points have arrived
  askStats(false, [this](const ServerObject&) { setNextRewards(standing_.points); });
}
