#include "ui/battle/BattleRevivePopup.h"

#include "model/item/CurrencyBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "ui/utility/Captions.h"

BattleRevivePopup::BattleRevivePopup() : BasicWindow({.title = "Revive?"}) {
  const auto content = Art::create("BattleReviveContent");
  Util::setButtonCost(content->child<StateButton>("acceptBtn"), VariableBook::battleReviveCost(),
                      CurrencyRef::getCurrencyIcon(CurrencyRef::CURRENCY_CREDITS));
  for (const auto& [button, answer] :
       {std::pair{"acceptBtn", event::select}, std::pair{"cancelBtn", CANCEL}})
    content->child(button).on(event::click, this, [this, answer = answer] {
      dispatch(answer);
      close();
    });
  setContent(content);
  closeBtn().setVisible(false);
}
