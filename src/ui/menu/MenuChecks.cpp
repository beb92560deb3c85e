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

// Returns true if the catalogue contains a reward for this day.
bool hasDailyReward(int day) {
  const bool inFirstWeek = player().dailyOneWeek() == 0;
  if (inFirstWeek) return DailyBook::firstWeekLookup(day) != nullptr;
  return DailyBook::lookup(day) != nullptr;
}

// Waits until the player is free, because the reward may arrive during a battle or a conversation.
void showDailyReward(MenuScreen& menu, const ItemList& items, const std::function<void()>& closed) {
  whenFree(&menu, [&menu, items, closed] {
    const Ref<GameSprite> window = MenuOpeners::get().dailyRewards(items);
    // Wait a frame, because all windows may be closing at the same time.
    window->once(event::close, &menu, [&menu, closed] { Loop::nextFrame(&menu, closed); });
    DialogManager::showDialog(window);
  });
}

// Credits the daily reward if the player has received one. Returns its items, unless there is
// nothing to show.
std::optional<ItemList> creditDailyReward(const ServerObject& answer) {
  if (answer.has(ACTION_ERROR)) return std::nullopt;

  const int day = answer.getInteger(CHARACTER_DAILY);
  player().setDaily(day);
  player().setDailyOneWeek(answer.getInteger(CHARACTER_DAILY_ONE_WEEK));

  const bool hasNewReward = answer.getBoolean(DAILY_REWARD_CLAIMED, false);
  if (!hasNewReward) return std::nullopt;

  const ItemList items = itemsOf(answer);
  player().addItems(items);
  player().setDailyTime(Util::parseServerDate(answer.getString(CHARACTER_DAILY_TIME)));

  // The window can't show a day that is missing in the catalogue.
  if (!hasDailyReward(day)) return std::nullopt;
  return items;
}

// Asks for a rating, unless the last check was in the same millisecond of the account's week, which
// hardly ever happens.
void askForRatingAfterWeek(MenuScreen& menu) {
  SaveState& saved = Droskans::SAVE_STATE();
  const double accountAge = Util::dateToNumber() - player().createTime();
  const double timeOfWeek = std::fmod(accountAge, week);  // in milliseconds
  if (timeOfWeek == saved.checkRated7Days()) return;

  saved.setCheckRated7Days(timeOfWeek);
  menu.checkIfRatedGame();
}

}  // namespace

void MenuScreen::onTransitionComplete() {
  checkDailyRewards();
  checkIfRatedGameOnDate();
}

void MenuScreen::checkDailyRewards() {
  if (!player().railManager()->tutorialComplete()) return;

  // Errors go to the same function, because it also continues with the next check.
  const Handler onAnswer(this, &MenuScreen::onDailyReward);
  ask(CharacterDALC::doDailyReward(), this, onAnswer,
      {.loading = false, .showError = false, .failed = onAnswer});
}

void MenuScreen::onDailyReward(DALCEvent& reply) {
  const std::optional<ItemList> items = creditDailyReward(reply.esob);
  if (items)
    showDailyReward(*this, *items, [this] { checkPendingPurchases(); });
  else
    checkPendingPurchases();
}

void MenuScreen::checkPendingPurchases() {
  whenFree(this, [] { DialogManager::showDialog(MenuOpeners::get().restorePurchases()); });
}

// Asks for a rating if the account is at least two days old.
void MenuScreen::checkIfRatedGameOnDate() {
  const double created = player().createTime();
  if (Util::numDaysPassed(created, 7))
    askForRatingAfterWeek(*this);
  else if (Util::numDaysPassed(created, 2))
    checkIfRatedGame();
}

// Asks players on phones for a rating, but only once.
void MenuScreen::checkIfRatedGame() {
  SaveState& saved = Droskans::SAVE_STATE();
  if (!AppInfo::isMobile() || !player().railManager()->tutorialComplete()) return;

  const bool wasAsked = saved.checkRated() || saved.rated();
  if (wasAsked) return;

  saved.setCheckRated(true);
  whenFree(this, [] { DialogManager::showDialog(make<RevampedGameRatingWindow>()); });
}

// Keeps the connection of staff members alive while they are idle.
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

  // Let the tutorial continue in this window.
  if (TutorialRail* rail = player().railManager()->getRail(TutorialRailManager::TUTORIAL_RAIL))
    rail->setLastScreen(window);
}

void MenuScreen::doLogout() {
  if (disabled()) return;

  disable();
  DialogManager::clearDialogs();
  const auto onLoggedOut = [this] {
    Droskans::SAVE_STATE().forgetPlayer();
    leave();
  };
  const auto onFailed = [this] {
    // The caller may have set `relog` to log in again after this log-out. Don't do that after the
    // next one.
    Droskans::PROJECT()->relog = false;
    enable();
  };
  ask(CharacterDALC::doLogout(), this, onLoggedOut, {.failed = onFailed});
}

void MenuScreen::doRelog() {
  if (disabled()) return;

  disable();
  const auto onLoggedOut = [this] {
    // Set this before disconnecting. Otherwise, the game reports a lost connection.
    Droskans::PROJECT()->relog = true;
    ServerPlugin::disconnect();
    leave();
  };
  ask(CharacterDALC::doLogout(), this, onLoggedOut, {.failed = [this] { enable(); }});
}

// Removes the main screen while a transition covers it.
void MenuScreen::leave() {
  const auto wipe = make<TransitionScreen>(this);
  wipe->once(event::toggle, this, [this] {
    DialogManager::clearDialogs();
    remove();
  });
  Droskans::CONTAINER()->addToLayer(wipe, GameContainer::LAYER_TRANSITION);
}
