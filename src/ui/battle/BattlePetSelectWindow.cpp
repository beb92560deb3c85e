/*
 * Asks for the target of a skill by borrowing the candidate pets from the field and listening for
 * their select events. onPetSelected() records the choice and passes the event on to the window's
 * own listeners. remove() must run at the end, because it has the screen put the pets back.
 */
#include "ui/battle/BattlePetSelectWindow.h"

#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/pet/PetRef.h"
#include "model/tutorial/TutorialRailManager.h"
#include "runtime/art/Art.h"
#include "ui/battle/BattlePet.h"
#include "ui/battle/BattleScreen.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

namespace {

bool isLearning() {
  return !player().railManager()->isRailCompleted(TutorialRailManager::TUTORIAL_RAIL);
}

}  // namespace

// During the tutorial closable_ is false even if the caller passes true, which hides the close
// button and ignores clicks outside.
BattlePetSelectWindow::BattlePetSelectWindow(BattleScreen& screen, Record<PetSkillRef> skill,
                                             BattlePets pets, bool allowCloseByClickOutside)
    : screen_(&screen),
      skill_(std::move(skill)),
      pets_(std::move(pets)),
      closable_(allowCloseByClickOutside && !isLearning()) {
  Art::fill(*this, "BattlePetSelectWindow");
  auto& prompt = child<TextField>("nameTxt");
  prompt.setHtmlText("Choose a target for " + skill_->coloredName());
  Util::resizeText(prompt);
  Util::anchor(&prompt, Util::POSITION_TOP_CENTER);
  Util::anchor(&child("closeBtn"), Util::POSITION_TOP_RIGHT);
  child("closeBtn").setVisible(closable_);

  borrowPets();
  addBG({.alpha = 0.7});
  if (closable_) on(event::click, this, [this] { remove(); });
  listenForBack([this] { remove(); });  // the back key closes the window in any case
}

// Moves the pets from the field into this window, so that they are in front of its background.
// remove() returns them.
void BattlePetSelectWindow::borrowPets() {
  // Pets lower on the screen are added later and so overlap those behind them: y = 300 comes
  // before y = 420.
  std::ranges::stable_sort(pets_, {}, &BattlePet::y);
  for (const auto& pet : pets_)
    add(pet).on(event::select, this, [this, pet = pet.get()] { onPetSelected(*pet); });
}

BattlePetSelectWindow::~BattlePetSelectWindow() = default;

void BattlePetSelectWindow::onPetSelected(BattlePet& pet) {
  // Set before the dispatch, so that listeners can already read selectedPet().
  selected_ = &pet;
  if (isLearning()) {
    for (const auto& each : pets_) Util::removeGlow(each);
    GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_TARGET_SELECT);
  }
  dispatch(event::select);
}

void BattlePetSelectWindow::remove() {
  // A second call, such as the back key after a click, does nothing.
  if (isRemoved()) return;
  pets_.clear();
  if (screen_) screen_->orderPets();  // returns the pets to the field
  GameSprite::remove();
}
