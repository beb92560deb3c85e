// Implements the checks that MenuScreen runs after login, and the actions that other screens can
// start.

#include "Droskans.h"
#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "model/app/AppInfo.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/daily/DailyBook.h"
#include "model/item/ElementalBoostBook.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/utility/SaveState.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/home/RevampedGameRatingWindow.h"
#include "ui/menu/GoodNews.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/TransitionScreen.h"
#include "utility/Dates.h"

using namespace EsConstants;

namespace {

constexpr double IDLE_MILLISECONDS = 300'000;
constexpr double week = 7 * 24 * 60 * 60 * 1000.0;

// Waits until the player is free, because the reward may arrive during a battle or a conversation.
void showDailyReward(MenuScreen& menu, const ItemList& items, const std::function<void()>& closed) {
  whenFree(&menu, [=, &menu] {
    const Ref<GameSprite> window = MenuOpeners::get().dailyRewards(items);
    // Wait a frame, because all windows may be closing at the same time.
    window->once(event::close, &menu, [=, &menu] { Loop::nextFrame(&menu, closed); });
    DialogManager::showDialog(window);
  });
}

}  // namespace

void MenuScreen::onTransitionComplete() {
  checkDailyRewards();
  checkIfRatedGameOnDate();
}

void MenuScreen::checkDailyRewards() {
  if (!player().railManager()->tutorialComplete()) return;
  const Handler proceed(this, &MenuScreen::onDailyReward);
  ask(CharacterDALC::doDailyReward(), this, proceed,
      {.loading = false, .showError = false, .failed = proceed});
}

// Credits the items from the server even if the catalogue has no reward for this day.
void MenuScreen::onDailyReward(DALCEvent& reply) {
  const ServerObject& esob = reply.esob;
  if (esob.has(ACTION_ERROR)) return checkPendingPurchases();
  const int day = esob.getInteger(CHARACTER_DAILY);
  player().setDaily(day);
  player().setDailyOneWeek(esob.getInteger(CHARACTER_DAILY_ONE_WEEK));
  if (!esob.getBoolean(DAILY_REWARD_CLAIMED, false)) return checkPendingPurchases();

  const ItemList items = itemsOf(esob);
  player().addItems(items);
  player().setDailyTime(Util::parseServerDate(esob.getString(CHARACTER_DAILY_TIME)));
  const auto reward =
      player().dailyOneWeek() == 0 ? DailyBook::firstWeekLookup(day) : DailyBook::lookup(day);
  if (!reward) return checkPendingPurchases();
  showDailyReward(*this, items, [this] { checkPendingPurchases(); });
}

void MenuScreen::checkPendingPurchases() {
  whenFree(this, [] { DialogManager::showDialog(MenuOpeners::get().restorePurchases()); });
}

void MenuScreen::checkIfRatedGameOnDate() {
  const double created = player().createTime();
  if (!Util::numDaysPassed(created, 2)) return;
  if (Util::numDaysPassed(created, 7)) {
    const double intoWeek = std::fmod(Util::dateToNumber() - created, week);
    // This condition is almost never true, because both times include milliseconds.
    if (intoWeek == Droskans::SAVE_STATE().checkRated7Days()) return;
    Droskans::SAVE_STATE().setCheckRated7Days(intoWeek);
  }
  checkIfRatedGame();
}

void MenuScreen::checkIfRatedGame() {
  SaveState& saved = Droskans::SAVE_STATE();
  if (!AppInfo::isMobile() || !player().railManager()->tutorialComplete()) return;
  if (saved.checkRated() || saved.rated()) return;
  saved.setCheckRated(true);
  whenFree(this, [] { DialogManager::showDialog(make<RevampedGameRatingWindow>()); });
}

void MenuScreen::checkIdleTimer() {
  if (player().admin()) Timer::every(IDLE_MILLISECONDS, this, [] { GameDALC::doIdle(); });
}

void MenuScreen::doGetCurrentElementalBoosts() {
  ask(CharacterDALC::doGetElementalBoosts(), this,
      [](DALCEvent& reply) {
        player().setElementalBoosts(ElementalBoostData::listFromEsObject(reply.esob));
      },
      {.loading = false, .showError = false});
}

void MenuScreen::createNamePopup() {
  const Ref<GameSprite> window = MenuOpeners::get().nameWindow();
  DialogManager::showDialog(window);
  if (TutorialRail* rail = player().railManager()->getRail(TutorialRailManager::TUTORIAL_RAIL))
    rail->setLastScreen(window);
}

void MenuScreen::doLogout() {
  if (disabled()) return;
  disable();
  DialogManager::clearDialogs();
  ask(CharacterDALC::doLogout(), this,
      [this] {
        Droskans::SAVE_STATE().forgetPlayer();
        leave();
      },
      {.failed = [this] {
        Droskans::PROJECT()->relog = false;
        enable();
      }});
}

void MenuScreen::doRelog() {
  if (disabled()) return;
  disable();
  ask(CharacterDALC::doLogout(), this,
      [this] {
        Droskans::PROJECT()->relog = true;
        ServerPlugin::disconnect();
        leave();
      },
      {.failed = [this] { enable(); }});
}

// Keeps the screen disabled until it closes, because the player is already logged out.
void MenuScreen::leave() {
  const auto wipe = make<TransitionScreen>(this);
  wipe->once(event::toggle, this, [this] {
    DialogManager::clearDialogs();
    remove();
  });
  Droskans::CONTAINER()->addToLayer(wipe, GameContainer::LAYER_TRANSITION);
}
