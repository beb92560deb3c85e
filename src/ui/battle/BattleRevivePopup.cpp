/*
 * Shows the price of a revival and passes the choice made with either button through answer(),
 * which reports it and closes the window.
 */
#include "ui/battle/BattleRevivePopup.h"

#include "model/item/CurrencyBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "ui/utility/Captions.h"

BattleRevivePopup::BattleRevivePopup() : BasicWindow({.title = "Revive?"}) {
  const auto content = Art::create("BattleReviveContent");
  Util::setButtonCost(content->child<StateButton>("acceptBtn"), VariableBook::battleReviveCost(),
                      CurrencyRef::getCurrencyIcon(CurrencyRef::CURRENCY_CREDITS));
  content->child("acceptBtn").on(event::click, this, [this] { answer(event::select); });
  content->child("cancelBtn").on(event::click, this, [this] { answer(CANCEL); });
  setContent(content);
  // The back key is ignored too, so the player has to press one of the two buttons.
  closeBtn().setVisible(false);
}

void BattleRevivePopup::answer(Name type) {
  // Comes before close(), so listeners are told while the popup is still open.
  dispatch(type);
  close();
}
