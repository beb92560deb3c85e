#include "ui/battle/BattlePet.h"

#include "Droskans.h"
#include "es/EsConstants.h"
#include "events/battle/BattleEvent.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTypeBook.h"
#include "model/skill/SkillBook.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"
#include "runtime/display/Markup.h"
#include "ui/assets/AssetLoader.h"
#include "ui/assets/WhenLoaded.h"
#include "ui/battle/BattleDisplayText.h"
#include "ui/battle/BattlePetBuff.h"
#include "ui/battle/BattlePetSelectWindow.h"
#include "ui/battle/BattlePetStatusBar.h"
#include "ui/battle/BattlePlayer.h"
#include "ui/battle/BattleScreen.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/SpeechBubble.h"
#include "utility/Markup.h"

namespace {

constexpr double BAR_ABOVE_HEAD = 10;  // distance from the head to the middle of the health bar
constexpr double BUFF_ROW = 92;        // maximum distance from the first buff to the last

template <class Test>
BattlePetBuff* firstBuff(const std::vector<Ref<BattlePetBuff>>& buffs, Test test) {
  const auto found = std::ranges::find_if(buffs, [&](const auto& buff) { return test(*buff); });
  return found == buffs.end() ? nullptr : found->get();
}

}  // namespace

BattlePet::BattlePet(int index, PetData& pet, int totalHealth, int health, int totalMana, int mana,
                     bool defending)
    : index_(index),
      pet_(&pet),
      totalHealth_(std::max(0, totalHealth)),
      totalMana_(std::max(0, totalMana)),
      defending_(defending) {
  Art::fill(*this, "BattlePet");
  turnMarker_ = &holderFor("placeholderTurn");
  figure_ = &holderFor("placeholderImage");
  artScale_ = figure_->scaleY();
  mouseEnabled = false;
  for (int i = 0; i < count(); ++i) Util::disableInput(at(i));
  handCursor = true;
  on(event::click, this, &BattlePet::onClick);

  hitbox_ = &add(make<Sprite>());
  hitbox_->name = "hitbox";
  buffRow_ = &add(make<Sprite>());

  setHealth(health);
  setMana(mana);
  setTurn(false);
  setTarget(false);
  if (const auto& type = pet.petRef()->petTypeRef()) {
    if (const auto marker = AssetLoader::getCenteredAsset(type->getTurnIndicatorAsset()))
      turnMarker_->add(marker);
    AssetLoader::preload({type->getDeathAsset()});
  }
}

BattlePet::~BattlePet() = default;

// Also removes the text above the pet, so that it doesn't seem to belong to the next pet.
void BattlePet::remove() {
  for (const auto& text : texts_) Util::removeObject(text.get());
  GameSprite::remove();
}

Ref<BattlePet> BattlePet::fromEsObject(const ServerObject& object) {
  using namespace EsConstants;
  const auto data = PetData::fromEsObject(object, &player().equipment());
  if (!data) return nullptr;
  const auto pet = make<BattlePet>(
      object.getInteger(BATTLE_PET_INDEX), *data, object.getInteger(BATTLE_PET_TOTAL_HEALTH),
      object.getInteger(BATTLE_PET_CURRENT_HEALTH), object.getInteger(BATTLE_PET_TOTAL_MANA),
      object.getInteger(BATTLE_PET_CURRENT_MANA), object.getBoolean(BATTLE_PET_DEFENDING));
  for (const ServerObject& entry : object.getObjects(BATTLE_PET_BUFFS))
    if (const auto buff = BattlePetBuff::fromEsObject(entry)) pet->addBuff(buff, false);
  pet->setCooldowns(object.getIntegers(BATTLE_PET_COOLDOWNS));
  return pet;
}

// Replaces a placeholder with an empty sprite. The width of the placeholder sets the sprite's scale
// in percent.
Sprite& BattlePet::holderFor(const char* placeholder) {
  const auto holder = make<Sprite>();
  holder->setScale(child(placeholder).width() / 100);
  Util::usePlaceHolderPosition(&child(placeholder), holder);
  return *holder;
}

void BattlePet::setBattlePlayer(BattlePlayer& side) {
  if (side_) return;
  side_ = &side;
  name = (isMine() ? "own" : "foe") + std::to_string(index_);
  if (isMine()) {
    AssetPaths art;
    for (const auto& skill : pet_->getSkills()) {
      skill->loadAssets(art);
      if (skill->skillRef()) skill->skillRef()->loadFXAssets(art);
    }
    AssetLoader::preload(art);
  }
  child<Clip>("targetIndicator").goStop(isMine() ? 2 : 1);
  updateAsset();

  barSmall_ = &add(make<BattlePetStatusBar>(*this));
  barLarge_ = &add(make<BattlePetStatusBar>(*this, true));
  for (const auto& bar : {barSmall_, barLarge_}) {
    bar->graphics().fill(0, 0);
    bar->graphics().rect(-25, 0, 50, BAR_ABOVE_HEAD);  // makes the gap below the bar clickable
  }
  for (Sprite* part : std::initializer_list<Sprite*>{hitbox_, barSmall_, barLarge_}) {
    part->on(event::over, this, [this] { Util::offsetColorTransform(this, 60); });
    part->on(event::out, this, [this] { Util::offsetColorTransform(this, 0); });
  }
  Util::bringToTop(buffRow_);
  Util::bringToTop(&child("targetArrow"));
  bubble_ = &add(make<SpeechBubble>("", 0, 0, isMine()));
  updateStatusBar();
  placeParts();
  updateBuffIndicators();
}

void BattlePet::fitInto(double width, double height) {
  const Rect box = pet_->getHitbox();
  figure_->setScale(
      std::min({artScale_, width / std::max(box.width, 1.0), height / std::max(box.height, 1.0)}));
  placeParts();
}

// Places everything around the figure. The opponent's figures are mirrored.
void BattlePet::placeParts() {
  const double scale = figure_->scaleY();
  const Rect box = Matrix::scaling(isMine() ? scale : -scale, scale).apply(pet_->getHitbox());
  hitbox_->graphics().clear();
  hitbox_->graphics().fill(0xFFFFFF, VariableBook::battleHitboxVisible() ? 0.25 : 0);
  hitbox_->graphics().rect(0, 0, box.width, box.height);
  hitbox_->setPosition(box.x, box.y);

  const double middle = toInt(box.center().x), y = toInt(box.y - BAR_ABOVE_HEAD);
  for (const auto& bar : {barSmall_, barLarge_}) bar->setPosition(middle, y);
  bubble_->setPosition(middle, y - 42);
  turnMarker_->setX(middle);
  child("targetIndicator").setX(middle);
  repositionBuffs(false);
  placeIndicators();
}

bool BattlePet::isMine() const { return side_ && side_->isMe(); }

double BattlePet::speed() const { return side_ ? side_->speed() : 1; }

int BattlePet::element() const {
  const auto& type = pet_->petRef()->petTypeRef();
  return type ? type->id() : -1;
}

std::string BattlePet::coloredName() const {
  return colored(Util::stripHTML(pet_->name()), BattleDisplayText::COLOR_YELLOW);
}

void BattlePet::onClick() {
  BattleScreen* screen = side_->battleScreen();
  if (screen && isTargetable() && !getParentClass<BattlePetSelectWindow>())
    screen->setCurrentTarget(this);
  dispatch(event::select);
}

void BattlePet::setHealth(int health) {
  health_ = std::clamp(health, 0, totalHealth_);
  if (isDead()) deadTriggered = true;
  dispatch(BattleEvent::HEALTH_CHANGE);
}

void BattlePet::setMana(int mana) {
  mana_ = std::clamp(mana, 0, totalMana_);
  dispatch(BattleEvent::MANA_CHANGE);
}

void BattlePet::setShieldHealth(int shield) {
  shield_ = shield;
  dispatch(BattleEvent::SHIELD_CHANGE);
  repositionBuffs(false);
}

void BattlePet::setDefending(bool defending) {
  defending_ = defending;
  dispatch(BattleEvent::DEFEND_CHANGE);
}

void BattlePet::setCooldowns(std::vector<int> cooldowns) {
  cooldowns_ = std::move(cooldowns);
  dispatch(BattleEvent::COOLDOWN_CHANGE);
}

int BattlePet::getSkillCooldown(int skill) const { return valueAt(cooldowns_, skill); }

void BattlePet::setSkillCooldown(int skill, int turns) {
  if (setValueAt(cooldowns_, skill, turns)) dispatch(BattleEvent::COOLDOWN_CHANGE);
}

void BattlePet::addBuff(const Ref<BattlePetBuff>& buff, bool animated) {
  buffs_.push_back(buff);
  buffRow_->add(buff);
  repositionBuffs(false);
  if (animated) {
    buff->setAlpha(0);
    buff->setScale(2);
    animate(buff, 0.5 * speed(), {.scaleX = 1, .scaleY = 1, .alpha = 1});
  }
  updateBuffIndicators();
}

Ref<BattlePetBuff> BattlePet::removeBuff(int index, bool animated) {
  const Ref<BattlePetBuff> buff = firstBuff(buffs_, [&](const BattlePetBuff& each) {
    const BattlePet* source = side_ ? side_->getBattlePet(each.sourcePetIndex()) : nullptr;
    const bool held =
        each.buffRef().type() == SkillBuffRef::TYPE_PASSIVE && source && source->isAlive();
    return each.index() == index && !held;
  });
  if (!buff) return nullptr;
  std::erase(buffs_, buff);
  if (animated)
    Util::tweenOut(buff, {.durationFactor = 0.5});
  else
    buff->remove();
  repositionBuffs(animated);
  updateBuffIndicators();
  return buff;
}

BattlePetBuff* BattlePet::getBuff(int index) const {
  return firstBuff(buffs_, [&](const auto& buff) { return buff.index() == index; });
}

BattlePetBuff* BattlePet::getBuffWithEffectType(int type) const {
  return firstBuff(buffs_, [&](const auto& buff) { return buff.buffRef().hasEffect(type); });
}

BattlePetBuff* BattlePet::getBuffWithLink(std::string_view link) const {
  return firstBuff(buffs_,
                   [&](const auto& buff) { return sameIgnoringCase(buff.buffRef().link(), link); });
}

bool BattlePet::isTargetable() const {
  return !getBuffWithEffectType(SkillEffectRef::TYPE_UNTARGETABLE);
}

// Places the buffs in a row above the status bar, and the target arrow above the buffs.
void BattlePet::repositionBuffs(bool animated) {
  if (!barLarge_) return;
  const BattlePetStatusBar& bar = barLarge_->visible() ? *barLarge_ : *barSmall_;
  const DisplayObject& first = child("placeholderBuff");
  const double top = bar.y() - bar.reach();
  buffRow_->setPosition(bar.x(), top - first.height() / 2);
  child("targetArrow").setPosition(bar.x(), top - (buffs_.empty() ? 0 : first.height()));

  Tween::stop(buffRow_);  // the buffs may still be moving
  const int steps = std::ssize(buffs_) - 1;
  const double step = std::min(first.width(), BUFF_ROW / std::max(1, steps));
  for (int i = 0; i <= steps; ++i) {
    const double x = toInt((i - steps / 2.0) * (isMine() ? step : -step));
    if (animated)
      Tween::value(buffRow_, buffs_[i]->x(), x, 0.5 * speed(),
                   [buff = buffs_[i]](double at) { buff->setX(at); });
    else
      buffs_[i]->setX(x);
  }
}

void BattlePet::placeIndicators() {
  const Rect box = hitbox_->bounds(this);
  for (const auto& [i, indicator] : indicators_)
    if (indicator)
      indicator->setPosition(box.center().x,
                             box.y + box.height * SkillBook::indicators()[i].position() / 2);
}

void BattlePet::updateBuffIndicators() {
  if (!side_) return;
  const auto& records = SkillBook::indicators();
  for (int i = 0; i < std::ssize(records); ++i) {
    const SkillBuffIndicatorRef& record = records[i];
    const bool wanted = (record.effectType() >= 0 && getBuffWithEffectType(record.effectType())) ||
                        (!record.buffLink().empty() && getBuffWithLink(record.buffLink()));
    if (wanted == indicators_.contains(i)) continue;
    if (!wanted) {
      if (const auto indicator = indicators_.extract(i).mapped()) indicator->remove();
      continue;
    }
    if (const auto indicator = indicators_[i] = AssetLoader::getCenteredAsset(record.getAsset())) {
      indicator->name = "buffIndicator";
      indicator->disable();
      indicator->setScale(artScale());
      insert(indicator, indexOf(hitbox_));
    }
    if (!Droskans::SAVE_STATE().reducedAnimations()) AudioManager::playSound(record.sound());
  }
  placeIndicators();
}

void BattlePet::setTurn(bool on) {
  turnMarker_->setVisible(turn_ = on);
  updateStatusBar();
}

void BattlePet::setTarget(bool on) {
  target_ = on;
  for (const char* mark : {"targetIndicator", "targetArrow"}) child(mark).setVisible(on);
  updateStatusBar();
}

void BattlePet::updateStatusBar() {
  if (!barLarge_) return;
  barLarge_->setVisible(turn_ || target_);
  barSmall_->setVisible(!barLarge_->visible());
  repositionBuffs(false);
}

void BattlePet::updateModifier(int attackerType) {
  if (!barLarge_) return;
  for (const auto& bar : {barSmall_, barLarge_}) bar->updateModifier(attackerType);
}

void BattlePet::updateAsset() {
  if (isDead() && isBoss && asset_) {
    // Keep the figure of a fallen boss, and slow the battle down to show its fall.
    if (BattleScreen* screen = side_->battleScreen()) screen->setCurrentBattleSpeed(1);
    if (animation()) animation()->forceStopAnimation();
    Util::adjustColor(asset_, 0.55);
    return scaleAsset();
  }
  if (asset_) asset_->remove();
  const auto& type = pet_->petRef()->petTypeRef();
  asset_ = isAlive() ? AssetLoader::getFigure(pet_->getAsset())
                     : AssetLoader::getCenteredAsset(type ? type->getDeathAsset() : AssetPath{});
  child("loadingIcon").setVisible(asset_ && !asset_->loaded() && !stage());
  if (!asset_) return;
  figure_->add(asset_);
  scaleAsset();
  whenLoaded(asset_, this, [this] {
    child("loadingIcon").setVisible(false);
    if (animation())
      animation()->playAnimation(PetRef::ANIMATION_IDLE, {.loop = isAlive(), .randomFrame = true});
  });
}

void BattlePet::scaleAsset() {
  const auto tier = pet_->petRef()->getFirstTrainingRef();
  const double scale = isAlive() && tier ? tier->display().scale() : DEAD_SCALE;
  const bool flipped = isDead() || (tier && tier->display().flipped());
  asset_->setScaleY(scale);
  asset_->setScaleX(flipped == isMine() ? -scale : scale);
}

IAnimationControl* BattlePet::animation() const {
  return dynamic_cast<IAnimationControl*>(asset_.get());
}

void BattlePet::playAnimation(std::string_view name, std::function<void()> done) {
  if (!animation() || !animation()->hasAnimation(name) || isDead()) return;
  busyUntil_ = Loop::now() + 1000 * getAnimationLength(name);
  animation()->stopAnimation();
  animation()->playAnimation(
      name, {.loop = false, .endLabel = PetRef::ANIMATION_IDLE, .onComplete = std::move(done)});
}

double BattlePet::getAnimationLength(std::string_view name) const {
  return animation() && asset_->loaded() ? animation()->getAnimationSeconds(name) : 0;
}

void BattlePet::hit() {
  setPosition(start_);
  flash();
  Util::shake(this, 1, 2);
  // Don't interrupt an animation that is still playing, such as an attack.
  if (Loop::now() >= busyUntil_) playAnimation(PetRef::ANIMATION_HIT);
}

void BattlePet::flash() {
  if (Loop::now() < nextFlash_) return;
  nextFlash_ = Loop::now() + 1000.0 / 3;
  Util::flash(figure_);
}

void BattlePet::say(const std::string& text) { bubble_->showText(text + "!", 1, 1); }

void BattlePet::makeRoomForTexts(double height) {
  std::erase_if(texts_, [](const auto& text) { return !text; });
  for (const auto& text : texts_) Ref(text.get())->makeRoom(height);
}

void BattlePet::keepText(BattleDisplayText& text) { texts_.emplace_back(&text); }

void BattlePet::leave() {
  disable();
  animate(this, 0.5, {.alpha = 0});
  Loop::later(0.5, this, [this] { setVisible(false); });
}

void BattlePet::setStart(Point place) { setPosition(start_ = place); }

double BattlePet::leapTime(const BattlePet& target, int ownSpeed) const {
  const int perSecond = ownSpeed ? ownSpeed : VariableBook::attackSpeed();
  if (perSecond <= 0) return 0;
  return Util::getDistance(x(), y(), target.start_.x, target.start_.y) / perSecond * speed();
}

double BattlePet::getAttackTimeIn(const BattlePet& target) const {
  return leapTime(target, pet_->petRef()->specialMoveIn());
}

double BattlePet::getAttackTimeOut(const BattlePet& target) const {
  return leapTime(target, pet_->petRef()->specialMoveOut());
}

double BattlePet::getAttackLeadIn(const BattlePet& target) const {
  return getAttackTimeIn(target) * VariableBook::attackReadyFrames() /
         std::max(1, VariableBook::attackJumpInFrames());
}

void BattlePet::attackTarget(const BattlePet& target) {
  const BattleScreen& screen = *side_->battleScreen();
  const int depth = screen.getPetIndexInLayer(*this);
  const double offset = (isMine() ? -1 : 1) * VariableBook::attackOffset();
  const double back = getAttackTimeOut(target);
  jumping_ = true;
  leap({target.start_.x + offset, target.start_.y}, getAttackTimeIn(target),
       getAttackLeadIn(target), screen.getPetIndexInLayer(target) + 1, [=, this] {
         playAnimation(PetRef::ANIMATION_ATTACK);
         leap(start_, back, getAnimationLength(PetRef::ANIMATION_ATTACK), depth,
              [this] { jumping_ = false; });
       });
}

// Moves the pet to a point, and changes its drawing order halfway.
void BattlePet::leap(Point to, double seconds, double delay, int depth,
                     std::function<void()> done) {
  animate(this, seconds, {.x = to.x, .y = to.y},
          {.delay = delay, .ease = ease::linear, .done = std::move(done), .stopped = [this] {
             jumping_ = false;
           }});
  Loop::later(delay + seconds / 2, this,
              [this, depth] { side_->battleScreen()->setPetIndexInLayer(*this, depth); });
}
