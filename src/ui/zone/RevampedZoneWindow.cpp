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
  for (int id = 0; id < difficulty.nodes().size(); ++id)
    if (const Record<ZoneNodeRef> node = difficulty.getNode(id))
      names.insert(names.end(), node->loot().begin(), node->loot().end());
  return names;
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
  Zones& zones = *player().zones();
  for (int type : {+ZoneDifficultyRef::TYPE_STORY, +ZoneDifficultyRef::TYPE_HARD, difficulty})
    if (const auto each = zone_->getDifficulty(type)) zones.addZoneData(make<ZoneData>(*each));
  progress_ = zones.getZoneData(zone_->id(), difficulty);

  DisplayObject& list = view_->child("placeholderList");
  panel_ = make<ZoneDifficultyPanel>(*difficulty_, list.width(), list.height());
  Util::usePlaceHolderPosition(&list, panel_);
  view_->child<TextField>("difficultyTxt")
      .setText("DIFFICULTY: " + Util::upperCase(ZoneDifficultyRef::getTypeName(difficulty)) +
               " MODE");
  view_->child("dropsBtn").setVisible(!lootOf(*difficulty_).empty());
  Util::onClick(view_->child("dropsBtn"), this, &RevampedZoneWindow::showDrops);
  view_->child("resetBtn").setVisible(difficulty_->canReset());
  Util::onClick(view_->child("resetBtn"), this, &RevampedZoneWindow::askReset);
  updateReset();
  setContent(view_);
  addBG().detach();                  // don't block clicks on the map and the HUD
  background().mouseEnabled = true;  // block clicks on buttons behind the window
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

void RevampedZoneWindow::open(const Record<ZoneRef>& zone) {
  MenuScreen& menu = *MenuScreen::current();
  const int difficulty = menu.zoneDifficultySelect().selected();
  const auto nodes = zone ? zone->getDifficulty(difficulty) : nullptr;
  if (!nodes || (current() && current()->difficulty_ == nodes)) return;
  menu.clearZoneWindow();
  const auto window = make<RevampedZoneWindow>(zone, difficulty);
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
  ItemList drops;
  for (const std::string& name : lootOf(*difficulty_)) {
    const Record<LootRef> table = LootBook::getLootByName(name);
    if (!table) continue;
    for (const Ref<ItemData>& item : table->loot())
      if (!LootRef::isItemInVector(*item->itemRef(), drops)) drops.push_back(item);
  }
  DialogManager::showDialog(make<RevampedItemListWindow>("Drops", drops));
}

void RevampedZoneWindow::updateReset() {
  if (resetTimer_) resetTimer_->stop();
  const double wait = progress_->resetStamp() - Util::dateToNumber();
  Util::enableButton(&view_->child("resetBtn"), progress_->getIfResettable() && wait <= 0);
  if (wait > 0) resetTimer_ = Timer::once(std::min(wait, 1000.0), this, [this] { updateReset(); });
}

void RevampedZoneWindow::askReset() {
  DialogManager::ask(LangBook::lookupString("zone", "reset_title"),
                     LangBook::lookupString("zone", "reset_msg", zone_->name()), this,
                     [this] { reset(); });
}

void RevampedZoneWindow::reset() {
  ask(CharacterDALC::doResetZone(*difficulty_), this,
      [this] {
        view_->child("resetBtn").setVisible(false);
        update();
        dispatch(CharacterEvent::RESET_ZONE);
      },
      {.apply = [progress = progress_](DALCEvent& reply) {
        progress->setResetStamp(reply.esob.getNumber(EsConstants::ZONE_RESET_STAMP));
        progress->clearNodes();
      }});
}
