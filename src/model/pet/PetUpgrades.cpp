/*
 * Works out what summoning, fusing and training cost, checks whether the player can pay, and
 * writes the results into the player's record. The checks for fusion and training are built on
 * nextFusion() and nextTraining(), and fail when there is no next step. The apply functions don't
 * calculate prices: they take over the values in the server's answer. Changing equipment works the
 * other way round: the record changes first, then the request is sent, and a failure rolls the
 * change back.
 */
#include "model/pet/PetUpgrades.h"

#include "dalcs/PetDALC.h"
#include "model/character/Character.h"
#include "model/item/ItemBook.h"
#include "model/item/ShardBook.h"
#include "model/rarity/RarityBook.h"
#include "model/starLevel/StarLevelBook.h"
#include "runtime/core/Numbers.h"

using namespace EsConstants;

namespace PetUpgrades {
namespace {

// Returns the price of a fusion step, or nullopt if the pet doesn't have this step.
std::optional<Fusion> priceOfFusion(const PetRef& pet, int step) {
  // The rarity can be missing, and a pet can have fewer fusion steps than there are rarities above
  // it, so both are checked.
  if (!pet.rarityRef() || !pet.getFusionRef(step)) return std::nullopt;

  // Each fusion raises the rarity by one.
  const Record<RarityRef> reached = RarityBook::lookupByID(pet.rarityID() + step);
  if (!reached) return std::nullopt;

  // pet.rarityID() is the rarity before any fusion. Step 2 of a pet with rarity id 1 is therefore
  // priced by rarity 3 and gives four stars.
  const int stars = reached->id() + 1;  // the lowest rarity has the id 0 and one star
  return Fusion{.shards = reached->shards(), .gold = reached->fusionGold(), .stars = stars};
}

// Removes the shards that the server has charged for an upgrade.
void spendShards(Character& player, const ServerObject& answer) {
  // The quantity in this object is the amount charged, unlike in applyTraining(), where it is the
  // amount left.
  const ServerObject& spent = answer.getObject(SHARD_OBJ);
  const Record<ShardRef> shard = ShardBook::lookup(spent.getInteger(ITEM_ID));
  if (shard) player.removeItem(*make<ItemData>(shard, spent.getInteger(ITEM_QTY)));
}

// Returns the price for removing a piece of equipment from its pet.
int unequipFee(const EquipmentData& piece) {
  const Record<RarityRef>& grade = piece.itemRef()->rarityRef();
  // A piece without a rarity costs nothing to remove. A negative cost counts as 0, so that a
  // removal can't add gold.
  return grade ? std::max(grade->unbindCostGold(), 0) : 0;
}

// A change to one slot of a pet. Empty slots are null.
struct EquipmentChange {
  Ref<PetData> pet;
  int slot;
  // Keeps hold of the old piece, so that undo() can put it back after apply() has removed it from
  // the player.
  Ref<EquipmentData> before, after;
  int fee;  // gold

  // Replacing a piece destroys it. Removing it keeps it, but costs the fee.
  bool destroysOldPiece() const { return before && after; }
};

void apply(Character& player, const EquipmentChange& change) {
  if (change.destroysOldPiece()) player.removeEquipment(change.before->uid());
  player.setGold(player.gold() - change.fee);
  change.pet->setEquipmentSlot(change.after, change.slot);
}

void undo(Character& player, const EquipmentChange& change) {
  // The fee is returned even if the slot has changed again, because it belongs to this change
  // alone.
  player.setGold(player.gold() + change.fee);

  // Don't undo a newer change. If the old piece was destroyed, it stays missing until the next
  // login.
  const bool hasChangedAgain = change.pet->getEquipmentSlot(change.slot) != change.after;
  // If A was replaced by B and then B by C, the slot holds C when the first request fails, so A
  // isn't put back.
  if (hasChangedAgain) return;
  if (change.destroysOldPiece()) player.addItem(change.before);
  change.pet->setEquipmentSlot(change.before, change.slot);
}

}  // namespace

int shardsHeld(const Character& player, const PetRef& pet) {
  // Shards are filed under the id of their pet, with the item type for shards.
  const Ref<ItemData> stack = player.inventory().getItem(pet.id(), ItemRef::ITEM_TYPE_SHARD);
  return stack ? stack->qty() : 0;
}

// The result is 0 for a pet without a rarity. canSummon() therefore checks the rarity itself, or
// such a pet could be summoned with no shards.
int summonCost(const PetRef& pet) { return pet.rarityRef() ? pet.rarityRef()->shards() : 0; }

bool canSummon(const Character& player, const PetRef& pet) {
  return pet.rarityRef() && !player.getPetByID(pet.id()) &&
         shardsHeld(player, pet) >= summonCost(pet);
}

Ref<PetData> applySummon(Character& player, const ServerObject& answer) {
  spendShards(player, answer);
  // The cast gives null if the answer describes another kind of item. The shards are gone by then,
  // whether or not there is a pet.
  const Ref<PetData> pet = dynamic_cast<PetData*>(ItemData::fromEsObject(answer).get());
  if (pet) player.addItem(pet);
  return pet;
}

int levelCap(const Character& player, const PetData& pet) {
  return std::min(pet.getMaxLevel(), player.starLevelData()->maxPetLevel());
}

// If level 5 starts at 1000 and level 6 at 1500, a pet with 1200 experience has gained 200 of a
// span of 500, and needed() returns 300.
ExpProgress expProgress(const PetData& pet, int cap) {
  const int level = PetRef::getLevelFromExp(pet.exp(), cap);
  const int start = PetRef::getExpFromLevel(level);
  const int end = PetRef::getExpFromLevel(level + 1);
  return {.level = level, .gained = pet.exp() - start, .span = end - start};
}

void applyExperience(Character& player, const ServerObject& answer) {
  player.setExp(answer.getInteger(CHARACTER_EXP));
  for (const ServerObject& record : answer.getObjects(CHARACTER_PETS)) {
    const Ref<PetData> pet = player.getPet(record.getInteger(PET_UID));
    // Pets that aren't in the player's record are skipped, and the rest are still updated.
    if (!pet) continue;
    pet->setExp(record.getInteger(PET_EXP));
    pet->setLevel(record.getInteger(PET_LEVEL));
    // A record without skill slots leaves the pet's current ones as they are.
    if (record.has(PET_SKILL_SLOTS)) pet->setSkillSlots(record.getIntegers(PET_SKILL_SLOTS));
    player.recordGrowth(pet);
  }
}

std::optional<Fusion> nextFusion(const PetData& pet) {
  return priceOfFusion(*pet.petRef(), pet.fusion() + 1);
}

int shardsNeeded(const Character& player, const PetRef& pet) {
  const Ref<PetData> owned = player.getPetByID(pet.id());
  const std::optional<Fusion> next = owned ? nextFusion(*owned) : std::nullopt;
  return next ? next->shards : summonCost(pet);
}

Lack lackForFusion(const Character& player, const PetData& pet) {
  // This check must come first: it fails if there is no next fusion, so nextFusion() has a value
  // in the line below. A fully fused pet is reported as lacking items.
  if (!mayFuse(player, pet)) return Lack::items;
  return player.gold() < nextFusion(pet)->gold ? Lack::gold : Lack::nothing;
}

int fusionGain(const PetData& pet, int stat) {
  // Percentages are stored as fractions: going from 0.1 to 0.25 gives 15. A step without an entry
  // counts as 0, so the result only makes sense while there is a next fusion.
  const auto percentageAt = [&](int step) {
    const Record<PetFusionRef> fusion = pet.petRef()->getFusionRef(step);
    return fusion ? fusion->getStatPerc(stat) : 0;
  };
  const double gain = percentageAt(pet.fusion() + 1) - percentageAt(pet.fusion());
  return toInt(roundHalfUp(gain * 100));
}

void applyFusion(Character& player, const ServerObject& answer) {
  if (const Ref<PetData> pet = player.getPet(answer.getInteger(PET_UID))) {
    pet->setFusion(answer.getInteger(PET_FUSION));
    player.recordGrowth(pet);
  }
  // The price is booked even if the pet isn't in the player's record, because the server has
  // already charged it.
  spendShards(player, answer);
  player.setGold(answer.getInteger(CHARACTER_GOLD));
}

Record<PetTrainingRef> nextTraining(const PetData& pet) {
  if (pet.training() >= PetTrainingRef::MAX_TRAINING) return nullptr;
  return pet.petRef()->getTrainingRef(pet.training() + 1);
}

// The price depends on the pet's rarity and not on its tier, so each training of a pet costs the
// same gold.
int trainingGold(const PetData& pet) {
  const Record<RarityRef>& grade = pet.petRef()->rarityRef();
  return grade ? grade->trainingGold() : 0;
}

Lack lackForTraining(const Character& player, const PetData& pet) {
  if (!mayTrain(player, pet)) return Lack::items;
  return player.gold() < trainingGold(pet) ? Lack::gold : Lack::nothing;
}

void applyTraining(Character& player, const ServerObject& answer) {
  if (const Ref<PetData> pet = player.getPet(answer.getInteger(PET_UID))) {
    pet->setTraining(answer.getInteger(PET_TRAINING));
    player.recordGrowth(pet);
  }

  for (const ServerObject& left : answer.getObjects(CHARACTER_INVENTORY_ITEMS)) {
    const auto item = ItemBook::lookup(left.getInteger(ITEM_ID), left.getInteger(ITEM_TYPE));
    if (!item) continue;
    // The answer contains the number of items that are left, but addItem() needs the difference.
    const double change = double(left.getInteger(ITEM_QTY)) - player.getItemQty(item);
    // If the player holds 12 and 9 are left, this adds -3. The subtraction uses double because it
    // could overflow an int.
    player.addItem(make<ItemData>(item, toInt(change)));
  }
  // Dispatched after the loop, so that listeners see the new quantities of all the items.
  player.dispatch(CharacterEvent::INVENTORY_CHANGE);

  player.setGold(answer.getInteger(CHARACTER_GOLD));
}

void changeEquipment(Character& player, const Ref<PetData>& pet, int slot,
                     const Ref<EquipmentData>& piece) {
  const Ref<EquipmentData> old = pet->getEquipmentSlot(slot);
  // Without this check, equipping the piece that is already in the slot would count as a
  // replacement and destroy it.
  if (old == piece) return;

  // The fee is worked out once and stored, so undo() returns exactly what apply() took.
  const EquipmentChange change{.pet = pet,
                               .slot = slot,
                               .before = old,
                               .after = piece,
                               .fee = old && !piece ? unequipFee(*old) : 0};
  apply(player, change);
  // The failure handler copies `change`, because it can run after this function has returned. It
  // holds `player` by reference, so the player must still exist then.
  ask(PetDALC::doSetEquipmentSlot(slot, *pet, piece.get()), &player, [] {},
      {.loading = false, .failed = [change, &player] { undo(player, change); }});
}

bool mayEquip(const Character& player, const PetData& pet) {
  return pet.getFirstEquippableItem(player.equipment());
}

bool mayFuse(const Character& player, const PetData& pet) {
  const std::optional<Fusion> next = nextFusion(pet);
  return next && shardsHeld(player, *pet.petRef()) >= next->shards;
}

bool mayTrain(const Character&, const PetData& pet) {
  const Record<PetTrainingRef> next = nextTraining(pet);
  return next && next->meetItemReqs();
}

bool mayImprove(const Character& player, const PetRef& pet) {
  if (const Ref<PetData> owned = player.getPetByID(pet.id()))
    return mayTrain(player, *owned) || mayFuse(player, *owned);

  constexpr int firstStep = 1;
  const bool canBeFused = pet.getFusionRef(firstStep) != nullptr;
  if (!canBeFused) return canSummon(player, pet);

  // If summoning costs 10 shards and the first fusion 30, a player with 20 could summon the pet,
  // but the result is false.
  const std::optional<Fusion> firstFusion = priceOfFusion(pet, firstStep);
  return firstFusion && shardsHeld(player, pet) >= firstFusion->shards;
}

}  // namespace PetUpgrades
