#pragma once

#include "model/book/BaseBook.h"
#include "ui/basicwindow/Buttons.h"

class PetData;
class PetRef;

// A pet in the roster. Clicking it opens the pet's profile, summons the pet, or shows a preview.
class DroskTile : public ClickableGameSprite {
 public:
  static constexpr double WIDTH = 250, HEIGHT = 90, X_OFFSET = 5, Y_OFFSET = 5;

  explicit DroskTile(Record<PetRef> pet);

  const Record<PetRef>& petRef() const { return petRef_; }
  void onClick();
  void update() override;

 protected:
  Rect contentBounds() const override { return {-WIDTH / 2, -HEIGHT / 2, WIDTH, HEIGHT}; }

 private:
  void listenTo(PetData& pet);
  void showPicture(const Ref<PetData>& owned);
  void darkenPicture(bool dark);
  void showSummonButton();
  void showShards(const PetData* owned);
  void showGlow(bool canSummon);
  // Updates the tile in the next frame, after the cost in shards has been subtracted.
  void updateSoon();
  void summon();
  void onSummoned();

  const Record<PetRef> petRef_;
  bool stale_ = false;
};
