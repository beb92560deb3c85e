#include "ui/shop/RevampedShopTile.h"

#include <algorithm>

#include "Droskans.h"
#include "model/audio/AudioManager.h"
#include "model/bundles/BundleChecker.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
#include "model/item/ItemBook.h"
#include "model/lang/LangBook.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "runtime/display/Motion.h"
#include "ui/assets/ImageLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pet/PetFigure.h"
#include "ui/shop/Price.h"
#include "ui/shop/Prizes.h"
#include "ui/shop/RevampedBundlePopup.h"
#include "ui/shop/RevampedGrabbagPopup.h"
#include "ui/shop/RevampedShopPopup.h"
#include "ui/shop/StopWatchCounter.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

constexpr int NO_REAL_LIMIT = 9000;
constexpr double PRIZE_FADE = 0.75;

int vipLevel() { return player().vipLevel(); }

std::string limitText(const BundleLimitRef& limit, int left) {
  if (left >= NO_REAL_LIMIT || limit.limitType == BundleLimitType::NONE) return "";
  if (left == 0) return "SOLD OUT";
  const std::string count = std::to_string(left);
  switch (limit.limitType) {
    case BundleLimitType::FREEPERDAY:
      return count + (left > 1 ? " FREE BAGS" : " FREE BAG");
    case BundleLimitType::DAYS:
      return "LIMIT " + count + " PER DAY";
    case BundleLimitType::CARDDAYS:
      return "LIMIT " + count + " PER " + std::to_string(limit.repeat) + " DAYS";
    case BundleLimitType::MONTHS:
      return "LIMIT " + count + " PER MONTH";
    default:
      return left == 1 ? "ONE TIME ONLY" : "LIMIT " + count;
  }
}

// Returns a picture in the centre of a box, with the offset and scale from the catalogue.
Ref<DisplayObject> pictureFor(const Rect& box, const std::string& path, Point offset,
                              double scale) {
  const auto picture = make<ImageLoader>(
      path, ImageLoader::Options{.width = box.width * scale, .height = box.height * scale});
  picture->removeLoading();
  picture->setPosition(box.center().x + offset.x, box.center().y + offset.y);
  return picture;
}

}  // namespace

RevampedShopTile::RevampedShopTile(Record<BundleRef> bundle)
    : id(bundle->id), bundle_(std::move(bundle)) {
  Art::fill(*this, "RevampedShopTile");
  box_ = child("frame").bounds(this);
  itemArea_ = child("placeholderItem").bounds();
  name = "bundle" + std::to_string(id);
  Util::makeClickable(*this);
  on(event::click, this, &RevampedShopTile::onClick);
  vip();
}

RevampedShopTile::~RevampedShopTile() = default;

TextField& RevampedShopTile::text(const char* name) const { return child<TextField>(name); }

const std::string& RevampedShopTile::specialText() const { return text("specialTxt").text(); }

void RevampedShopTile::loadAssets() {
  if (std::exchange(loaded_, true)) return;
  Util::setFittedText(text("titleTxt"), bundle_->name);
  Util::setCenteredHtml(text("itemDesc"), bundle_->desc);
  child("newBanner")
      .setVisible(bundle_->canBeNew &&
                  !std::ranges::count(Droskans::SAVE_STATE().getSeenBundles(), bundle_->id));

  Sprite& scene = child<Sprite>("placeholderBackground");
  const Rect area = scene.bounds();
  Util::showIn(scene,
               make<ImageLoader>(bundle_->background,
                                 ImageLoader::Options{.width = area.width, .height = area.height}),
               Fit::none);
  if (ImageLoader* ribbon = Util::showPicture(child("placeholderBanner"), bundle_->bannerSrc))
    ribbon->removeLoading();
  showDisplayItem();

  if (!bundle_->getTopPrizes(vipLevel()).empty()) {
    child("placeholderPrize").setClip(area);
    Timer::every(GENERATE_NEXT_TOP_PRIZE_TIMER * 1000, this, [this] { showNextTopPrize(); });
    showNextTopPrize();
  }

  if (!bundle_->bannerText.empty()) {
    TextField& banner = text("specialTxt");
    banner.setFormat(
        {.font = "Lilita One", .size = 13, .color = 0xFF1E00, .align = TextAlign::center});
    banner.setEffect(std::nullopt);
    banner.setRotation(-2);
    child("bannerBG").setVisible(true);
  }
  showLimit();
  BundleChecker::internalDispatcher().on(event::change, this, &RevampedShopTile::showLimit);
  player().on(CharacterEvent::VIP_LEVEL, this, &RevampedShopTile::showLimit);
}

void RevampedShopTile::showDisplayItem() {
  Sprite& place = child<Sprite>("placeholderItem");
  if (bundle_->displayItemType == 0) {
    place.add(pictureFor(itemArea_, bundle_->icon, bundle_->iconOffset,
                         bundle_->iconScale > 0 ? bundle_->iconScale : 1));
    return;
  }
  const Record<ItemRef> item = ItemBook::lookup(bundle_->displayItemID, bundle_->displayItemType);
  if (!item || item->itemType() == ItemRef::ITEM_TYPE_PET) return;
  Util::showPicture(place, item->thumbnail());
  if (const Ref<ItemData> held = bundle_->getItemDataForDisplayItem())
    Util::setFittedText(text("qtyTxt"), "x" + Util::numberFormat(held->qty()));
}

void RevampedShopTile::showNextTopPrize() {
  Util::removeObject(topPrize_.get());
  const std::vector<ItemLoot> prizes = bundle_->getTopPrizes(vipLevel());
  if (prizes.empty()) return;
  topPrizeIndex_ = (topPrizeIndex_ + 1) % static_cast<int>(prizes.size());
  const ItemLoot& prize = prizes[topPrizeIndex_];
  const ItemRef& item = *prize.itemData->itemRef();
  const Point offset = prize.offsetPoint.value_or(Point{});

  const Record<PetDisplayRef> pet = Prizes::petLook(item);
  Sprite& holder = child<Sprite>(pet ? "placeholderPrize" : "placeholderItem");
  Ref<DisplayObject> shown;
  if (pet) {
    const Point middle = holder.clip()->center();
    shown = make<PetFigure>(*pet);
    shown->setScale(prize.scale);
    shown->setPosition(middle.x + offset.x, middle.y + offset.y);
  } else {
    shown = pictureFor(itemArea_, item.thumbnail(), offset, prize.scale);
  }
  topPrize_ = &holder.add(shown);
  Util::fadeIn(shown, PRIZE_FADE);
  animate(shown, PRIZE_FADE, {.alpha = 0},
          {.delay = GENERATE_NEXT_TOP_PRIZE_TIMER - PRIZE_FADE, .ease = ease::linear});
}

void RevampedShopTile::setPrice(const Price& price) { price.writeOn(text("costTxt")); }

void RevampedShopTile::showLimit() {
  const BundleLimitRef& limit = bundle_->limitRef;
  const int left = bundle_->calculateBuysRemaining();
  const bool usedUp = left == 0 && limit.removableLimit(), plain = bundle_->bannerText.empty();
  stopCountdown();
  if (left == 0 && limit.limitType == BundleLimitType::FREEPERDAY)
    countDownToFreeBag();
  else
    Util::setFittedText(text("specialTxt"), plain ? limitText(limit, left) : bundle_->bannerText);
  if (pictureOnly_) return;
  child("limitBG").setVisible(plain && !specialText().empty());
  child("placeholderBanner").setVisible(!usedUp && limit.limitType != BundleLimitType::NONE);
  setPrice(Price::of(*bundle_));
  // Adjust the children, because hovering changes the colour of the tile itself.
  for (int i = 0; i < count(); ++i) Util::adjustColor(at(i), usedUp ? 0.3 : 0);
  Util::setGlow(
      this,
      bundle_->id == VariableBook::notificationBundleID() && BundleChecker::isFreeBagAvailable(),
      {.inner = true});
}

void RevampedShopTile::countDownToFreeBag() {
  freeBagCountdown_ = make<CountDownTimer>(&text("specialTxt"), [](double seconds) {
    return "Free in: " + Util::prettyTimeFormat(seconds);
  });
  freeBagCountdown_->setCountDownTo(bundle_->nextFreeDate());
}

void RevampedShopTile::stopCountdown() {
  if (const Ref<CountDownTimer> countdown = std::exchange(freeBagCountdown_, nullptr)) {
    countdown->stop();
    countdown->endBonds();
  }
}

void RevampedShopTile::updateInfo() {
  if (isRemoved()) return;
  if (bundle_->soldOut())
    dispatch(event::complete);
  else if (loaded_)
    showLimit();
}

void RevampedShopTile::vip() {
  Ref<ItemData> normal, bonus;
  for (const ItemLoot& loot : bundle_->getItems(0))
    if (loot.itemType() == ItemRef::ITEM_TYPE_CURRENCY) normal = loot.itemData;
  for (const ItemLoot& loot : bundle_->getItems(vipLevel()))
    if (loot.vipLevel > 0 && normal && loot.itemData->is(*normal->itemRef()) &&
        loot.itemData->qty() != normal->qty())
      bonus = loot.itemData;

  for (const char* part : {"vipBadge", "vipText", "vipBG", "normalText", "normalBG"})
    child(part).setVisible(bonus);
  child("itemDesc").setVisible(!bonus);
  for (const char* icon : {"placeholderNormalIcon", "placeholderVipIcon"})
    if (ImageLoader* shown = Util::showPicture(child(icon), bonus ? bonus->itemRef()->icon() : ""))
      shown->setRotation(-15);
  if (!bonus) return;
  text("normalText").setText(Util::numberFormat(normal->qty()));
  Util::setFittedText(text("vipText"), Util::numberFormat(bonus->qty()));
}

void RevampedShopTile::setLimitedOfferTime(double seconds) {
  if (!(seconds > 0)) return;
  stopWatch_ = make<StopWatchCounter>(toInt(seconds));
  Util::showIn(child("placeholderTime"), stopWatch_);
}

int RevampedShopTile::timeRemaining() const { return stopWatch_ ? stopWatch_->timeRemaining() : 0; }

void RevampedShopTile::turnOffToBasicAssets() {
  pictureOnly_ = true;
  stopCountdown();
  Util::setGlow(this, false);
  Util::disableInput(this);
  for (int i = 0; i < count(); ++i) at(i)->setVisible(false);
  for (const char* part :
       {"placeholderBackground", "placeholderPrize", "placeholderItem", "pictureFrame", "qtyTxt"})
    child(part).setVisible(true);
  box_ = child("pictureFrame").bounds(this);
}

void RevampedShopTile::removeEventListeners() {
  off(event::click, this, &RevampedShopTile::onClick);
}

void RevampedShopTile::onClick() {
  AudioManager::playClick();
  if (Price::of(*bundle_).text.empty())
    return DialogManager::showError(LangBook::lookupString("error", "unavailable"));
  if (bundle_->soldOut()) {
    DialogManager::showErrorCode(ErrorCode::BUNDLE_SOLDOUT);
    return;
  }
  openPopup(DialogManager::getDialogByClass<RevampedShopPopup>());
  if (bundle_->canBeNew) Droskans::SAVE_STATE().addSeenBundles(bundle_->id);
}

void RevampedShopTile::openPopup(DisplayObject* parent) {
  if (bundle_->type == BundleType::GRABBAG)
    DialogManager::showDialog(make<RevampedGrabbagPopup>(this), parent);
  else
    DialogManager::showDialog(make<RevampedBundlePopup>(this), parent);
}

void RevampedShopTile::remove() {
  stopCountdown();
  GameSprite::remove();
}
