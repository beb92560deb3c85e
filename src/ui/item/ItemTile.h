#pragma once

#include <functional>
#include <string_view>

#include "model/item/ItemData.h"
#include "ui/basicwindow/Buttons.h"
#include "ui/dialog/DialogManager.h"

class EquipmentData;
class RarityStars;

// Base class for tiles that show an item and can open its window. The item may be null.
class ItemTileBase : public ClickableGameSprite {
 public:
  const Ref<ItemData>& itemData() const { return item_; }

  // Sets whether a click opens the item's window.
  void setViewable(bool viewable = true) { viewable_ = viewable; }
  // Hides the open window of class `Window` while the item's window is open. ItemTile ignores this
  // setting.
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
  bool thumbnail = true;   // use the thumbnail instead of the icon
  bool update = false;     // update the text when the quantity changes
  bool forceLoot = false;  // open the item's window without buttons
};

// A card for an item, in the colour of its rarity, with its stars and its quantity, level or
// quality. The card is empty until loadAssets() is called.
class ItemTile : public ItemTileBase {
 public:
  static constexpr double WIDTH = 100, HEIGHT = 120;  // centred on the origin

  explicit ItemTile(Ref<ItemData> item, const ItemTileOptions& options = {})
      : ItemTile("ItemTile", std::move(item), options) {}

  // Loads the picture and the text. Calls after the first one have no effect.
  void loadAssets(bool hideText = false);
  // If `clickable` is false, the tile ignores the mouse.
  void setClickable(bool clickable = true);

  void updateText(bool hide = false);
  // Replaces the quantity, level or quality with other text. Shows nothing if `html` is empty.
  void setText(std::string_view html, Color color = 0xFFFFFF);
  void removeValueText();
  // Adds the sockets of a piece of equipment. They can't be clicked.
  void addSlotsToItemTile();

  // Removes the tile's tint, and shows or hides a bright frame around it.
  void setSelected(bool selected);
  // The following functions tint the tile. Each of them replaces the previous tint.
  void highlightMe();
  void disable() override;
  void enable() override;

  // Returns true if the item is a piece of equipment that one of the player's pets wears.
  bool isEquipped() const;
  RarityStars* stars() const { return stars_; }  // may be null
  // Releases the item and stops listening for its changes.
  void clear();

 protected:
  // The artwork must contain bg, valueTxt and placeholderThumbnail. All other parts are optional.
  ItemTile(std::string_view symbol, Ref<ItemData> item, const ItemTileOptions& options);
  void onClick() override;

 private:
  EquipmentData* piece() const;
  std::string valueText() const;
  void onChange() { updateText(); }
  void tint(double amount, Color color);
  void showCornerFrames();
  void showPicture();
  void showSubtype();
  void showStars();
  void placeStars();

  const ItemTileOptions options_;
  bool loaded_ = false;
  RarityStars* stars_ = nullptr;
};

// A tile for grids and rows. It measures 60 x 70, and its origin is the upper left corner.
class ItemTileSmall : public ItemTile {
 public:
  explicit ItemTileSmall(Ref<ItemData> item, const ItemTileOptions& options = {})
      : ItemTile("ItemTileSmall", std::move(item),
                 {.thumbnail = false, .update = options.update, .forceLoot = options.forceLoot}) {}
};

// Shows only a picture and a quantity. It measures 72 x 72 and is centred on its origin.
class ItemThumbnail : public GameSprite {
 public:
  explicit ItemThumbnail(Record<ItemRef> item, int qty = 1, int skin = 0, bool loadNow = true);

  void setQty(int qty);
  // Loads the picture. Calls after the first one have no effect.
  void loadAssets();

 private:
  const Record<ItemRef> item_;
  const int skin_;
  bool loaded_ = false;
};
