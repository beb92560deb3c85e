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

ShopTabPanelTile::ShopTabPanelTile(ItemLoot loot, bool showFusion)
    : loot_(std::move(loot)), showFusion_(showFusion) {
  Art::fill(*this, "ShopTabPanelTile");
  Clip& shape = child<Clip>("shape");
  shape.stop();
  shape.setVisible(shape.goStop(ItemRef::getItemName(loot_.itemType())));
  child<TextField>("nameTxt").setHtmlText(itemRef()->coloredName());
  Util::resizeText(child<TextField>("nameTxt"), 4);
  const auto* pet = dynamic_cast<const PetRef*>(itemRef().get());
  const Record<PetFusionRef> last = pet ? pet->getLastFusionRef() : nullptr;
  child<TextField>("charMaxLevelTxt")
      .setText(last ? "Max Lvl: " + std::to_string(last->maxLevel()) : "");

  Util::makeClickable(*this, {.over = 60});
  Util::onClick(*this, this, [this] {
    DialogManager::showItem(itemRef(),
                            {.quantity = loot_.itemData->qty(), .skin = loot_.itemData->skin()});
  });
}

void ShopTabPanelTile::setVisibility(bool visible) {
  if (visible) loadAssets();
  setVisible(visible);
}

void ShopTabPanelTile::loadAssets() {
  if (std::exchange(loaded_, true)) return;
  child("loadingIcon").detach();
  if (loot_.itemType() == ItemRef::ITEM_TYPE_PET)
    showPet();
  else if (loot_.itemType() != ItemRef::ITEM_TYPE_SKIN)
    Util::showIn(child("placeholderAsset"),
                 make<ItemThumbnail>(itemRef(), loot_.itemData->qty(), loot_.itemData->skin()));
  Util::addColor(&child("shape"), 0.75, itemRef()->getItemColor());
  Prizes::showStars(child("placeholderStars"), *itemRef());
}

void ShopTabPanelTile::showPet() {
  const auto pet = std::dynamic_pointer_cast<const PetRef>(itemRef());
  const auto* owned = dynamic_cast<const PetData*>(loot_.itemData.get());
  const int tier = showFusion_ ? (owned ? owned->training() : 0) : pet->trainings().size() - 1;
  const int skin = owned ? owned->skinID() : loot_.itemData->skin();
  const Record<PetDisplayRef> look =
      make<PetData>(pet, PetState{.training = tier, .skinID = skin})->getDisplay();
  if (look) PetFigure::in(child("placeholderAsset"), *look);
}

ShopRewardSingleWindow::ShopRewardSingleWindow(const ItemLoot& loot, const std::string& title)
    : DrawnWindow("ShopRewardSingleWindow") {
  const Record<ItemRef> item = loot.itemData->itemRef();
  child<TextField>("titleTxt")
      .setText(Util::removeExtraWhiteSpace(ItemRef::getItemName(item->itemType()) + " " + title));
  const auto tile = make<ShopTabPanelTile>(loot, true);
  Util::showIn(child("placeholderThumbnail"), tile, Fit::none);
  Util::disableInput(tile);
  tile->setVisibility(true);
  describe(*item);

  const auto* pet = dynamic_cast<const PetData*>(loot.itemData.get());
  child<Sprite>("frame").child("shelf").setVisible(true);
  offer("claimBtn", !item->usable(), [this] { remove(); });
  offer("useBtn", item->usable(), [item] { DialogManager::doUseItem(item); });
  offer("facebookShareBtn",
        item->itemType() == ItemRef::ITEM_TYPE_PET && AppInfo::canFacebookShare(),
        [item, fusion = pet ? pet->fusion() : 0] {
          SocialUtil::postToFacebookFeedRequest(
              SocialBook::lookupByEvent(SocialBook::SOCIAL_ACQUIRE_CURIO), item->id(), fusion);
        });
  on(DialogManager::ITEM_USED, this, [this] { remove(); });
  Util::zoomIn(this);
}

void ShopRewardSingleWindow::describe(const ItemRef& item) {
  auto& text = child<TextField>("itemDescTxt");
  if (item.desc() != BaseRef::BLANK)
    return Util::verticalAlignTextfield(text, Util::parseString(item.desc()));
  text.setVisible(false);
  child("itemDescBox").setVisible(false);
  const double toMiddle = -child("itemTileBkg").bounds(this).center().x;
  for (const char* name : {"itemTileBkg", "placeholderThumbnail"})
    child(name).setX(child(name).x() + toMiddle);
}

void ShopRewardSingleWindow::offer(const char* button, bool wanted, std::function<void()> action) {
  if (!wanted) return child(button).detach();
  Util::onClick(child(button), this, std::move(action));
}
