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

BattleTypeFX::BattleTypeFX(Record<SkillFXRef> fx, BattlePet* target, Point place, double scale,
                           bool flipped, bool preRender)
    : fx_(std::move(fx)), target_(target), preRender_(preRender) {
  asset_ = AssetLoader::getSWFAsset(fx_->getAsset().path, fx_->loadLocal());
  if (!asset_) return;
  Util::disableInput(this);
  setPosition(place);
  setScale(scale * fx_->scale());
  if (flipped) setScaleX(-scaleX());
  const std::string blend = lowerCase(fx_->blendMode());
  if (blend == "add" || blend == "screen") setColor({.light = 1});
  target->parent()->add(Ref(this));
  asset_->once(event::complete, this, &BattleTypeFX::play);
}

BattleTypeFX::~BattleTypeFX() = default;

void BattleTypeFX::clear() { frames.clear(); }

void BattleTypeFX::play() {
  const Clip* clip = asset_->clip();
  if (!clip) return remove();
  if (preRender_) {
    if (!frames.contains(fx_->id())) generateBitmaps();
    Loop::phases().on(event::frame, this, &BattleTypeFX::drawBitmaps);
    return drawBitmaps();
  }
  add(asset_);
  Loop::phases().on(event::frame, this, [this, clip] {
    if (clip->frame() == clip->frames()) remove();
  });
}

void BattleTypeFX::generateBitmaps() {
  auto& pictures = frames[fx_->id()];
  for (Clip* clip = asset_->clip(); clip->frame() < clip->frames(); clip->next())
    pictures.push_back(asset_->bounds().empty() ? nullptr : Util::getBitmap(*asset_));
}

void BattleTypeFX::drawBitmaps() {
  const auto& pictures = frames[fx_->id()];
  if (!target_ || frame_ >= std::ssize(pictures)) return remove();
  removeChildren();
  if (const Bitmap* stored = pictures[frame_]) {
    Bitmap& shown = add(make<Bitmap>(stored->pixels()));
    shown.setPosition(stored->position());
    shown.setSize(stored->width(), stored->height());
  }
  frame_ += std::max(1, toInt(1 / target_->speed()));
}
