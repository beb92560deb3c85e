#pragma once

#include "ui/utility/Component.h"

// Clips what is added to it to its own size. Lists scroll by moving the contents.
class Panel : public Component {
 public:
  explicit Panel(bool useMask = true);

  template <class T>
  T& add(const Ref<T>& child) {
    return contents_->add(child);
  }
  // Takes everything out and scrolls back to the start.
  void clear();

  // Makes a panel clip that was made without a mask.
  void addMask();

  Sprite& contents() const { return *contents_; }
  void setContents(const Ref<Sprite>& contents);

  // Whether any of the object can be seen: touching an edge is not enough.
  bool withinBounds(const DisplayObject* object) const;

  // Makes the whole area take the pointer, also where nothing lies. To be repeated for a new size.
  void addBG();
  // Panel artwork of the panel's present size behind the contents.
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

  bool useMask_;
  Ref<Sprite> view_;  // holds the contents and clips them
  Ref<Sprite> contents_;
};
