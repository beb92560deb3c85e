#pragma once

#include <string>

#include "ui/assets/Asset.h"

// Shows a picture or clip from the content files, with a loading circle until the art has loaded.
// Dispatches `render` when the art has loaded, and the event bubbles. To fill a placeholder, use
// Util::showPicture().
class ImageLoader : public GameSprite {
 public:
  // The point of the box to place at the parent's origin.
  enum Anchor {
    ANCHOR_CENTER,
    ANCHOR_TOP_LEFT,
    ANCHOR_TOP_RIGHT,
    ANCHOR_BOTTOM_LEFT,
    ANCHOR_BOTTOM_RIGHT,
    ANCHOR_TOP_MIDDLE,
    ANCHOR_RIGHT_MIDDLE,
    ANCHOR_BOTTOM_MIDDLE,
    ANCHOR_LEFT_MIDDLE
  };

  struct Options {
    double width = -1, height = -1;  // of the box, which has a standard size by default
    Anchor anchor = ANCHOR_CENTER;
    bool center = true;  // centres a picture in the box
    bool loadLocal = false;
    bool usePlaceholder = true;  // scales the art to the size of the box, not the box to the art
    bool keepRatio = false;      // keeps the art's proportions
  };
  ImageLoader(const std::string& url, const Options& options);

  const std::string& url() const { return url_; }
  Asset* imageAsset() const { return asset_; }  // null for an empty path
  void removeLoading();

  // Also scales the loading circle.
  void setScaleX(double scale) override;
  void setScaleY(double scale) override;

 private:
  void fitLoading();
  void place();
  void replaceBox();
  void applyAnchor();

  const std::string url_;
  double width_, height_;
  const Anchor anchor_;
  const bool usePlaceholder_, keepRatio_;
  Ref<Asset> asset_;
  Ref<DisplayObject> loading_;
};
