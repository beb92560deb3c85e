#include "ui/menu/GoodNews.h"

#include "runtime/core/Loop.h"
#include "ui/dialog/Celebration.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/game/GameContainer.h"
#include "ui/menu/MenuScreen.h"

static std::vector<bool (*)()>& holds() {
  static auto* holds = new std::vector<bool (*)()>;
  return *holds;
}

bool holdNewsWhile(bool (*busy)()) {
  holds().push_back(busy);
  return true;
}

bool isFree(const MenuScreen& menu) {
  return !menu.battleScreen() && !DialogManager::isPlayerBusy() && !DialogManager::isLoading() &&
         !DialogManager::getDialogByClass<Celebration>() &&
         !DialogManager::getDialogByClass<DialogPopup>() &&
         std::ranges::none_of(holds(), [](auto holds) { return holds(); });
}

void whenFree(const Object* owner, const std::function<void()>& call) {
  if (!MenuScreen::current()) return;
  if (isFree(*MenuScreen::current()))
    DialogManager::whenUndisturbed(owner, call);
  else
    Loop::nextFrame(owner, [owner, call] { whenFree(owner, call); });
}

void announce(MenuScreen& menu, const std::function<Ref<GameSprite>()>& makeNews) {
  whenFree(&menu, [makeNews] { DialogManager::showOn(GameContainer::LAYER_OVERLAY, makeNews()); });
}
