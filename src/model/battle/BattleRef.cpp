#include "model/battle/BattleRef.h"

#include <algorithm>

#include "model/pet/PetRef.h"
#include "model/pet/PetTypeBook.h"

int BattleRef::getPetTypeCount(int type) const {
  return static_cast<int>(std::ranges::count_if(pets_, [=](const ZoneNodePetRef& enemy) {
    return enemy.petRef->petTypeRef() && enemy.petRef->petTypeRef()->id() == type;
  }));
}

const ZoneNodePetRef* BattleRef::getPetByID(int petId) const {
  const auto enemy = std::ranges::find_if(
      pets_, [=](const ZoneNodePetRef& enemy) { return enemy.petRef->id() == petId; });
  return enemy == pets_.end() ? nullptr : &*enemy;
}

int BattleRef::getNextWaveSize(int wave) const {
  const auto later = [=](const ZoneNodePetRef& enemy) { return enemy.wave > wave; };
  if (std::ranges::none_of(pets_, later)) return -1;
  return static_cast<int>(std::ranges::count(pets_, wave + 1, &ZoneNodePetRef::wave));
}

// Collects the paths in `art`, so that the caller can load them together.
void BattleRef::loadAssets(AssetPaths& art) const {
  for (const ZoneNodePetRef& enemy : pets_) {
    // The pets of the first wave are loaded as soon as the battle starts, but not their skills.
    const bool isLaterWave = enemy.wave > 1;
    const auto tier = enemy.petRef->getFirstTrainingRef();
    if (isLaterWave && tier) art.push_back(tier->display().getAsset());

    for (const int id : enemy.skills) {
      const bool isEmptySlot = id <= 0;
      const auto skill = isEmptySlot ? nullptr : enemy.petRef->getSkillRef(id);
      if (skill) skill->loadAssets(art);
    }
  }
}
