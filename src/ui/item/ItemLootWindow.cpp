/*
 * Shows a single item with its name, tile and description, and a button to use it if that is
 * allowed. DialogManager reaches this window through the openers registered at startup.
 * ItemLootWindow is the content and adapts its layout to what the item offers;
 * RevampedItemLootWindow is the frame around it, which closes after the item has been used and
 * offers shards a way to their pet.
 */
#include "ui/item/ItemLootWindow.h"

#include "model/character/CurrentPlayer.h"
#include "model/lang/Descriptions.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetData.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/item/ItemTile.h"
#include "ui/rarity/RarityStars.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Slot.h"

namespace {

// Ordinary items use the caller's options, while crafted items always zoom in and may be used.
const AtStartup registration([] {
  DialogManager::openers().item = [](const Ref<ItemData>& item, const ItemWindowOptions& options) {
    return make<RevampedItemLootWindow>(item, options);
  };
  DialogManager::openers().craftedItem = [](const Ref<ItemData>& item) {
    return make<RevampedItemLootWindow>(item, ItemWindowOptions{.zoom = true, .allowUse = true});
  };
});

}  // namespace

ItemLootWindow::ItemLootWindow(const Ref<ItemData>& item, const ItemWindowOptions& options) {
  Art::fill(*this, "ItemLootWindow");
  const Record<ItemRef>& record = item->itemRef();
  Util::setFittedHtml(child<TextField>("itemNameTxt"), record->coloredName());
  tintByRarity(child("sunburst"), record.get());
  showTile(item);
  // Must run before the button may be detached below, because it looks up the button by name if
  // the description is blank.
  showDescription(record->desc());

  DisplayObject& useBtn = child("useBtn");
  // Both the caller and the item must allow it. Otherwise the button is removed altogether, not
  // just disabled.
  const bool canUse = options.allowUse && record->usable();
  if (canUse)
    Util::onClick(useBtn, this, [record] { DialogManager::doUseItem(record); });
  else
    useBtn.detach();

  // Start the animation only after the window has measured its content.
  if (options.zoom) once(event::toStage, this, [this] { Util::zoomIn(this); });
}

void ItemLootWindow::showTile(const Ref<ItemData>& item) {
  const auto tile = make<ItemTile>(item);
  tile_ = tile;
  tile->loadAssets();
  // This window already shows the item's details, so a click on the tile has nothing to add.
  tile->setClickable(false);
  Util::showIn(child("placeholderThumbnail"), tile);
}

void ItemLootWindow::showDescription(const std::string& description) {
  if (description != BaseRef::BLANK) {
    Util::setCenteredHtml(child<TextField>("itemDescTxt"), Util::parseString(description));
    return;
  }

  // Remove the empty frame and move the button to its place.
  DisplayObject &frame = child("itemDescTxtWindow"), &useBtn = child("useBtn");
  // Moves up by the height of the frame: a button at 300 under a frame of 80 ends at 220.
  useBtn.setY(useBtn.y() - frame.height());
  frame.detach();
  child("itemDescTxt").detach();
}

RevampedItemLootWindow::RevampedItemLootWindow(const Ref<ItemData>& item,
                                               const ItemWindowOptions& options)
    : BasicWindow({.title = item->itemRef()->name()}) {
  setContent(make<ItemLootWindow>(item, options));
  // Listens on the window itself, so ITEM_USED has to be dispatched there to close it.
  on(DialogManager::ITEM_USED, this, [this] { closeWindow(); });
  // A shard has the same id as its pet.
  if (item->itemType() == ItemRef::ITEM_TYPE_SHARD) addHeroButton(item->itemID());
}

void RevampedItemLootWindow::addHeroButton(int petID) {
  const auto button = Util::standardButton("StandardBlueButton", "viewHeroBtn", "View Hero");
  button->on(event::click, this, [this, petID] { viewHero(petID); });
  setBottomContent(button);
}

// Prefers the player's own pet, with its actual data, to the general record from the book. If the
// id is in neither, nothing opens.
void RevampedItemLootWindow::viewHero(int petID) {
  if (const Ref<PetData> owned = player().getPetByID(petID))
    DialogManager::showItemData(owned, {.parent = this});
  else if (const Record<PetRef> pet = PetBook::lookup(petID))
    DialogManager::showItem(pet, {.parent = this});
}
