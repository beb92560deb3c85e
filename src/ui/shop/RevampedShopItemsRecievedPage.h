#pragma once

#include <functional>
#include <string_view>

#include "model/item/ItemData.h"
#include "ui/game/GameSprite.h"

class Clip;
class StateButton;
class Timer;
struct BundleRef;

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

  // `items` must not be empty. A button lets the player buy the bundle again, except if `bundle` is
  // null or sold out. It buys ten units if `qty` is more than one. `popup` is hidden until the page
  // closes.
  RevampedShopItemsRecievedPage(Record<BundleRef> bundle, ItemList items, int qty,
                                int chestType = CHEST_TYPE_CRYSTAL,
                                std::function<void(int qty)> buyAgain = {},
                                DisplayObject* popup = nullptr);
  ~RevampedShopItemsRecievedPage() override;

  const ItemList& items() const { return items_; }
  Clip& crystal() const { return *chest_; }  // opens when clicked
  StateButton& continueBtn() const;
  StateButton& skipBtn() const;
  StateButton* summonBtn() const { return summonBtn_; }  // null if the player can't buy again

  // Lets the tutorial handle all clicks except those on the chest.
  void removeEventListeners(bool keepAutoOpen = false);

  void remove() override;

 private:
  struct Chest;
  static const Chest& chestOf(int type);

  Sprite& part(const char* name) const { return child<Sprite>(name); }
  void createButtons();
  void offerAgain();
  void createNonReduced();
  void bounce();
  void open();
  void flash();
  void onOpened();
  void onTick();
  void prepareItem();
  void showShardProgress(const ItemRef& shard);
  void presentItem();
  void showButtons(double delay);
  void createSummary();
  void stopTimers();

  const Record<BundleRef> bundle_;
  const ItemList items_;
  const int qty_;  // number of units to buy again
  const Chest& kind_;
  const std::function<void(int)> buyAgain_;
  const Weak<DisplayObject> popup_;
  Ref<Clip> chest_;
  StateButton* summonBtn_ = nullptr;
  Ref<Timer> autoOpenTimer_, itemTimer_;
  std::size_t current_ = 0;  // index of the item on display
};
