#pragma once

#include <string>

#include "model/bundles/BundleBook.h"
#include "ui/game/GameSprite.h"

class CountDownTimer;
class StopWatchCounter;
class TextField;
struct Price;

// A tile for one of the shop's offers, centred on its origin. Opens the offer's popup when clicked.
// Dispatches `event::complete` when the offer is sold out.
class RevampedShopTile : public GameSprite {
 public:
  static constexpr int TILE_WIDTH = 140, TILE_SPACING = 1;
  static constexpr double GENERATE_NEXT_TOP_PRIZE_TIMER = 3.25;  // seconds

  explicit RevampedShopTile(Record<BundleRef> bundle);
  ~RevampedShopTile() override;

  const Record<BundleRef>& bundleRef() const { return bundle_; }
  int id;  // panels sort their tiles by id

  // Shows the pictures, the price and the limit. Does nothing when called again.
  virtual void loadAssets();
  // Updates the price and the limit. Call this after each attempt to buy something.
  void updateInfo();
  // Shows the normal and the higher amount if the player's VIP level adds to the offer's currency.
  void vip();
  void setPrice(const Price& price);

  void setLimitedOfferTime(double seconds);
  int timeRemaining() const;  // seconds, or 0 without a time limit

  // Returns the limit, the time until the next free bag, or the banner's text.
  const std::string& specialText() const;
  DisplayObject* topPrizesAsset() const { return topPrize_.get(); }

  // Hides everything except the picture and its frame.
  void turnOffToBasicAssets();
  // Stops handling clicks, for containers that handle them instead.
  void removeEventListeners();

  void openPopup(DisplayObject* parent = nullptr);

  void remove() override;

 protected:
  virtual void onClick();
  // Returns the bounds of the frame, even if a prize extends beyond it.
  Rect contentBounds() const override { return box_; }

 private:
  TextField& text(const char* name) const;
  void showPictures();
  void showBackground(const Rect& area);
  void startTopPrizes(const Rect& area);
  void styleBannerText();
  void showDisplayItem();
  void showOwnIcon();
  void showNextTopPrize();
  Ref<DisplayObject> addTopPrize(const ItemLoot& prize);
  void showAvailability();
  void writeSpecialText();
  bool isUsedUp() const;
  void showRibbon();
  void darkenIfUsedUp();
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
