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

void BattleRef::loadAssets(AssetPaths& art) const {
  for (const ZoneNodePetRef& enemy : pets_) {
    // Skip the first wave, because its artwork is loaded when the battle is drawn.
    const auto tier = enemy.petRef->getFirstTrainingRef();
    if (enemy.wave > 1 && tier) art.push_back(tier->display().getAsset());

    for (const int id : enemy.skills) {
      if (id <= 0) continue;  // an empty slot
      const auto skill = enemy.petRef->getSkillRef(id);
      if (skill) skill->loadAssets(art);
    }
  }
}
