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
  void onNewStarterPack(Message news);
  void onUpdateBundles(Message news);

  bool countersRefused_ = false;  // the last time that the purchase counters were asked for
};

ShopPushes::ShopPushes(MenuScreen& menu) : MenuPushes(menu) {
  take<CharacterDALC>(CharacterDALCEvent::NEW_STARTERPACK, &ShopPushes::onNewStarterPack);
  take<BundleDALC>(BundleDALCEvent::UPDATE_BUNDLES, &ShopPushes::onUpdateBundles, errorsToo);
  BundleChecker::createInternalTimer();
}

void ShopPushes::onNewStarterPack(Message news) {
  player().starterPacks()->addPack(StarterPackData::fromEsObject(news), true);
}

// BundleChecker takes the counters over. A shop tile that is refused asks again and again; the
// player is told once.
void ShopPushes::onUpdateBundles(Message news) {
  const bool told = std::exchange(countersRefused_, news.has(ACTION_ERROR));
  if (countersRefused_ && !told)
    DialogManager::whenUndisturbed(this,
                                   [code = errorOf(news)] { DialogManager::showErrorCode(code); });
}

const bool entered = MenuPushes::enter<ShopPushes>();
const bool holdsNews = holdNewsWhile(
    [] { return DialogManager::getDialogByClass<RevampedShopItemsRecievedPage>() != nullptr; });

}  // namespace
