/*
 * Sells a starter pack in a window that closes when its countdown ends. The constructor turns the
 * pack into a bundle, fills the item cards and shows a price, which is either known at once or
 * requested from the store while the buttons are disabled. A purchase first asks the server for
 * permission, then pays in the store, and finally shows the items on a page of their own. The
 * payment can outlast the window, so its last steps hold only a weak reference to it.
 */
#include "ui/starterpack/RevampedStarterPackWindow.h"

#include "dalcs/BundleDALC.h"
#include "model/audio/AudioManager.h"
#include "model/bundles/BundleBook.h"
#include "model/character/CurrentPlayer.h"
#include "model/item/Amounts.h"
#include "model/item/ItemBook.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetRef.h"
#include "model/pet/PetTypeBook.h"
#include "model/starterPack/StarterPacks.h"
#include "runtime/core/Loop.h"
#include "ui/assets/ImageLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/item/Inspect.h"
#include "ui/payment/Purchase.h"
#include "ui/pet/PetFigure.h"
#include "ui/shop/Price.h"
#include "ui/shop/Prizes.h"
#include "ui/shop/RevampedShopItemsRecievedPage.h"
#include "ui/shop/RevampedShopPage.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "ui/vip/VIPBonusPoints.h"

namespace {

// The cards are named "item0" to "item4", and showItem() builds these names from the slot number.
constexpr int SLOTS = 5;
constexpr int LARGE_SLOT = 0;  // the only one with room for a pet's element

// Shows the picture of an item and returns it, or null if the item has none. `record` is null if
// the item isn't in a catalogue.
DisplayObject* showPicture(Sprite& card, const StarterPackItemRef& item, const ItemRef* record) {
  DisplayObject& placeholder = card.child("placeholderItem");
  if (!record) {
    DisplayObject* icon = Util::showPicture(placeholder, item.icon);
    if (icon) icon->setScale(item.iconScale);
    return icon;
  }

  // A pet with a look is drawn as a figure. Other catalogue items use their thumbnail, to which
  // iconScale isn't applied.
  const Record<PetDisplayRef> pet = Prizes::petLook(*record);
  if (!pet) return Util::showPicture(placeholder, record->thumbnail());

  PetFigure& figure = PetFigure::in(placeholder, *pet);
  const double scaleOfPlaceholder = figure.scaleY();
  // Multiplies the scales so that the fit to the placeholder is kept: 0.5 with an iconScale of 1.2
  // gives 0.6.
  figure.setScale(scaleOfPlaceholder * item.iconScale);
  return &figure;
}

}  // namespace

Ref<RevampedStarterPackWindow> RevampedStarterPackWindow::open(const Record<StarterPackRef>& pack) {
  const std::optional<double> end = player().starterPacks()->newestEndDate();
  // The constructor dereferences the pool of the pack, so a pack without one is turned away here.
  // Callers have to check for null, but `pack` itself must not be null.
  if (!end || !pack->starterPack()) return nullptr;
  const auto window = make<RevampedStarterPackWindow>(pack, *end);
  DialogManager::showDialog(window);
  return window;
}

RevampedStarterPackWindow::RevampedStarterPackWindow(const Record<StarterPackRef>& pack,
                                                     double endDate)
    : DrawnWindow("RevampedStarterPackWindow"),
      bundle_(std::make_shared<const BundleRef>(BundleRef::createFromStarterPack(*pack))) {
  Util::disableInput(&child("rays"));
  const StarterPackPoolRef& pool = *pack->starterPack();
  // A pack with seven items shows the first five, and one with three fills slots 0 to 2 only.
  const int count = std::min<int>(SLOTS, pool.items.size());
  for (int slot = 0; slot < count; ++slot) showItem(slot, pool.items[slot]);
  showPrice(pool);

  const auto countdown = make<CountDownTimer>(&child<TextField>("timeTxt"));
  // The handler is attached before the countdown starts, so that it can't miss the end.
  countdown->on(event::complete, this, &RevampedStarterPackWindow::close);
  countdown->setCountDownTo(endDate);

  Util::onClick(child("buyBtn"), this, &RevampedStarterPackWindow::buy);
  Util::tweenIn(this, {.dy = -Util::TWEEN_POSITION_OFFSET});
}

// Needs bundle_, which the constructor sets before its body runs. A listed price is written at
// once, while a quoted one arrives later in onPrice().
void RevampedStarterPackWindow::showPrice(const StarterPackPoolRef& pool) {
  child<VIPBonusPoints>("vipBonus").setBonus(pool.vipExp);
  child<TextField>("oldPriceTxt").setText("$" + decimal(pool.scratchPrice));
  Util::setFittedText(child<TextField>("valueTxt"), decimal(pool.valueMultiplier) + "X VALUE");

  if (Price::isQuoted()) {
    requestPrice();
  } else {
    child("loadingCircle").detach();
    Price::listed(bundle_->costRef).writeOn(child<StateButton>("buyBtn"));
  }
}

// Disables all buttons until the store has sent the price.
void RevampedStarterPackWindow::requestPrice() {
  const Price unknown;
  unknown.writeOn(child<StateButton>("buyBtn"));
  // This includes the close button, so onPrice() must enable that again whatever the answer is.
  Util::disableButtons(this);

  // Wait until the window is open, so that an error message appears in front of it.
  Loop::nextFrame(this, [this] {
    Purchase::instance().getItemDetails({bundle_->costRef.productID}, this,
                                        {this, &RevampedStarterPackWindow::onPrice});
  });
}

void RevampedStarterPackWindow::onPrice(PurchaseEvent& answer) {
  child("loadingCircle").detach();
  Util::enableButton(&child("closeBtn"));

  // A successful answer without items counts as a failure too, which keeps items[0] below within
  // range.
  const bool hasPrice = answer.success && !answer.items.empty();
  if (!hasPrice) {
    // The pack can't be bought without a price, so the other button stays disabled.
    DialogManager::showError(LangBook::lookupString("error", "details_error"));
    return;
  }

  auto& button = child<StateButton>("buyBtn");
  // Only one product was requested, so the first item holds its price.
  const Price quoted{.text = answer.items[0].price};
  quoted.writeOn(button);
  Util::enableButton(&button);
}

// Fills one card. An item without a catalogue record still gets its caption and icon, but no stars
// and no details on click.
void RevampedStarterPackWindow::showItem(int slot, const StarterPackItemRef& item) {
  Sprite& card = child<Sprite>("item" + std::to_string(slot));
  const Record<ItemRef> record = ItemBook::lookup(item.id, item.type);
  const std::string name = record ? sayAmount(*record, item.qty) : item.caption;
  Util::setFittedText(card.child<TextField>("nameTxt"), name);

  // The picture is placed and scaled first, and the item's offset is then added to that position.
  // An x of 10 with an offset of 5 becomes 15.
  DisplayObject* picture = showPicture(card, item, record.get());
  if (picture)
    picture->setPosition(picture->x() + item.iconOffset.x, picture->y() + item.iconOffset.y);
  if (!record) return;

  const auto* pet = dynamic_cast<const PetRef*>(record.get());
  if (slot == LARGE_SLOT && pet && pet->petTypeRef())
    Util::showPicture(card.child("placeholderType"), pet->petTypeRef()->icon());
  Prizes::showStars(card.child("placeholderStars"), *record);
  inspectOnClick(card, record, item.qty, this);
}

// Asks the server whether the player may buy the pack before the store takes the payment.
void RevampedStarterPackWindow::buy() {
  ask(BundleDALC::doCanBuy(bundle_->id), this, [this](DALCEvent& reply) {
    // A reply without a result counts as a refusal.
    const bool allowed = reply.esob.getBoolean(EsConstants::BUNDLE_RESULT, false);
    if (allowed)
      payInStore();
    else
      DialogManager::showMessage(LangBook::lookupString("general", "error"),
                                 LangBook::lookupString("starterpack", "starter_pack_error"));
  });
}

void RevampedStarterPackWindow::payInStore() {
  // Captures a weak reference instead of `this`, because the window may be gone when the outcome
  // arrives. For the same reason reveal() is static.
  const auto onOutcome = [window = Weak(this)](PurchaseEvent& outcome) {
    if (!outcome.bought) return;

    RevampedShopPage::dispatchShopSalesChangeEvent();
    AudioManager::playSound(SoundRef::PURCHASE);
    // An empty list still counts as a purchase, so the shop is refreshed and the sound is played,
    // but no page opens.
    if (!outcome.bought->empty()) reveal(*outcome.bought, window);
  };
  // The window may close during the payment, because the offer can expire. So the player owns the
  // purchase.
  Purchase::instance().buyIAP(*bundle_, Character::current(), onOutcome);
}

// Shows the items that the player has bought. `window` closes together with that page.
void RevampedStarterPackWindow::reveal(const ItemList& items,
                                       const Weak<RevampedStarterPackWindow>& window) {
  const auto page = make<RevampedShopItemsRecievedPage>(items);
  // The page is shown even if the window has gone, and then there is nothing left to close with
  // it.
  if (window && !window->isRemoved())
    page->on(event::close, window.get(), &RevampedStarterPackWindow::close);
  DialogManager::showDialog(page);
}

// The countdown and the page with the bought items can both call this, so a call may come when the
// window is already disabled. Such a call is ignored.
void RevampedStarterPackWindow::close() {
  if (disabled()) return;

  tweenOut();
  dispatch(BasicWindow::START_TWEEN);
}
