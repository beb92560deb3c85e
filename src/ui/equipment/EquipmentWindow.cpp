/*
 * Shows one piece with its stats, its wearer and up to two buttons, and registers the function
 * through which DialogManager creates such a window. The options fix its form at construction:
 * `forceLoot` removes the buttons and the quality, `shopOverride` turns the upgrade button into
 * one that claims the piece, and otherwise that button opens the upgrade window. Later changes of
 * the piece reach update(), which refreshes the stats and the state of the button but not the
 * wearer.
 */
#include "ui/equipment/EquipmentWindow.h"

#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/equipment/EquipmentUpgrade.h"
#include "model/pet/PetData.h"
#include "model/rarity/RarityBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/equipment/EquipmentUpgradeWindow.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Slot.h"

namespace {

// Runs at startup. EquipmentWindow.h includes DialogManager.h, so DialogManager can create this
// window through the function without depending on it in return.
const AtStartup registration([] {
  DialogManager::openers().equipment = [](const Ref<EquipmentData>& piece,
                                          const EquipmentWindowOptions& options) {
    return make<RevampedEquipmentWindow>(piece, options);
  };
});

}  // namespace

EquipmentWindow::EquipmentWindow(const Ref<EquipmentData>& piece,
                                 const EquipmentWindowOptions& options)
    : piece_(piece),
      canClaim_(options.shopOverride),
      // Without its buttons, the window doesn't show the quality either.
      showcase_(make<EquipmentShowcase>(EquipmentShowcase::Parts{.quality = !options.forceLoot})),
      stats_(make<StatLines>(StatLines::equipment)) {
  Art::fill(*this, "EquipmentWindow");
  Util::showIn(child("placeholderShowcase"), showcase_, Fit::none);
  Util::showIn(child("placeholderStats"), stats_, Fit::none);
  showcase_->show(piece);
  showWearer();

  // Set this before the branches below, which both use it. The member is a Ref, so the button
  // stays alive after removeButtons() detaches it, and update() can still use it.
  upgradeBtn_ = &child<StateButton>("upgradeBtn");
  const bool hasButtons = !options.forceLoot;
  if (hasButtons)
    connectButtons();
  else
    removeButtons();

  piece->on(event::change, this, &EquipmentWindow::update);
  update();
}

void EquipmentWindow::connectButtons() {
  if (canClaim_) Util::setButtonText(*upgradeBtn_, "Claim");
  upgradeBtn_->on(event::click, this, &EquipmentWindow::onUpgrade);

  // A piece that is still to be claimed gets no bonuses button, even if it has bonuses.
  const bool showsBonuses = !canClaim_ && hasBonuses(*piece_);
  if (showsBonuses)
    Util::onClick(child("bonusesBtn"), this, [this] { showBonuses(*piece_); });
  else
    removeBonusesButton();
}

void EquipmentWindow::removeButtons() {
  upgradeBtn_->detach();
  child("bonusesBtn").detach();
}

void EquipmentWindow::showWearer() {
  // A uid of 0 or less means that the piece isn't the player's, so no pet is looked up and the
  // field shows "-".
  const bool playerOwnsPiece = piece_->uid() > 0;
  const Ref<PetData> wearer = playerOwnsPiece ? player().getEquippedPet(piece_->uid()) : nullptr;
  auto& field = child<TextField>("equippedTxt");
  Util::setFittedText(field, wearer ? wearer->name() : "-");

  const Record<RarityRef> rarity = wearer ? wearer->petRef()->rarityRef() : nullptr;
  // Without a wearer or a rarity, the text keeps its colour from the art.
  if (rarity) field.setTextColor(rarity->colorUint());
}

void EquipmentWindow::removeBonusesButton() {
  child("bonusesBtn").detach();
  upgradeBtn_->setX(0);  // centres the remaining button
}

void EquipmentWindow::update() {
  stats_->setValues(piece_->bonuses());
  stats_->setDifferences(piece_->gemBonuses());
  // Claiming is possible regardless of quality. Otherwise the button is enabled only while the
  // piece can still be improved.
  Util::enableButton(upgradeBtn_, canClaim_ || EquipmentUpgrade::isPossible(*piece_));
}

void EquipmentWindow::onUpgrade() {
  if (canClaim_) {
    // The view only reports the claim. Whoever listens for the event has to carry it out.
    dispatch(event::complete);
  } else {
    AudioManager::playClick();
    DialogManager::showDialog(make<RevampedEquipmentUpgradeWindow>(piece_));
  }
}

RevampedEquipmentWindow::RevampedEquipmentWindow(const Ref<EquipmentData>& piece,
                                                 const EquipmentWindowOptions& options)
    : BasicWindow({.title = piece->equipmentRef()->name()}) {
  // equipmentWindow() casts the content to EquipmentWindow without a check, so the content must
  // stay of this type.
  setContent(make<EquipmentWindow>(piece, options));
  content().on(event::complete, this, &BasicWindow::close);
}
