/*
 * Shows the opponent that was found and leads to one of two ways out. Fighting opens the team
 * editor on top with the opponent's pets as enemies. Fleeing asks for confirmation, tells the
 * server, dispatches FLED and only then closes the window.
 */
#include "ui/pvp/PvPPlayerWindow.h"

#include "dalcs/EventDALC.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/event/TeamRow.h"
#include "ui/pet/PetInfoWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/OneLine.h"
#include "utility/Format.h"

namespace {

// Describes an opponent's pet, without the player's own badges for it.
void previewPet(PetPortrait& portrait) {
  const Ref<PetData> pet = portrait.petData();
  const auto preview = make<PetInfoWindow>(pet->petRef(), pet->skinID());
  preview->removeShards();
  DialogManager::showDialog(preview);
}

}  // namespace

Ref<RevampedPreBattleSelectWindow> teamWindowOf(const GauntletKind& kind) {
  using Window = RevampedPreBattleSelectWindow;
  return make<Window>(kind.hasBoss ? Window::BOSS_PVP_FIGHT : Window::PVP_FIGHT);
}

PvPPlayerWindow::PvPPlayerWindow(const PvPPlayerData& opponent, const GauntletKind& kind)
    : BasicWindow(
          {.backgroundPanelType = BasicWindowConstants::panelSmall, .title = "Player Found"}),
      kind_(kind) {
  const Ref<Sprite> content = Art::create("PvPPlayerContent");
  const auto write = [&content](const char* field, const std::string& text) {
    Util::writeName(content->child<TextField>(field), text);
  };
  write("nameTxt", Util::parseName(opponent.name, opponent.guildInitials));
  // A rank of 0 or less counts as unranked and shows "-".
  write("rankTxt", opponent.rank > 0 ? Util::numberFormat(opponent.rank) : "-");
  write("winTxt", "+" + Util::numberFormat(opponent.playerWinPoints));
  // The points at stake are stored as a positive amount and negated for display, so 8 is formatted
  // as -8.
  write("loseTxt", Util::numberFormat(-opponent.playerLosePoints));

  showTeam(content->child("placeholderPets"), opponent.pets, previewPet);
  Util::onClick(content->child("fleeBtn"), this, [this] { closeWindow(); });
  // The click handler keeps its own copy of the pets, since `opponent` is only a reference for the
  // length of the constructor.
  Util::onClick(content->child("playBtn"), this, [this, pets = opponent.pets] { fight(pets); });
  closeBtn().setVisible(false);
  setContent(content);
}

// Opens the team editor, from which the player starts the fight.
void PvPPlayerWindow::fight(const PetList& opponents) {
  const auto window = teamWindowOf(kind_);
  window->setCustomEnemiesList(opponents);
  DialogManager::showDialog(window, this);
}

// Overrides the normal closing so that it only asks. The window stays open unless the player
// confirms, and the real closing happens in onFled().
void PvPPlayerWindow::closeWindow() {
  DialogManager::ask(LangBook::lookupString("pvp", "concede_title"),
                     LangBook::lookupString("pvp", "concede_msg"), this, [this] { flee(); });
}

void PvPPlayerWindow::flee() {
  // Close the window even if the server rejects the request.
  ask(EventDALC::doEventFlee(kind_.eventType), this, &PvPPlayerWindow::onFled,
      {.failed = [this] { onFled(); }});
}

// Reached after success and after failure alike. It calls the base class's closeWindow() by name,
// because this class's own version would ask the player again.
void PvPPlayerWindow::onFled() {
  dispatch(FLED);
  BasicWindow::closeWindow();
}
