/*
 * Holds the steps that the pet tabs share: refreshing after a change, and presenting an upgrade
 * with its price. A tab that sets celebrating_ for an animation relies on updateReworkWindow() to
 * clear it at the end. The tab is redrawn first, then the window around it.
 */
#include "model/item/CurrencyBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "ui/menu/MenuScreen.h"
#include "ui/pet/profile/PetProfileContents.h"
#include "ui/pet/profile/PetWindow.h"
#include "ui/utility/ButtonSparkle.h"
#include "ui/utility/Captions.h"

PetProfileContentBase::PetProfileContentBase(PetWindow& window, std::string_view symbol)
    : reworkWindow_(window), pet_(window.petData()) {
  Art::fill(*this, symbol);
}

void PetProfileContentBase::updateReworkWindow() {
  celebrating_ = false;
  update();
  reworkWindow_.update();
  showNoticesSoon();
}

void PetProfileContentBase::showNoticesSoon() {
  constexpr double noticeDelay = 1.7;
  // The timer belongs to the menu, so it doesn't depend on this tab still being open.
  if (MenuScreen* menu = MenuScreen::current())
    Loop::later(noticeDelay, menu, [menu] { menu->dispatch(MenuScreen::SHOW_POPUPS); });
}

void PetProfileContentBase::offerStep(StateButton& button, int gold, PetUpgrades::Lack lack) {
  Util::setButtonCost(button, gold, CurrencyRef::getCurrencyIcon(CurrencyRef::CURRENCY_GOLD));

  const bool possible = lack == PetUpgrades::Lack::nothing && reworkWindow_.ownsPet();
  Util::enableButton(&button, possible);
  if (possible)
    Util::addButtonSparkleTo(&button);
  else
    Util::removeButtonSparkleFrom(&button);
}
