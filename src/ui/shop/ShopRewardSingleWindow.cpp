/*
 * Draws a received item as a tile, and puts one such tile into a window with a description and
 * buttons. The tile's constructor sets only the shape, the texts and the click action; the picture
 * and the stars wait for loadAssets(), which the window calls as soon as it has placed its tile.
 * The window chooses its buttons by the item: claim or use, and sharing for pets where the app
 * allows it. Both classes read the item through the loot's itemData, which must not be null.
 */
#include "ui/shop/ShopRewardSingleWindow.h"

#include "model/app/AppInfo.h"
#include "model/lang/Descriptions.h"
#include "model/pet/PetData.h"
#include "model/pet/PetRef.h"
#include "model/social/SocialBook.h"
#include "runtime/art/Art.h"
#include "runtime/display/Clip.h"
#include "ui/dialog/DialogManager.h"
#include "ui/item/ItemTile.h"
#include "ui/pet/PetFigure.h"
#include "ui/shop/Prizes.h"
#include "ui/social/SocialUtil.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "utility/Markup.h"

ShopTabPanelTile::ShopTabPanelTile(ItemLoot loot, Stage stage)
    : loot_(std::move(loot)), stage_(stage) {
  Art::fill(*this, "ShopTabPanelTile");
  showType();

  auto& name = child<TextField>("nameTxt");
  constexpr double margin = 4;
  name.setHtmlText(itemRef()->coloredName());
  Util::resizeText(name, margin);

  const auto* pet = dynamic_cast<const PetRef*>(itemRef().get());
  const Record<PetFusionRef> last = pet ? pet->getLastFusionRef() : nullptr;
  // Items that aren't pets, and pets without a last fusion, give an empty text. It is still
  // written, to replace whatever the artwork holds.
  const std::string maxLevel = last ? "Max Lvl: " + std::to_string(last->maxLevel()) : "";
  child<TextField>("charMaxLevelTxt").setText(maxLevel);

  Util::makeClickable(*this, {.over = 60});
  Util::onClick(*this, this, [this] {
    const ItemData& item = *loot_.itemData;
    DialogManager::showItem(itemRef(), {.quantity = item.qty(), .skin = item.skin()});
  });
}

// Chooses the coloured shape for the type of the item. Types without a shape get none.
void ShopTabPanelTile::showType() {
  Clip& shape = child<Clip>("shape");
  shape.stop();
  // The frames are named after the item types, and goStop() reports whether it found one. A new
  // type therefore only needs a frame with its name.
  const bool hasShape = shape.goStop(ItemRef::getItemName(loot_.itemType()));
  shape.setVisible(hasShape);
}

void ShopTabPanelTile::loadAssets() {
  if (loaded_) return;
  loaded_ = true;

  child("loadingIcon").detach();
  // Pets appear as figures and other items as thumbnails. A skin matches neither branch, so its
  // placeholder stays empty.
  if (const auto pet = std::dynamic_pointer_cast<const PetRef>(itemRef()))
    showPet(pet);
  else if (loot_.itemType() != ItemRef::ITEM_TYPE_SKIN)
    Util::showIn(child("placeholderAsset"),
                 make<ItemThumbnail>(itemRef(), loot_.itemData->qty(), loot_.itemData->skin()));

  Util::addColor(&child("shape"), 0.75, itemRef()->getItemColor());
  Prizes::showStars(child("placeholderStars"), *itemRef());
}

void ShopTabPanelTile::showPet(const Record<PetRef>& pet) {
  PetState state;
  state.skinID = loot_.itemData->skin();
  // The skin and the training of the player's own pets are part of their data.
  if (const auto* owned = dynamic_cast<const PetData*>(loot_.itemData.get())) {
    state.skinID = owned->skinID();
    state.training = owned->training();
  }
  // Trainings count from 0, so a pet with 4 of them appears at training 3. This comes last because
  // it must also replace the training of a pet that the player owns.
  if (stage_ == FINAL_STAGE) state.training = pet->trainings().size() - 1;

  const Record<PetDisplayRef> look = make<PetData>(pet, state)->getDisplay();
  if (look) PetFigure::in(child("placeholderAsset"), *look);
}

ShopRewardSingleWindow::ShopRewardSingleWindow(const ItemLoot& loot, const std::string& title)
    : DrawnWindow("ShopRewardSingleWindow") {
  const Record<ItemRef> item = loot.itemData->itemRef();
  const std::string type = ItemRef::getItemName(item->itemType());
  child<TextField>("titleTxt").setText(Util::removeExtraWhiteSpace(type + " " + title));

  showTile(loot);
  describe(*item);

  child<Sprite>("frame").child("shelf").setVisible(true);  // the strip for the buttons
  offerToClaimOrUse(item);
  const bool isPet = item->itemType() == ItemRef::ITEM_TYPE_PET;
  if (isPet && AppInfo::canFacebookShare())
    offerToShare(*loot.itemData);
  else
    child("facebookShareBtn").detach();

  // The use button only starts the use, and this event closes the window afterwards.
  on(DialogManager::ITEM_USED, this, [this] { remove(); });
  Util::zoomIn(this);
}

void ShopRewardSingleWindow::showTile(const ItemLoot& loot) {
  const auto tile = make<ShopTabPanelTile>(loot, ShopTabPanelTile::CURRENT_STAGE);
  Util::showIn(child("placeholderThumbnail"), tile, Fit::none);
  // A click on the tile would open a dialog for the item that this window already describes.
  Util::disableInput(tile);
  tile->loadAssets();
}

// Keeps only one of the two main buttons. Items that can't be used have already been received, so
// claiming them only closes the window.
void ShopRewardSingleWindow::offerToClaimOrUse(const Record<ItemRef>& item) {
  if (item->usable()) {
    child("claimBtn").detach();
    // Copies the record, because the reference leads to a local variable of the constructor, which
    // is gone by the time of the click.
    offer("useBtn", [item] { DialogManager::doUseItem(item); });
  } else {
    child("useBtn").detach();
    offer("claimBtn", [this] { remove(); });
  }
}

void ShopRewardSingleWindow::describe(const ItemRef& item) {
  auto& text = child<TextField>("itemDescTxt");
  const bool hasDescription = item.desc() != BaseRef::BLANK;
  if (hasDescription) {
    Util::verticalAlignTextfield(text, Util::parseString(item.desc()));
    return;
  }

  // Hide the box for the description, and centre the item instead.
  text.setVisible(false);
  child("itemDescBox").setVisible(false);
  // Measured before the loop, since its first pass moves the background. If the background's
  // centre is at x = -120, both children move by 120, which brings the centre to 0 and keeps their
  // distance from each other.
  const double toMiddle = -child("itemTileBkg").bounds(this).center().x;
  for (const char* name : {"itemTileBkg", "placeholderThumbnail"})
    child(name).setX(child(name).x() + toMiddle);
}

void ShopRewardSingleWindow::offerToShare(const ItemData& pet) {
  const auto* owned = dynamic_cast<const PetData*>(&pet);
  // Loot that carries no data of an owned pet is shared as fusion 0.
  const int fusion = owned ? owned->fusion() : 0;
  offer("facebookShareBtn", [id = pet.itemID(), fusion] {
    SocialUtil::postToFacebookFeedRequest(
        SocialBook::lookupByEvent(SocialBook::SOCIAL_ACQUIRE_CURIO), id, fusion);
  });
}

void ShopRewardSingleWindow::offer(const char* button, std::function<void()> action) {
  Util::onClick(child(button), this, std::move(action));
}
