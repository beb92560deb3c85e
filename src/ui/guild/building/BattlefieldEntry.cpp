#include "ui/guild/building/BattlefieldEntry.h"

#include "dalcs/BattlefieldDALC.h"
#include "model/battlefield/BattlefieldData.h"
#include "model/character/CurrentPlayer.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildWindow.h"
#include "ui/guild/building/GuildBuilding.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

constexpr int BATTLEFIELD = EventRef::EVENT_TYPE_BATTLEFIELD;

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

void openBattlefield() {
  if (enterBattlefield()) return;
  DialogManager::showDialog(
      make<BattlefieldNoCurrentWindow>(EventInfoBook::getNextEventInfoRef(BATTLEFIELD)));
}

BattlefieldNoCurrentWindow::BattlefieldNoCurrentWindow(const Record<EventInfoRef>& next)
    : BasicWindow({.title = "BATTLEFIELD"}) {
  closeWithoutGuild(*this);
  setContent(Art::create("BattlefieldNoCurrentWindow"));
  Util::showIn(content().child("placeholderBuilding"),
               make<GuildBuildingIcon>(GuildBuildingRef::GUILD_BUILDING_BATTLEFIELD));
  TextField& status = content().child<TextField>("statusTxt");
  StateButton& button = content().child<StateButton>("goBtn");
  Util::setButtonText(button, "Go To Battlefield!");
  Util::disableButton(&button);
  Util::onClick(button, this, &BattlefieldNoCurrentWindow::onClick);
  status.setText("No Battlefield is scheduled at this time.");
  if (!next) return;
  const auto countdown = make<CountDownTimer>(&status, [](double seconds) {
    return "Next Battlefield In: " + Util::prettyTimeFormat(seconds) + " ";
  });
  countdown->once(event::complete, this, [&status, &button] {
    status.setText("Battlefield Ready!");
    Util::enableButton(&button);
  });
  countdown->setCountDownTo(next->startDate());
}

void BattlefieldNoCurrentWindow::onClick() {
  if (!enterBattlefield()) DialogManager::showError("There is no current Battlefield.");
  remove();
}
