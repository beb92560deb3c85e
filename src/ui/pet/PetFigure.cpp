/*
 * Shows a pet's artwork, which may still be loading when the figure is created. The constructor
 * adds the asset at once, and onLoaded() starts the idle animation, either immediately or on the
 * asset's complete event. Without an asset, the figure stays empty and play() returns false.
 */
#include "ui/pet/PetFigure.h"

#include "model/pet/PetRef.h"
#include "model/pet/PetTypeBook.h"
#include "runtime/art/Art.h"
#include "ui/assets/AssetLoader.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Slot.h"

PetFigure::PetFigure(const PetDisplayRef& look) {
  mouseEnabled = mouseChildren = false;
  const Ref<Asset> asset = AssetLoader::getFigure(look.getAsset());
  if (!asset) return;

  asset_ = &add(asset);
  asset_->setScaleX(look.flipped() ? -look.scale() : look.scale());
  asset_->setScaleY(look.scale());

  if (asset_->loaded()) {
    onLoaded();
  } else {
    // The origin is at the feet, so the icon is moved to the middle of the body.
    showLoadingIcon(look.hitbox().center().y);
    asset_->once(event::complete, this, &PetFigure::onLoaded);
  }
}

void PetFigure::showLoadingIcon(double y) {
  Sprite& icon = add(Art::create("LoadingCircle"));
  icon.name = "loadingIcon";
  icon.setY(y);
  icon.setScale(0.6);
  Util::fadeInAfterMoment(&icon);
}

PetFigure& PetFigure::in(DisplayObject& placeholder, const PetDisplayRef& look) {
  constexpr double maxScale = 1.4;             // limit for small pets
  const Rect box = Util::vacate(placeholder);  // removes the previous figure
  const Rect body = look.hitbox();
  // The smallest ratio keeps the whole body inside the box. A body of 100 x 125 in a box of 200 x
  // 150 gives 2 and 1.2, so 1.2 is used; one of 50 x 50 gives 4 and 3, so the limit of 1.4
  // applies.
  const double scale = std::min({box.width / body.width, box.height / body.height, maxScale});

  auto& holder = dynamic_cast<Sprite&>(placeholder);  // all placeholders are sprites
  PetFigure& figure = holder.add(make<PetFigure>(look));
  figure.setScale(scale);
  figure.setPosition(box.center().x, box.bottom());
  return figure;
}

void PetFigure::onLoaded() {
  // There is no icon if the asset was already loaded in the constructor.
  if (DisplayObject* loading = find("loadingIcon")) loading->detach();
  if (auto* animation = dynamic_cast<IAnimationControl*>(asset_))
    animation->playAnimation(PetRef::ANIMATION_IDLE);
}

bool PetFigure::play(std::string_view name, std::function<void()> ended) {
  auto* animation = dynamic_cast<IAnimationControl*>(asset_);
  if (!animation || !asset_->loaded()) return false;

  animation->stopAnimation();
  animation->playAnimation(
      name, {.loop = false, .endLabel = PetRef::ANIMATION_IDLE, .onComplete = std::move(ended)});
  return true;
}

void tintScene(Sprite& scene, const PetTypeRef* element) {
  // Without an element, the background keeps its colour.
  if (element) Util::colorize(&scene.child("elementBG"), element->colorUint());
}
