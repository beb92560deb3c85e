/*
 * Draws a pet from artwork symbols and replays parts of the drawing after an upgrade. An effect
 * clip is laid over a placeholder, and on its brightest frame a callback rebuilds the stars or the
 * figure, lets the figure attack, and then tells the caller. Until that frame the panel keeps the
 * old look, even if the pet already has its new values. A level-up rebuilds nothing here, so it
 * plays its clip without a callback.
 */
#include "ui/pet/profile/HeroPanel.h"

#include "model/pet/PetData.h"
#include "runtime/art/Art.h"
#include "ui/pet/PetFigure.h"
#include "ui/pet/PetTypeIcon.h"
#include "ui/pet/PetViews.h"
#include "ui/utility/Layout.h"
#include "ui/utility/PurpleBanner.h"
#include "ui/utility/Slot.h"

void PetProfileUpgradeAnimation::playOver(DisplayObject& place, std::string_view symbol,
                                          const Object* owner, std::function<void()> change) {
  Sprite& parent = *place.parent();
  Util::removeObject(parent.find(symbol));  // the previous animation

  auto& clip = parent.add(make<PetProfileUpgradeAnimation>());
  Art::fill(clip, symbol);
  // The lookup at the top finds a running clip by this name, so a second call with the same symbol
  // replaces the clip instead of stacking another.
  clip.name = symbol;
  clip.mouseEnabled = clip.mouseChildren = false;
  // The clip is a sibling of `place`, not a child, so the center is needed in the parent's
  // coordinates.
  clip.setPosition(place.bounds(&parent).center());

  constexpr int brightestFrame = 20;
  if (change) clip.onFrame(brightestFrame, owner, std::move(change));
  clip.onFrame(clip.frames(), &clip, [&clip] { clip.remove(); });
}

HeroPanel::HeroPanel(const Ref<PetData>& pet) : pet_(pet) {
  Art::fill(*this, "HeroPanel");
  mouseChildren = false;
  const PetTypeRef* element = pet->petRef()->petTypeRef().get();
  tintScene(child<Sprite>("elementalBG"), element);
  child<PurpleBanner>("nameBanner").setBannerText(pet->petRef()->name());
  Util::showIn(child("placeholderElement"), make<PetTypeIcon>(element));
  recreateStars();
  recreateFigure();
}

HeroPanel::~HeroPanel() = default;

void HeroPanel::recreateStars() {
  showStarRow(child("placeholderStars"), *pet_->petRef(), pet_->fusion());
}

void HeroPanel::recreateFigure() {
  // Without a display record, figure_ keeps its value, which is null at first. That is why cheer()
  // checks it.
  if (const Record<PetDisplayRef> look = pet_->getDisplay())
    figure_ = &PetFigure::in(child("placeholderHero"), *look);
}

void HeroPanel::cheer() {
  if (figure_) figure_->play(PetRef::ANIMATION_ATTACK_TWO);
}

void HeroPanel::playFusionAnimation(const Object* owner, std::function<void()> changed) {
  // The animation is part of this panel, so `reveal` isn't called after the panel is gone.
  const auto reveal = [this, changed] {
    recreateStars();
    cheer();
    changed();
  };
  PetProfileUpgradeAnimation::playOver(child("placeholderStars"), "FusionAnimation", owner, reveal);
}

void HeroPanel::playTrainingAnimation(const Object* owner, std::function<void()> changed) {
  // The animation is part of this panel, so `reveal` isn't called after the panel is gone.
  const auto reveal = [this, changed] {
    // The figure is replaced before cheer(), because cheer() plays on whatever figure_ points to
    // at that moment.
    recreateFigure();
    cheer();
    changed();
  };
  PetProfileUpgradeAnimation::playOver(child("placeholderHero"), "TrainingAnimation", owner,
                                       reveal);
}

void HeroPanel::playLevelUp() {
  PetProfileUpgradeAnimation::playOver(child("placeholderHero"), "LevelUpAnimation");
  cheer();
}
