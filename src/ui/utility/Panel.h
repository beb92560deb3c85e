#pragma once

#include "ui/utility/Component.h"

// A container that usually clips its contents to its own size. Lists scroll by moving the contents.
class Panel : public Component {
 public:
  enum Clipping { CLIPPED, UNCLIPPED };
  explicit Panel(Clipping clipping = CLIPPED);

  template <class T>
  T& add(const Ref<T>& child) {
    return contents_->add(child);
  }
  // Removes all contents and scrolls back to the start.
  void clear();

  // Turns on clipping for a panel that was created without it.
  void addMask();

  Sprite& contents() const { return *contents_; }
  void setContents(const Ref<Sprite>& contents);

  // True if any part of the object is inside the panel.
  bool withinBounds(const DisplayObject* object) const;

  // Makes the empty parts of the panel receive pointer events too. Call it again after resizing the
  // panel.
  void addBG();
  // Adds artwork behind the contents, at the panel's current size.
  void addRevampedLightBackground(bool centered = true) { addArtwork("LtGreyPanel", centered); }
  void addRevampedBackgroundFillDarkBorder(bool centered = true) {
    addArtwork("FillDarkBorder", centered);
  }
  void addRevampedBackground(bool centered = true, double extraWidth = 0, double extraHeight = 0) {
    addArtwork("PanelInteriorPlain", centered, extraWidth, extraHeight);
  }
  void addRevampedBackgroundWithBorder(bool centered = true) {
    addArtwork("PanelInteriorStroke", centered);
  }
  void addRevampedBackgroundBlackTransSmoke(bool centered = true) {
    addArtwork("BlackTransSmoke", centered);
  }

 protected:
  void layout() override;

 private:
  void addArtwork(const char* symbol, bool centered, double extraWidth = 0, double extraHeight = 0);

  bool clips_;
  Ref<Sprite> view_;  // clips the contents
  Ref<Sprite> contents_;
};
