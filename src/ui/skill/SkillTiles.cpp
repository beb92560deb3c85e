#include "ui/skill/SkillTiles.h"

#include "Droskans.h"
#include "model/lang/Descriptions.h"
#include "model/pet/PetData.h"
#include "model/skill/SkillBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Markup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "ui/utility/ToolTip.h"

namespace {

constexpr double HOVER_BRIGHTNESS = 60;

// Closes a layer when the player clicks anywhere or presses the back key.
void closeOnClick(GameSprite* layer) {
  layer->addBG({.alpha = 0});  // covers the screen, to receive the clicks
  const auto close = [layer] { layer->remove(); };
  layer->listenForBack(close);
  // Wait a moment, so that a double click doesn't open and close the layer.
  Loop::later(0.4, layer, [=] { layer->on(event::click, layer, close); });
}

// Shows a cost in its badge, or hides both if the skill costs nothing.
void showCost(TextField& field, DisplayObject& badge, int cost) {
  Util::setFittedText(field, std::to_string(cost));
  field.setVisible(cost > 0);
  badge.setVisible(cost > 0);
}

// Returns the text on a locked tile.
std::string requirementOf(const SkillTileOptions& options) {
  if (options.trainingReq > 0) return "TRAINING\nTIER " + std::to_string(options.trainingReq + 1);
  if (options.levelReq > 0) return "LEVEL " + std::to_string(options.levelReq);
  return "";
}

}  // namespace

SkillBubble::SkillBubble(const PetSkillRef& petSkill, const SkillRef& skill, const PetData& pet) {
  Art::fill(*this, "SkillBubble");
  Util::disableInput(this);
  const std::string name = colored(petSkill.name() + ": ", "9C4A0C");
  const std::string description = Util::parseString(skill.desc(), &pet, Util::Ground::light);
  Util::setCenteredHtml(child<TextField>("descTxt"), name + description);

  const bool passive = skill.hasBuffType(SkillBuffRef::TYPE_PASSIVE);
  const std::string cooldown = passive ? "-" : std::to_string(skill.cooldown());
  const std::string mana = skill.manaCost() ? std::to_string(skill.manaCost()) : "-";
  Util::setFittedText(child<TextField>("cooldownTxt"), cooldown);
  Util::setFittedText(child<TextField>("manaTxt"), mana);
}

// Places the bubble above a point on the screen. If there is no room, moves it as far as necessary,
// and hides its tail if that can't point at the right place any more.
void SkillBubble::pointAt(Point target, double offset) {
  // These are the positions in which the bubble is close to an edge of the screen.
  constexpr double margin = 4;
  const Rect box = bounds().grown(margin);
  const double leftmost = -box.x;
  const double rightmost = Droskans::BOUNDS().width - box.right();
  const double highest = -box.y;

  const double wantedY = target.y - height() / 2 - offset;
  setPosition(std::clamp(target.x, leftmost, rightmost), std::max(wantedY, highest));

  constexpr double tailRange = 0.4;  // share of the width, measured from the middle
  DisplayObject& tail = child("hook");
  tail.setX(target.x - x());
  const bool isAboveTarget = wantedY >= highest;
  const bool isInReach = std::abs(tail.x()) < tailRange * box.width;
  tail.setVisible(isAboveTarget && isInReach);
}

SkillBubble* SkillBubble::showSkill(const DisplayObject* over, const PetSkillRef* petSkill,
                                    const PetData* pet, double offset) {
  if (!over || !petSkill || !petSkill->skillRef() || !pet) return nullptr;

  const auto layer = make<GameSprite>();
  SkillBubble& bubble = layer->add(make<SkillBubble>(*petSkill, *petSkill->skillRef(), *pet));
  bubble.follow(*over, offset);
  Util::tweenIn(&bubble, {.dy = 10, .durationFactor = 0.5});

  closeOnClick(layer);
  DialogManager::showAbove(layer, over);
  // The layer can't be shown while the client is disconnected.
  const bool isShown = layer->parent();
  return isShown ? &bubble : nullptr;
}

// Places the bubble above an object, and again whenever the screen is resized.
void SkillBubble::follow(const DisplayObject& object, double offset) {
  const Weak<const DisplayObject> target(&object);
  Util::followScreen(this, [this, offset, target] {
    if (target) pointAt(Util::localizePoint(Droskans::CONTAINER(), target.get()), offset);
  });
}

SkillAbilityTile::SkillAbilityTile(Record<PetSkillRef> petSkill, PetData* pet,
                                   const SkillTileOptions& options)
    : petSkill_(std::move(petSkill)), pet_(pet), slot_(options.slot) {
  Art::fill(*this, "SkillAbilityTile");
  mouseChildren = false;
  face_ = &child<Sprite>("face");
  if (petSkill_) Util::showPicture(face_->child("placeholderIcon"), petSkill_->thumbnail());
  showTexts(options);

  if (options.pressDescribes) {
    constexpr double withoutDelay = 0;
    Util::addToolTip(
        this, [this] { onTooltip(); }, withoutDelay);
  }
  on(event::over, this, [this] {
    if (clickable_) Util::offsetColorTransform(this, HOVER_BRIGHTNESS);
  });
  setClickable(true);
}

// Shows the name below the tile, and the requirement on its lock.
void SkillAbilityTile::showTexts(const SkillTileOptions& options) {
  auto& nameTxt = child<TextField>("nameTxt");
  if (petSkill_ && options.showName)
    Util::setCenteredHtml(nameTxt, Util::upperCase(petSkill_->name()));
  else
    nameTxt.detach();

  auto& lock = child<Sprite>("skillTileLock");
  lock.setVisible(options.locked);
  lock.child<TextField>("requirementTxt").setText(requirementOf(options));
}

SkillAbilityTile::~SkillAbilityTile() = default;

PetData* SkillAbilityTile::petData() const { return pet_; }

void SkillAbilityTile::onTooltip() { SkillBubble::showSkill(this, petSkill_.get(), pet_); }

void SkillAbilityTile::setClickable(bool clickable) {
  if (clickable == clickable_) return;
  clickable_ = clickable;
  handCursor = clickable;
  Util::adjustColor(face_, clickable ? 0 : 0.5);
  // Remove the highlight, because the pointer may be over the tile.
  Util::offsetColorTransform(this, 0);
}

BattleAbilityTile::BattleAbilityTile(const Record<PetSkillRef>& petSkill, PetData* pet,
                                     const AbilityTileOptions& options)
    : tile_(make<SkillAbilityTile>(petSkill, pet, SkillTileOptions{.showName = false})) {
  Art::fill(*this, "BattleAbilityTile");
  Util::usePlaceHolderPosition(&child("placeholderTile"), tile_);
  showName(options);
  showCosts();
  setDisabled(false);
  setCooldown(0);

  Util::addToolTip(this, [this] { timerComplete(); });
  constexpr int darkGrey = 0x373737;
  if (isPassive()) Util::addColor(tile_, 0.5, darkGrey);
}

void BattleAbilityTile::showName(const AbilityTileOptions& options) {
  auto& plate = child<Clip>("nameBG");
  plate.goStop(options.place % plate.frames() + 1);
  Util::setCenteredHtml(child<TextField>("nameTxt"), petSkillRef()->name());
  if (!options.showName) {
    for (const char* part : {"nameBG", "nameTxt"}) child(part).detach();
  }
}

void BattleAbilityTile::showCosts() {
  const SkillRef& skill = skillRef();
  showCost(child<TextField>("healthTxt"), child("healthBG"), skill.healthCost());
  showCost(child<TextField>("manaTxt"), child("manaBG"), skill.manaCost());
  showCost(child<TextField>("cdTxt"), child("cooldownBG"), skill.cooldown());
}

const SkillRef& BattleAbilityTile::skillRef() const { return *petSkillRef()->skillRef(); }

bool BattleAbilityTile::isPassive() const {
  return skillRef().hasBuffType(SkillBuffRef::TYPE_PASSIVE);
}

bool BattleAbilityTile::isInstant() const { return skillRef().instant(); }

void BattleAbilityTile::setCooldown(int turns) {
  cooldown_ = turns;
  auto& counter = child<TextField>("cooldownTxt");
  counter.setText(std::to_string(turns));
  counter.setVisible(turns != 0);
}

DisplayObject* BattleAbilityTile::cooldownOutline() const {
  return cooldown_ ? find("cooldownTxt") : nullptr;
}

void BattleAbilityTile::setDisabled(bool disabled, bool show) {
  child("disableIcon").setVisible(disabled && show);
}

void BattleAbilityTile::showDescription() {
  constexpr double distance = 20;
  SkillBubble* bubble =
      SkillBubble::showSkill(tile_, petSkillRef().get(), tile_->petData(), distance);
  if (bubble) bubble->parent()->once(event::close, this, [this] { dispatch(event::close); });
  dispatch(event::select);
}

BattleManaCost::BattleManaCost() { Art::fill(*this, "BattleManaCost"); }

void BattleManaCost::setMana(int current, int total) {
  // The total is shown only beside a single digit.
  std::string text = std::to_string(current);
  if (current < 10) text += " / " + std::to_string(total);
  Util::setFittedText(child<TextField>("manaTxt"), text);
  Util::enableButton(this, current != 0);
}
