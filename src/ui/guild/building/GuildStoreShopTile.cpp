/*
 * Shows one slot of a store and lets the player buy the offer in it. When its assets load, the
 * tile settles on being locked, empty, for sale or sold out. A click on an offer opens a popup,
 * which asks for confirmation and then hands its copy of the offer to the store window to buy. The
 * popup goes away when the store closes.
 */
#include "ui/guild/building/GuildStoreShopTile.h"

#include "model/audio/AudioManager.h"
#include "model/bundles/BundleChecker.h"
#include "model/character/CurrentPlayer.h"
#include "model/item/Amounts.h"
#include "model/lang/Descriptions.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "runtime/render/Pixels.h"
#include "ui/assets/ImageLoader.h"
#include "ui/assets/WhenLoaded.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/building/RefreshShopStoreWindow.h"
#include "ui/shop/Price.h"
#include "ui/shop/RevampedBundlePopup.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Pictures.h"
#include "utility/Format.h"

namespace {

// Sells the offer that the player opened, even if the store restocks in the meantime.
class GuildStoreBundlePopup : public RevampedBundlePopup {
 public:
  GuildStoreBundlePopup(RevampedShopTile& tile, GuildBuildingStoreItemData offer,
                        RefreshShopStoreWindow& store)
      : RevampedBundlePopup(&tile), offer_(std::move(offer)), store_(&store) {
    // The popup keeps a plain pointer to the store, so it must not stay open after the store has
    // closed.
    store.once(event::close, this, [this] { remove(); });
  }

 private:
  void onClick() override {
    const std::string amount =
        Util::parseString(sayAmount(*offer_.item->itemRef(), offer_.item->qty()));
    const std::string question = LangBook::lookupString("guild", "store_bundle_purchase", amount,
                                                        Util::numberFormat(offer_.cost->qty()),
                                                        offer_.cost->itemRef()->name());

    // The popup is removed right after the question appears, so the callback captures the store
    // and the offer by value instead of using the popup's members.
    const auto buy = [store = store_, offer = offer_] { store->doBuyItem(offer); };
    DialogManager::ask(LangBook::lookupString("general", "confirm"), question, store_, buy);
    remove();
  }

  const GuildBuildingStoreItemData offer_;
  RefreshShopStoreWindow* const store_;
};

}  // namespace

// `offer` is null for a slot without an item. The base class needs a bundle even then, so it gets
// a dummy. An offer is copied, so the tile doesn't depend on the caller's pointer later.
GuildStoreShopTile::GuildStoreShopTile(int slot, const GuildBuildingStoreItemData* offer)
    : RevampedShopTile(offer ? offer->toFakeBundleRef()
                             : GuildBuildingStoreItemData::dummyBundle()) {
  id = slot;
  name = "slot" + std::to_string(slot);
  if (offer) offer_ = *offer;
}

void GuildStoreShopTile::loadAssets() {
  // A second run would add another cover or grey copy on top of the first.
  if (shown_) return;
  shown_ = true;

  // The lock comes first, so a locked slot hides its offer too. As this choice is made only once,
  // a lock set after the first load has no effect here.
  if (!lock_.empty()) {
    showUnavailable("LOCKED", lock_);
  } else if (!offer_) {
    showUnavailable("EMPTY", "This slot will have an item the next time the store refreshes.");
  } else {
    RevampedShopTile::loadAssets();
    if (offer_->purchased) markSoldOut();
  }
}

void GuildStoreShopTile::showUnavailable(const std::string& title, const std::string& reason) {
  Util::disableInput(this);
  // Hides the existing children before the cover is added, so that the cover itself stays visible.
  for (int i = 0; i < count(); ++i) at(i)->setVisible(false);

  Sprite& cover = add(Art::create("GuildStoreClosedSlot"));
  cover.child("lockIcon").setVisible(!lock_.empty());
  cover.child("cobweb").setVisible(lock_.empty());
  cover.child<TextField>("lockTitle").setText(title);
  Util::setCenteredHtml(cover.child<TextField>("lockDescription"), reason);
}

void GuildStoreShopTile::markSoldOut() {
  Util::disableInput(this);

  // These listeners would replace "SOLD" by the price.
  BundleChecker::internalDispatcher().off(event::change, this);
  player().off(CharacterEvent::VIP_LEVEL, this);
  setPrice({.text = "SOLD"});
  // Hidden before the grey copy is made, so the copy doesn't include the background.
  child("placeholderBackground").setVisible(false);
  coverInGrey();
}

// Covers the tile with a grey copy of itself as soon as its picture has loaded.
void GuildStoreShopTile::coverInGrey() {
  const auto* picture = Util::getChildByClass<ImageLoader>(&child<Sprite>("placeholderItem"));
  whenLoaded(picture ? picture->imageAsset() : nullptr, this, [this] {
    // The copy is taken before it is added to the tile, so it contains just the tile's own
    // content.
    const Ref<Bitmap> grey = Util::getBitmap(*this);
    grey->pixels()->greyscale();
    add(grey);
  });
}

void GuildStoreShopTile::onClick() {
  auto* store = getParentClass<RefreshShopStoreWindow>();
  // Does nothing for an empty slot or for a tile that isn't inside a store window.
  if (!store || !offer_) return;
  AudioManager::playClick();
  DialogManager::showDialog(make<GuildStoreBundlePopup>(*this, *offer_, *store));
}
