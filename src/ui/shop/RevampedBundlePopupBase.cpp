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

// The bundle must cost a currency, not real money.
void trackPurchase(const BundleRef& bundle) {
  GameAnalytics::track(GameAnalyticsEventIDs::BUNDLE_PURCHASE,
                       {{"bundleID", bundle.id},
                        {"bundleName", bundle.name},
                        {"cost", bundle.costRef.qty},
                        {"costType", bundle.costRef.currencyRef->name()}});
}

// Updates the player's record after a purchase for a currency. Returns the bought items, or nullopt
// if the reply doesn't contain a list of items.
std::optional<ItemList> credit(const BundleRef& bundle, const ServerObject& reply) {
  if (const auto counters = player().bundles()) counters->updateFromEsob(reply);
  BundleChecker::internalDispatcher().dispatch(event::change);  // only says that counters changed
  player().checkVIP(reply);

  const std::optional<ItemList> bought = creditPurchase(reply);
  if (bought) trackPurchase(bundle);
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
  showPicture();
  BundleChecker::internalDispatcher().on(event::change, this, [this] { updateContent(); });
  player().on(CharacterEvent::VIP_LEVEL, this, [this] { updateContent(); });
}

RevampedBundlePopupBase::~RevampedBundlePopupBase() = default;

void RevampedBundlePopupBase::showPicture() {
  picture_->name = "sideContent";
  picture_->loadAssets();
  picture_->turnOffToBasicAssets();
  Util::showIn(content().child("placeholderTile"), picture_);
}

const std::string& RevampedBundlePopupBase::specialText() const { return picture_->specialText(); }

std::vector<ItemLoot> RevampedBundlePopupBase::shownContents() const {
  std::vector<ItemLoot> entries = bundle_->getItems(player().vipLevel());
  std::erase_if(entries, [](const ItemLoot& entry) { return !entry.showInShop; });
  return entries;
}

bool RevampedBundlePopupBase::addWatchButton() {
  DisplayObject& placeholder = content().child("placeholderWatch");
  const Ref<WatchBtn> button = WatchBtn::forBundle(bundle_->id);
  if (!button) {
    placeholder.detach();
    return false;
  }

  Util::showIn(placeholder, button, Fit::shrink);
  return true;
}

void RevampedBundlePopupBase::buyItem(int qty) {
  const BundleCostRef& cost = bundle_->costRef;
  if (qty <= 0) return DialogManager::showError(LangBook::lookupString("error", "bad_qty"));
  if (cost.isMoney) return buyOneForMoney();  // the popups don't sell several for real money
  if (!cost.currencyRef)
    return DialogManager::showError(LangBook::lookupString("error", "unavailable"));

  const double total = static_cast<double>(cost.qty) * bundle_->paidBuys(qty);
  const bool needsConfirmation = total > 0 && cost.currencyRef->id() != CurrencyRef::CURRENCY_GOLD;
  if (needsConfirmation)
    confirmPurchase(qty, total);
  else
    buyForCurrency(qty);
}

void RevampedBundlePopupBase::confirmPurchase(int qty, double total) {
  const std::string what = Util::parseString(sayAmount(bundle_->name, qty));
  const std::string question =
      LangBook::lookupString("shop", "purchase_confirm_msg", what, Util::numberFormat(total),
                             bundle_->costRef.currencyRef->name());
  DialogManager::ask(LangBook::lookupString("general", "confirm"), question, this,
                     [this, qty] { buyForCurrency(qty); });
}

// Asks the server whether the player may buy the offer before the store takes the payment.
void RevampedBundlePopupBase::buyOneForMoney() {
  ask(BundleDALC::doCanBuy(bundle_->id), this, [this](DALCEvent& reply) {
    const bool allowed = reply.esob.getBoolean(EsConstants::BUNDLE_RESULT, false);
    if (allowed) return payInStore();

    tile_->updateInfo();
    DialogManager::showMessage(LangBook::lookupString("general", "error"),
                               LangBook::lookupString("shop", "purchase_error_msg"));
  });
}

void RevampedBundlePopupBase::payInStore() {
  Purchase::instance().buyIAP(*bundle_, this, [this](PurchaseEvent& outcome) {
    const bool serverReplied = outcome.esob.has_value();
    if (serverReplied) processBundle(outcome.bought, 1);
  });
}

void RevampedBundlePopupBase::buyForCurrency(int qty) {
  // The player receives the items even if the popup closes before the reply arrives.
  const auto creditItems = [bundle = bundle_, popup = Weak(this)](DALCEvent& reply) {
    const std::optional<ItemList> bought = credit(*bundle, reply.esob);
    if (popup) popup->bought_ = bought;
  };
  const auto showItems = [this, qty] { processBundle(bought_, qty); };

  ask(BundleDALC::doBuyItem(bundle_->id, qty), this, showItems,
      {.apply = creditItems, .failed = [this] { updateContent(); }});
}

// Called when the server has answered a purchase. `bought` is nullopt if it credited nothing.
void RevampedBundlePopupBase::processBundle(const std::optional<ItemList>& bought, int qty) {
  if (bought) {
    showBought(*bought, qty);
    RevampedShopPage::dispatchShopSalesChangeEvent();
    AudioManager::playSound(SoundRef::PURCHASE);
  }
  tile_->updateInfo();

  if (bundle_->soldOut())
    closeAtOnce();
  else
    updateContent();
}

// Closes the popup without an animation.
void RevampedBundlePopupBase::closeAtOnce() {
  // If the Market has opened this popup, it is hidden. This event makes DialogManager show it.
  dispatch(START_TWEEN);
  remove();
}

void RevampedBundlePopupBase::showBought(const ItemList& items, int qty) {
  // The player may have bought again from the page that shows the previous items.
  if (auto* old = DialogManager::getDialogByClass<RevampedShopItemsRecievedPage>()) old->remove();

  const bool isCard = bundle_->limitRef.limitType == BundleLimitType::CARDDAYS;
  if (!items.empty()) {
    reveal(items, qty);
  } else if (isCard) {
    // A card may contain no items to reveal, so only confirm the purchase.
    DialogManager::showMessage(LangBook::lookupString("general", "purchased"),
                               LangBook::lookupString("shop", "purchased_msg", bundle_->name));
  }
}

void RevampedBundlePopupBase::reveal(const ItemList& items, int qty) {
  using Reveal = RevampedShopItemsRecievedPage;
  const auto buyAgain = [popup = Weak(this)](int units) {
    if (popup && !popup->isRemoved()) popup->buyItem(units);
  };
  const PurchasedOffer offer{.bundle = bundle_, .qty = qty, .buyAgain = buyAgain, .popup = this};
  DialogManager::showDialog(make<Reveal>(items, Reveal::getChestType(bundle_->crystalType), offer));
}
