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

void announce(MenuScreen& menu, const std::function<Ref<GameSprite>()>& makeNews) {
  const bool busy = menu.battleScreen() || DialogManager::getDialogByClass<Celebration>() ||
                    DialogManager::getDialogByClass<DialogPopup>() ||
                    std::ranges::any_of(holds(), [](auto holds) { return holds(); });
  if (busy)
    Loop::nextFrame(&menu, [&menu, makeNews] { announce(menu, makeNews); });
  else
    DialogManager::showOn(GameContainer::LAYER_OVERLAY, makeNews());
}
