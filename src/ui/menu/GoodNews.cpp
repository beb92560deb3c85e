/*
 * Delays news until the player can be interrupted. whenFree() tests isFree() once per frame and
 * then hands the call to DialogManager. Other files add their own conditions through
 * holdNewsWhile().
 */
#include "ui/menu/GoodNews.h"

#include "runtime/core/Loop.h"
#include "ui/dialog/Celebration.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/game/GameContainer.h"
#include "ui/menu/MenuScreen.h"

namespace {

// The functions passed to holdNewsWhile(). Created by the first call, because these calls happen
// before main().
std::vector<bool (*)()>& busyChecks() {
  // Never deleted, so it stays usable while other static objects are destroyed.
  static auto* checks = new std::vector<bool (*)()>;
  return *checks;
}

}  // namespace

// Returns a value so that the call can initialise a variable at file scope.
bool holdNewsWhile(bool (*busy)()) {
  busyChecks().push_back(busy);
  return true;
}

bool isFree(const MenuScreen& menu) {
  if (menu.battleScreen()) return false;
  if (DialogManager::isPlayerBusy() || DialogManager::isLoading()) return false;

  const bool celebrating = DialogManager::getDialogByClass<Celebration>();
  const bool inConversation = DialogManager::getDialogByClass<DialogPopup>();
  if (celebrating || inConversation) return false;

  return std::ranges::none_of(busyChecks(), [](auto isBusy) { return isBusy(); });
}

void whenFree(const Object* owner, const std::function<void()>& call) {
  const MenuScreen* menu = MenuScreen::current();
  if (!menu) return;  // the player has logged out

  if (isFree(*menu))
    DialogManager::whenUndisturbed(owner, call);
  else
    Loop::nextFrame(owner, [owner, call] { whenFree(owner, call); });
}

// The news is created only when it is shown, so it can reflect the state at that moment.
void announce(MenuScreen& menu, const std::function<Ref<GameSprite>()>& makeNews) {
  whenFree(&menu, [makeNews] { DialogManager::showOn(GameContainer::LAYER_OVERLAY, makeNews()); });
}
