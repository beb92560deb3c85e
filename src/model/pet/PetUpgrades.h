#pragma once

#include <optional>

#include "model/pet/PetData.h"

// Rules for summoning and upgrading pets, and functions that apply the server's answers to the
// player's record.
namespace PetUpgrades {

// The first thing that the player lacks for an upgrade. Items, including shards, are checked before
// gold.
enum class Lack { nothing, items, gold };

int shardsHeld(const Character& player, const PetRef& pet);
int summonCost(const PetRef& pet);  // in shards
bool canSummon(const Character& player, const PetRef& pet);
// Returns the new pet, or null if the answer doesn't contain one.
Ref<PetData> applySummon(Character& player, const ServerObject& answer);

struct ExpProgress {
  int level;
  // Experience gained since reaching the level, and the amount between this level and the next.
  int gained, span;
  int needed() const { return span - gained; }
};
// Returns the lower of the pet's own level cap and the cap for the player's star level.
int levelCap(const Character& player, const PetData& pet);
ExpProgress expProgress(const PetData& pet, int cap);
void applyExperience(Character& player, const ServerObject& answer);

// The price of a fusion step, which depends on the rarity that the pet reaches.
struct Fusion {
  int shards, gold;
  int stars;  // number of stars after the fusion
};
// Returns nullopt after the last fusion step, or if there is no higher rarity.
std::optional<Fusion> nextFusion(const PetData& pet);
// Returns the number of shards needed for the pet's next fusion. If there is no next fusion, or the
// player doesn't own the pet, returns the number needed to summon it.
int shardsNeeded(const Character& player, const PetRef& pet);
Lack lackForFusion(const Character& player, const PetData& pet);
// Returns how much the next fusion adds to a stat, in whole per cent.
int fusionGain(const PetData& pet, int stat);
void applyFusion(Character& player, const ServerObject& answer);

Record<PetTrainingRef> nextTraining(const PetData& pet);  // null at the last tier
int trainingGold(const PetData& pet);
Lack lackForTraining(const Character& player, const PetData& pet);
void applyTraining(Character& player, const ServerObject& answer);

// Equips `piece`, which destroys the piece that was in the slot. If `piece` is null, unequips the
// old piece for a fee in gold. The change is undone if the server rejects it.
void changeEquipment(Character& player, const Ref<PetData>& pet, int slot,
                     const Ref<EquipmentData>& piece);

// These functions check whether the player has the items for an upgrade. They ignore the price in
// gold.
bool mayEquip(const Character& player, const PetData& pet);
bool mayFuse(const Character& player, const PetData& pet);
bool mayTrain(const Character& player, const PetData& pet);
// If the player doesn't own the pet, checks whether there are enough shards for its first fusion.
bool mayImprove(const Character& player, const PetRef& pet);

}  // namespace PetUpgrades
