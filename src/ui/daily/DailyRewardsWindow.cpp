/*
 * Shows the sign-in rewards as a week of tiles or as a month calendar, depending on
 * player().dailyOneWeek(). The panels look the rewards up in DailyBook and draw them, while the
 * window handles the claim buttons. Claiming opens a list of the items passed to the constructor,
 * and closing that list removes the window. In the month view, a countdown to midnight ends in
 * `complete`, on which the window requests the next reward and hands the reply to the menu screen.
 * The week view has no countdown and sends no request.
 */
#include "ui/daily/DailyRewardsWindow.h"

#include "dalcs/CharacterDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/daily/DailyBook.h"
#include "model/pet/PetRef.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "runtime/core/Numbers.h"
#include "ui/assets/ImageLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/item/Inspect.h"
#include "ui/item/ItemListWindow.h"
#include "ui/job/QuestParts.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/pet/PetFigure.h"
#include "ui/utility/ButtonSparkle.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Slot.h"
#include "utility/Dates.h"
#include "utility/Format.h"

using QuestParts::write;

namespace {

constexpr Color accent = 0x00DCFF;
constexpr int WEEK = 7;

// Windows made through this opener offer today's reward, so they start without a close button and
// with an active claim button.
const AtStartup registration([] {
  MenuOpeners::get().dailyRewards = [](const ItemList& items) {
    constexpr bool isForToday = true;
    return make<DailyRewardsWindow>(isForToday, items);
  };
});

std::string dayText(const DailyRef& reward) { return "DAY " + std::to_string(reward.day()); }
std::string qtyText(const ItemData& item) { return "x" + Util::numberFormat(item.qty()); }
// Covers both a missing reward and one with an empty list. The tiles call back() or front() on the
// list without checking, so test a reward with this before building a tile for it.
bool hasItems(const Record<DailyRef>& reward) { return reward && !reward->items().empty(); }

enum class Picture { ICON, THUMBNAIL };

// Stacks the items diagonally, with the last one on top.
void showItems(Sprite& placeholder, const ItemList& items, Picture kind) {
  // Each picture takes 70% of the box, and the remaining 30% is divided into equal steps. With a
  // width of 100 and three items, the size is 70 and the step 15, so the centres are at 35, 50 and
  // 65 and the last picture ends exactly at 100. A single item fills the box and skips the
  // division by size() - 1, which would be zero. The height is ignored, so the box is treated as a
  // square.
  const Rect box = placeholder.bounds();
  const bool isStack = items.size() > 1;
  const double size = isStack ? 0.7 * box.width : box.width;
  const double step = isStack ? (box.width - size) / (items.size() - 1) : 0;
  Point center{box.x + size / 2, box.y + size / 2};
  for (const Ref<ItemData>& item : items) {
    const ItemRef& record = *item->itemRef();
    const std::string& path = kind == Picture::ICON ? record.icon() : record.thumbnail();
    const auto picture = make<ImageLoader>(
        path, ImageLoader::Options{.width = size, .height = size, .keepRatio = true});
    picture->setPosition(center);
    placeholder.add(picture);
    center = {center.x + step, center.y + step};
  }
}

void addToGrid(Sprite& grid, const Ref<Sprite>& tile, int columns, Point pitch) {
  // The number of children before adding is the index of the new tile, so the grid must hold
  // nothing but tiles. With 3 columns and a pitch of 140 by 150, the fifth tile is cell 4 and
  // lands at x 140, y 150.
  const int cell = grid.count();
  grid.add(tile).setPosition(cell % columns * pitch.x, cell / columns * pitch.y);
}

class DailyRewardsWeekTile : public GameSprite {
 public:
  DailyRewardsWeekTile(const DailyRef& reward, int today) {
    Art::fill(*this, "DailyRewardsWeekTile");
    const ItemData& item = *reward.items().back();  // in front of the others
    // True only on the highlighted day itself. Earlier days show "past" instead.
    const bool reached = reward.day() == today;
    child("past").setVisible(reward.day() < today);
    child("bg").setVisible(reached);
    child("specialFrame").setVisible(reached);
    write(*this, "dayTxt", dayText(reward));
    TextField& quantity = write(*this, "qtyTxt", qtyText(item));
    if (!reached) quantity.setTextColor(accent);
    showItems(child<Sprite>("placeholderItem"), reward.items(), Picture::THUMBNAIL);
    inspectOnClick(*this, item.itemRef());
  }
};

class DailyRewardsWeekTileLarge : public GameSprite {
 public:
  explicit DailyRewardsWeekTileLarge(const Record<ItemRef>& item) {
    Art::fill(*this, "DailyRewardsWeekTileLarge");
    write(*this, "nameTxt", item->name());
    inspectOnClick(*this, item);

    // Show pets as figures, and other items as pictures.
    const auto* pet = dynamic_cast<const PetRef*>(item.get());
    // Null for items that aren't pets and for pets without a first training record. Both fall back
    // to the thumbnail.
    const auto firstLook = pet ? pet->getFirstTrainingRef() : nullptr;
    if (firstLook)
      PetFigure::in(child("placeholderItem"), firstLook->display());
    else
      Util::showPicture(child("placeholderItem"), item->thumbnail());
  }
};

class DailyRewardsPanelWeek : public GameSprite {
 public:
  explicit DailyRewardsPanelWeek(int dayToHighlight) {
    Art::fill(*this, "DailyRewardsPanelWeek");
    constexpr int columns = 3;
    // Days 1 to 6 fill two rows of three. A day without items leaves no gap, because the next tile
    // takes its cell.
    for (int day = 1; day < WEEK; ++day) {
      const Record<DailyRef> reward = DailyBook::firstWeekLookup(day);
      if (!hasItems(reward)) continue;
      const auto tile = make<DailyRewardsWeekTile>(*reward, dayToHighlight);
      addToGrid(child<Sprite>("placeholderDays"), tile, columns, {140, 150});
    }

    // The last day has a large tile of its own.
    const Record<DailyRef> last = DailyBook::firstWeekLookup(WEEK);
    if (!hasItems(last)) return;
    const auto tile = make<DailyRewardsWeekTileLarge>(last->items().front()->itemRef());
    child<Sprite>("placeholderLast").add(tile);
    Util::setGlow(tile, dayToHighlight == WEEK);
  }
};

class DailyRewardsMonthTile : public GameSprite {
 public:
  DailyRewardsMonthTile(const DailyRef& reward, int today) {
    Art::fill(*this, "DailyRewardsMonthTile");
    const ItemData& item = *reward.items().back();
    child("blue").setVisible(reward.day() == today);
    child("past").setVisible(reward.day() < today);
    write(*this, "dayTxt", std::to_string(reward.day()));
    write(*this, "qtyTxt", qtyText(item));
    showItems(child<Sprite>("placeholderItem"), reward.items(), Picture::ICON);
    inspectOnClick(*this, item.itemRef());
  }
};

// Shows the calendar, with the current or next reward beside it. Dispatches `complete` when the
// next reward is available.
class DailyRewardsPanelMonth : public GameSprite {
 public:
  DailyRewardsPanelMonth(int day, bool isToday) {
    Art::fill(*this, "DailyRewardsPanelMonth");
    // Tries the longest possible month; days that the book doesn't have are skipped. Rows of seven
    // count from the first tile, not from a weekday: if no day is skipped, day 9 is cell 8, at x
    // 63 and y 60.
    for (int each = 1; each <= 31; ++each) {
      const Record<DailyRef> reward = DailyBook::lookup(each);
      if (!hasItems(reward)) continue;
      const auto tile = make<DailyRewardsMonthTile>(*reward, day);
      addToGrid(child<Sprite>("placeholderCalendar"), tile, WEEK, {63, 60});
    }

    const int tomorrow = toInt(day + 1.0);  // can't overflow, whatever day the server sends
    // After the last day in the book, the lookup for tomorrow finds nothing, and the first day of
    // next month is shown instead. If that is missing too, showSide() gets null and leaves its
    // texts blank.
    const Record<DailyRef> shown = DailyBook::lookup(isToday ? day : tomorrow);
    showSide(shown ? shown : DailyBook::lookupNextMonth(1));
    if (isToday)
      offerReward();
    else
      countDownToNextReward();
  }

  // Runs either from the constructor, if there is nothing to claim, or after the player has
  // claimed. Each call adds a timer and tints the side again, so call it only once per panel.
  void countDownToNextReward() {
    write(*this, "rewardsTxt", "NEXT REWARD:");
    setCountdownVisible(true);

    // Tint the parts of the panel, because hovering changes the colour of the panel itself.
    constexpr Color grey = 0x646464;
    const Sprite& side = child<Sprite>("side");
    for (int i = 0; i < side.count(); ++i) Util::adjustColor(side.at(i), 0.8, grey);

    const auto timer = make<CountDownTimer>(&child<TextField>("timerTxt"), Util::prettyTimeFormat);
    // The timer owns this listener, so the listener holds a plain pointer. A Ref would keep the
    // timer in memory.
    timer->on(event::complete, this, [this, timer = timer.get()] {
      // Restart the countdown, because the server may not have a new reward yet.
      timer->setCountDown(std::max(Util::secondsToMidnight(), 1));
      dispatch(event::complete);
    });
    // If midnight has already passed, the next reward is available immediately.
    const bool isNewDay = Util::utcDay(player().dailyTime()) != Util::utcDay(Util::dateToNumber());
    // Even on a new day this waits a second instead of dispatching at once: when the constructor
    // calls this method, showMonth() hasn't added its listener yet, and the event would be lost.
    // The minimum of 1 also keeps the countdown from starting at zero at midnight.
    timer->setCountDown(isNewDay ? 1 : std::max(Util::secondsToMidnight(), 1));
  }

 private:
  void offerReward() {
    write(*this, "rewardsTxt", "TODAY'S REWARD:");
    setCountdownVisible(false);
  }

  // Shows either the countdown or the button to claim the reward.
  void setCountdownVisible(bool visible) {
    // The label belongs to the countdown, not to the claim button.
    child("claimLabel").setVisible(visible);
    child("timerTxt").setVisible(visible);
    child("currentClaimBtn").setVisible(!visible);
  }

  void showSide(const Record<DailyRef>& reward) {
    Sprite& side = child<Sprite>("side");
    write(side, "currentDayTxt", reward ? dayText(*reward) : "");
    write(side, "currentQtyTxt", hasItems(reward) ? qtyText(*reward->items().front()) : "");
    if (!hasItems(reward)) return;

    const Record<ItemRef> item = reward->items().front()->itemRef();
    Util::showPicture(side.child("placeholderItem"), item->thumbnail());
    inspectOnClick(side, item);
  }
};

// The window's constructor needs these options before its base class exists, and then tests
// dailyOneWeek() again to choose the content. Keep both conditions the same, or the title won't
// match the panel.
BasicWindowOptions options() {
  if (player().dailyOneWeek() == 0)
    return {.backgroundPanelType = BasicWindowConstants::panelBlue, .title = "SIGN IN BONUS"};
  return {.title = Util::getMonthName(DailyBook::month()) + " SIGN IN BONUS"};
}

}  // namespace

DailyRewardsWindow::DailyRewardsWindow(bool isForToday, ItemList rewardItems)
    : BasicWindow(options()), rewardItems_(std::move(rewardItems)) {
  // Claiming in the month view brings the close button back. The week view leaves it hidden,
  // because showRewards() hides or removes the window anyway.
  closeBtn().setVisible(!isForToday);
  if (player().dailyOneWeek() == 0)
    showWeek(player().daily(), isForToday);
  else
    showMonth(player().daily(), isForToday);
}

// Requests the next reward, which the main screen shows in a new window.
void DailyRewardsWindow::askForNext() {
  MenuScreen* menu = MenuScreen::current();
  // The reply may arrive after this window has gone, so the window is held weakly and checked,
  // while the menu gets the reply in either case. Failures come here too. If the reply has no
  // DAILY_REWARD_CLAIMED value, it counts as no new reward: the window stays open, and its
  // restarted countdown asks again later.
  const auto onAnswer = [menu, window = Weak(this)](DALCEvent& reply) {
    // The server has credited a new reward.
    const bool hasNewReward = reply.esob.getBoolean(EsConstants::DAILY_REWARD_CLAIMED, false);
    if (window && hasNewReward) window->closeWindow();
    menu->onDailyReward(reply);
  };
  // The main screen handles errors, too.
  ask(CharacterDALC::doDailyReward(), menu, onAnswer, {.showError = false, .failed = onAnswer});
}

void DailyRewardsWindow::showWeek(int day, bool isForToday) {
  const Ref<Sprite> strip = Art::create("DailyRewardsClaim");
  DisplayObject& button = strip->child("claimBtn");
  Util::onClick(button, this, &DailyRewardsWindow::showRewards);
  Util::enableButton(&button, isForToday);
  setBottomContent(strip);
  setContent(make<DailyRewardsPanelWeek>(day));
  if (isForToday) Util::addButtonSparkleTo(&button);
}

void DailyRewardsWindow::showMonth(int day, bool isForToday) {
  const auto panel = make<DailyRewardsPanelMonth>(day, isForToday);
  panel->on(event::complete, this, &DailyRewardsWindow::askForNext);
  // showRewards() must come last, because without any items it removes the window at once.
  Util::onClick(panel->child("currentClaimBtn"), this, [this, panel = panel.get()] {
    panel->countDownToNextReward();
    closeBtn().setVisible(true);
    showRewards();
  });
  setBottomContent(Art::create("DailyRewardsHint"));
  setContent(panel);
}

// Lists the rewards, which the player already has.
void DailyRewardsWindow::showRewards() {
  if (rewardItems_.empty()) return remove();

  // Close this window together with the list of rewards.
  const auto list = make<RevampedItemListWindow>("Rewards", rewardItems_);
  list->once(event::close, this, [this] { remove(); });
  // The window is hidden rather than removed, because it still has to react when the list closes.
  // It isn't passed to showDialog() as the parent, since DialogManager would make it visible again
  // at that moment.
  setVisible(false);
  DialogManager::showDialog(list);
}
