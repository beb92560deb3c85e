/*
 * Lets the player grind the shards of fully fused pets into dust. The content shows the dust and a
 * grid of spare shards, while the bottom bar shows the amount to gain and the buttons. Both take
 * their numbers from the current player and refresh on INVENTORY_CHANGE, so the window never hands
 * them figures from a reply. A click leads to grind(), which sends the request, applies the reply
 * to the player and then starts the animation.
 */
#include "ui/shop/sharddust/ShardDustWindow.h"

#include <numbers>

#include "dalcs/CharacterDALC.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ItemReplies.h"
#include "model/item/ShardBook.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/item/ItemTile.h"
#include "ui/refreshstore/RefreshStoreWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

// Looked up anew on each call. The constructors draw the icon only if there is a record.
Record<ItemRef> dust() { return CurrencyBook::lookup(CurrencyRef::CURRENCY_FUSION_DUST); }

void writeAmount(TextField& field, int amount) {
  Util::setFittedText(field, Util::numberFormat(amount));
}

// Returns the player's shards of pets that are fully fused.
ItemList spareShards() {
  ItemList spare;
  for (int pet : player().maxFusionPets()) {
    const Record<ItemRef> shard = ShardBook::lookup(pet);
    const int held = player().getItemQty(shard);
    // Leaving out shards that the player doesn't hold makes the list empty when there is nothing
    // to grind.
    if (held > 0) spare.push_back(make<ItemData>(shard, held));
  }
  return spare;
}

Ref<DisplayObject> thumbnailOf(const ItemData& shards) {
  // With the grid's pitch of 100, this leaves a gap of 4 between thumbnails.
  constexpr double size = 96;
  const auto thumbnail = make<ItemThumbnail>(shards.itemRef());
  thumbnail->name = shards.itemRef()->name();
  thumbnail->child("bg").setVisible(false);

  // Show the quantity even if it is 1.
  writeAmount(thumbnail->child<TextField>("qtyTxt"), shards.qty());

  thumbnail->setSize(size, size);
  return thumbnail;
}

}  // namespace

ShardDustWindowContent::ShardDustWindowContent() {
  Art::fill(*this, "ShardDustWindowContent");
  if (dust())
    Util::showPicture(child<Sprite>("shardPowerBar").child("placeholderIcon"), dust()->icon());

  // Must be set before update() runs, which fills the grid through this pointer.
  grid_ = &RowList::in(child("placeholderPanel"), {.pitch = 100, .columns = 4});
  grid_->setEmptyText(
      "Once a Pet is fully fused, its spare badges show up here, to be ground to dust.");

  // The player may spend dust in the alchemy store while this window is open behind it.
  player().on(CharacterEvent::INVENTORY_CHANGE, this, &ShardDustWindowContent::update);
  update();
}

void ShardDustWindowContent::update() {
  writeAmount(child<Sprite>("shardPowerBar").child<TextField>("currentShardQtyTxt"),
              player().getItemQty(dust()));

  const ItemList spare = spareShards();
  // The callback has its own copy of the list, so it can still build thumbnails after update() has
  // returned.
  grid_->refill(static_cast<int>(spare.size()), [spare](int i) { return thumbnailOf(*spare[i]); });
}

// Swings the pestle three times, and lets sparkles rise.
void ShardDustWindowContent::playGrinding() {
  constexpr double seconds = 1.2, degrees = 16;
  // One swing is a full sine wave of 2 pi and takes 0.4 of the 1.2 seconds. After 0.1 seconds the
  // phase is pi / 2 and the rotation -16 degrees. The phase ends on a whole wave, so the pestle
  // comes to rest at 0, where it started. Linear easing keeps the swings equally long.
  constexpr double threeSwings = 3 * 2 * std::numbers::pi;
  DisplayObject& pestle = child("pestle");
  const auto swing = [&pestle](double phase) { pestle.setRotation(-degrees * std::sin(phase)); };
  Tween::value(&pestle, 0, threeSwings, seconds, swing, {.ease = ease::linear});

  Util::tweenIn(&child("sparkles"), {.dy = 40, .durationFactor = 3});
  Util::zoomIn(&child("shardPowerBar"));
}

ShardDustWindowBottomContent::ShardDustWindowBottomContent(int amount) {
  Art::fill(*this, "ShardDustWindowBottomContent");
  if (dust()) Util::showPicture(child("placeholderIcon"), dust()->icon());
  Util::setButtonText(child<StateButton>("crunchBtn"),
                      LangBook::lookupString("title", "shard_grinder"));
  Util::setButtonText(child<StateButton>("alchemyBtn"),
                      LangBook::lookupString("title", "shard_alchemy"));
  setAmount(amount);
}

void ShardDustWindowBottomContent::setAmount(int amount) {
  writeAmount(child<TextField>("amountToGainTxt"), amount);
  // grind() doesn't check the amount itself, so the button has to be disabled when there is
  // nothing to gain.
  Util::enableButton(&child("crunchBtn"), amount > 0);
}

ShardDustWindow::ShardDustWindow()
    : BasicWindow({.title = LangBook::lookupString("title", "shard_grinder")}),
      shards_(make<ShardDustWindowContent>()),
      buttons_(make<ShardDustWindowBottomContent>(player().futureShardDust())) {
  setBottomContent(buttons_);
  setContent(shards_);
  buttons_->child("crunchBtn").on(event::click, this, &ShardDustWindow::grind);
  Util::onClick(buttons_->child("alchemyBtn"), this, [] { RefreshStoreWindow::open(); });
  // Update the amount, because the player can also buy shards in the alchemy store.
  player().on(CharacterEvent::INVENTORY_CHANGE, this,
              [this] { buttons_->setAmount(player().futureShardDust()); });
}

void ShardDustWindow::grind() {
  // The request has no loading window, so the player could click again before the answer.
  if (grinding_) return;
  grinding_ = true;

  // Comes after the check, so that clicks ignored during a grind make no sound.
  AudioManager::playClick();
  // Uses only the player and captures nothing of the window, unlike the two callbacks below.
  const auto takeDust = [](DALCEvent& reply) { applyShardGrind(player(), reply.esob); };
  const auto onSuccess = [this] {
    grinding_ = false;
    shards_->playGrinding();
  };
  // Without this, a failed request would leave the flag set, and this window would ignore all
  // further clicks on the button.
  const auto onFailure = [this] { grinding_ = false; };
  ask(CharacterDALC::doGrindMaxFusionShards(), this, onSuccess,
      {.loading = false, .apply = takeDust, .failed = onFailure});
}
