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
  const double y = object.y();
  object.setY(y + distance);
  object.letClicksThrough(delay + seconds);
  appear(object, seconds, delay);
  animate(&object, seconds, {.y = y}, {.delay = delay, .ease = ease::backOut});
}

void popIn(DisplayObject& object, double seconds, double delay) {
  const double scale = object.scaleY();
  object.setScale(0);
  appear(object, seconds, delay);
  animate(&object, seconds, {.scaleX = scale, .scaleY = scale},
          {.delay = delay, .ease = ease::backOut});
}

void fadeOut(DisplayObject& object) {
  object.leaving = true;
  if (!object.stage()) return object.setVisible(false);
  animate(&object, 0.25, {.alpha = 0},
          {.ease = ease::linear, .done = [&object] { object.setVisible(false); }});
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

// Reports the two pets of the tutorial to the analytics service.
void trackFirstPets(const ItemList& items) {
  using namespace GameAnalyticsEventIDs;
  if (items.size() != 1 || items[0]->itemType() != ItemRef::ITEM_TYPE_PET) return;
  for (const auto& [pet, event] :
       {std::pair(3, TUTORIAL_BREAK_CRYSTAL_ZUVUDA), {14, TUTORIAL_BREAK_CRYSTAL_RAVADAZO}})
    if (items[0]->itemID() == pet) GameAnalytics::trackOnce(event);
}

// Returns the item whose rarity gives a plate its colour. Badges take the colour of their pet.
const ItemRef& gradedItem(const ItemRef& item) {
  const bool isBadge = item.itemType() == ItemRef::ITEM_TYPE_SHARD;
  const Record<PetRef> pet = isBadge ? PetBook::lookup(item.id()) : nullptr;
  return pet ? *pet : item;
}

class ReceivedItemPlate : public GameSprite {
 public:
  explicit ReceivedItemPlate(const ItemData& received) {
    Art::fill(*this, "ReceivedItemPlate");
    const ItemRef& item = *received.itemRef();
    const Record<PetDisplayRef> pet = Prizes::petLook(item);
    tintByRarity(child<Sprite>("card").child("rarityBG"), &gradedItem(item));
    tintByRarity(child("rarityBG"), &gradedItem(item));
    Util::showPicture(child("placeholderIcon"), pet ? pet->icon() : item.icon());
    auto& text = child<TextField>("nameTxt");
    Util::setFittedText(text, sayAmount(item, received.qty()));
    if (!Prizes::showStars(child("placeholderStars"), item, {.left = true}))
      text.setY(-text.textHeight() / 2);
    inspectOnClick(*this, received.itemRef());
  }
};

}  // namespace

struct RevampedShopItemsRecievedPage::Chest {
  const char* symbol;
  int flashFrame;
  const char* sound;
};

const RevampedShopItemsRecievedPage::Chest& RevampedShopItemsRecievedPage::chestOf(int type) {
  static constexpr Chest regular{"ChestRegular", 23, SoundRef::CHEST_OPENING},
      advanced{"ChestAdvanced", 29, SoundRef::CHEST_OPENING},
      crystal{"ChestFancy", 41, SoundRef::CRYSTAL_OPENING};
  return type == CHEST_TYPE_REGULAR ? regular : type == CHEST_TYPE_ADVANCED ? advanced : crystal;
}

int RevampedShopItemsRecievedPage::getChestType(std::string_view crystalType) {
  static constexpr std::pair<const char*, int> words[] = {
      {"red", CHEST_TYPE_CRYSTAL},         {"yellow", CHEST_TYPE_CRYSTAL_SUMMON},
      {"green", CHEST_TYPE_CRYSTAL_GREEN}, {"purple", CHEST_TYPE_CRYSTAL_PURPLE},
      {"chest", CHEST_TYPE_REGULAR},       {"advanced", CHEST_TYPE_ADVANCED}};
  for (const auto& [word, type] : words)
    if (lowerCase(crystalType).find(word) != std::string::npos) return type;
  return CHEST_TYPE_CRYSTAL;
}

RevampedShopItemsRecievedPage::RevampedShopItemsRecievedPage(Record<BundleRef> bundle,
                                                             ItemList items, int qty, int chestType,
                                                             std::function<void(int)> buyAgain,
                                                             DisplayObject* popup)
    : bundle_(std::move(bundle)),
      items_(std::move(items)),
      qty_(qty > 1 ? 10 : 1),
      kind_(chestOf(chestType)),
      buyAgain_(std::move(buyAgain)),
      popup_(popup),
      chest_(&dynamic_cast<Clip&>(*Art::create(kind_.symbol))) {
  if (auto* shop = DialogManager::getDialogByClass<RevampedShopPopup>()) shop->remove();
  Art::fill(*this, "RevampedShopItemsRecievedPage");
  for (const char* name : {"bg", "veil", "scene", "show", "placeholderSummary"})
    Util::anchor(&child(name), Util::POSITION_CENTER);
  Clip& backdrop = child<Clip>("bg");
  Util::coverScreen(&backdrop, 1);
  backdrop.goPlay(LOOP_FIRST);
  backdrop.onFrame(1, this, [&backdrop] { backdrop.goPlay(LOOP_FIRST); });
  Util::coverScreen(&child("veil"), 1);
  Util::disableInput(&child("veil"));
  Util::disableInput(&part("light"));
  Util::disableInput(&part("scene").child("rays"));
  part("scene").child("microText").mouseEnabled = false;
  chest_->goStop(1);
  createButtons();

  if (Droskans::SAVE_STATE().reducedAnimations() && player().railManager()->tutorialComplete())
    createSummary();
  else
    createNonReduced();

  if (ItemData::containsItemType(items_, ItemRef::ITEM_TYPE_ELEMENTAL_BOOST))
    MenuScreen::current()->doGetCurrentElementalBoosts();
  Droskans::PROJECT()->hideMenu();
  if (popup_) popup_->setVisible(false);
  // Keep the background dark while the popup is hidden.
  addBG();
}

RevampedShopItemsRecievedPage::~RevampedShopItemsRecievedPage() = default;

StateButton& RevampedShopItemsRecievedPage::continueBtn() const {
  return child<StateButton>("continueBtn");
}

StateButton& RevampedShopItemsRecievedPage::skipBtn() const {
  return child<StateButton>("skipBtn");
}

void RevampedShopItemsRecievedPage::createButtons() {
  skipBtn().setVisible(items_.size() > 1);
  skipBtn().on(event::click, this, &RevampedShopItemsRecievedPage::createSummary);
  continueBtn().on(event::click, this, [this] {
    GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_BREAK_CRYSTAL_ZUVUDA);
    remove();
  });
  const auto counters = player().bundles();
  if (bundle_ && (!bundle_->limitRef.removableLimit() ||
                  (counters && counters->getBundle(bundle_->id) && !bundle_->soldOut()))) {
    offerAgain();
  } else {
    part("summon").removeChildren();
    continueBtn().setX(Droskans::DEFAULT_CENTER.x);
  }
  Util::anchor(&continueBtn(), Util::POSITION_BOTTOM_CENTER);
  Util::anchor(&part("summon"), Util::POSITION_BOTTOM_CENTER);
}

void RevampedShopItemsRecievedPage::offerAgain() {
  summonBtn_ = &part("summon").child<StateButton>("summonBtn");
  const bool summons = bundle_->type == BundleType::GRABBAG;
  Util::setFittedText(part("summon").child<TextField>("summonTxt"),
                      qty_ == 1 && bundle_->paidBuys(qty_) == 0 ? "FREE"
                      : summons                                 ? std::to_string(qty_) + "X SUMMON"
                                                                : Util::upperCase(bundle_->name));
  Price::of(*bundle_, qty_).writeOn(*summonBtn_);
  Util::onClick(*summonBtn_, this, [this] {
    if (buyAgain_) buyAgain_(qty_);
  });
}

void RevampedShopItemsRecievedPage::createNonReduced() {
  part("scene")
      .child<TextField>("microText")
      .setText(std::string(AppInfo::isMobile() ? "Tap" : "Click") + " to receive loot!");
  part("scene").child<Sprite>("placeholderShard").add(chest_);
  chest_->name = "crystal";
  chest_->mouseChildren = false;
  chest_->handCursor = true;
  chest_->once(event::click, this, &RevampedShopItemsRecievedPage::open);
  child("bg").on(event::click, this, [this] { Util::click(chest_); });
  autoOpenTimer_ = Timer::once(AUTO_OPEN_MILLISECONDS, this, [this] { Util::click(chest_); });
  bounce();

  part("show").setVisible(false);
  part("show").mouseChildren = false;  // clicks on a pet's figure go to this sprite
  prepareItem();
  add(rehearse(items_));
  if (items_.size() == 1)
    part("show").on(event::click, this, [this] { inspect(items_[0]->itemRef()); });
}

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

void RevampedShopItemsRecievedPage::onTick() {
  if (current_ + 1 < items_.size()) {
    ++current_;
    prepareItem();
    presentItem();
  } else if (items_.size() > 1) {
    createSummary();
  } else {
    stopTimers();
    showButtons(0);
  }
}

void RevampedShopItemsRecievedPage::prepareItem() {
  const ItemRef& item = *items_[current_]->itemRef();
  Sprite& show = part("show");
  const Record<PetDisplayRef> pet = Prizes::petLook(item);
  Sprite& pedestal = show.child<Sprite>("placeholderPet");
  Util::showIn(pedestal, nullptr);
  if (pet) pedestal.add(make<PetFigure>(*pet)).setScale(PET_SCALE);
  Util::showPicture(show.child("placeholderItem"), pet ? "" : pictureOf(item));

  Util::showIn(show.child("placeholderShards"), nullptr);
  if (current_ == 0 && item.itemType() == ItemRef::ITEM_TYPE_SHARD) showShardProgress(item);

  Sprite& plate = show.child<Sprite>("namePlate");
  auto& name = plate.child<TextField>("nameTxt");
  Util::setFittedText(name, Util::upperCase(sayAmount(item, items_[current_]->qty())));
  const bool stars = Prizes::showStars(plate.child("placeholderStars"), item, {.anyKind = true});
  name.setShift({0, stars ? 0 : -name.y() - name.textHeight() / 2});
}

void RevampedShopItemsRecievedPage::showShardProgress(const ItemRef& shard) {
  const Record<PetRef> pet = PetBook::lookup(shard.id());
  const int have = PetUpgrades::shardsHeld(player(), *pet);
  const int needed = PetUpgrades::shardsNeeded(player(), *pet);
  const Ref<Sprite> progress = Art::create("ShardProgress");
  ProgressBar::in(progress->child("placeholderBar"), 0x5A23F5,
                  have < needed ? static_cast<double>(have) / needed : 1);
  progress->child<TextField>("shardsTxt")
      .setText(std::to_string(have) + "/" + std::to_string(needed));
  Util::showIn(part("show").child("placeholderShards"), progress);
}

void RevampedShopItemsRecievedPage::presentItem() {
  constexpr double grow = 0.3;
  const double delay = current_ == 0 ? 0 : 0.2;  // the first item appears out of the flash
  Sprite& show = part("show");
  show.setVisible(true);
  for (const char* place : {"placeholderPet", "placeholderItem"})
    if (DisplayObject* item = show.child<Sprite>(place).at(0)) popIn(*item, grow, delay);
  appear(show.child("namePlate"), FADE);

  Sprite& behind = show.child<Sprite>("placeholderSparkle");
  Util::showIn(behind, nullptr);
  auto& sparkle = dynamic_cast<Clip&>(behind.add(Art::create("ShopSparkle")));
  sparkle.onFrame(sparkle.frames(), &sparkle, [&sparkle] { sparkle.detach(); });
}

void RevampedShopItemsRecievedPage::showButtons(double delay) {
  appear(continueBtn(), FADE);
  appear(part("summon"), FADE, delay);
  part("summon").letClicksThrough(delay + FADE);
}

void RevampedShopItemsRecievedPage::createSummary() {
  stopTimers();
  chest_->stop();
  chest_->off(event::click, this);
  for (const char* name : {"scene", "light", "show", "skipBtn"}) fadeOut(child(name));
  Util::adjustColor(&child("bg"), 0.1);

  // Show two items per row, and shrink the rows if they don't fit.
  const int count = static_cast<int>(items_.size());
  constexpr int abovePedestal = 4;
  if (count > abovePedestal) appear(child("veil"), FADE);
  const auto grid = make<GameSprite>();
  const auto grade = [](const Ref<ItemData>& item) { return item->itemRef()->rarityID(); };
  const int best = grade(*std::ranges::max_element(items_, {}, grade));
  // If most items share the best grade, none of them glows.
  const bool outstanding = 2 * std::ranges::count(items_, best, grade) <= count;
  for (int i = 0; i < count; ++i) {
    auto& plate = grid->add(make<ReceivedItemPlate>(*items_[i]));
    if (outstanding && grade(items_[i]) == best) Util::addGlow(&plate);
    constexpr double rowPitch = 75, columnPitch = 340;
    plate.setPosition(i % 2 * columnPitch, i / 2 * rowPitch);
  }
  Util::showIn(child("placeholderSummary"), grid, Fit::shrink);
  for (int i = 0; i < count; ++i) riseIn(*grid->at(i), 0.4, FADE + PLATE_STAGGER * i);
  showButtons(FADE + PLATE_STAGGER * count);
}

void RevampedShopItemsRecievedPage::stopTimers() {
  for (Timer* timer : {autoOpenTimer_.get(), itemTimer_.get()})
    if (timer) timer->stop();
}

void RevampedShopItemsRecievedPage::removeEventListeners(bool keepAutoOpen) {
  for (const char* name : {"continueBtn", "skipBtn", "bg", "show"})
    child(name).off(event::click, this);
  if (summonBtn_) summonBtn_->off(event::click, this);
  Util::disableInput(&child("placeholderSummary"));
  if (itemTimer_) itemTimer_->stop();
  if (autoOpenTimer_ && !keepAutoOpen) autoOpenTimer_->stop();
}

void RevampedShopItemsRecievedPage::remove() {
  if (isRemoved()) return;
  Tween::stop(chest_);
  Droskans::PROJECT()->showMenu();
  if (popup_) popup_->setVisible(true);
  GameSprite::remove();
}
