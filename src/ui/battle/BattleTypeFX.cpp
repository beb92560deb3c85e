#include "ui/battle/BattleTypeFX.h"

#include <map>

#include "model/skill/SkillBook.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"
#include "ui/assets/AssetLoader.h"
#include "ui/battle/BattlePet.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Pictures.h"

namespace {

// Pre-rendered frames by effect id. Empty frames are null.
std::map<int, std::vector<Ref<Bitmap>>> frames;

}  // namespace

Ref<BattleTypeFX> BattleTypeFX::playOver(BattlePet& target, Record<SkillFXRef> fx, Point place,
                                         const EffectOptions& options) {
  const auto effect = make<BattleTypeFX>(std::move(fx), &target, place, options);
  if (!effect->asset_) return nullptr;

  target.parent()->add(effect);
  return effect;
}

BattleTypeFX::BattleTypeFX(Record<SkillFXRef> fx, BattlePet* target, Point place,
                           const EffectOptions& options)
    : fx_(std::move(fx)), target_(target), preRender_(options.preRender) {
  Util::disableInput(this);
  setPosition(place);
  setScale(options.scale * fx_->scale());
  if (options.flipped) setScaleX(-scaleX());
  // Both of these modes add the colours of the effect to those behind it.
  const std::string blend = lowerCase(fx_->blendMode());
  if (blend == "add" || blend == "screen") setColor({.light = 1});

  asset_ = AssetLoader::getSWFAsset(fx_->getAsset().path, fx_->loadLocal());
  // This event follows even if the clip is already loaded.
  if (asset_) asset_->once(event::complete, this, &BattleTypeFX::play);
}

BattleTypeFX::~BattleTypeFX() = default;

void BattleTypeFX::clear() { frames.clear(); }

void BattleTypeFX::play() {
  if (!asset_->clip())
    remove();  // the clip couldn't be loaded
  else if (preRender_)
    playPictures();
  else
    playClip();
}

void BattleTypeFX::playClip() {
  add(asset_);
  Loop::phases().on(event::frame, this, [this, clip = asset_->clip()] {
    if (clip->frame() == clip->frames()) remove();
  });
}

void BattleTypeFX::playPictures() {
  if (!frames.contains(fx_->id())) generateBitmaps();
  Loop::phases().on(event::frame, this, &BattleTypeFX::drawBitmaps);
  drawBitmaps();
}

// Renders all frames of the clip except the last one.
void BattleTypeFX::generateBitmaps() {
  auto& pictures = frames[fx_->id()];
  for (Clip* clip = asset_->clip(); clip->frame() < clip->frames(); clip->next()) {
    const bool empty = asset_->bounds().empty();
    pictures.push_back(empty ? nullptr : Util::getBitmap(*asset_));
  }
}

// Shows the next picture. If the battle runs three times as fast, shows only every third one.
void BattleTypeFX::drawBitmaps() {
  const auto& pictures = frames[fx_->id()];
  if (!target_ || frame_ >= std::ssize(pictures)) return remove();

  removeChildren();
  if (const Bitmap* stored = pictures[frame_]) {
    // Show a copy, because several effects may show the same picture.
    Bitmap& shown = add(make<Bitmap>(stored->pixels()));
    shown.setPosition(stored->position());
    shown.setSize(stored->width(), stored->height());
  }

  const double timesFaster = 1 / target_->durationFactor();
  frame_ += std::max(1, toInt(timesFaster));
}
