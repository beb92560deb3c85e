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
constexpr int NO_GOAL = 0;

// Returns the first reward that needs more than `points`, or nullopt if there is none.
std::optional<EventRewardRef> nextReward(const EventRef& event, int points) {
  if (!event.pointRewards()) return std::nullopt;
  for (const EventRewardRef& reward : event.pointRewards()->rewards())
    if (reward.min > points) return reward;
  return std::nullopt;
}

// Shows an item with its quantity, or nothing if `item` is null.
void showPrize(const Sprite& prize, const Ref<ItemData>& item) {
  const std::string picture = item ? item->itemRef()->thumbnail() : "";
  const std::string quantity = item ? "x" + Util::numberFormat(item->qty()) : "";
  Util::showPicture(prize.child("placeholderReward"), picture);
  Util::setFittedText(prize.child<TextField>("rewardQtyTxt"), quantity);
}

}  // namespace

EventTile::EventTile(Record<EventInfoRef> occurrence, const EventInfoData& standing)
    : occurrence_(std::move(occurrence)),
      event_(EventInfoBook::lookupEvent(occurrence_)),
      standing_(standing) {
  Art::fill(*this, "EventTile");
  showBanner();
  connectButtons();
  MenuScreen::current()->on(BattleEvent::BATTLE_CLOSED, this, &EventTile::onBattleClosed);

  if (dungeon()) showChallenge();
  showEnter();
  showTimes();
  setNextRewards(standing_.points);
}

void EventTile::showBanner() {
  Util::showPicture(child("placeholderEventImage"), occurrence_->banner().getBannerURL());
  Util::setFittedText(child<TextField>("titleTxt"), Util::upperCase(occurrence_->banner().title));
  Util::setFittedText(child<TextField>("nameTxt"), event_->name());
  Util::setFittedText(child<TextField>("descTxt"), description());
}

// Only the cards of dungeons have a challenge, and only the others have a reward to click.
void EventTile::connectButtons() {
  Util::onClick(child("rewardsBtn"), this, &EventTile::showRewards);
  Util::onClick(child("enterBtn"), this, &EventTile::enter);
  Util::onClick(child("challengeBtn"), this, &EventTile::chooseChallenge);
  child("challengeBtn").setVisible(dungeon());

  if (!dungeon()) {
    Util::makeClickable(child<Sprite>("reward"));
    Util::onClick(child("reward"), this, &EventTile::inspectReward);
  }
}

const DailyDungeonEventRef* EventTile::dungeon() const {
  return dynamic_cast<const DailyDungeonEventRef*>(event_.get());
}

int EventTile::challenge() const {
  return dungeon() ? Droskans::SAVE_STATE().getChallengeDifficulty(event_->id()) : 0;
}

std::string EventTile::description() const {
  const bool hasEntered =
      standing_.dataReceived && (standing_.points > 0 || standing_.rank > 0 || standing_.paid);
  const bool isNewToPlayer = EventRef::isPvP(event_->type()) && !hasEntered;
  if (EventRef::shouldDisplayDescription(event_->type()) || isNewToPlayer) return event_->desc();

  return "Win Streak: " + std::to_string(standing_.streak) +
         "\nMultiplier: " + multiplierText(standing_.multiplier) + "x";
}

std::string EventTile::rankText() const {
  if (standing_.rank <= UNRANKED) return "UNRANKED";
  const bool isPercentile = standing_.rank < 0;
  return "RANK:\n" + std::to_string(std::abs(standing_.rank)) + (isPercentile ? "%" : "");
}

void EventTile::showTimes() {
  // Read the clock instead of counting ticks, because the device may have been asleep.
  const double secondsToEnd = occurrence_->getMillisecondsUntilEnd() / 1000;
  child<TextField>("timerTxt").setText(Util::timeFormat(secondsToEnd));

  const double secondsToStart = occurrence_->getMillisecondsUntilStart() / 1000;
  const bool hasStarted = secondsToStart <= 0;
  child("enterBtn").setVisible(hasStarted);
  Sprite& startsIn = child<Sprite>("startsIn");
  startsIn.setVisible(!hasStarted);
  if (!hasStarted) startsIn.child<TextField>("startTxt").setText(Util::timeFormat(secondsToStart));
}

// Shows the fee until the player has paid it.
void EventTile::showEnter() {
  StateButton& button = child<StateButton>("enterBtn");
  const Ref<ItemData> fee = occurrence_->entryFee();
  if (fee && !standing_.paid)
    Util::setButtonCost(button, fee->qty(), fee->itemRef()->icon(), "ENTER");
  else
    Util::setButtonCost(button, 0, "", "ENTER");

  const bool hasUsedAllAttempts = dungeon() && attemptsLeft(standing_.points) == 0;
  if (hasUsedAllAttempts) Util::disableButton(&button);
}

// In a dungeon, the points are the number of attempts that the player has used.
int EventTile::attemptsLeft(int points) const {
  return std::max(dungeon()->maxAttempts() - points, 0);
}

void EventTile::showChallenge() {
  Util::setButtonText(child<StateButton>("challengeBtn"), Util::intToRoman(challenge()));
}

void EventTile::setNextRewards(int points) {
  const std::optional<EventRewardRef> next = nextReward(*event_, points);
  if (dungeon())
    showProgress("ATTEMPTS:", attemptsLeft(points), dungeon()->maxAttempts());
  else if (next)
    showProgress("NEXT REWARD:", points, next->min);
  else
    showProgress("TOTAL POINTS:", points, NO_GOAL);

  // Start again with the first item.
  nextItems_ = next ? next->items : ItemList();
  ticks_ = 0;
  setReward(nextItems_.empty() ? nullptr : nextItems_.front());
}

void EventTile::showProgress(const char* label, int value, int goal) {
  const bool hasGoal = goal > NO_GOAL;
  child<TextField>("nextGoalLabel").setText(label);
  ProgressBar::in(child("placeholderBar"), 0x6CC934, hasGoal ? double(value) / goal : 1);

  std::string progress = Util::numberFormat(value);
  if (hasGoal) progress += "/" + Util::numberFormat(goal);
  Util::setFittedText(child<TextField>("progressTxt"), progress);
}

// Shows an item. If `item` is null, shows the player's rank instead, or nothing in a dungeon.
void EventTile::setReward(const Ref<ItemData>& item) {
  const Sprite& reward = child<Sprite>("reward");
  reward.child("difficultyTxt").setVisible(dungeon());

  const bool showsRank = !item && !dungeon();
  TextField& rankTxt = reward.child<TextField>("maxRewardsTxt");
  rankTxt.setVisible(showsRank);
  if (showsRank) Util::setCenteredHtml(rankTxt, rankText());

  const bool isNew = item != shownItem_;
  if (isNew) fadeTo(item);
}

// Fades out the current item, if any, before the new one appears.
void EventTile::fadeTo(const Ref<ItemData>& item) {
  const bool replacesItem = shownItem_ && item;
  shownItem_ = item;

  Sprite* prize = &child<Sprite>("reward").child<Sprite>("prize");
  const auto fadeIn = [prize, item] {
    showPrize(*prize, item);
    animate(prize, 0.25, {.alpha = 1});
  };
  Tween::stop(prize);
  if (replacesItem)
    animate(prize, 0.5, {.alpha = 0}, {.done = fadeIn});
  else
    fadeIn();
}

void EventTile::inspectReward() {
  if (shownItem_)
    inspect(shownItem_->itemRef());
  else
    showRewards();
}

void EventTile::onTick() {
  if (ended_) return;

  ++ticks_;
  const bool isTimeForNextItem = ticks_ % NEXT_ITEM_SECONDS == 0;
  if (isTimeForNextItem) showNextItem();
  showTimes();

  ended_ = occurrence_->getMillisecondsUntilEnd() <= 0;
  if (ended_) leave();
}

void EventTile::showNextItem() {
  if (nextItems_.empty()) return;
  const std::size_t itemsShown = ticks_ / NEXT_ITEM_SECONDS;
  setReward(nextItems_[itemsShown % nextItems_.size()]);
}

void EventTile::leave() {
  // Cards have no parent until they come into view. They need no animation, but the page has to
  // learn from remove() that the event is over.
  const bool wasShown = parent() != nullptr;
  if (wasShown)
    tweenOut();
  else
    remove();
}

void EventTile::slideFrom(double distance) {
  const double place = x();
  setX(place + distance);
  animate(this, 1, {.x = place});
}

// Updates the player's standing and then calls `then`. Shows errors only if the player waits.
void EventTile::askStats(Waiting waiting, std::function<void(const ServerObject&)> then) {
  const bool playerWaits = waiting == Waiting::VISIBLE;
  ask(EventDALC::doEventStats(occurrence_->type(), occurrence_->id()), this,
      [this, then](DALCEvent& reply) {
        standing_.updateFromEsObject(reply.esob);
        showEnter();
        then(reply.esob);
      },
      {.loading = playerWaits, .showError = playerWaits});
}

void EventTile::showRewards() {
  askStats(Waiting::VISIBLE, [this](const ServerObject& stats) {
    EventDALC::handleShowLeaderboard(occurrence_, EventPlayerInfo::fromStats(stats));
  });
}

void EventTile::enter() {
  // Other windows may send the request to enter the event, so listen for all replies.
  EventDALC::off(EventDALCEvent::EVENT_ENTER, this);
  EventDALC::on(EventDALCEvent::EVENT_ENTER, this, &EventTile::onEntered);
  EventDALC::handleEnter(occurrence_, challenge());
}

void EventTile::onEntered(DALCEvent& reply) {
  const int type = occurrence_->type();
  const bool isForThisEvent = reply.esob.getInteger(EsConstants::EVENT_TYPE, type) == type;
  if (reply.error() || !isForThisEvent) return;
  standing_.paid = true;
  showEnter();
}

void EventTile::chooseChallenge() {
  const auto window = make<DailyDungeonChallengesWindow>(*dungeon());
  window->once(BasicWindow::START_TWEEN, this, &EventTile::showChallenge);
  DialogManager::showDialog(window);
}

void EventTile::onBattleClosed(BattleEvent& event) {
  if (event.params.eventType != event_->type() || event.params.eventID != event_->id()) return;

  child<TextField>("progressTxt").setText("...");  // until the new points have arrived
  askStats(Waiting::HIDDEN, [this](const ServerObject&) { setNextRewards(standing_.points); });
}
