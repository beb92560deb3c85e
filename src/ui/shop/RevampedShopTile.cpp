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

constexpr int NO_REAL_LIMIT = 9000;  // limits from here on aren't worth mentioning
constexpr double PRIZE_FADE = 0.75;  // seconds

// Describes how many more units the player can buy.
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

// Returns the currency that an offer contains for players without a VIP level, or null.
Ref<ItemData> normalCurrency(const BundleRef& bundle) {
  Ref<ItemData> currency;
  for (const ItemLoot& loot : bundle.getItems(0))
    if (loot.itemType() == ItemRef::ITEM_TYPE_CURRENCY) currency = loot.itemData;
  return currency;
}

// Returns what the player's VIP level adds to the offer's normal currency, or null. Exactly the
// normal amount doesn't count as a bonus.
Ref<ItemData> vipCurrency(const BundleRef& bundle, const ItemData& normal) {
  Ref<ItemData> currency;
  for (const ItemLoot& loot : bundle.getItems(player().vipLevel())) {
    const ItemData& item = *loot.itemData;
    const bool isForVIP = loot.vipLevel > 0;
    const bool isBonus = item.is(*normal.itemRef()) && item.qty() != normal.qty();
    if (isForVIP && isBonus) currency = loot.itemData;
  }
  return currency;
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
  vip();  // shows the bonus for the player's VIP level
}

RevampedShopTile::~RevampedShopTile() = default;

TextField& RevampedShopTile::text(const char* name) const { return child<TextField>(name); }

const std::string& RevampedShopTile::specialText() const { return text("specialTxt").text(); }

// Fills in the texts and pictures when the tile is about to be shown, and keeps the limit up to
// date.
void RevampedShopTile::loadAssets() {
  if (loaded_) return;
  loaded_ = true;

  Util::setFittedText(text("titleTxt"), bundle_->name);
  Util::setCenteredHtml(text("itemDesc"), bundle_->desc);
  const std::vector<int> seen = Droskans::SAVE_STATE().getSeenBundles();
  child("newBanner").setVisible(bundle_->canBeNew && !std::ranges::count(seen, bundle_->id));

  showPictures();
  if (!bundle_->bannerText.empty()) styleBannerText();

  showAvailability();
  BundleChecker::internalDispatcher().on(event::change, this, &RevampedShopTile::showAvailability);
  player().on(CharacterEvent::VIP_LEVEL, this, &RevampedShopTile::showAvailability);
}

void RevampedShopTile::showPictures() {
  const Rect area = child("placeholderBackground").bounds();  // before the picture is added to it
  showBackground(area);
  if (ImageLoader* ribbon = Util::showPicture(child("placeholderBanner"), bundle_->bannerSrc))
    ribbon->removeLoading();
  showDisplayItem();

  const bool hasTopPrizes = !bundle_->getTopPrizes(player().vipLevel()).empty();
  if (hasTopPrizes) startTopPrizes(area);
}

void RevampedShopTile::showBackground(const Rect& area) {
  const ImageLoader::Options size{.width = area.width, .height = area.height};
  Util::showIn(child("placeholderBackground"), make<ImageLoader>(bundle_->background, size),
               Fit::none);
}

// Shows the top prizes in turn, cropped to `area`.
void RevampedShopTile::startTopPrizes(const Rect& area) {
  child("placeholderPrize").setClip(area);
  Timer::every(GENERATE_NEXT_TOP_PRIZE_TIMER * 1000, this, [this] { showNextTopPrize(); });
  showNextTopPrize();
}

// Makes the special text look like handwriting on a banner.
void RevampedShopTile::styleBannerText() {
  TextField& banner = text("specialTxt");
  banner.setFormat(
      {.font = "Lilita One", .size = 13, .color = 0xFF1E00, .align = TextAlign::center});
  banner.setEffect(std::nullopt);
  banner.setRotation(-2);
  child("bannerBG").setVisible(true);
}

// Shows the item chosen by the catalogue, or the offer's own icon.
void RevampedShopTile::showDisplayItem() {
  const bool hasItem = bundle_->displayItemType != 0;
  if (!hasItem) {
    showOwnIcon();
    return;
  }

  const Record<ItemRef> item = ItemBook::lookup(bundle_->displayItemID, bundle_->displayItemType);
  if (!item || item->itemType() == ItemRef::ITEM_TYPE_PET) return;  // pets appear as top prizes

  Util::showPicture(child("placeholderItem"), item->thumbnail());
  if (const Ref<ItemData> held = bundle_->getItemDataForDisplayItem())
    Util::setFittedText(text("qtyTxt"), "x" + Util::numberFormat(held->qty()));
}

void RevampedShopTile::showOwnIcon() {
  const double scale = bundle_->iconScale > 0 ? bundle_->iconScale : 1;
  child<Sprite>("placeholderItem")
      .add(pictureFor(itemArea_, bundle_->icon, bundle_->iconOffset, scale));
}

// Replaces the top prize on display with the next one, which fades in and out again.
void RevampedShopTile::showNextTopPrize() {
  Util::removeObject(topPrize_.get());
  const std::vector<ItemLoot> prizes = bundle_->getTopPrizes(player().vipLevel());
  if (prizes.empty()) return;

  topPrizeIndex_ = (topPrizeIndex_ + 1) % static_cast<int>(prizes.size());
  const Ref<DisplayObject> prize = addTopPrize(prizes[topPrizeIndex_]);
  topPrize_ = prize;

  Util::fadeIn(prize, PRIZE_FADE);
  animate(prize, PRIZE_FADE, {.alpha = 0},
          {.delay = GENERATE_NEXT_TOP_PRIZE_TIMER - PRIZE_FADE, .ease = ease::linear});
}

// Shows a prize as a figure if it is a pet, or as a picture otherwise. Returns that object.
Ref<DisplayObject> RevampedShopTile::addTopPrize(const ItemLoot& prize) {
  const ItemRef& item = *prize.itemData->itemRef();
  const Point offset = prize.offsetPoint.value_or(Point{});
  const Record<PetDisplayRef> pet = Prizes::petLook(item);
  if (!pet) {
    const Ref<DisplayObject> picture = pictureFor(itemArea_, item.thumbnail(), offset, prize.scale);
    child<Sprite>("placeholderItem").add(picture);
    return picture;
  }

  Sprite& holder = child<Sprite>("placeholderPrize");
  const Point middle = holder.clip()->center();
  const auto figure = make<PetFigure>(*pet);
  figure->setScale(prize.scale);
  figure->setPosition(middle.x + offset.x, middle.y + offset.y);
  holder.add(figure);
  return figure;
}

void RevampedShopTile::setPrice(const Price& price) { price.writeOn(text("costTxt")); }

// Updates everything that depends on how often the player has bought the offer.
void RevampedShopTile::showAvailability() {
  writeSpecialText();
  if (pictureOnly_) return;

  setPrice(Price::of(*bundle_));
  showRibbon();
  darkenIfUsedUp();

  const bool isDailyBag = bundle_->id == VariableBook::notificationBundleID();
  Util::setGlow(this, isDailyBag && BundleChecker::isFreeBagAvailable(), {.inner = true});
}

// Writes the time until the next free bag, the banner's text, or how many units are left.
void RevampedShopTile::writeSpecialText() {
  const BundleLimitRef& limit = bundle_->limitRef;
  const int left = bundle_->calculateBuysRemaining();

  stopCountdown();
  if (left == 0 && limit.limitType == BundleLimitType::FREEPERDAY)
    countDownToFreeBag();
  else if (!bundle_->bannerText.empty())
    Util::setFittedText(text("specialTxt"), bundle_->bannerText);
  else
    Util::setFittedText(text("specialTxt"), limitText(limit, left));
}

// Returns true if the player can't buy any more units in this period.
bool RevampedShopTile::isUsedUp() const {
  return bundle_->limitRef.removableLimit() && bundle_->calculateBuysRemaining() == 0;
}

// Shows the offer's ribbon, and a background for the special text if it has no banner.
void RevampedShopTile::showRibbon() {
  const bool isLimited = bundle_->limitRef.limitType != BundleLimitType::NONE;
  child("placeholderBanner").setVisible(isLimited && !isUsedUp());
  child("limitBG").setVisible(bundle_->bannerText.empty() && !specialText().empty());
}

void RevampedShopTile::darkenIfUsedUp() {
  const double darkness = isUsedUp() ? 0.3 : 0;
  // Darken the children, because hovering changes the colour of the tile itself.
  for (int i = 0; i < count(); ++i) Util::adjustColor(at(i), darkness);
}

void RevampedShopTile::countDownToFreeBag() {
  freeBagCountdown_ = make<CountDownTimer>(&text("specialTxt"), [](double seconds) {
    return "Free in: " + Util::prettyTimeFormat(seconds);
  });
  freeBagCountdown_->setCountDownTo(bundle_->nextFreeDate());
}

void RevampedShopTile::stopCountdown() {
  if (!freeBagCountdown_) return;

  freeBagCountdown_->stop();
  freeBagCountdown_->endBonds();
  freeBagCountdown_ = nullptr;
}

void RevampedShopTile::updateInfo() {
  if (isRemoved()) return;
  if (bundle_->soldOut())
    dispatch(event::complete);
  else if (loaded_)
    showAvailability();
}

// Shows how much currency the offer contains for all players, and how much the player's VIP level
// adds. Without such a bonus, shows the description.
void RevampedShopTile::vip() {
  const Ref<ItemData> normal = normalCurrency(*bundle_);
  const Ref<ItemData> bonus = normal ? vipCurrency(*bundle_, *normal) : nullptr;

  for (const char* part : {"vipBadge", "vipText", "vipBG", "normalText", "normalBG"})
    child(part).setVisible(bonus);
  child("itemDesc").setVisible(!bonus);

  constexpr double tiltInDegrees = -15;
  const std::string icon = bonus ? bonus->itemRef()->icon() : "";  // an empty path shows nothing
  for (const char* placeholder : {"placeholderNormalIcon", "placeholderVipIcon"}) {
    ImageLoader* picture = Util::showPicture(child(placeholder), icon);
    if (picture) picture->setRotation(tiltInDegrees);
  }

  if (bonus) {
    text("normalText").setText(Util::numberFormat(normal->qty()));
    Util::setFittedText(text("vipText"), Util::numberFormat(bonus->qty()));
  }
}

void RevampedShopTile::setLimitedOfferTime(double seconds) {
  const bool hasTimeLimit = seconds > 0;  // false for NaN, too
  if (!hasTimeLimit) return;

  stopWatch_ = make<StopWatchCounter>(toInt(seconds));
  Util::showIn(child("placeholderTime"), stopWatch_);
}

int RevampedShopTile::timeRemaining() const { return stopWatch_ ? stopWatch_->timeRemaining() : 0; }

// Hides everything except the picture, for popups that describe the offer themselves.
void RevampedShopTile::turnOffToBasicAssets() {
  pictureOnly_ = true;
  stopCountdown();
  Util::setGlow(this, false);
  Util::disableInput(this);

  for (int i = 0; i < count(); ++i) at(i)->setVisible(false);
  for (const char* part :
       {"placeholderBackground", "placeholderPrize", "placeholderItem", "pictureFrame", "qtyTxt"})
    child(part).setVisible(true);
  box_ = child("pictureFrame").bounds(this);  // popups scale the tile by its bounds
}

void RevampedShopTile::removeEventListeners() {
  off(event::click, this, &RevampedShopTile::onClick);
}

void RevampedShopTile::onClick() {
  AudioManager::playClick();

  const bool hasPrice = !Price::of(*bundle_).text.empty();
  if (!hasPrice) {
    DialogManager::showError(LangBook::lookupString("error", "unavailable"));
  } else if (bundle_->soldOut()) {
    DialogManager::showErrorCode(ErrorCode::BUNDLE_SOLDOUT);
  } else {
    openPopup(DialogManager::getDialogByClass<RevampedShopPopup>());
    if (bundle_->canBeNew) Droskans::SAVE_STATE().addSeenBundles(bundle_->id);
  }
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
