/*
 * Carries the outcome of a server reply over to the local player: consumed pieces, gems or shards
 * are removed, and the new quality, gems or fusion dust take effect. After a change to a piece,
 * updateWearer() lets the pet that wears it refresh its bonuses.
 */
#include "model/item/ItemReplies.h"

#include "es/EsConstants.h"
#include "model/character/Character.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ShardBook.h"
#include "model/pet/PetData.h"
#include "runtime/core/Numbers.h"

using namespace EsConstants;

namespace {

void updateWearer(const Character& player, const EquipmentData& piece) {
  if (const Ref<PetData> pet = player.getEquippedPet(piece.uid())) pet->updateEquipmentBonuses();
}

}  // namespace

void applyQualityUpgrade(Character& player, const ServerObject& reply) {
  constexpr bool notify = false;  // once for all pieces, below
  for (int uid : reply.getIntegers(EQUIPMENT_UIDS)) player.removeEquipment(uid, notify);
  if (reply.has(CHARACTER_GOLD)) player.setGold(reply.getInteger(CHARACTER_GOLD));

  if (const Ref<EquipmentData> piece = player.getEquipment(reply.getInteger(EQUIPMENT_UID))) {
    piece->setQuality(reply.getInteger(EQUIPMENT_QUALITY));
    updateWearer(player, *piece);
  }
  // Runs even if the upgraded piece isn't found, because the removals above were silent.
  player.dispatchEquipmentChange();
}

void applyGemSlot(Character& player, const ServerObject& reply) {
  if (const Ref<ItemData> usedGem = ItemData::fromEsObject(reply)) player.removeItem(*usedGem);

  const Ref<EquipmentData> piece = player.getEquipment(reply.getInteger(EQUIPMENT_UID));
  // The used gem has already been removed at this point, whether or not the piece is known.
  if (!piece) return;
  EquipmentData::Gems gems;
  for (int id : reply.getIntegers(EQUIPMENT_GEMS)) gems.push_back(GemBook::lookup(id));
  piece->setGems(std::move(gems));
  updateWearer(player, *piece);
}

void applyShardGrind(Character& player, const ServerObject& reply) {
  if (const Record<ItemRef> dust = CurrencyBook::lookup(CurrencyRef::CURRENCY_FUSION_DUST)) {
    // The reply contains the new total, but addItem() needs the difference.
    const double total = reply.getInteger(CHARACTER_FUSION_DUST);
    // If the reply says 120 and the player has 100, this adds 20.
    player.addItem(make<ItemData>(dust, toInt(total - player.getItemQty(dust))));
  }

  for (int pet : reply.getIntegers(FUSION_DUST_PETS_GRINDED)) {
    // A pet id works here because ShardBook files each shard under the id of its pet.
    const Record<ItemRef> shard = ShardBook::lookup(pet);
    // The quantity is everything the player owns of this shard, so nothing of it remains.
    if (shard) player.removeItem(*make<ItemData>(shard, player.getItemQty(shard)));
  }
}
