#pragma once

#include <functional>
#include <string_view>

#include "model/item/ItemData.h"
#include "ui/game/GameSprite.h"

class Clip;
class StateButton;
class Timer;
struct BundleRef;

// The offer that some items came from, so that the player can buy it again.
struct PurchasedOffer {
  Record<BundleRef> bundle{};
  int qty = 1;  // number of units that the player has bought
  std::function<void(int qty)> buyAgain{};
  DisplayObject* popup = nullptr;  // the offer's window, hidden until the items have been shown
};

// Reveals the items that the player has bought or summoned, and offers to buy again. The items must
// already be in the player's record. Open the page with DialogManager::showDialog.
class RevampedShopItemsRecievedPage : public GameSprite {
 public:
  enum {
    CHEST_TYPE_CRYSTAL,
    CHEST_TYPE_ADVANCED,
    CHEST_TYPE_REGULAR,
    CHEST_TYPE_CRYSTAL_SUMMON,
    CHEST_TYPE_CRYSTAL_GREEN,
    CHEST_TYPE_CRYSTAL_PURPLE
  };
  static int getChestType(std::string_view crystalType);

  // `items` must not be empty. Without an offer, or if it is sold out, there is no button to buy
  // again.
  explicit RevampedShopItemsRecievedPage(ItemList items, int chestType = CHEST_TYPE_CRYSTAL,
                                         PurchasedOffer offer = {});
  ~RevampedShopItemsRecievedPage() override;

  const ItemList& items() const { return items_; }
  Clip& crystal() const { return *chest_; }  // opens when clicked
  StateButton& continueBtn() const;
  StateButton& skipBtn() const;
  StateButton* summonBtn() const { return summonBtn_; }  // null if the player can't buy again

  enum AutoOpen { STOP_AUTO_OPEN, KEEP_AUTO_OPEN };
  // Lets the tutorial handle all clicks except those on the chest. KEEP_AUTO_OPEN still opens the
  // chest if the player doesn't click it.
  void removeEventListeners(AutoOpen autoOpen = STOP_AUTO_OPEN);

  void remove() override;

 private:
  struct Chest;
  static const Chest& chestOf(int type);

  Sprite& part(const char* name) const { return child<Sprite>(name); }
  void createBackground();
  void playBackdrop();
  void createButtons();
  void onContinue();
  bool canBuyAgain() const;
  void offerAgain();
  void hideOtherWindows();
  void showClosedChest();
  void prepareShow();
  void bounce();
  void open();
  void flash();
  void onOpened();
  void onTick();
  void showNextItem();
  void prepareItem();
  void showNamePlate(const ItemData& received);
  void showShardProgress(const ItemRef& shard);
  void presentItem();
  void sparkleOnce();
  void showButtons(double summonDelay);
  void createSummary();
  Ref<GameSprite> createPlates() const;
  void stopTimers();

  const ItemList items_;
  const Chest& kind_;
  const Record<BundleRef> bundle_;  // null if the items don't come from an offer
  const int qty_;                   // units to buy again, either one or ten
  const std::function<void(int)> buyAgain_;
  const Weak<DisplayObject> popup_;
  Ref<Clip> chest_;
  StateButton* summonBtn_ = nullptr;
  Ref<Timer> autoOpenTimer_, itemTimer_;
  std::size_t current_ = 0;  // index of the item on display
};
