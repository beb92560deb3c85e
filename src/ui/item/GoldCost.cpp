/*
 * Keeps a price and the colour of its button in step with the player's gold. update() runs at
 * construction, after each change of the player and after setCost(); check() makes the same
 * comparison when the action is about to happen. Exactly enough gold counts as enough.
 */
#include "ui/item/GoldCost.h"

#include "model/character/CurrentPlayer.h"
#include "model/item/CurrencyBook.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Slot.h"

GoldCost::GoldCost(StateButton& button) : button_(&button) {
  Art::fill(*this, "GoldCost");
  Util::showPicture(child("goldIcon"), CurrencyRef::getCurrencyIcon(CurrencyRef::CURRENCY_GOLD));
  player().on(event::change, this, &GoldCost::update);
  update();
}

void GoldCost::setCost(int cost) {
  cost_ = cost;
  update();
}

bool GoldCost::check(const std::string& refusal) const {
  const bool enough = player().gold() >= cost_;
  if (!enough)
    DialogManager::showMessage(LangBook::lookupString("general", "insufficient_gold"), refusal);
  return enough;
}

void GoldCost::update() {
  const bool enough = player().gold() >= cost_;
  auto& field = child<TextField>("costTxt");
  field.setTextColor(enough ? 0xFFFFFF : Util::LIGHT_RED);
  Util::setFittedText(field, std::to_string(cost_));

  // Turn the green artwork red, but keep some of its shading.
  const ColorTransform unchanged, greenToRed{0.6, 0.35, 0.6, 165, 10, 25};
  // Recolours the lowest child of every button state, so the colour stays right when the state
  // changes. For example, green (40, 180, 40) becomes (189, 73, 49).
  for (const Sprite* state : button_->states()) {
    DisplayObject& artwork = *state->at(0);
    artwork.setColor(enough ? unchanged : greenToRed);
  }
}
