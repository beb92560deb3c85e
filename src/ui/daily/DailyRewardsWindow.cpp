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

const AtStartup registration([] {
  MenuOpeners::get().dailyRewards = [](const ItemList& items) {
    return make<DailyRewardsWindow>(true, items);
  };
});

std::string dayText(const DailyRef& reward) { return "DAY " + std::to_string(reward.day()); }
std::string qtyText(const ItemData& item) { return "x" + Util::numberFormat(item.qty()); }
bool hasItems(const Record<DailyRef>& reward) { return reward && !reward->items().empty(); }

// Stacks the items diagonally, with the last one on top.
void showItems(Sprite& placeholder, const ItemList& items, bool asIcons) {
  const Rect box = placeholder.bounds();
  const double size = items.size() > 1 ? 0.7 * box.width : box.width;
  const double step = (box.width - size) / std::max<double>(items.size() - 1, 1);
  Point at{box.x + size / 2, box.y + size / 2};
  for (const Ref<ItemData>& item : items) {
    const ItemRef& ref = *item->itemRef();
    placeholder
        .add(make<ImageLoader>(
            asIcons ? ref.icon() : ref.thumbnail(),
            ImageLoader::Options{.width = size, .height = size, .keepRatio = true}))
        .setPosition(at);
    at = {at.x + step, at.y + step};
  }
}

void addToGrid(Sprite& grid, const Ref<Sprite>& tile, int columns, Point pitch) {
  const int cell = grid.count();
  grid.add(tile).setPosition(cell % columns * pitch.x, cell / columns * pitch.y);
}

class DailyRewardsWeekTile : public GameSprite {
 public:
  DailyRewardsWeekTile(const DailyRef& reward, int today) {
    Art::fill(*this, "DailyRewardsWeekTile");
    const ItemData& item = *reward.items().back();
    const bool reached = reward.day() == today;
    child("past").setVisible(reward.day() < today);
    for (const char* name : {"bg", "specialFrame"}) child(name).setVisible(reached);
    write(*this, "dayTxt", dayText(reward));
    TextField& qty = write(*this, "qtyTxt", qtyText(item));
    if (!reached) qty.setTextColor(accent);
    showItems(child<Sprite>("placeholderItem"), reward.items(), false);
    inspectOnClick(*this, item.itemRef());
  }
};

class DailyRewardsWeekTileLarge : public GameSprite {
 public:
  explicit DailyRewardsWeekTileLarge(const Record<ItemRef>& item) {
    Art::fill(*this, "DailyRewardsWeekTileLarge");
    write(*this, "nameTxt", item->name());
    const auto* pet = dynamic_cast<const PetRef*>(item.get());
    if (const auto tier = pet ? pet->getFirstTrainingRef() : nullptr)
      PetFigure::in(child("placeholderItem"), tier->display());
    else
      Util::showPicture(child("placeholderItem"), item->thumbnail());
    inspectOnClick(*this, item);
  }
};

class DailyRewardsPanelWeek : public GameSprite {
 public:
  explicit DailyRewardsPanelWeek(int dayToHighlight) {
    Art::fill(*this, "DailyRewardsPanelWeek");
    for (int day = 1; day < WEEK; ++day)
      if (const Record<DailyRef> reward = DailyBook::firstWeekLookup(day); hasItems(reward))
        addToGrid(child<Sprite>("placeholderDays"),
                  make<DailyRewardsWeekTile>(*reward, dayToHighlight), 3, {140, 150});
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
    showItems(child<Sprite>("placeholderItem"), reward.items(), true);
    inspectOnClick(*this, item.itemRef());
  }
};

// Shows the calendar, with the current or next reward beside it. Dispatches `complete` when the
// next reward is available.
class DailyRewardsPanelMonth : public GameSprite {
 public:
  DailyRewardsPanelMonth(int day, bool isToday) {
    Art::fill(*this, "DailyRewardsPanelMonth");
    for (int each = 1; each <= 31; ++each)
      if (const Record<DailyRef> reward = DailyBook::lookup(each); hasItems(reward))
        addToGrid(child<Sprite>("placeholderCalendar"), make<DailyRewardsMonthTile>(*reward, day),
                  WEEK, {63, 60});
    const Record<DailyRef> shown = DailyBook::lookup(isToday ? day : toInt(day + 1.0));
    showSide(shown ? shown : DailyBook::lookupNextMonth(1));
    setToday(isToday);
  }

  void setToday(bool today) {
    constexpr Color grey = 0x646464;
    write(*this, "rewardsTxt", today ? "TODAY'S REWARD:" : "NEXT REWARD:");
    child("currentClaimBtn").setVisible(today);
    for (const char* name : {"claimLabel", "timerTxt"}) child(name).setVisible(!today);
    if (today) return;
    // Tint the parts of the panel, because hovering changes the colour of the panel itself.
    const Sprite& side = child<Sprite>("side");
    for (int i = 0; i < side.count(); ++i) Util::adjustColor(side.at(i), 0.8, grey);
    const auto timer = make<CountDownTimer>(&child<TextField>("timerTxt"), Util::prettyTimeFormat);
    timer->on(event::complete, this, [this, timer = timer.get()] {
      // Restart the countdown, because the server may not have a new reward yet.
      timer->setCountDown(std::max(Util::secondsToMidnight(), 1));
      dispatch(event::complete);
    });
    // If midnight has already passed, the next reward is available immediately.
    const bool due = Util::utcDay(player().dailyTime()) != Util::utcDay(Util::dateToNumber());
    timer->setCountDown(due ? 1 : std::max(Util::secondsToMidnight(), 1));
  }

 private:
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

BasicWindowOptions options() {
  if (player().dailyOneWeek() == 0)
    return {.backgroundPanelType = BasicWindowConstants::panelBlue, .title = "SIGN IN BONUS"};
  return {.title = Util::getMonthName(DailyBook::month()) + " SIGN IN BONUS"};
}

}  // namespace

DailyRewardsWindow::DailyRewardsWindow(bool isForToday, ItemList rewardItems)
    : BasicWindow(options()), rewardItems_(std::move(rewardItems)) {
  closeBtn().setVisible(!isForToday);
  if (player().dailyOneWeek() == 0)
    showWeek(player().daily(), isForToday);
  else
    showMonth(player().daily(), isForToday);
}

// Requests the next reward, which the main screen shows in a new window.
void DailyRewardsWindow::askForNext() {
  MenuScreen* menu = MenuScreen::current();
  const auto answered = [menu, window = Weak(this)](DALCEvent& reply) {
    if (window && reply.esob.getBoolean(EsConstants::DAILY_REWARD_CLAIMED, false))
      window->closeWindow();
    menu->onDailyReward(reply);
  };
  ask(CharacterDALC::doDailyReward(), menu, answered, {.showError = false, .failed = answered});
}

void DailyRewardsWindow::showWeek(int day, bool isForToday) {
  const Ref<Sprite> strip = Art::create("DailyRewardsClaim");
  DisplayObject& button = strip->child("claimBtn");
  Util::onClick(button, this, &DailyRewardsWindow::claim);
  Util::enableButton(&button, isForToday);
  setBottomContent(strip);
  setContent(make<DailyRewardsPanelWeek>(day));
  if (isForToday) Util::addButtonSparkleTo(&button);
}

void DailyRewardsWindow::showMonth(int day, bool isForToday) {
  const auto panel = make<DailyRewardsPanelMonth>(day, isForToday);
  panel->on(event::complete, this, &DailyRewardsWindow::askForNext);
  Util::onClick(panel->child("currentClaimBtn"), this, [this, panel = panel.get()] {
    panel->setToday(false);
    closeBtn().setVisible(true);
    claim();
  });
  setBottomContent(Art::create("DailyRewardsHint"));
  setContent(panel);
}

void DailyRewardsWindow::claim() {
  if (rewardItems_.empty()) return remove();
  const auto list = make<RevampedItemListWindow>("Rewards", rewardItems_);
  list->once(event::close, this, [this] { remove(); });
  setVisible(false);
  DialogManager::showDialog(list);
}
