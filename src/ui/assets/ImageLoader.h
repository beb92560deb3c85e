#pragma once

#include <string>

#include "ui/assets/Asset.h"

struct ImageLoaderOptions {
  bool center = true;  // centres a picture in the box
  bool loadLocal = false;
  bool usePlaceholder = true;  // scales the art to the size of the box
  bool keepRatio = false;      // keeps the art's proportions
};

// Shows a picture or clip from the content files in a box. Shows a loading circle until the art
// arrives, and then dispatches `render`, which bubbles. To fill a placeholder of the artwork, use
// Util::showPicture().
class ImageLoader : public GameSprite {
 public:
  // The point of the box that is at the parent's origin.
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

  // If the size is negative, the box has its default size, or that of the art if `usePlaceholder`
  // is false.
  explicit ImageLoader(const std::string& url, double width = -1, double height = -1,
                       Anchor anchor = ANCHOR_CENTER, const ImageLoaderOptions& options = {});

  const std::string& url() const { return url_; }
  Asset* imageAsset() const { return asset_; }  // null for an empty path
  void removeLoading();

  // Also set the scale of the loading circle itself.
  void setScaleX(double scale) override;
  void setScaleY(double scale) override;

 private:
  void fitLoading();
  void place();
  void applyAnchor();

  const std::string url_;
  double width_, height_;
  const Anchor anchor_;
  const bool usePlaceholder_, keepRatio_;
  Ref<Asset> asset_;
  Ref<DisplayObject> loading_;
};
