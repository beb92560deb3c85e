/*
 * Takes the player from the guild page into the current battlefield, or shows a window that waits
 * for the next one. The building and the window's button share one entry function, which looks up
 * the current event, requests its data, stores the reply with the player and only then changes the
 * page. The window keeps its button disabled until its countdown completes.
 */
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

// Opens the current battlefield. Returns false if there is none.
bool enterBattlefield() {
  const Record<EventInfoRef> current = EventInfoBook::getCurrentEventInfoRef(BATTLEFIELD);
  if (!current) return false;

  MenuScreen* menu = MenuScreen::current();
  ask(BattlefieldDALC::getBattlefieldData(current->id()), menu, [menu](DALCEvent& reply) {
    // The data is stored whichever page is open; only the page change below depends on that.
    player().setBattlefieldData(BattlefieldData::fromEsObject(reply.esob));
    // The player may have gone to another page in the meantime.
    if (menu->pageID() == Page::PAGE_GUILD) menu->setPage(Page::PAGE_BATTLEFIELD);
  });
  // True means that the request has been sent. The page changes later, when the reply arrives.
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

  StateButton& button = content().child<StateButton>("goBtn");
  Util::setButtonText(button, "Go To Battlefield!");
  Util::onClick(button, this, &BattlefieldNoCurrentWindow::onClick);
  Util::disableButton(&button);  // until countDownTo() has finished

  if (next)
    countDownTo(next->startDate());
  else
    content().child<TextField>("statusTxt").setText("No Battlefield is scheduled at this time.");
}

// Shows the time until the battlefield opens, and then enables the button.
void BattlefieldNoCurrentWindow::countDownTo(double date) {
  TextField& status = content().child<TextField>("statusTxt");
  // The text field keeps the countdown alive.
  const auto countdown = make<CountDownTimer>(&status, [](double seconds) {
    return "Next Battlefield In: " + Util::prettyTimeFormat(seconds) + " ";
  });
  // Listen before the date is set, so that the completion isn't missed if the date has already
  // passed.
  countdown->once(event::complete, this, [this, &status] {
    status.setText("Battlefield Ready!");
    Util::enableButton(&content().child("goBtn"));
  });
  countdown->setCountDownTo(date);
}

// Looks the event up again, because the window may have stayed open long after the countdown
// ended. The window closes whether or not there is a battlefield to enter.
void BattlefieldNoCurrentWindow::onClick() {
  if (!enterBattlefield()) DialogManager::showError("There is no current Battlefield.");
  remove();
}
