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

constexpr double BAR_ABOVE_HEAD = 10;    // distance from the head to the middle of the health bar
constexpr double BUBBLE_ABOVE_BAR = 42;  // distance from the health bar to the speech bubble
constexpr double BUFF_ROW = 92;          // maximum distance from the first buff to the last
constexpr double HOVER_BRIGHTNESS = 60;

template <class Test>
BattlePetBuff* firstBuff(const std::vector<Ref<BattlePetBuff>>& buffs, Test test) {
  const auto found = std::ranges::find_if(buffs, [&](const auto& buff) { return test(*buff); });
  return found == buffs.end() ? nullptr : found->get();
}

// Makes the gap between a status bar and the pet's head clickable.
void fillGapBelow(BattlePetStatusBar& bar) {
  constexpr double width = 50;
  constexpr int black = 0;
  constexpr double invisible = 0;
  bar.graphics().fill(black, invisible);
  bar.graphics().rect(-width / 2, 0, width, BAR_ABOVE_HEAD);
}

// Highlights the whole pet while the pointer is over one of its parts.
void highlightOnHover(Sprite& part, BattlePet& pet) {
  part.on(event::over, &pet, [&pet] { Util::offsetColorTransform(&pet, HOVER_BRIGHTNESS); });
  part.on(event::out, &pet, [&pet] { Util::offsetColorTransform(&pet, 0); });
}

}  // namespace

BattlePet::BattlePet(PetData& pet, const BattlePetState& state)
    : index_(state.index),
      pet_(&pet),
      totalHealth_(std::max(0, state.totalHealth)),
      totalMana_(std::max(0, state.totalMana)),
      defending_(state.defending) {
  Art::fill(*this, "BattlePet");
  turnMarker_ = &holderFor("placeholderTurn");
  figure_ = &holderFor("placeholderImage");
  artScale_ = figure_->scaleY();
  createHitbox();
  buffRow_ = &add(make<Sprite>());

  setHealth(state.health);
  setMana(state.mana);
  setTurn(false);
  setTarget(false);
  loadElementArt();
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

  const BattlePetState state{.index = object.getInteger(BATTLE_PET_INDEX),
                             .totalHealth = object.getInteger(BATTLE_PET_TOTAL_HEALTH),
                             .health = object.getInteger(BATTLE_PET_CURRENT_HEALTH),
                             .totalMana = object.getInteger(BATTLE_PET_TOTAL_MANA),
                             .mana = object.getInteger(BATTLE_PET_CURRENT_MANA),
                             .defending = object.getBoolean(BATTLE_PET_DEFENDING)};
  const auto pet = make<BattlePet>(*data, state);

  for (const ServerObject& entry : object.getObjects(BATTLE_PET_BUFFS)) {
    const auto buff = BattlePetBuff::fromEsObject(entry);
    if (buff) pet->addBuff(buff, {.animated = false});
  }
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

// Makes the pet clickable. The drawings behind the hitbox ignore the pointer, but clicks on the
// hitbox and on all parts that are added later bubble up to the pet.
void BattlePet::createHitbox() {
  mouseEnabled = false;
  for (int i = 0; i < count(); ++i) Util::disableInput(at(i));
  hitbox_ = &add(make<Sprite>());
  hitbox_->name = "hitbox";

  handCursor = true;
  on(event::click, this, &BattlePet::onClick);
}

// Loads the marker and the fainted figure, which depend on the pet's element.
void BattlePet::loadElementArt() {
  const auto& type = pet_->petRef()->petTypeRef();
  if (!type) return;
  const auto marker = AssetLoader::getCenteredAsset(type->getTurnIndicatorAsset());
  if (marker) turnMarker_->add(marker);
  AssetLoader::preload({type->getDeathAsset()});
}

void BattlePet::setBattlePlayer(BattlePlayer& side) {
  if (side_) return;
  side_ = &side;
  name = (isMine() ? "own" : "foe") + std::to_string(index_);
  if (isMine()) preloadSkills();
  createPartsOfSide();
}

// Creates the parts that look different on each side, and then places them.
void BattlePet::createPartsOfSide() {
  child<Clip>("targetIndicator").goStop(isMine() ? 2 : 1);
  updateAsset();

  // From back to front
  createStatusBars();
  Util::bringToTop(buffRow_);
  Util::bringToTop(&child("targetArrow"));
  const bool mirrored = isMine();
  bubble_ = &add(make<SpeechBubble>("", 0, 0, mirrored));

  updateStatusBar();
  placeParts();
  updateBuffIndicators();
}

void BattlePet::preloadSkills() const {
  AssetPaths art;
  for (const auto& skill : pet_->getSkills()) {
    skill->loadAssets(art);
    if (skill->skillRef()) skill->skillRef()->loadFXAssets(art);
  }
  AssetLoader::preload(art);
}

void BattlePet::createStatusBars() {
  barSmall_ = &add(make<BattlePetStatusBar>(*this, BattlePetStatusBar::SMALL));
  barLarge_ = &add(make<BattlePetStatusBar>(*this, BattlePetStatusBar::LARGE));
  fillGapBelow(*barSmall_);
  fillGapBelow(*barLarge_);

  highlightOnHover(*hitbox_, *this);
  highlightOnHover(*barSmall_, *this);
  highlightOnHover(*barLarge_, *this);
}

void BattlePet::fitInto(double width, double height) {
  const Rect box = pet_->getHitbox();
  const double widthFit = width / std::max(box.width, 1.0);
  const double heightFit = height / std::max(box.height, 1.0);
  figure_->setScale(std::min({artScale_, widthFit, heightFit}));
  placeParts();
}

// Places everything around the figure. The opponent's figures are mirrored.
void BattlePet::placeParts() {
  const double scale = figure_->scaleY();
  const double scaleX = isMine() ? scale : -scale;
  const Rect box = Matrix::scaling(scaleX, scale).apply(pet_->getHitbox());
  drawHitbox(box);

  const double middle = toInt(box.center().x);
  const double barY = toInt(box.y - BAR_ABOVE_HEAD);
  for (const auto& bar : {barSmall_, barLarge_}) bar->setPosition(middle, barY);
  bubble_->setPosition(middle, barY - BUBBLE_ABOVE_BAR);
  turnMarker_->setX(middle);
  child("targetIndicator").setX(middle);
  placeBuffs();
  placeIndicators();
}

// Draws the area that receives clicks. It is transparent unless the server's settings show it.
void BattlePet::drawHitbox(const Rect& box) {
  const double opacity = VariableBook::battleHitboxVisible() ? 0.25 : 0;
  hitbox_->graphics().clear();
  hitbox_->graphics().fill(0xFFFFFF, opacity);
  hitbox_->graphics().rect(0, 0, box.width, box.height);
  hitbox_->setPosition(box.x, box.y);
}

bool BattlePet::isMine() const { return side_ && side_->isMe(); }

double BattlePet::durationFactor() const { return side_ ? side_->durationFactor() : 1; }

int BattlePet::element() const {
  const auto& type = pet_->petRef()->petTypeRef();
  return type ? type->id() : NO_ELEMENT;
}

std::string BattlePet::coloredName() const {
  return colored(Util::stripHTML(pet_->name()), BattleDisplayText::COLOR_YELLOW);
}

void BattlePet::onClick() {
  // While a window asks for a target, it handles the click by listening for `select`.
  const bool isOffered = getParentClass<BattlePetSelectWindow>();
  BattleScreen* screen = side_->battleScreen();
  if (screen && isTargetable() && !isOffered) screen->setCurrentTarget(this);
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
  shield_ = std::max(0, shield);
  dispatch(BattleEvent::SHIELD_CHANGE);
  placeBuffs();  // the shield changes the height of the status bar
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
  const bool changed = setValueAt(cooldowns_, skill, turns);
  if (changed) dispatch(BattleEvent::COOLDOWN_CHANGE);
}

void BattlePet::addBuff(const Ref<BattlePetBuff>& buff, BuffChange change) {
  buffs_.push_back(buff);
  buffRow_->add(buff);
  placeBuffs();
  if (change.animated) {
    buff->setAlpha(0);
    buff->setScale(2);
    animate(buff, 0.5 * durationFactor(), {.scaleX = 1, .scaleY = 1, .alpha = 1});
  }
  updateBuffIndicators();
}

Ref<BattlePetBuff> BattlePet::removeBuff(int index, BuffChange change) {
  // Passive buffs stay as long as the pet that caused them is alive.
  const Ref<BattlePetBuff> buff = firstBuff(buffs_, [&](const BattlePetBuff& each) {
    return each.index() == index && !isHeldByLivingPet(each);
  });
  if (!buff) return nullptr;

  std::erase(buffs_, buff);
  if (change.animated) {
    Util::tweenOut(buff, {.durationFactor = 0.5});
    slideBuffs();
  } else {
    buff->remove();
    placeBuffs();
  }
  updateBuffIndicators();
  return buff;
}

// True if the buff is passive and the pet that caused it is alive.
bool BattlePet::isHeldByLivingPet(const BattlePetBuff& buff) const {
  if (buff.buffRef().type() != SkillBuffRef::TYPE_PASSIVE || !side_) return false;
  const BattlePet* source = side_->getBattlePet(buff.sourcePetIndex());
  return source && source->isAlive();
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

// Places the buffs in a row above the status bar.
void BattlePet::placeBuffs() {
  if (!barLarge_) return;  // the pet has no side yet
  placeBuffRow();
  for (int i = 0; i < std::ssize(buffs_); ++i) buffs_[i]->setX(buffX(i));
}

// Like placeBuffs(), but the buffs slide to their new places.
void BattlePet::slideBuffs() {
  if (!barLarge_) return;
  placeBuffRow();
  for (int i = 0; i < std::ssize(buffs_); ++i) {
    Tween::value(buffRow_, buffs_[i]->x(), buffX(i), 0.5 * durationFactor(),
                 [buff = buffs_[i]](double x) { buff->setX(x); });
  }
}

// Places the row of buffs above the visible status bar, and the target arrow above the row.
void BattlePet::placeBuffRow() {
  Tween::stop(buffRow_);  // stops the buffs that slideBuffs() is still moving

  const BattlePetStatusBar& bar = barLarge_->visible() ? *barLarge_ : *barSmall_;
  const double top = bar.y() - bar.reach();
  const double buffHeight = child("placeholderBuff").height();
  const double rowHeight = buffs_.empty() ? 0 : buffHeight;
  buffRow_->setPosition(bar.x(), top - buffHeight / 2);
  child("targetArrow").setPosition(bar.x(), top - rowHeight);
}

// Returns the position of a buff in the row, which is centred and grows towards the opponent. If
// there are many buffs, they overlap.
double BattlePet::buffX(int index) const {
  const int steps = std::ssize(buffs_) - 1;
  const double step = std::min(child("placeholderBuff").width(), BUFF_ROW / std::max(1, steps));
  return toInt((index - steps / 2.0) * (isMine() ? step : -step));
}

bool BattlePet::needsIndicator(const SkillBuffIndicatorRef& indicator) const {
  const bool hasEffect =
      indicator.effectType() >= 0 && getBuffWithEffectType(indicator.effectType());
  const bool hasBuff = !indicator.buffLink().empty() && getBuffWithLink(indicator.buffLink());
  return hasEffect || hasBuff;
}

// Shows the pictures that belong to the pet's buffs, and removes those of former buffs.
void BattlePet::updateBuffIndicators() {
  if (!side_) return;
  const auto& records = SkillBook::indicators();
  for (int i = 0; i < std::ssize(records); ++i) {
    const bool needed = needsIndicator(records[i]);
    const bool shown = indicators_.contains(i);
    if (needed && !shown) {
      showIndicator(i);
    } else if (shown && !needed) {
      if (indicators_[i]) indicators_[i]->remove();
      indicators_.erase(i);
    }
  }
  placeIndicators();
}

void BattlePet::showIndicator(int index) {
  const SkillBuffIndicatorRef& record = SkillBook::indicators()[index];
  const auto indicator = AssetLoader::getCenteredAsset(record.getAsset());
  indicators_[index] = indicator;
  if (indicator) {
    indicator->name = "buffIndicator";
    indicator->disable();
    indicator->setScale(artScale());
    insert(indicator, indexOf(hitbox_));
  }

  // The setting for reduced animations also silences their sounds.
  if (!Droskans::SAVE_STATE().reducedAnimations()) AudioManager::playSound(record.sound());
}

void BattlePet::placeIndicators() {
  const Rect box = hitbox_->bounds(this);
  for (const auto& [index, indicator] : indicators_) {
    if (!indicator) continue;
    // Positions are the top (0), the centre (1) and the bottom (2) of the pet.
    const int position = SkillBook::indicators()[index].position();
    indicator->setPosition(box.center().x, box.y + box.height * position / 2);
  }
}

void BattlePet::setTurn(bool on) {
  turn_ = on;
  turnMarker_->setVisible(on);
  updateStatusBar();
}

void BattlePet::setTarget(bool on) {
  target_ = on;
  for (const char* mark : {"targetIndicator", "targetArrow"}) child(mark).setVisible(on);
  updateStatusBar();
}

// Shows the large status bar if the pet is acting or marked as the target.
void BattlePet::updateStatusBar() {
  if (!barLarge_) return;
  const bool large = turn_ || target_;
  barLarge_->setVisible(large);
  barSmall_->setVisible(!large);
  placeBuffs();
}

void BattlePet::updateModifier(int attackerType) {
  if (!barLarge_) return;
  for (const auto& bar : {barSmall_, barLarge_}) bar->updateModifier(attackerType);
}

void BattlePet::updateAsset() {
  const bool isFallenBoss = isBoss && isDead();
  if (isFallenBoss && asset_) return showFallenBoss();

  if (asset_) asset_->remove();
  asset_ = createFigure();
  // Show the loading icon only for a new pet, not when a pet on the field faints or revives.
  const bool isNew = !stage();
  const bool isLoading = asset_ && !asset_->loaded();
  child("loadingIcon").setVisible(isNew && isLoading);
  if (!asset_) return;

  figure_->add(asset_);
  scaleAsset();
  whenLoaded(asset_, this, [this] { onFigureLoaded(); });
}

// Returns the pet's own figure, or the one that all fainted pets of its element share.
Ref<Asset> BattlePet::createFigure() const {
  if (isAlive()) return AssetLoader::getFigure(pet_->getAsset());
  const auto& type = pet_->petRef()->petTypeRef();
  return type ? AssetLoader::getCenteredAsset(type->getDeathAsset()) : nullptr;
}

void BattlePet::onFigureLoaded() {
  child("loadingIcon").setVisible(false);
  if (!animation()) return;  // a still picture
  animation()->playAnimation(PetRef::ANIMATION_IDLE, {.loop = isAlive(), .randomFrame = true});
}

// Keeps the figure of a fallen boss, and slows the battle down to show its fall.
void BattlePet::showFallenBoss() {
  if (BattleScreen* screen = side_->battleScreen()) screen->setCurrentBattleSpeed(1);
  if (animation()) animation()->forceStopAnimation();
  Util::adjustColor(asset_, 0.55);
  scaleAsset();
}

// Sets the size and direction of the figure. The two sides face each other.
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

void BattlePet::shout(const std::string& words) {
  constexpr double fadeSeconds = 1, secondsBeforeFade = 1;
  bubble_->showText(words + "!", fadeSeconds, secondsBeforeFade);
}

void BattlePet::makeRoomForTexts(double height) {
  std::erase_if(texts_, [](const auto& text) { return !text; });
  for (const auto& text : texts_) {
    const Ref<BattleDisplayText> shown = text.get();  // keeps the text alive if it removes itself
    shown->makeRoom(height);
  }
}

void BattlePet::keepText(BattleDisplayText& text) { texts_.emplace_back(&text); }

void BattlePet::leave() {
  disable();
  animate(this, 0.5, {.alpha = 0});
  Loop::later(0.5, this, [this] { setVisible(false); });
}

void BattlePet::setStart(Point place) {
  start_ = place;
  setPosition(place);
}

// Returns the seconds until the pet has reached the target. `ownSpeed` is the speed of this kind of
// pet in units per second, or 0 if it has the usual speed.
double BattlePet::leapTime(const BattlePet& target, int ownSpeed) const {
  const int unitsPerSecond = ownSpeed ? ownSpeed : VariableBook::attackSpeed();
  if (unitsPerSecond <= 0) return 0;
  const double distance = Util::getDistance(x(), y(), target.start_.x, target.start_.y);
  return distance / unitsPerSecond * durationFactor();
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
  const double distance = VariableBook::attackOffset();
  const double xBesideTarget = target.start_.x + (isMine() ? -distance : distance);
  const Leap attack{.to = {xBesideTarget, target.start_.y},
                    .delay = getAttackLeadIn(target),
                    .seconds = getAttackTimeIn(target),
                    .depth = screen.getPetIndexInLayer(target) + 1};

  // These depend on the pet's place, so look them up before it leaves.
  const double secondsBack = getAttackTimeOut(target);
  const int ownDepth = screen.getPetIndexInLayer(*this);

  jumping_ = true;
  leap(attack, [this, secondsBack, ownDepth] { strikeAndReturn(secondsBack, ownDepth); });
}

void BattlePet::strikeAndReturn(double seconds, int depth) {
  playAnimation(PetRef::ANIMATION_ATTACK);
  const Leap back{.to = start_,
                  .delay = getAnimationLength(PetRef::ANIMATION_ATTACK),
                  .seconds = seconds,
                  .depth = depth};
  leap(back, [this] {
    jumping_ = false;
    setPosition(start_);  // the screen may have been resized during the leap
  });
}

// Moves the pet to a point, and changes its drawing order halfway. Calls `done` when it arrives.
void BattlePet::leap(const Leap& path, std::function<void()> done) {
  // A stopped animation doesn't call `done`, so end the attack here.
  const auto stopped = [this] { jumping_ = false; };
  animate(this, path.seconds, {.x = path.to.x, .y = path.to.y},
          {.delay = path.delay, .ease = ease::linear, .done = std::move(done), .stopped = stopped});

  const double halfway = path.delay + path.seconds / 2;
  Loop::later(halfway, this, [this, depth = path.depth] {
    side_->battleScreen()->setPetIndexInLayer(*this, depth);
  });
}
