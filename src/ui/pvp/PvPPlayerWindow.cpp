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

Ref<RevampedPreBattleSelectWindow> teamWindowOf(const GauntletKind& kind) {
  using Window = RevampedPreBattleSelectWindow;
  return make<Window>(kind.hasBoss ? Window::BOSS_PVP_FIGHT : Window::PVP_FIGHT);
}

PvPPlayerWindow::PvPPlayerWindow(const PvPPlayerData& opponent, const GauntletKind& kind)
    : BasicWindow(
          {.backgroundPanelType = BasicWindowConstants::panelSmall, .title = "Player Found"}),
      kind_(kind) {
  const Ref<Sprite> content = Art::create("PvPPlayerContent");
  for (const auto& [field, text] :
       {std::pair("nameTxt", Util::parseName(opponent.name, opponent.guildInitials)),
        {"rankTxt", opponent.rank > 0 ? Util::numberFormat(opponent.rank) : "-"},
        {"winTxt", "+" + Util::numberFormat(opponent.playerWinPoints)},
        {"loseTxt", Util::numberFormat(-opponent.playerLosePoints)}})
    Util::writeName(content->child<TextField>(field), text);
  showTeam(content->child("placeholderPets"), opponent.pets, [](PetPortrait& portrait) {
    const auto preview =
        make<PetInfoWindow>(portrait.petData()->petRef(), portrait.petData()->skinID());
    preview->removeShards();
    DialogManager::showDialog(preview);
  });
  Util::onClick(content->child("fleeBtn"), this, [this] { closeWindow(); });
  Util::onClick(content->child("playBtn"), this, [this, pets = opponent.pets] {
    const auto window = teamWindowOf(kind_);
    window->setCustomEnemiesList(pets);
    DialogManager::showDialog(window, this);
  });
  closeBtn().setVisible(false);
  setContent(content);
}

void PvPPlayerWindow::closeWindow() {
  DialogManager::ask(LangBook::lookupString("pvp", "concede_title"),
                     LangBook::lookupString("pvp", "concede_msg"), this, [this] { flee(); });
}

void PvPPlayerWindow::flee() {
  ask(EventDALC::doEventFlee(kind_.eventType), this, &PvPPlayerWindow::onFled,
      {.failed = [this] { onFled(); }});
}

void PvPPlayerWindow::onFled() {
  dispatch(FLED);
  BasicWindow::closeWindow();
}
