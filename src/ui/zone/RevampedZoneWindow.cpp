#include "ui/zone/RevampedZoneWindow.h"

#include "Droskans.h"
#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/character/CurrentPlayer.h"
#include "model/item/LootBook.h"
#include "model/lang/LangBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/art/Art.h"
#include "runtime/display/TextField.h"
#include "ui/dialog/DialogManager.h"
#include "ui/item/ItemListWindow.h"
#include "ui/menu/DifficultySelect.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/zone/ZoneDifficultyPanel.h"
#include "utility/Dates.h"

namespace {

constexpr double fromRightEdge = 244, belowCenter = 24;  // position of the window's centre

// Returns the names of the loot tables of all nodes.
std::vector<std::string> lootOf(const ZoneDifficultyRef& difficulty) {
  std::vector<std::string> names;
  for (const Record<ZoneNodeRef>& node : difficulty.nodes()) {
    if (!node) continue;  // some ids aren't in use
    names.insert(names.end(), node->loot().begin(), node->loot().end());
  }
  return names;
}

// Returns the items that the player can win. Each item appears once.
ItemList dropsOf(const ZoneDifficultyRef& difficulty) {
  ItemList drops;
  for (const std::string& name : lootOf(difficulty)) {
    const Record<LootRef> table = LootBook::getLootByName(name);
    if (!table) continue;

    for (const Ref<ItemData>& item : table->loot()) {
      const bool isListed = LootRef::isItemInVector(*item->itemRef(), drops);
      if (!isListed) drops.push_back(item);
    }
  }
  return drops;
}

// Creates empty progress for a difficulty, unless the player already has some.
void addMissingProgress(const ZoneRef& zone, int difficulty) {
  if (const Record<ZoneDifficultyRef> record = zone.getDifficulty(difficulty))
    player().zones()->addZoneData(make<ZoneData>(*record));
}

// Returns the player's progress in a difficulty. Creates it if the player hasn't played there yet.
Ref<ZoneData> startProgress(const ZoneRef& zone, int difficulty) {
  addMissingProgress(zone, ZoneDifficultyRef::TYPE_STORY);
  addMissingProgress(zone, ZoneDifficultyRef::TYPE_HARD);
  addMissingProgress(zone, difficulty);
  return player().zones()->getZoneData(zone.id(), difficulty);
}

}  // namespace

RevampedZoneWindow::RevampedZoneWindow(Record<ZoneRef> zone, int difficulty)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelSmall,
                   .title = zone->name(),
                   .tweenOut = false}),
      zone_(std::move(zone)),
      difficulty_(zone_->getDifficulty(difficulty)),
      view_(Art::create("ZoneWindow")),
      shade_(Art::create("ZoneWindowShade")) {
  progress_ = startProgress(*zone_, difficulty);
  fillView();
  setContent(view_);
  letMapTakeClicks();
  Util::disableInput(shade_);
  insert(shade_, 0);

  Util::followScreen(this, [this] {
    setPosition(Droskans::BOUNDS().width - fromRightEdge, Droskans::CENTER().y + belowCenter);
  });
  MenuScreen::current()->on(BattleEvent::BATTLE_CLOSED_TRANSITION_COMPLETE, this,
                            &RevampedZoneWindow::update);
  Droskans::PROJECT()->on(BattleEvent::BATTLE_GO_HOME, this, [this] { remove(); });
}

RevampedZoneWindow::~RevampedZoneWindow() = default;

// Lets the player click the map and the HUD beside the window, but not the buttons behind it.
void RevampedZoneWindow::letMapTakeClicks() {
  addBG().detach();  // addBG() returns the shade that the window already has
  background().mouseEnabled = true;
}

void RevampedZoneWindow::fillView() {
  DisplayObject& list = view_->child("placeholderList");
  panel_ = make<ZoneDifficultyPanel>(*difficulty_, list.width(), list.height());
  Util::usePlaceHolderPosition(&list, panel_);

  const std::string mode = ZoneDifficultyRef::getTypeName(difficulty_->type());
  view_->child<TextField>("difficultyTxt")
      .setText("DIFFICULTY: " + Util::upperCase(mode) + " MODE");

  DisplayObject& dropsButton = view_->child("dropsBtn");
  dropsButton.setVisible(!lootOf(*difficulty_).empty());
  Util::onClick(dropsButton, this, &RevampedZoneWindow::showDrops);

  DisplayObject& resetButton = view_->child("resetBtn");
  resetButton.setVisible(difficulty_->canReset());
  Util::onClick(resetButton, this, &RevampedZoneWindow::askReset);
  updateReset();
}

void RevampedZoneWindow::open(const Record<ZoneRef>& zone) {
  MenuScreen& menu = *MenuScreen::current();
  const int type = menu.zoneDifficultySelect().selected();
  const Record<ZoneDifficultyRef> difficulty = zone ? zone->getDifficulty(type) : nullptr;
  if (!difficulty) return;

  const bool isOpen = current() && current()->difficulty_ == difficulty;
  if (isOpen) return;

  menu.clearZoneWindow();
  const auto window = make<RevampedZoneWindow>(zone, type);
  window->on(CharacterEvent::RESET_ZONE, &menu, [&menu] {
    if (Page* map = menu.getPage(Page::PAGE_QUEST)) map->update();
  });
  menu.showZoneWindow(window);
  window->slideIn();
}

RevampedZoneWindow* RevampedZoneWindow::current() {
  return dynamic_cast<RevampedZoneWindow*>(MenuScreen::current()->zoneWindow());
}

void RevampedZoneWindow::scrollToNode(int nodeID) {
  if (current()) current()->currentPanel().scrollToNode(nodeID);
}

void RevampedZoneWindow::slideIn() {
  Util::tweenIn(this, {.dx = 2 * background().width()});
  Util::fadeIn(shade_, 1, 0.1);
}

// Dispatches START_TWEEN immediately, so that the player can open the zone again during the
// animation.
void RevampedZoneWindow::closeWindow() {
  shade_->detach();
  Util::tweenOut(this, {.dx = background().width()});
  dispatch(START_TWEEN);
}

void RevampedZoneWindow::update() {
  panel_->update();
  updateReset();
}

void RevampedZoneWindow::showDrops() {
  DialogManager::showDialog(make<RevampedItemListWindow>("Drops", dropsOf(*difficulty_)));
}

// Enables the reset button as soon as the player may reset the zone.
void RevampedZoneWindow::updateReset() {
  if (resetTimer_) resetTimer_->stop();

  const double millisecondsLeft = progress_->resetStamp() - Util::dateToNumber();
  const bool isReady = millisecondsLeft <= 0;
  Util::enableButton(&view_->child("resetBtn"), isReady && progress_->getIfResettable());
  if (isReady) return;

  // Check again when the time is up, but at least once a second.
  const double pause = std::min(millisecondsLeft, 1000.0);
  resetTimer_ = Timer::once(pause, this, [this] { updateReset(); });
}

void RevampedZoneWindow::askReset() {
  DialogManager::ask(LangBook::lookupString("zone", "reset_title"),
                     LangBook::lookupString("zone", "reset_msg", zone_->name()), this,
                     [this] { reset(); });
}

void RevampedZoneWindow::reset() {
  // The progress must change even if this window has closed before the answer arrives.
  const auto applyReset = [progress = progress_](DALCEvent& reply) {
    progress->setResetStamp(reply.esob.getNumber(EsConstants::ZONE_RESET_STAMP));
    progress->clearNodes();
  };
  const auto showReset = [this] {
    view_->child("resetBtn").setVisible(false);
    update();
    dispatch(CharacterEvent::RESET_ZONE);
  };
  ask(CharacterDALC::doResetZone(*difficulty_), this, showReset, {.apply = applyReset});
}
