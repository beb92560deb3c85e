#include "ui/assets/ImageLoader.h"

#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "ui/assets/AssetLoader.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"

namespace {

Ref<Asset> load(const std::string& url, const ImageLoader::Options& options) {
  if (AssetPath::urlIsSWF(url)) return AssetLoader::getSWFAsset(url, options.loadLocal);
  return AssetLoader::getDisplayAsset(url,
                                      {.center = options.center, .loadLocal = options.loadLocal});
}

// Returns the centre of a box whose anchor is at the origin, in units of half the box's size.
Point centerFor(ImageLoader::Anchor anchor) {
  switch (anchor) {
    case ImageLoader::ANCHOR_CENTER:
      return {0, 0};
    case ImageLoader::ANCHOR_TOP_LEFT:
      return {1, 1};
    case ImageLoader::ANCHOR_TOP_MIDDLE:
      return {0, 1};
    case ImageLoader::ANCHOR_TOP_RIGHT:
      return {-1, 1};
    case ImageLoader::ANCHOR_LEFT_MIDDLE:
      return {1, 0};
    case ImageLoader::ANCHOR_RIGHT_MIDDLE:
      return {-1, 0};
    case ImageLoader::ANCHOR_BOTTOM_LEFT:
      return {1, -1};
    case ImageLoader::ANCHOR_BOTTOM_MIDDLE:
      return {0, -1};
    case ImageLoader::ANCHOR_BOTTOM_RIGHT:
      return {-1, -1};
  }
  return {0, 0};
}

}  // namespace

ImageLoader::ImageLoader(const std::string& url, const Options& options)
    : url_(url),
      width_(options.width),
      height_(options.height),
      anchor_(options.anchor),
      usePlaceholder_(options.usePlaceholder),
      keepRatio_(options.keepRatio) {
  Art::fill(*this, "ImageLoader");
  DisplayObject& box = child("imagePlaceholder");
  if (width_ > 0) box.setWidth(width_);
  if (height_ > 0) box.setHeight(height_);
  // If the size isn't known yet, place() takes it from the art and applies the anchor.
  const bool isSizeKnown = width_ > 0 && height_ > 0;
  if (isSizeKnown) applyAnchor();

  loading_ = &child("loadingCircle");
  fitLoading();

  asset_ = load(url, options);
  if (asset_ && !asset_->loaded()) {
    Util::fadeInAfterMoment(loading_);
    asset_->once(event::complete, this, &ImageLoader::place);
  } else {
    place();
  }
}

void ImageLoader::fitLoading() {
  constexpr double share = 0.6;  // of the box
  constexpr int largest = 100;
  const double side = std::max(width_, height_);
  if (side <= 0) return;
  const int size = std::min(toInt(toInt(side) * share), largest);
  loading_->setSize(size, size);
}

// Shows the art in the place of the loading circle. Without any art, only removes the circle.
void ImageLoader::place() {
  if (asset_) replaceBox();
  removeLoading();

  const bool takesSizeOfArt = width_ < 0 || height_ < 0;
  if (asset_ && takesSizeOfArt) {
    width_ = asset_->width();
    height_ = asset_->height();
    applyAnchor();
  }

  constexpr bool bubbles = true;
  dispatch(Event(event::render, bubbles));
}

// Shows the art in the place of the box.
void ImageLoader::replaceBox() {
  DisplayObject& box = child("imagePlaceholder");
  if (keepRatio_)
    Util::fitInto(add(asset_), box.bounds(this));
  else if (usePlaceholder_)
    Util::usePlaceHolder(&box, asset_);  // stretches the art to the size of the box
  else
    Util::usePlaceHolderPosition(&box, asset_);  // keeps the art's own size
}

void ImageLoader::applyAnchor() {
  if (anchor_ == ANCHOR_CENTER) return;
  const Point center = centerFor(anchor_);
  setPosition(center.x * width_ / 2, center.y * height_ / 2);
}

void ImageLoader::removeLoading() {
  if (loading_) loading_->detach();
  loading_ = nullptr;
}

void ImageLoader::setScaleX(double scale) {
  GameSprite::setScaleX(scale);
  if (loading_) loading_->setScaleX(scale);
}

void ImageLoader::setScaleY(double scale) {
  GameSprite::setScaleY(scale);
  if (loading_) loading_->setScaleY(scale);
}
