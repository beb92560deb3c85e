/*
 * Lets the player open the element chart from a button: a click builds the window and hands it to
 * DialogManager, while the startup registration makes the button known to Art under its symbol
 * name.
 */
#include "ui/battle/PetModifiersWindow.h"

#include "model/character/CurrentPlayer.h"
#include "model/tutorial/TutorialRailManager.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Effects.h"

namespace {
const AtStartup registration([] { Art::define<ButtonBattleElements>("ButtonBattleElements"); });
}

PetModifiersWindow::PetModifiersWindow() : DrawnWindow("PetModifiersWindow") {
  // The tutorial already darkens the screen, so use an invisible background.
  const TutorialRail* rail = player().railManager()->getActiveRail();
  // Without a rail, or at another step, the constructor adds no background of its own.
  if (rail && rail->isNextStep(TutorialRail::WELCOME_WARRIOR_ELEMENTAL_WHEEL_STEP_ID))
    addBGCantCloseByClickingOutside().on(event::click, this, [this] { remove(); });
  Util::tweenIn(this, {.dy = -Util::TWEEN_POSITION_OFFSET});
}

ButtonBattleElements::ButtonBattleElements(bool openOnClick) {
  Art::fill(*this, "ButtonBattleElements");
  // With `openOnClick` false, nothing happens on a click unless the owner calls onClick() itself.
  if (openOnClick) on(event::click, this, &ButtonBattleElements::onClick);
}

void ButtonBattleElements::onClick() { DialogManager::showDialog(make<PetModifiersWindow>()); }
