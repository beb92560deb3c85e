#pragma once

#include <functional>
#include <string_view>

#include "model/item/ItemData.h"
#include "ui/basicwindow/Buttons.h"
#include "ui/dialog/DialogManager.h"

class EquipmentData;
class RarityStars;

// What stands for an item and can open its window. Without an item it is an empty place.
class ItemTileBase : public ClickableGameSprite {
 public:
  const Ref<ItemData>& itemData() const { return item_; }

  // Whether a click opens the item's window.
  void setViewable(bool viewable = true) { viewable_ = viewable; }
  // That window then hides the open one of this class. An ItemTile ignores it.
  template <class Window>
  void setCustomParentClass() {
    setCustomParent(DialogManager::getDialogByClass<Window>);
  }
  void setCustomParent(std::function<DisplayObject*()> find) { findParent_ = std::move(find); }

 protected:
  explicit ItemTileBase(Ref<ItemData> item);
  virtual void onClick();

  Ref<ItemData> item_;
  bool viewable_ = false;

 private:
  std::function<DisplayObject*()> findParent_;
};

struct ItemTileOptions {
  bool thumbnail = true;   // else the item's icon
  bool update = false;     // the text follows the quantity
  bool forceLoot = false;  // equipment of the catalogue can only be looked at
};

// An item on a card in the colour of its grade, with its stars and its quantity, level or quality.
// It is empty until loadAssets is called.
class ItemTile : public ItemTileBase {
 public:
  static constexpr double WIDTH = 100, HEIGHT = 120;  // around its origin

  explicit ItemTile(Ref<ItemData> item, const ItemTileOptions& options = {})
      : ItemTile("ItemTile", std::move(item), options) {}

  // Only the first call does anything.
  void loadAssets(bool hideText = false);
  // Off, the tile ignores the pointer.
  void setClickable(bool clickable = true);

  void updateText(bool hide = false);
  // In place of the usual text. An empty one hides it.
  void setText(std::string_view html, Color color = 0xFFFFFF);
  void removeValueText();
  // The sockets of a piece of equipment, only to be looked at.
  void addSlotsToItemTile();

  // Each of these tints takes the place of the one before.
  void setSelected(bool selected);
  void highlightMe();
  void disable() override;
  void enable() override;

  // Whether it is a piece that one of the player's pets wears.
  bool isEquipped() const;
  RarityStars* stars() const { return stars_; }  // may be none
  // Stops following the item and lets go of it.
  void clear();

 protected:
  // The symbol has bg, valueTxt and placeholderThumbnail. What else it lacks is not shown.
  ItemTile(std::string_view symbol, Ref<ItemData> item, const ItemTileOptions& options);
  void onClick() override;

 private:
  EquipmentData* piece() const;
  std::string valueText() const;
  void onChange() { updateText(); }
  void tint(double amount, Color color);
  void showCornerFrames();
  void showSubtype();
  void showStars();
  void placeStars();

  const ItemTileOptions options_;
  bool loaded_ = false;
  RarityStars* stars_ = nullptr;
};

// For grids and strips: 60 x 70, from its upper left corner.
class ItemTileSmall : public ItemTile {
 public:
  explicit ItemTileSmall(Ref<ItemData> item, const ItemTileOptions& options = {})
      : ItemTile("ItemTileSmall", std::move(item),
                 {.thumbnail = false, .update = options.update, .forceLoot = options.forceLoot}) {}
};

// Only a picture and a quantity, 72 x 72 around its origin.
class ItemThumbnail : public GameSprite {
 public:
  explicit ItemThumbnail(Record<ItemRef> item, int qty = 1, int skin = 0, bool loadNow = true);

  void setQty(int qty);
  // Only the first call does anything.
  void loadAssets();

 private:
  const Record<ItemRef> item_;
  const int skin_;
  bool loaded_ = false;
};
