/*
 * Draws the cards and thumbnails that stand for an item, and opens the item's window on a click.
 * Construction only sets up the artwork, the rarity colour and the listeners; loadAssets() then
 * fills in the text, the stars, the picture and the subtype icon, in that order. Whether the value
 * text is visible decides where the stars stand, and whether there are stars decides the size of
 * the picture. Parts that the artwork may lack are looked up with find() and skipped if it returns
 * null.
 */
#include "ui/item/ItemTile.h"

#include "model/character/CurrentPlayer.h"
#include "model/item/SkinBook.h"
#include "model/pet/PetData.h"
#include "runtime/art/Art.h"
#include "ui/item/GemSlotTile.h"
#include "ui/pet/PetTypeIcon.h"
#include "ui/rarity/RarityStars.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

RarityStarsOptions starOptions(const ItemData& item) {
  const bool isPet = item.itemType() == ItemRef::ITEM_TYPE_PET;
  // A rarity ID of 3 gives rows of 4 stars.
  if (!isPet) return {.starsPerRow = item.itemRef()->rarityID() + 1};  // all stars in one row

  const auto* owned = dynamic_cast<const PetData*>(&item);  // null for an item without pet data
  return {.starsPerRow = 5, .fusion = owned ? owned->fusion() : 0};
}

// A quantity of 1 or less gives an empty text, which makes setText() hide the field and move the
// stars into its place.
std::string quantityText(int qty) { return qty > 1 ? Util::numberFormat(qty) : ""; }

// Returns the player's own pet or piece of equipment if `item` is a copy of it. Copies don't
// include the player's upgrades.
Ref<ItemData> ownOf(const Ref<ItemData>& item) {
  Ref<ItemData> own;
  if (const auto* pet = dynamic_cast<PetData*>(item.get())) own = player().getPet(pet->uid());
  if (const auto* piece = dynamic_cast<EquipmentData*>(item.get()))
    own = player().getEquipment(piece->uid());
  // Both lookups may leave `own` null, for example if the item is neither a pet nor equipment. The
  // item that was passed in is then shown as it is.
  return own ? own : item;
}

}  // namespace

ItemTileBase::ItemTileBase(Ref<ItemData> item) : item_(std::move(item)) {
  if (item_) name = item_->itemRef()->name();
  mouseChildren = false;
  on(event::click, this, &ItemTileBase::onClick);
}

// The parent is looked up at the time of the click, not when the tile is made, so it is the window
// that is open at that moment.
void ItemTileBase::onClick() {
  if (!viewable_ || !item_) return;
  DisplayObject* parent = findParent_ ? findParent_() : nullptr;
  DialogManager::showItemData(ownOf(item_), {.parent = parent});
}

ItemTile::ItemTile(std::string_view symbol, Ref<ItemData> item, const ItemTileOptions& options)
    : ItemTileBase(std::move(item)), options_(options) {
  Art::fill(*this, symbol);

  auto* card = dynamic_cast<Sprite*>(find("bg"));
  DisplayObject* rarityBG = card ? card->find("rarityBG") : nullptr;
  // A tile without an item passes null here instead of a rarity.
  if (rarityBG) tintByRarity(*rarityBG, item_ ? item_->itemRef().get() : nullptr);

  // The artwork contains two left corners.
  if (DisplayObject* right = find("rightCornerFrame")) right->setScaleX(-right->scaleX());
  showCornerFrames();
  setClickable();
  // Equipment doesn't depend on this option, because loadAssets() listens for its changes in any
  // case.
  if (item_ && options.update) item_->on(event::change, this, &ItemTile::onChange);
}

EquipmentData* ItemTile::piece() const { return dynamic_cast<EquipmentData*>(item_.get()); }

void ItemTile::setClickable(bool clickable) { handCursor = mouseEnabled = clickable; }

// Fills the card, which is empty until now.
void ItemTile::loadAssets(bool hideText) {
  if (loaded_) return;
  loaded_ = true;

  // This also runs without an item. The value is then empty, so the field is hidden.
  updateText(hideText);
  if (!item_) return;
  // The stars must come before the picture, because showPicture() checks stars_ to choose between
  // the two sizes.
  showStars();
  showPicture();
  showSubtype();

  const bool isEquipment = piece() != nullptr;
  // The quality of a piece decides both its text and its corner frames, and updateText() refreshes
  // the two together.
  if (isEquipment) item_->on(event::change, this, &ItemTile::onChange);
}

// Items without stars have a larger picture, which also takes up the place of the stars.
void ItemTile::showPicture() {
  const bool hasStars = stars_ && !stars_->stars().empty();
  DisplayObject* largePlace = hasStars ? nullptr : find("placeholderLarge");
  // Artwork without placeholderLarge uses the normal place even if there are no stars.
  DisplayObject& place = largePlace ? *largePlace : child("placeholderThumbnail");

  const ItemRef& item = *item_->itemRef();
  Util::showPicture(place, options_.thumbnail ? item.thumbnail() : item.icon());
}

void ItemTile::showSubtype() {
  DisplayObject* place = find("placeholderSubtype");
  if (!place) return;

  // The class of the item's record decides what appears: the type icon for a pet, the subtype's
  // picture for equipment that has one, and nothing for other items.
  const ItemRef* item = item_->itemRef().get();
  if (auto* pet = dynamic_cast<const PetRef*>(item))
    Util::showIn(*place, make<PetTypeIcon>(pet->petTypeRef().get()));

  auto* equipment = dynamic_cast<const EquipmentRef*>(item);
  if (equipment && equipment->equipmentSubtype())
    Util::showPicture(*place, equipment->equipmentSubtype()->icon());
}

void ItemTile::showStars() {
  DisplayObject* place = find("placeholderStars");
  const ItemRef& item = *item_->itemRef();
  // Returning here leaves stars_ null, so currencies get the large picture.
  if (!place || item.itemType() == ItemRef::ITEM_TYPE_CURRENCY) return;

  const auto stars = make<RarityStars>(item, starOptions(*item_));
  stars->standAt(*place);
  stars_ = stars;
  placeStars();  // moves them if the card shows no value
}

// Puts the stars below the picture, or in place of the value if the value is hidden.
void ItemTile::placeStars() {
  const DisplayObject* value = find("valueTxt");
  if (!stars_ || !value) return;

  if (value->visible())
    stars_->setY(child("placeholderStars").y());
  else
    stars_->setY(value->bounds(this).center().y);
}

void ItemTile::showCornerFrames() {
  // A piece with a qualityPerc of 0.99 has no corner frames, and one with 1 has both. Items that
  // aren't equipment have none.
  const bool bestQuality = piece() && piece()->qualityPerc() >= 1;
  for (const char* corner : {"leftCornerFrame", "rightCornerFrame"})
    if (DisplayObject* frame = find(corner)) frame->setVisible(bestQuality);
}

std::string ItemTile::valueText() const {
  if (!item_) return "";
  if (piece()) return piece()->qualityDisplay();

  const auto* pet = dynamic_cast<PetData*>(item_.get());
  if (!pet) return quantityText(item_->qty());
  // A pet with a uid of 0 belongs to nobody, so it shows no level. An owned pet of level 12 shows
  // "LVL 12".
  const bool hasOwner = pet->uid() > 0;
  return hasOwner ? "LVL " + Util::numberFormat(pet->level()) : "";
}

void ItemTile::updateText(bool hide) {
  setText(hide ? "" : valueText());
  showCornerFrames();
}

void ItemTile::setText(std::string_view html, Color color) {
  auto* field = dynamic_cast<TextField*>(find("valueTxt"));
  if (!field) return;
  // The visibility must be set before placeStars() runs below, because that method reads it to
  // choose the position of the stars.
  field->setVisible(!html.empty());
  field->setTextColor(color);
  Util::setFittedHtml(*field, html);
  placeStars();
}

// After this, setText() finds no field and returns early, and placeStars() leaves the stars where
// they are.
void ItemTile::removeValueText() {
  if (DisplayObject* field = find("valueTxt")) field->detach();
}

void ItemTile::addSlotsToItemTile() {
  if (DisplayObject* place = find("placeholderGems")) GemSlotTile::showRow(*place, piece());
}

void ItemTile::setSelected(bool selected) {
  tint(0, 0);
  if (DisplayObject* frame = find("selectedFrame")) frame->setVisible(selected);
}

void ItemTile::highlightMe() { tint(0.5, 0x3BC7FF); }

void ItemTile::disable() {
  ItemTileBase::disable();
  tint(0.25, 0xFF0000);
}

void ItemTile::enable() {
  ItemTileBase::enable();
  // Set again after the call to the base class, so that the parts of the card stay closed to the
  // mouse whatever that call does.
  mouseChildren = false;
  tint(0, 0);
}

void ItemTile::tint(double amount, Color color) {
  if (DisplayObject* card = find("bg")) Util::adjustColor(card, amount, color);
}

// Also returns false if there is no current character.
bool ItemTile::isEquipped() const {
  const Character* player = Character::current();
  return piece() && player && player->getEquippedPet(piece()->uid());
}

void ItemTile::clear() {
  // The listener must be removed while item_ still points to the item. Afterwards, the null item
  // makes onClick() do nothing.
  if (item_) item_->off(event::change, this);
  item_ = nullptr;
}

void ItemTile::onClick() {
  if (!viewable_ || !item_) return;

  // Pets and equipment have data of their own, such as a level or quality, so their window needs
  // the whole item. For other items, the record, quantity and skin are enough.
  const bool hasOwnData = piece() || dynamic_cast<PetData*>(item_.get());
  if (hasOwnData) {
    DialogManager::showItemData(ownOf(item_), {.parent = parent()});
  } else {
    DialogManager::showItem(
        item_->itemRef(),
        {.quantity = item_->qty(), .skin = item_->skin(), .forceLoot = options_.forceLoot});
  }
}

ItemThumbnail::ItemThumbnail(Record<ItemRef> item, int qty, int skin, bool loadNow)
    : item_(std::move(item)), skin_(skin) {
  Art::fill(*this, "ItemThumbnail");
  setQty(qty);
  if (loadNow) loadAssets();
}

// Works before the picture is loaded too, since the text doesn't depend on loadAssets().
void ItemThumbnail::setQty(int qty) {
  Util::setFittedText(child<TextField>("qtyTxt"), quantityText(qty));
}

void ItemThumbnail::loadAssets() {
  if (loaded_) return;
  loaded_ = true;

  const Record<ItemRef> skin = SkinBook::lookup(skin_);
  // If the lookup finds a skin, its thumbnail replaces that of the item.
  const ItemRef& shown = skin ? *skin : *item_;
  Util::showPicture(child("placeholderIcon"), shown.thumbnail());
}
