/*
 * Shows the next fusion of a pet with its shards, stat gains and price, or a closing view when
 * nextFusion() has nothing more to offer. The fuse button leads to fuse(), which either reports
 * what is lacking or sends a request. The answer is applied to the player's data, and then
 * onFused() starts the animation on the hero panel. On its brightest frame, updateReworkWindow()
 * redraws this tab for the step that follows.
 */
#include "dalcs/PetDALC.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pet/PetShardLocatorWindow.h"
#include "ui/pet/PetViews.h"
#include "ui/pet/profile/HeroPanel.h"
#include "ui/pet/profile/PetProfileContents.h"
#include "ui/pet/profile/PetWindow.h"
#include "ui/refreshstore/RefreshStoreWindow.h"
#include "ui/shop/sharddust/ShardDustWindow.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

class PetFusionStatIncreasePanel : public GameSprite {
 public:
  explicit PetFusionStatIncreasePanel(const PetData& pet) {
    Art::fill(*this, "PetFusionStatIncreasePanel");
    for (const auto& [stat, field] : SHOWN_STATS) {
      const int percent = PetUpgrades::fusionGain(pet, stat);
      auto& statTxt = child<TextField>(std::string(field) + "Txt");
      Util::setFittedText(statTxt, "+" + decimal(percent) + "%");
    }
  }
};

// The answer is applied before the event is tracked, so the event reports the fusion that the pet
// has afterwards.
void applyFusion(const PetData& pet, const ServerObject& answer) {
  PetUpgrades::applyFusion(player(), answer);
  GameAnalytics::track(GameAnalyticsEventIDs::PET_FUSION,
                       {{"pet", pet.petRef()->name()}, {"fusion", pet.fusion()}});
}

}  // namespace

// Members are initialized in the order of their declaration, so nextStep_ is ready when
// promoteText_ reads the artwork's text through it.
PetProfileFusionContent::PetProfileFusionContent(PetWindow& window)
    : PetProfileContentBase(window, "PetProfileFusionContent"),
      nextStep_(child<Sprite>("nextStep")),
      maxFusion_(child<Sprite>("maxFusion")),
      promoteText_(nextStep_.child<TextField>("promoteTxt").text()) {
  showShardPicture(nextStep_.child("placeholderShardIcon"), *pet_->petRef());
  Util::onClick(nextStep_.child("fuseBtn"), this, &PetProfileFusionContent::fuse);
  PetShardLocatorWindow::openFrom(nextStep_.child("searchBtn"), pet_->petRef());

  // A fully fused pet doesn't need its shards any more, so offer to exchange them.
  auto& grinder = maxFusion_.child<StateButton>("shardCruncherBtn");
  Util::setButtonText(grinder, LangBook::lookupString("title", "shard_grinder"));
  grinder.on(event::click, this, [] { DialogManager::showDialog(make<ShardDustWindow>()); });

  auto& alchemy = maxFusion_.child<StateButton>("shardAlchemyBtn");
  Util::setButtonText(alchemy, LangBook::lookupString("title", "shard_alchemy"));
  alchemy.on(event::click, this, [] { RefreshStoreWindow::open(nullptr); });
}

void PetProfileFusionContent::update() {
  const std::optional<PetUpgrades::Fusion> next = PetUpgrades::nextFusion(*pet_);
  nextStep_.setVisible(next.has_value());
  maxFusion_.setVisible(!next);
  if (!next) return;

  // Fill in the saved text, not the text in the field, because the field loses its "#" on the
  // first update. For 3 stars, "#" becomes "3".
  const std::string promotion = Util::fillIn(promoteText_, "#", decimal(next->stars));
  nextStep_.child<TextField>("promoteTxt").setText(promotion);
  showShardBar(nextStep_.child("placeholderShardBar"),
               PetUpgrades::shardsHeld(player(), *pet_->petRef()), next->shards);
  Util::showNew<PetFusionStatIncreasePanel>(nextStep_.child("placeholderStats"), *pet_);
  offerStep(nextStep_.child<StateButton>("fuseBtn"), next->gold,
            PetUpgrades::lackForFusion(player(), *pet_));
}

void PetProfileFusionContent::fuse() {
  if (celebrating_) return;

  // Check again at the click, because the player's gold or shards may have changed since update()
  // set up the button.
  switch (PetUpgrades::lackForFusion(player(), *pet_)) {
    case PetUpgrades::Lack::items:
      DialogManager::showError(LangBook::lookupString("error", "fuse_no_require"));
      break;
    case PetUpgrades::Lack::gold:
      DialogManager::showError(LangBook::lookupString("error", "fuse_no_money"));
      break;
    case PetUpgrades::Lack::nothing:
      // The callback keeps its own reference to the pet, so that applying the answer doesn't
      // depend on this tab.
      ask(PetDALC::doShardFuse(*pet_), this, &PetProfileFusionContent::onFused,
          {.apply = [pet = pet_](DALCEvent& answer) { applyFusion(*pet, answer.esob); }});
      break;
  }
}

void PetProfileFusionContent::onFused() {
  // Until updateReworkWindow() clears this, fuse() returns at once and onShown() leaves the tab
  // alone. Otherwise, switching tabs during the animation would show the next step too early.
  celebrating_ = true;
  AudioManager::playSound(SoundRef::HERO_FUSION);
  reworkWindow_.heroPanel().playFusionAnimation(this, [this] { updateReworkWindow(); });
}
