#pragma once

#include <optional>

#include "model/pet/PetData.h"

// What it takes to get a pet and to make it stronger, and what the server's answers to that change
// in the player's record.
namespace PetUpgrades {

// What stands in the way of a step. Shards and items are looked at before gold.
enum class Lack { nothing, items, gold };

// Summoning
int shardsHeld(const Character& player, const PetRef& pet);
int summonCost(const PetRef& pet);  // in shards
bool canSummon(const Character& player, const PetRef& pet);
// Gives the new pet; none when the answer holds none.
Ref<PetData> applySummon(Character& player, const ServerObject& answer);

// Experience
struct ExpProgress {
  int level;
  int gained, span;  // within that level
  int needed() const { return span - gained; }
};
// The lower of the pet's own cap and that of the player's star level.
int levelCap(const Character& player, const PetData& pet);
ExpProgress expProgress(const PetData& pet, int cap);
void applyExperience(Character& player, const ServerObject& answer);

// Fusion. A step costs what the grade costs that the pet rises to.
struct Fusion {
  int shards, gold;
  int stars;  // afterwards
};
// None at the last step, and where there is no grade to rise to.
std::optional<Fusion> nextFusion(const PetData& pet);
// What shards are collected for: the next step, or else the summon.
int shardsNeeded(const Character& player, const PetRef& pet);
Lack lackForFusion(const Character& player, const PetData& pet);
// What the next step adds to a stat, in whole per cent.
int fusionGain(const PetData& pet, int stat);
void applyFusion(Character& player, const ServerObject& answer);

// Training
Record<PetTrainingRef> nextTraining(const PetData& pet);  // none at the last tier
int trainingGold(const PetData& pet);
Lack lackForTraining(const Character& player, const PetData& pet);
void applyTraining(Character& player, const ServerObject& answer);

// Equipment. Puts a piece into a slot in place of the one there, which is lost; without a piece,
// takes that one off for gold. It counts at once, and is undone should the server refuse.
void changeEquipment(Character& player, const Ref<PetData>& pet, int slot,
                     const Ref<EquipmentData>& piece);

// What badges and glows call attention to. They don't look at gold.
bool mayEquip(const Character& player, const PetData& pet);
bool mayFuse(const Character& player, const PetData& pet);
bool mayTrain(const Character& player, const PetData& pet);
// For a pet that the player lacks this asks for the shards of its first fusion.
bool mayImprove(const Character& player, const PetRef& pet);

}  // namespace PetUpgrades
