#include "ui/guild/building/BattlefieldEntry.h"

#include "dalcs/BattlefieldDALC.h"
#include "model/battlefield/BattlefieldData.h"
#include "model/character/CurrentPlayer.h"
#include "model/event/EventInfoBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/building/GuildBuilding.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

constexpr int BATTLEFIELD = EventRef::EVENT_TYPE_BATTLEFIELD;

// False when none is on.
bool enterBattlefield() {
  const Record<EventInfoRef> current = EventInfoBook::getCurrentEventInfoRef(BATTLEFIELD);
  if (!current) return false;
  MenuScreen* menu = MenuScreen::current();
  ask(BattlefieldDALC::getBattlefieldData(current->id()), menu, [menu](DALCEvent& reply) {
    player().setBattlefieldData(BattlefieldData::fromEsObject(reply.esob));
    if (menu->pageID() == Page::PAGE_GUILD) menu->setPage(Page::PAGE_BATTLEFIELD);
  });
  return true;
}

}  // namespace

void approachBattlefield() {
  if (enterBattlefield()) return;
  const Record<EventInfoRef> next = EventInfoBook::getNextEventInfoRef(BATTLEFIELD);
  DialogManager::showDialog(make<BattlefieldNoCurrentWindow>(
      next ? next->startDate() - ServerPlugin::getDate() : 0, next != nullptr));
}

BattlefieldNoCurrentWindow::BattlefieldNoCurrentWindow(double milliseconds, bool hasNext)
    : BasicWindow({.title = "BATTLEFIELD"}), start_(ServerPlugin::getDate() + milliseconds) {
  setContent(Art::create("BattlefieldNoCurrentWindow"));
  Util::showIn(content().child("placeholderBuilding"),
               make<GuildBuildingIcon>(GuildBuildingRef::GUILD_BUILDING_BATTLEFIELD));
  text_ = &content().child<TextField>("statusTxt");
  button_ = &content().child<StateButton>("goBtn");
  Util::setButtonText(*button_, "Go To Battlefield!");
  Util::disableButton(button_);
  Util::onClick(*button_, this, &BattlefieldNoCurrentWindow::onClick);
  text_->setText("No Battlefield is scheduled at this time.");
  if (!hasNext) return;
  showTimeLeft();
  ServerPlugin::globalTimer().on(event::timer, this, &BattlefieldNoCurrentWindow::onTick);
}

void BattlefieldNoCurrentWindow::showTimeLeft() {
  text_->setText("Next Battlefield In: " +
                 Util::prettyTimeFormat((start_ - ServerPlugin::getDate()) / 1000) + " ");
}

void BattlefieldNoCurrentWindow::onTick() {
  if (ServerPlugin::getDate() < start_) return showTimeLeft();
  ServerPlugin::globalTimer().off(event::timer, this);
  text_->setText("Battlefield Ready!");
  Util::enableButton(button_);
}

void BattlefieldNoCurrentWindow::onClick() {
  if (!enterBattlefield()) DialogManager::showError("There is no current Battlefield.");
  remove();
}
