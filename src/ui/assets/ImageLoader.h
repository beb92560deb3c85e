#pragma once

#include <string>

#include "ui/assets/Asset.h"

struct ImageLoaderOptions {
  bool center = true;  // a picture's middle is put on the middle of the box
  bool loadLocal = false;
  bool usePlaceholder = true;  // sizes the art to the box
  bool keepRatio = false;      // as far as its own proportions allow
};

// Reserves a box for a picture or clip of the content, with a loading circle until that has
// arrived. `render` tells that it is in its place, and rises to the parents; art that is there
// already is so at once. For a placeholder of the artwork there is Util::showPicture.
class ImageLoader : public GameSprite {
 public:
  // The point of the box that lies on the parent's origin.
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

  // A size below 0 is that of the art, or of the box as it was drawn.
  explicit ImageLoader(const std::string& url, double width = -1, double height = -1,
                       Anchor anchor = ANCHOR_CENTER, const ImageLoaderOptions& options = {});

  const std::string& url() const { return url_; }
  Asset* imageAsset() const { return asset_; }  // none for an empty path
  void removeLoading();

  // The loading circle takes the same scale once more.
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
