#include "ui/battle/victory/VictoryPetsTile.h"

#include "Droskans.h"
#include "dalcs/PetDALC.h"
#include "model/audio/AudioManager.h"
#include "model/battle/ExpSplit.h"
#include "model/character/Character.h"
#include "model/pet/PetData.h"
#include "model/pet/PetUpgrades.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/battle/BattleDisplayText.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/pet/PetInfoWindow.h"
#include "ui/pet/PetPortrait.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"

namespace {

int levelCap(const PetData& pet) { return PetUpgrades::levelCap(*Character::current(), pet); }

// Returns the experience that the pet needs to reach its highest level.
int expToCap(const PetData& pet) {
  const int cap = levelCap(pet);
  return pet.level() < cap ? PetRef::getExpFromLevel(cap) - pet.exp() : 0;
}

void applyExp(DALCEvent& reply) {
  if (Character* player = Character::current()) PetUpgrades::applyExperience(*player, reply.esob);
}

}  // namespace

// A pet with an experience bar that fills up to its new value after a battle.
class VictoryPetTile : public GameSprite {
 public:
  explicit VictoryPetTile(const Ref<PetData>& pet)
      : pet_(pet),
        shown_(pet->copy()),
        portrait_(make<PetPortrait>(shown_, PetPortraitOptions{.followUpdates = false})),
        exp_(pet->exp()) {
    Art::fill(*this, "VictoryPetTile");
    portrait_->petPortraitBase().hideStars();
    Util::showIn(child("placeholderPortrait"), portrait_);
    mouseChildren = false;
    update();
  }

  const Ref<PetData>& petData() const { return pet_; }
  int shownLevel() const { return shown_->level(); }

  // Shows how much experience the pet has gained, and fills the bar in at most 50 steps.
  void countUp() {
    const int gain = pet_->exp() - exp_;
    if (gain <= 0) return;
    add(make<BattleDisplayText>("+" + std::to_string(gain), BattleDisplayText::COLOR_ORANGE,
                                FloatingText{.y = 30, .scale = 0.55}));
    step_ = toInt(std::ceil(gain / 50.0));
    Loop::later(0.25, this,
                [this] { Loop::phases().on(event::frame, this, &VictoryPetTile::addStep); });
  }

  void update() override {
    const int cap = levelCap(*pet_);
    const int level = PetRef::getLevelFromExp(exp_, cap);
    const int start = PetRef::getExpFromLevel(level);
    const int have = exp_ - start;
    const int need = PetRef::getExpFromLevel(level + 1) - start;
    const bool full = level >= cap;
    const std::string progress = std::to_string(have) + " / " + std::to_string(need);

    child("expBar").setScaleX(full ? 1 : double(have) / need);
    Util::setFittedText(child<TextField>("percTxt"), full ? "MAX" : progress);
    child<Sprite>("level").child<TextField>("lvlTxt").setText(std::to_string(shownLevel()));
  }

 private:
  // Called in each frame until the bar and the level have reached their new values. Shows at most
  // one new level per frame.
  void addStep() {
    exp_ = std::min(exp_ + step_, pet_->exp());
    const bool rises = PetRef::getLevelFromExp(exp_, levelCap(*pet_)) > shownLevel();
    if (rises) levelUp();
    update();
    if (exp_ == pet_->exp() && !rises) Loop::phases().off(event::frame, this);
  }

  void levelUp() {
    shown_->setLevel(shownLevel() + 1);
    portrait_->petPortraitBase().powerTxt().setText(decimal(shown_->powerlevel()));
    AudioManager::playSound(SoundRef::LEVEL_UP);

    DisplayObject* icon = &child("levelUpIcon");
    if (!icon->visible()) Util::zoomIn(icon);
    icon->setVisible(true);

    DisplayObject* level = &child("level");
    animate(level, 0.1, {.scaleX = 1.25, .scaleY = 1.25});
    animate(level, 0.1, {.scaleX = 1, .scaleY = 1}, {.delay = 0.1});
  }

  const Ref<PetData> pet_;
  const Ref<PetData> shown_;  // a copy, whose level rises step by step
  const Ref<PetPortrait> portrait_;
  int exp_;  // as shown by the bar
  int step_ = 0;
};

namespace {

constexpr double SLIDE_SECONDS = 0.5;

// Returns the scale of the tiles in a group. Larger groups need smaller tiles.
double scaleInGroupOf(int count) {
  switch (count) {
    case 4:
      return 0.9;
    case 5:
      return 0.8;
    default:
      return 1;
  }
}

// Slides a tile in from the right, and then shows its new experience.
void slideIn(VictoryPetTile& tile, double x, double delay) {
  constexpr double TILE_OFFSET = 300;
  tile.setX(x + TILE_OFFSET);
  tile.setAlpha(0);
  animate(&tile, SLIDE_SECONDS, {.x = x, .alpha = 1},
          {.delay = delay, .done = [&tile] { tile.countUp(); }});
}

}  // namespace

VictoryPetsTile::VictoryPetsTile(const std::vector<Ref<PetData>>& team, int exp,
                                 DisplayObject& arrow)
    : arrow_(&arrow), expRemaining_(exp) {
  Droskans::SAVE_STATE().setDisabledSlots({});  // give every pet a share of the experience
  for (const auto& pet : team) waiting_.push_back(make<VictoryPetTile>(pet));
  arrow.setVisible(false);
  arrow.on(event::click, this, &VictoryPetsTile::showNextGroup);

  // Don't wait for the banner, because the loot includes the experience that remains.
  autoAssignExp(team);
}

VictoryPetsTile::~VictoryPetsTile() = default;

// Divides the experience among the pets, and sends the result to the server.
void VictoryPetsTile::autoAssignExp(const std::vector<Ref<PetData>>& team) {
  std::vector<int> needs;
  for (const auto& pet : team) needs.push_back(expToCap(*pet));
  const std::vector<int> shares = splitExp(expRemaining_, needs);

  std::vector<PetExp> gifts;
  for (std::size_t i = 0; i < team.size(); ++i) {
    if (shares[i]) gifts.push_back({team[i]->uid(), shares[i]});
    // This is only shown in the loot. The player's record changes when the server answers.
    expRemaining_ -= shares[i];
  }

  if (gifts.empty()) return onResults();
  // Show the pets even if the server rejects the request.
  ask(PetDALC::doUseExpPets(gifts), this, &VictoryPetsTile::onResults,
      {.apply = [](DALCEvent& reply) { applyExp(reply); }, .failed = [this] { onResults(); }});
}

// Called when the pets have their new experience. They appear after the banner.
void VictoryPetsTile::onResults() {
  findLearnedSkills();
  petsHaveExp_ = true;
  if (bannerHasAppeared_) showPets();
}

// Compares the new levels of the pets with the old ones, which the tiles still show.
void VictoryPetsTile::findLearnedSkills() {
  for (const auto& tile : waiting_) {
    const auto& pet = tile->petData();
    const int firstNewLevel = tile->shownLevel() + 1;
    for (const auto& skill : pet->petRef()->getLevelSkills(firstNewLevel, pet->level()))
      learned_.push_back({skill, pet});
  }
}

void VictoryPetsTile::tweenComplete() {
  bannerHasAppeared_ = true;
  if (petsHaveExp_) showPets();
}

void VictoryPetsTile::showPets() {
  showNextGroup();
  showNextSkill();
}

// Replaces the pets with the next ones that are waiting, at most as many as fit into a team.
void VictoryPetsTile::showNextGroup() {
  constexpr double span = 500, pause = 0.35;
  Util::destroyChildren(*this);
  arrow_->setVisible(false);

  const int count = std::min<int>(waiting_.size(), std::max(1, VariableBook::petTeamSize()));
  for (int i = 0; i < count; ++i) {
    VictoryPetTile& tile = add(waiting_.front());
    waiting_.pop_front();
    tile.setScale(scaleInGroupOf(count));
    const double x = (i + 0.5) * span / count - span / 2;
    slideIn(tile, x, pause * i);
  }

  const double end = pause * (count - 1) + SLIDE_SECONDS;
  if (!waiting_.empty()) Loop::later(end, this, [this] { arrow_->setVisible(true); });
}

// Shows the skills that the pets have learned, one after another. Each one appears when the window
// of the previous one starts to close.
void VictoryPetsTile::showNextSkill() {
  if (learned_.empty()) return;
  const auto [skill, pet] = learned_.front();
  learned_.pop_front();
  const auto notice = make<RevampedPetSkillUnlockWindow>(skill, pet);
  notice->once(BasicWindow::START_TWEEN, this, &VictoryPetsTile::showNextSkill);
  DialogManager::showOn(GameContainer::LAYER_OVERLAY, notice);
}
