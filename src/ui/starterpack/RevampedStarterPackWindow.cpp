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
constexpr int SLOTS = 5;  // the first slot is the large one
}

Ref<RevampedStarterPackWindow> RevampedStarterPackWindow::open(const Record<StarterPackRef>& pack) {
  const std::optional<double> end = player().starterPacks()->newestEndDate();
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
  for (int slot = 0; slot < std::min<int>(SLOTS, pool.items.size()); ++slot)
    showItem(slot, pool.items[slot]);
  showPrice(pool);

  const auto countdown = make<CountDownTimer>(&child<TextField>("timeTxt"));
  countdown->on(event::complete, this, &RevampedStarterPackWindow::close);
  countdown->setCountDownTo(endDate);

  Util::onClick(child("buyBtn"), this, &RevampedStarterPackWindow::buy);
  Util::tweenIn(this, {.dy = -Util::TWEEN_POSITION_OFFSET});
}

void RevampedStarterPackWindow::showPrice(const StarterPackPoolRef& pool) {
  child<VIPBonusPoints>("vipBonus").setBonus(pool.vipExp);
  child<TextField>("oldPriceTxt").setText("$" + decimal(pool.scratchPrice));
  Util::setFittedText(child<TextField>("valueTxt"), decimal(pool.valueMultiplier) + "X VALUE");

  auto& button = child<StateButton>("buyBtn");
  if (!Price::isQuoted()) {
    child("loadingCircle").detach();
    return Price::listed(bundle_->costRef).writeOn(button);
  }
  Price{}.writeOn(button);
  Util::disableButtons(this);
  const auto onDetails = [this, &button](PurchaseEvent& answer) {
    child("loadingCircle").detach();
    Util::enableButton(&child("closeBtn"));
    if (!answer.success || answer.items.empty())
      return DialogManager::showError(LangBook::lookupString("error", "details_error"));
    Price{answer.items[0].price}.writeOn(button);
    Util::enableButton(&button);
  };
  // Wait until the window is open, so that an error message appears in front of it.
  Loop::nextFrame(this, [this, onDetails] {
    Purchase::instance().getItemDetails({bundle_->costRef.productID}, this, onDetails);
  });
}

void RevampedStarterPackWindow::showItem(int slot, const StarterPackItemRef& item) {
  Sprite& card = child<Sprite>("item" + std::to_string(slot));
  Sprite& place = card.child<Sprite>("placeholderItem");
  const Record<ItemRef> record = ItemBook::lookup(item.id, item.type);
  Util::setFittedText(card.child<TextField>("nameTxt"),
                      record ? sayAmount(*record, item.qty) : item.text);

  DisplayObject* shown;
  if (const Record<PetDisplayRef> pet = record ? Prizes::petLook(*record) : nullptr) {
    shown = &PetFigure::in(place, *pet);
    shown->setScale(shown->scaleY() * item.iconScale);
    if (const auto& element = static_cast<const PetRef&>(*record).petTypeRef();
        element && slot == 0)
      Util::showPicture(card.child("placeholderType"), element->icon());
  } else {
    shown = Util::showPicture(place, record ? record->thumbnail() : item.icon);
    if (shown && !record) shown->setScale(item.iconScale);
  }
  if (shown) shown->setPosition(shown->x() + item.iconOffset.x, shown->y() + item.iconOffset.y);
  if (!record) return;

  Prizes::showStars(card.child("placeholderStars"), *record);
  inspectOnClick(card, record, item.qty, this);
}

void RevampedStarterPackWindow::buy() {
  // The window may close during the payment, because the offer can expire.
  const auto onOutcome = [window = Weak(this)](PurchaseEvent& outcome) {
    if (!outcome.bought) return;
    RevampedShopPage::dispatchShopSalesChangeEvent();
    AudioManager::playSound(SoundRef::PURCHASE);
    if (outcome.bought->empty()) return;
    const auto reveal = make<RevampedShopItemsRecievedPage>(nullptr, *outcome.bought, 0);
    if (window && !window->isRemoved())
      reveal->on(event::close, window.get(), &RevampedStarterPackWindow::close);
    DialogManager::showDialog(reveal);
  };
  ask(BundleDALC::doCanBuy(bundle_->id), this, [this, onOutcome](DALCEvent& reply) {
    if (reply.esob.getBoolean(EsConstants::BUNDLE_RESULT, false))
      Purchase::instance().buyIAP(*bundle_, Character::current(), onOutcome);
    else
      DialogManager::showMessage(LangBook::lookupString("general", "error"),
                                 LangBook::lookupString("starterpack", "starter_pack_error"));
  });
}

void RevampedStarterPackWindow::close() {
  if (disabled()) return;
  tweenOut();
  dispatch(BasicWindow::START_TWEEN);
}
