#include "ui/shop/RevampedBundlePopupBase.h"

#include "dalcs/BundleDALC.h"
#include "model/audio/AudioManager.h"
#include "model/bundles/BundleChecker.h"
#include "model/bundles/Bundles.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/item/Amounts.h"
#include "model/item/CurrencyBook.h"
#include "model/lang/Descriptions.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/payment/Purchase.h"
#include "ui/shop/RevampedShopItemsRecievedPage.h"
#include "ui/shop/RevampedShopPage.h"
#include "ui/shop/RevampedShopTile.h"
#include "ui/supersonic/WatchBtn.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

std::optional<ItemList> credit(const BundleRef& bundle, const ServerObject& reply) {
  if (const auto counters = player().bundles()) counters->updateFromEsob(reply);
  BundleChecker::internalDispatcher().dispatch(event::change);
  player().checkVIP(reply);
  std::optional<ItemList> bought = creditPurchase(reply);
  if (bought)
    GameAnalytics::track(GameAnalyticsEventIDs::BUNDLE_PURCHASE,
                         {{"bundleID", bundle.id},
                          {"bundleName", bundle.name},
                          {"cost", bundle.costRef.qty},
                          {"costType", bundle.costRef.currencyRef->name()}});
  return bought;
}

}  // namespace

RevampedBundlePopupBase::RevampedBundlePopupBase(const Ref<RevampedShopTile>& tile,
                                                 const char* symbol, const char* frame)
    : BasicWindow({.backgroundPanelType = frame, .title = tile->bundleRef()->name}),
      tile_(tile),
      bundle_(tile->bundleRef()),
      picture_(make<RevampedShopTile>(bundle_)) {
  setContent(Art::create(symbol));
  picture_->name = "sideContent";
  picture_->loadAssets();
  picture_->turnOffToBasicAssets();
  Util::showIn(content().child("placeholderTile"), picture_);
  BundleChecker::internalDispatcher().on(event::change, this, [this] { updateContent(); });
  player().on(CharacterEvent::VIP_LEVEL, this, [this] { updateContent(); });
}

RevampedBundlePopupBase::~RevampedBundlePopupBase() = default;

const std::string& RevampedBundlePopupBase::specialText() const { return picture_->specialText(); }

std::vector<ItemLoot> RevampedBundlePopupBase::shownContents() const {
  std::vector<ItemLoot> entries = bundle_->getItems(player().vipLevel());
  std::erase_if(entries, [](const ItemLoot& entry) { return !entry.showInShop; });
  return entries;
}

bool RevampedBundlePopupBase::addWatchButton() {
  const Ref<WatchBtn> button = WatchBtn::forBundle(bundle_->id);
  if (button)
    Util::showIn(content().child("placeholderWatch"), button, Fit::shrink);
  else
    content().child("placeholderWatch").detach();
  return button;
}

void RevampedBundlePopupBase::buyItem(int qty) {
  const BundleCostRef& cost = bundle_->costRef;
  if (qty <= 0) return DialogManager::showError(LangBook::lookupString("error", "bad_qty"));
  if (cost.isMoney) return buyForMoney();
  if (!cost.currencyRef)
    return DialogManager::showError(LangBook::lookupString("error", "unavailable"));

  const double total = static_cast<double>(cost.qty) * bundle_->paidBuys(qty);
  if (total <= 0 || cost.currencyRef->id() == CurrencyRef::CURRENCY_GOLD)
    return buyForCurrency(qty);
  DialogManager::ask(LangBook::lookupString("general", "confirm"),
                     LangBook::lookupString("shop", "purchase_confirm_msg",
                                            Util::parseString(sayAmount(bundle_->name, qty)),
                                            Util::numberFormat(total), cost.currencyRef->name()),
                     this, [this, qty] { buyForCurrency(qty); });
}

void RevampedBundlePopupBase::buyForMoney() {
  ask(BundleDALC::doCanBuy(bundle_->id), this, [this](DALCEvent& reply) {
    if (!reply.esob.getBoolean(EsConstants::BUNDLE_RESULT, false)) {
      tile_->updateInfo();
      return DialogManager::showMessage(LangBook::lookupString("general", "error"),
                                        LangBook::lookupString("shop", "purchase_error_msg"));
    }
    Purchase::instance().buyIAP(*bundle_, this, [this](PurchaseEvent& outcome) {
      if (outcome.esob) processBundle(outcome.bought, 1);
    });
  });
}

void RevampedBundlePopupBase::buyForCurrency(int qty) {
  // Shared with `apply`, because the popup may close before the reply arrives.
  const auto bought = std::make_shared<std::optional<ItemList>>();
  ask(BundleDALC::doBuyItem(bundle_->id, qty), this,
      [this, bought, qty] { processBundle(*bought, qty); },
      {.apply = [bundle = bundle_,
                 bought](DALCEvent& reply) { *bought = credit(*bundle, reply.esob); },
       .failed = [this] { updateContent(); }});
}

void RevampedBundlePopupBase::processBundle(const std::optional<ItemList>& bought, int qty) {
  if (bought) {
    if (auto* old = DialogManager::getDialogByClass<RevampedShopItemsRecievedPage>()) old->remove();
    if (!bought->empty())
      reveal(*bought, qty);
    else if (bundle_->limitRef.limitType == BundleLimitType::CARDDAYS)
      DialogManager::showMessage(LangBook::lookupString("general", "purchased"),
                                 LangBook::lookupString("shop", "purchased_msg", bundle_->name));
    RevampedShopPage::dispatchShopSalesChangeEvent();
    AudioManager::playSound(SoundRef::PURCHASE);
  }
  tile_->updateInfo();
  if (!bundle_->soldOut()) return updateContent();
  dispatch(START_TWEEN);  // shows the shop window behind this one again
  remove();
}

void RevampedBundlePopupBase::reveal(const ItemList& items, int qty) {
  using Reveal = RevampedShopItemsRecievedPage;
  const auto again = [popup = Weak(this)](int units) {
    if (popup && !popup->isRemoved()) popup->buyItem(units);
  };
  DialogManager::showDialog(
      make<Reveal>(bundle_, items, qty, Reveal::getChestType(bundle_->crystalType), again, this));
}
