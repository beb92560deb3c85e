#include "ui/shop/RevampedShopItemsRecievedPage.h"

#include <algorithm>

#include "Droskans.h"
#include "Project.h"
#include "model/app/AppInfo.h"
#include "model/audio/AudioManager.h"
#include "model/bundles/BundleBook.h"
#include "model/bundles/Bundles.h"
#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/item/Amounts.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetUpgrades.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Text.h"
#include "runtime/display/Clip.h"
#include "runtime/display/Motion.h"
#include "ui/assets/Rehearsal.h"
#include "ui/dialog/DialogManager.h"
#include "ui/item/Inspect.h"
#include "ui/menu/MenuScreen.h"
#include "ui/pet/PetFigure.h"
#include "ui/rarity/RarityStars.h"
#include "ui/shop/Price.h"
#include "ui/shop/Prizes.h"
#include "ui/shop/RevampedShopPopup.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/ProgressBar.h"
#include "ui/utility/Slot.h"

namespace {

constexpr double AUTO_OPEN_MILLISECONDS = 3000, ITEM_MILLISECONDS = 2000;
constexpr double FADE = 0.5, PLATE_STAGGER = 0.2;  // seconds
constexpr int LOOP_FIRST = 11;                     // the frame at which the backdrop's loop starts
constexpr double PET_SCALE = 1.5;

void appear(DisplayObject& object, double seconds, double delay = 0) {
  Tween::stop(&object);
  object.setVisible(true);
  Util::fadeIn(&object, seconds, delay);
}

// Slides and fades an object in. Doesn't scale it, because its text would have to be redrawn for
// every frame.
void riseIn(DisplayObject& object, double seconds, double delay) {
  constexpr double distance = 18;
  const double finalY = object.y();
  object.setY(finalY + distance);
  object.letClicksThrough(delay + seconds);

  appear(object, seconds, delay);
  animate(&object, seconds, {.y = finalY}, {.delay = delay, .ease = ease::backOut});
}

// Fades an object in while it grows to its current size.
void popIn(DisplayObject& object, double seconds, double delay) {
  const double scale = object.scaleY();
  object.setScale(0);

  appear(object, seconds, delay);
  animate(&object, seconds, {.scaleX = scale, .scaleY = scale},
          {.delay = delay, .ease = ease::backOut});
}

void fadeOut(DisplayObject& object) {
  object.leaving = true;
  if (!object.stage()) {
    object.setVisible(false);  // nobody would see it fade
    return;
  }

  const auto hide = [&object] { object.setVisible(false); };
  animate(&object, 0.25, {.alpha = 0}, {.ease = ease::linear, .done = hide});
}

Ref<Clip> createClip(const char* symbol) {
  const Ref<Sprite> artwork = Art::create(symbol);
  return &dynamic_cast<Clip&>(*artwork);
}

std::string pictureOf(const ItemRef& item) {
  return item.itemType() == ItemRef::ITEM_TYPE_MATERIAL ? item.icon() : item.thumbnail();
}

// Loads the items' pictures in advance, so that none of them appears blurred or as a spinner at
// first.
Ref<Rehearsal> rehearse(const ItemList& items) {
  const auto rehearsal = make<Rehearsal>();
  for (const Ref<ItemData>& item : items) {
    const Record<PetDisplayRef> pet = Prizes::petLook(*item->itemRef());
    if (pet)
      rehearsal->rehearse(pet->getAsset(), PET_SCALE * pet->scale());
    else
      rehearsal->rehearse({pictureOf(*item->itemRef())}, 1);
  }
  return rehearsal;
}

// Reports the two pets that the player receives in the tutorial to the analytics service.
void trackFirstPets(const ItemList& items) {
  if (items.size() != 1 || items[0]->itemType() != ItemRef::ITEM_TYPE_PET) return;

  constexpr int zuvuda = 3, ravadazo = 14;
  const int pet = items[0]->itemID();
  if (pet == zuvuda)
    GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_BREAK_CRYSTAL_ZUVUDA);
  else if (pet == ravadazo)
    GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_BREAK_CRYSTAL_RAVADAZO);
}

// Returns the item whose rarity decides how a plate looks. Badges look like their pet.
const ItemRef& gradedItem(const ItemRef& item) {
  const bool isBadge = item.itemType() == ItemRef::ITEM_TYPE_SHARD;
  const Record<PetRef> pet = isBadge ? PetBook::lookup(item.id()) : nullptr;
  return pet ? *pet : item;
}

int gradeOf(const Ref<ItemData>& item) { return gradedItem(*item->itemRef()).rarityID(); }

// Shows a received item in the summary.
class ReceivedItemPlate : public GameSprite {
 public:
  explicit ReceivedItemPlate(const ItemData& received) {
    Art::fill(*this, "ReceivedItemPlate");
    const ItemRef& item = *received.itemRef();
    // The plate and the card behind the icon both have a part for the colour of the grade.
    tintByRarity(child("rarityBG"), &gradedItem(item));
    tintByRarity(child<Sprite>("card").child("rarityBG"), &gradedItem(item));

    const Record<PetDisplayRef> pet = Prizes::petLook(item);
    Util::showPicture(child("placeholderIcon"), pet ? pet->icon() : item.icon());

    auto& text = child<TextField>("nameTxt");
    Util::setFittedText(text, sayAmount(item, received.qty()));
    const bool hasStars = Prizes::showStars(child("placeholderStars"), item, {.left = true});
    if (!hasStars) text.setY(-text.textHeight() / 2);  // centres the name on the plate

    inspectOnClick(*this, received.itemRef());
  }
};

// Returns the highest grade among the items.
int bestGrade(const ItemList& items) {
  int best = gradeOf(items[0]);
  for (const Ref<ItemData>& item : items) best = std::max(best, gradeOf(item));
  return best;
}

}  // namespace

struct RevampedShopItemsRecievedPage::Chest {
  const char* symbol;  // the artwork, an animation of the chest as it opens
  int flashFrame;      // frame of the animation at which the screen flashes
  const char* sound;
};

const RevampedShopItemsRecievedPage::Chest& RevampedShopItemsRecievedPage::chestOf(int type) {
  static constexpr Chest regular{
      .symbol = "ChestRegular", .flashFrame = 23, .sound = SoundRef::CHEST_OPENING};
  static constexpr Chest advanced{
      .symbol = "ChestAdvanced", .flashFrame = 29, .sound = SoundRef::CHEST_OPENING};
  static constexpr Chest crystal{
      .symbol = "ChestFancy", .flashFrame = 41, .sound = SoundRef::CRYSTAL_OPENING};

  switch (type) {
    case CHEST_TYPE_REGULAR:
      return regular;
    case CHEST_TYPE_ADVANCED:
      return advanced;
    default:
      return crystal;
  }
}

// Returns the type for the first word in the table that `crystalType` contains. An "advanced chest"
// is therefore a regular one.
int RevampedShopItemsRecievedPage::getChestType(std::string_view crystalType) {
  static constexpr struct {
    const char* word;
    int type;
  } chests[] = {{"red", CHEST_TYPE_CRYSTAL},         {"yellow", CHEST_TYPE_CRYSTAL_SUMMON},
                {"green", CHEST_TYPE_CRYSTAL_GREEN}, {"purple", CHEST_TYPE_CRYSTAL_PURPLE},
                {"chest", CHEST_TYPE_REGULAR},       {"advanced", CHEST_TYPE_ADVANCED}};

  const std::string name = lowerCase(crystalType);
  for (const auto& chest : chests)
    if (name.find(chest.word) != std::string::npos) return chest.type;
  return CHEST_TYPE_CRYSTAL;
}

RevampedShopItemsRecievedPage::RevampedShopItemsRecievedPage(ItemList items, int chestType,
                                                             PurchasedOffer offer)
    : items_(std::move(items)),
      kind_(chestOf(chestType)),
      bundle_(std::move(offer.bundle)),
      qty_(offer.qty > 1 ? 10 : 1),  // the button sells either one unit or ten
      buyAgain_(std::move(offer.buyAgain)),
      popup_(offer.popup),
      chest_(createClip(kind_.symbol)) {
  createBackground();
  chest_->goStop(1);
  createButtons();

  const bool skipsAnimation =
      Droskans::SAVE_STATE().reducedAnimations() && player().railManager()->tutorialComplete();
  if (skipsAnimation)
    createSummary();
  else
    showClosedChest();

  const bool hasBoost = ItemData::containsItemType(items_, ItemRef::ITEM_TYPE_ELEMENTAL_BOOST);
  if (hasBoost) MenuScreen::current()->doGetCurrentElementalBoosts();

  hideOtherWindows();
  addBG();  // keeps the background dark while the popup is hidden
}

RevampedShopItemsRecievedPage::~RevampedShopItemsRecievedPage() = default;

// Closes the Market, and hides the main screen and the offer's popup until this page is removed.
void RevampedShopItemsRecievedPage::hideOtherWindows() {
  if (auto* shop = DialogManager::getDialogByClass<RevampedShopPopup>()) shop->remove();
  Droskans::PROJECT()->hideMenu();
  if (popup_) popup_->setVisible(false);
}

StateButton& RevampedShopItemsRecievedPage::continueBtn() const {
  return child<StateButton>("continueBtn");
}

StateButton& RevampedShopItemsRecievedPage::skipBtn() const {
  return child<StateButton>("skipBtn");
}

void RevampedShopItemsRecievedPage::createBackground() {
  Art::fill(*this, "RevampedShopItemsRecievedPage");
  for (const char* name : {"bg", "veil", "scene", "show", "placeholderSummary"})
    Util::anchor(&child(name), Util::POSITION_CENTER);

  for (const char* name : {"bg", "veil"}) Util::coverScreen(&child(name), 1);
  playBackdrop();

  // Let clicks through to the chest and the backdrop.
  auto& scene = child<Sprite>("scene");
  Util::disableInput(&child("veil"));
  Util::disableInput(&child("light"));
  Util::disableInput(&scene.child("rays"));
  scene.child("microText").mouseEnabled = false;
}

// Repeats the frames from LOOP_FIRST on, because only they follow each other without a seam.
void RevampedShopItemsRecievedPage::playBackdrop() {
  Clip& backdrop = child<Clip>("bg");
  backdrop.goPlay(LOOP_FIRST);
  backdrop.onFrame(1, this, [&backdrop] { backdrop.goPlay(LOOP_FIRST); });
}

void RevampedShopItemsRecievedPage::createButtons() {
  skipBtn().setVisible(items_.size() > 1);
  skipBtn().on(event::click, this, &RevampedShopItemsRecievedPage::createSummary);
  continueBtn().on(event::click, this, &RevampedShopItemsRecievedPage::onContinue);

  if (canBuyAgain()) {
    offerAgain();
  } else {
    part("summon").removeChildren();
    continueBtn().setX(Droskans::DEFAULT_CENTER.x);  // centres the only button
  }

  for (const char* name : {"continueBtn", "summon"})
    Util::anchor(&child(name), Util::POSITION_BOTTOM_CENTER);
}

void RevampedShopItemsRecievedPage::onContinue() {
  // Only tracked the first time. The tutorial's own reveal removes this handler.
  GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_BREAK_CRYSTAL_ZUVUDA);
  remove();
}

bool RevampedShopItemsRecievedPage::canBuyAgain() const {
  if (!bundle_) return false;
  if (!bundle_->limitRef.removableLimit()) return true;

  // Without the player's counter, it is unknown whether the offer is sold out.
  const auto counters = player().bundles();
  return counters && counters->getBundle(bundle_->id) && !bundle_->soldOut();
}

void RevampedShopItemsRecievedPage::offerAgain() {
  std::string label;
  if (qty_ == 1 && bundle_->paidBuys(qty_) == 0)
    label = "FREE";
  else if (bundle_->type == BundleType::GRABBAG)
    label = std::to_string(qty_) + "X SUMMON";
  else
    label = Util::upperCase(bundle_->name);
  Util::setFittedText(part("summon").child<TextField>("summonTxt"), label);

  summonBtn_ = &part("summon").child<StateButton>("summonBtn");
  Price::of(*bundle_, qty_).writeOn(*summonBtn_);
  Util::onClick(*summonBtn_, this, [this] {
    if (buyAgain_) buyAgain_(qty_);
  });
}

// Shows the closed chest. It opens when the player clicks anywhere, or by itself after a while.
void RevampedShopItemsRecievedPage::showClosedChest() {
  const std::string click = AppInfo::isMobile() ? "Tap" : "Click";
  part("scene").child<TextField>("microText").setText(click + " to receive loot!");

  part("scene").child<Sprite>("placeholderShard").add(chest_);
  chest_->name = "crystal";  // scripts find every kind of chest by this name
  chest_->mouseChildren = false;
  chest_->handCursor = true;
  chest_->once(event::click, this, &RevampedShopItemsRecievedPage::open);
  child("bg").on(event::click, this, [this] { Util::click(chest_); });
  autoOpenTimer_ = Timer::once(AUTO_OPEN_MILLISECONDS, this, [this] { Util::click(chest_); });
  bounce();
  prepareShow();
}

// Prepares the first item while the chest is still closed, so that it is ready when the chest
// opens.
void RevampedShopItemsRecievedPage::prepareShow() {
  Sprite& stand = part("show");
  stand.setVisible(false);
  prepareItem();
  const ItemRef& first = *items_[0]->itemRef();
  if (first.itemType() == ItemRef::ITEM_TYPE_SHARD) showShardProgress(first);

  const Ref<Rehearsal> picturesOfAll = rehearse(items_);
  add(picturesOfAll);  // it only draws them while it is on the stage

  // The player can inspect a single item. Several items can be inspected in the summary.
  stand.mouseChildren = false;  // clicks on a pet's figure go to the stand
  if (items_.size() == 1) stand.on(event::click, this, [this] { inspect(items_[0]->itemRef()); });
}

// Makes the chest jump again and again until it is opened.
void RevampedShopItemsRecievedPage::bounce() {
  constexpr double height = 15;
  const auto fall = [this] {
    animate(chest_, 0.3, {.y = 0}, {.ease = ease::backInOut, .done = [this] { bounce(); }});
  };
  animate(chest_, 0.35, {.y = -height}, {.delay = 0.5, .ease = ease::backIn, .done = fall});
}

void RevampedShopItemsRecievedPage::open() {
  stopTimers();
  part("scene").child<TextField>("microText").setText("");

  chest_->handCursor = false;
  chest_->onFrame(kind_.flashFrame, this, [this] { flash(); });
  chest_->onFrame(chest_->frames(), this, [this] { onOpened(); });
  chest_->goPlay(1);
  AudioManager::playSound(kind_.sound);

  trackFirstPets(items_);
  itemTimer_ = Timer::every(ITEM_MILLISECONDS, this, [this] { onTick(); });
}

void RevampedShopItemsRecievedPage::flash() {
  constexpr double duration = 1.1;  // seconds
  Util::flashScreenToWhite(&part("light"));
  // Show the rays after the flash, because they can't be seen behind it.
  appear(part("scene").child("rays"), FADE, duration);
}

void RevampedShopItemsRecievedPage::onOpened() {
  chest_->stop();
  Tween::stop(chest_);
  chest_->detach();
  presentItem();
  part("show").letClicksThrough(1);  // the player may still be clicking the chest
}

// Called regularly once the chest has been opened. Shows the next item, or the buttons after the
// last one. Several items also get a summary.
void RevampedShopItemsRecievedPage::onTick() {
  const bool isLast = current_ + 1 == items_.size();
  if (!isLast) return showNextItem();

  stopTimers();
  constexpr double atOnce = 0;
  if (items_.size() == 1)
    showButtons(atOnce);
  else
    createSummary();
}

void RevampedShopItemsRecievedPage::showNextItem() {
  ++current_;
  prepareItem();
  presentItem();
}

// Replaces the previous item with the current one. presentItem() then makes it appear.
void RevampedShopItemsRecievedPage::prepareItem() {
  const ItemData& received = *items_[current_];
  const ItemRef& item = *received.itemRef();
  Sprite& stand = part("show");

  Sprite& pedestal = stand.child<Sprite>("placeholderPet");
  Util::vacate(pedestal);
  if (const Record<PetDisplayRef> pet = Prizes::petLook(item)) {
    pedestal.add(make<PetFigure>(*pet)).setScale(PET_SCALE);
    Util::vacate(stand.child("placeholderItem"));
  } else {
    Util::showPicture(stand.child("placeholderItem"), pictureOf(item));
  }

  Util::vacate(stand.child("placeholderShards"));
  showNamePlate(received);
}

void RevampedShopItemsRecievedPage::showNamePlate(const ItemData& received) {
  const ItemRef& item = *received.itemRef();
  Sprite& plate = part("show").child<Sprite>("namePlate");
  auto& name = plate.child<TextField>("nameTxt");
  Util::setFittedText(name, Util::upperCase(sayAmount(item, received.qty())));

  // Without stars below it, the name is centred on the plate.
  const bool hasStars = Prizes::showStars(plate.child("placeholderStars"), item, {.anyKind = true});
  const double toCenter = -name.y() - name.textHeight() / 2;
  name.setShift({0, hasStars ? 0 : toCenter});
}

// Shows how many of the badges needed for a pet the player has.
void RevampedShopItemsRecievedPage::showShardProgress(const ItemRef& shard) {
  const Record<PetRef> pet = PetBook::lookup(shard.id());
  const int have = PetUpgrades::shardsHeld(player(), *pet);
  const int needed = PetUpgrades::shardsNeeded(player(), *pet);
  const double share = have < needed ? static_cast<double>(have) / needed : 1;

  constexpr Color purple = 0x5A23F5;
  const Ref<Sprite> progress = Art::create("ShardProgress");
  ProgressBar::in(progress->child("placeholderBar"), purple, share);
  progress->child<TextField>("shardsTxt")
      .setText(std::to_string(have) + "/" + std::to_string(needed));
  Util::showIn(part("show").child("placeholderShards"), progress);
}

void RevampedShopItemsRecievedPage::presentItem() {
  constexpr double growSeconds = 0.3;
  const double delay = current_ == 0 ? 0 : 0.2;  // the first item appears out of the flash
  Sprite& stand = part("show");
  stand.setVisible(true);
  // One of these places contains the item, and the other one is empty.
  for (const char* place : {"placeholderPet", "placeholderItem"}) {
    DisplayObject* item = stand.child<Sprite>(place).at(0);
    if (item) popIn(*item, growSeconds, delay);
  }
  appear(stand.child("namePlate"), FADE);
  sparkleOnce();
}

// Plays an animation behind the item.
void RevampedShopItemsRecievedPage::sparkleOnce() {
  Sprite& behind = part("show").child<Sprite>("placeholderSparkle");
  Util::vacate(behind);
  Clip& sparkle = behind.add(createClip("ShopSparkle"));
  sparkle.onFrame(sparkle.frames(), &sparkle, [&sparkle] { sparkle.detach(); });
}

// Shows the button to continue, and the one to buy again after a delay in seconds.
void RevampedShopItemsRecievedPage::showButtons(double summonDelay) {
  appear(continueBtn(), FADE);
  appear(part("summon"), FADE, summonDelay);
  part("summon").letClicksThrough(summonDelay + FADE);
}

// Shows all items at once, and the buttons.
void RevampedShopItemsRecievedPage::createSummary() {
  stopTimers();
  chest_->stop();
  chest_->off(event::click, this);
  for (const char* name : {"scene", "light", "show", "skipBtn"}) fadeOut(child(name));
  Util::adjustColor(&child("bg"), 0.1);

  // More plates than this also cover the pedestal in the backdrop, so darken the backdrop.
  constexpr int abovePedestal = 4;
  const int count = static_cast<int>(items_.size());
  if (count > abovePedestal) appear(child("veil"), FADE);

  const Ref<GameSprite> plates = createPlates();
  Util::showIn(child("placeholderSummary"), plates, Fit::shrink);
  for (int i = 0; i < count; ++i) riseIn(*plates->at(i), 0.4, FADE + PLATE_STAGGER * i);
  showButtons(FADE + PLATE_STAGGER * count);
}

// Returns a plate for each item, two in a row. The best items glow.
Ref<GameSprite> RevampedShopItemsRecievedPage::createPlates() const {
  constexpr double rowPitch = 75, columnPitch = 340;
  const int count = static_cast<int>(items_.size());
  const int best = bestGrade(items_);
  const auto isBest = [best](const Ref<ItemData>& item) { return gradeOf(item) == best; };
  // If most items share the best grade, none of them glows.
  const bool bestGlow = 2 * std::ranges::count_if(items_, isBest) <= count;

  const auto plates = make<GameSprite>();
  for (int i = 0; i < count; ++i) {
    auto& plate = plates->add(make<ReceivedItemPlate>(*items_[i]));
    if (bestGlow && isBest(items_[i])) Util::addGlow(&plate);
    const int row = i / 2, column = i % 2;
    plate.setPosition(column * columnPitch, row * rowPitch);
  }
  return plates;
}

void RevampedShopItemsRecievedPage::stopTimers() {
  if (autoOpenTimer_) autoOpenTimer_->stop();
  if (itemTimer_) itemTimer_->stop();
}

// Stops everything that would get in the way of the tutorial, which handles the clicks itself.
void RevampedShopItemsRecievedPage::removeEventListeners(AutoOpen autoOpen) {
  for (const char* name : {"continueBtn", "skipBtn", "bg", "show"})
    child(name).off(event::click, this);
  if (summonBtn_) summonBtn_->off(event::click, this);
  Util::disableInput(&child("placeholderSummary"));

  if (itemTimer_) itemTimer_->stop();
  if (autoOpenTimer_ && autoOpen == STOP_AUTO_OPEN) autoOpenTimer_->stop();
}

void RevampedShopItemsRecievedPage::remove() {
  if (isRemoved()) return;
  Tween::stop(chest_);
  Droskans::PROJECT()->showMenu();
  if (popup_) popup_->setVisible(true);
  GameSprite::remove();
}
