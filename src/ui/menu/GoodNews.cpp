#include "ui/menu/GoodNews.h"

#include "runtime/core/Loop.h"
#include "ui/dialog/Celebration.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/game/GameContainer.h"
#include "ui/menu/MenuScreen.h"
#include "ui/shop/RevampedShopItemsRecievedPage.h"

void announce(MenuScreen& menu, const std::function<Ref<GameSprite>()>& makeNews) {
  const bool busy = menu.battleScreen() || !menu.justCompletedJobs().empty() ||
                    DialogManager::getDialogByClass<Celebration>() ||
                    DialogManager::getDialogByClass<DialogPopup>() ||
                    DialogManager::getDialogByClass<RevampedShopItemsRecievedPage>();
  if (busy)
    Loop::nextFrame(&menu, [&menu, makeNews] { announce(menu, makeNews); });
  else
    DialogManager::showDialog(makeNews(), nullptr, false, GameContainer::LAYER_OVERLAY);
}
