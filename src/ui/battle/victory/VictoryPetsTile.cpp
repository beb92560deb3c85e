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

  void countUp() {
    const int gain = pet_->exp() - exp_, step = toInt(std::ceil(gain / 50.0));
    if (gain <= 0) return;
    add(make<BattleDisplayText>("+" + std::to_string(gain), BattleDisplayText::COLOR_ORANGE,
                                FloatingText{.y = 30, .scale = 0.55}));
    Loop::later(0.25, this, [=, this] {
      Loop::phases().on(event::frame, this, [=, this] {
        exp_ = std::min(exp_ + step, pet_->exp());
        const bool rose = levelUp();
        update();
        if (exp_ == pet_->exp() && !rose) Loop::phases().off(event::frame, this);
      });
    });
  }

  void update() override {
    const int cap = levelCap(*pet_), level = PetRef::getLevelFromExp(exp_, cap);
    const int have = exp_ - PetRef::getExpFromLevel(level);
    const int need = PetRef::getExpFromLevel(level + 1) - PetRef::getExpFromLevel(level);
    child("expBar").setScaleX(level >= cap ? 1 : double(have) / need);
    Util::setFittedText(child<TextField>("percTxt"),
                        level >= cap ? "MAX" : std::to_string(have) + " / " + std::to_string(need));
    child<Sprite>("level").child<TextField>("lvlTxt").setText(std::to_string(shownLevel()));
  }

 private:
  // Raises the displayed level by one if the experience has reached it.
  bool levelUp() {
    if (PetRef::getLevelFromExp(exp_, levelCap(*pet_)) <= shownLevel()) return false;
    shown_->setLevel(shownLevel() + 1);
    portrait_->petPortraitBase().powerTxt().setText(decimal(shown_->powerlevel()));
    AudioManager::playSound(SoundRef::LEVEL_UP);
    if (!child("levelUpIcon").visible()) Util::zoomIn(&child("levelUpIcon"));
    child("levelUpIcon").setVisible(true);
    DisplayObject* level = &child("level");
    animate(level, 0.1, {.scaleX = 1.25, .scaleY = 1.25});
    animate(level, 0.1, {.scaleX = 1, .scaleY = 1}, {.delay = 0.1});
    return true;
  }

  const Ref<PetData> pet_, shown_;
  const Ref<PetPortrait> portrait_;
  int exp_;
};

VictoryPetsTile::VictoryPetsTile(const std::vector<Ref<PetData>>& team, int exp,
                                 DisplayObject& arrow)
    : arrow_(&arrow), expRemaining_(exp) {
  Droskans::SAVE_STATE().setDisabledSlots({});  // give every pet a share of the experience
  for (const auto& pet : team) waiting_.push_back(make<VictoryPetTile>(pet));
  arrow.setVisible(false);
  arrow.on(event::click, this, &VictoryPetsTile::showNextGroup);
  autoAssignExp(team);
}

VictoryPetsTile::~VictoryPetsTile() = default;

void VictoryPetsTile::autoAssignExp(const std::vector<Ref<PetData>>& team) {
  std::vector<int> needs;
  for (const auto& pet : team) {
    const int cap = levelCap(*pet);
    needs.push_back(pet->level() < cap ? PetRef::getExpFromLevel(cap) - pet->exp() : 0);
  }
  const std::vector<int> shares = splitExp(expRemaining_, needs);
  std::vector<PetExp> gifts;
  for (std::size_t i = 0; i < team.size(); ++i) {
    if (shares[i]) gifts.push_back({team[i]->uid(), shares[i]});
    expRemaining_ -= shares[i];
  }
  if (gifts.empty()) return onResults();
  ask(PetDALC::doUseExpPets(gifts), this, &VictoryPetsTile::onResults,
      {.apply = [](DALCEvent& reply) { applyExp(reply); }, .failed = [this] { onResults(); }});
}

void VictoryPetsTile::onResults() {
  for (const auto& tile : waiting_) {
    const auto& pet = tile->petData();
    for (const auto& skill : pet->petRef()->getLevelSkills(tile->shownLevel() + 1, pet->level()))
      learned_.emplace_back(skill, pet);
  }
  hasResults_ = true;
  if (hasTween_) tweenComplete();
}

void VictoryPetsTile::tweenComplete() {
  hasTween_ = true;
  if (!hasResults_) return;
  showNextGroup();
  checkQueue();
}

void VictoryPetsTile::showNextGroup() {
  constexpr double span = 500, TILE_OFFSET = 300, pause = 0.35;
  Util::destroyChildren(*this);
  arrow_->setVisible(false);
  const int count = std::min<int>(waiting_.size(), std::max(1, VariableBook::petTeamSize()));
  for (int i = 0; i < count; ++i) {
    VictoryPetTile* tile = &add(waiting_.front());
    waiting_.pop_front();
    const double place = (i + 0.5) * span / count - span / 2;
    tile->setScale(count == 5 ? 0.8 : count == 4 ? 0.9 : 1);
    tile->setX(place + TILE_OFFSET);
    tile->setAlpha(0);
    animate(tile, 0.5, {.x = place, .alpha = 1},
            {.delay = pause * i, .done = [tile] { tile->countUp(); }});
  }
  if (!waiting_.empty())
    Loop::later(pause * (count - 1) + 0.5, this, [this] { arrow_->setVisible(true); });
}

void VictoryPetsTile::checkQueue() {
  if (learned_.empty()) return;
  const auto notice =
      make<RevampedPetSkillUnlockWindow>(learned_.front().first, learned_.front().second);
  learned_.pop_front();
  notice->once(BasicWindow::START_TWEEN, this, &VictoryPetsTile::checkQueue);
  DialogManager::showOn(GameContainer::LAYER_OVERLAY, notice);
}
