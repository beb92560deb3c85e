#pragma once

#include <functional>
#include <string_view>

#include "model/item/ItemData.h"
#include "ui/game/GameSprite.h"

class Clip;
class StateButton;
class Timer;
struct BundleRef;

// The scene in which the player receives what was bought or summoned: a chest opens, the items come
// one after another, then all of them with the offer to buy again. It only shows: the items are in
// the player's record before. Shown with DialogManager::showDialog; it raises `close`.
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

  // Takes at least one item. Only a bundle can be bought again: ten at a time after a purchase of
  // more than one unit. The popup is hidden meanwhile.
  RevampedShopItemsRecievedPage(Record<BundleRef> bundle, ItemList items, int qty,
                                int chestType = CHEST_TYPE_CRYSTAL,
                                std::function<void(int qty)> buyAgain = {},
                                DisplayObject* popup = nullptr);
  ~RevampedShopItemsRecievedPage() override;

  const ItemList& items() const { return items_; }
  Clip& crystal() const { return *chest_; }  // a click on it opens it
  StateButton& continueBtn() const;
  StateButton& skipBtn() const;
  StateButton* summonBtn() const { return summonBtn_; }  // none when there is no buying again

  // For the tutorial, which takes over every click but that on the chest.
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
  const int qty_;  // of the next purchase
  const Chest& kind_;
  const std::function<void(int)> buyAgain_;
  const Weak<DisplayObject> popup_;
  Ref<Clip> chest_;
  StateButton* summonBtn_ = nullptr;
  Ref<Timer> autoOpenTimer_, itemTimer_;
  std::size_t current_ = 0;  // the item whose turn it is
};
