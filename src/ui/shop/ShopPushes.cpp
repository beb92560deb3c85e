/*
 * Connects two kinds of server message to the menu: new starter packs go into the player's
 * collection, and failed bundle updates become error dialogs. The constants at the end do their
 * work while they are initialised: one registers the class, the other holds back news while the
 * page of received items is open.
 */
#include "dalcs/BundleDALC.h"
#include "dalcs/CharacterDALC.h"
#include "model/bundles/BundleChecker.h"
#include "model/character/CurrentPlayer.h"
#include "model/starterPack/StarterPacks.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/GoodNews.h"
#include "ui/menu/MenuPushes.h"
#include "ui/shop/RevampedShopItemsRecievedPage.h"

using namespace EsConstants;

namespace {

class ShopPushes : public MenuPushes {
 public:
  explicit ShopPushes(MenuScreen& menu);

 private:
  void onNewStarterPack(Message message);
  void onUpdateBundles(Message message);
};

ShopPushes::ShopPushes(MenuScreen& menu) : MenuPushes(menu) {
  take<CharacterDALC>(CharacterDALCEvent::NEW_STARTERPACK, &ShopPushes::onNewStarterPack);
  take<BundleDALC>(BundleDALCEvent::UPDATE_BUNDLES, &ShopPushes::onUpdateBundles, errorsToo);
  BundleChecker::createInternalTimer();
}

void ShopPushes::onNewStarterPack(Message message) {
  StarterPackData pack = StarterPackData::fromEsObject(message);
  // Mark the pack before handing it over, so that it is already new when the player's collection
  // gets it.
  pack.isNew = true;
  player().starterPacks()->addPack(pack);
}

// Only shows errors, because BundleChecker stores the purchase counters.
void ShopPushes::onUpdateBundles(Message message) {
  if (!message.has(ACTION_ERROR)) return;

  const int code = errorOf(message);
  // The dialog may have to wait, so the callback keeps only the number and not the message.
  DialogManager::whenUndisturbed(this, [code] { DialogManager::showErrorCode(code); });
}

const bool registered = MenuPushes::add<ShopPushes>();
const bool holdsNews = holdNewsWhile(
    [] { return DialogManager::getDialogByClass<RevampedShopItemsRecievedPage>() != nullptr; });

}  // namespace
