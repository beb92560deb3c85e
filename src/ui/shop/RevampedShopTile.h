#pragma once

#include <string>

#include "model/bundles/BundleBook.h"
#include "ui/game/GameSprite.h"

class CountDownTimer;
class StopWatchCounter;
class TextField;
struct Price;

// The card of one offer, drawn around its origin. A click opens the offer's popup. It raises
// `complete` when a purchase has used up the offer.
class RevampedShopTile : public GameSprite {
 public:
  static constexpr int TILE_WIDTH = 140, TILE_SPACING = 1;
  static constexpr double GENERATE_NEXT_TOP_PRIZE_TIMER = 3.25;  // seconds

  explicit RevampedShopTile(Record<BundleRef> bundle);
  ~RevampedShopTile() override;

  const Record<BundleRef>& bundleRef() const { return bundle_; }
  int id;  // strips sort by it

  // Makes the pictures, the price and the limit. Only the first call does anything.
  virtual void loadAssets();
  // After a purchase, also one that was refused.
  void updateInfo();
  // Shows what the player's VIP level adds to an amount of a currency.
  void vip();
  void setPrice(const Price& price);

  void setLimitedOfferTime(double seconds);
  int timeRemaining() const;  // 0 without an end

  // The limit, the time to the next free bag or the banner's text.
  const std::string& specialText() const;
  DisplayObject* topPrizesAsset() const { return topPrize_.get(); }

  // Leaves nothing but the framed picture.
  void turnOffToBasicAssets();
  // For holders that take the clicks themselves.
  void removeEventListeners();

  // The popup in which the offer is bought.
  void openPopup(DisplayObject* parent = nullptr);

  void remove() override;

 protected:
  virtual void onClick();
  // That of its frame, whatever its prizes reach to.
  Rect contentBounds() const override { return box_; }

 private:
  TextField& text(const char* name) const;
  void showDisplayItem();
  void showNextTopPrize();
  void showLimit();
  void countDownToFreeBag();
  void stopCountdown();

  const Record<BundleRef> bundle_;
  Rect box_, itemArea_;
  bool loaded_ = false, pictureOnly_ = false;
  int topPrizeIndex_ = 0;
  Weak<DisplayObject> topPrize_;
  Ref<StopWatchCounter> stopWatch_;
  Ref<CountDownTimer> freeBagCountdown_;
};
