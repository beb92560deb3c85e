/*
 * Turns pet teams and pets into requests that carry only ids and the values to save.
 */
#include "dalcs/PetDALC.h"

#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"

Request PetDALC::doSaveTeam(const PetTeam& team) {
  return send(SAVE_TEAM, ServerObject()
                             .setInteger(EsConstants::TEAM_ID, team.id())
                             .setIntegers(EsConstants::TEAM_PET_UIDS, team.petUIDs()));
}

Request PetDALC::doSaveTeamName(const PetTeam& team) {
  return send(SAVE_TEAM_NAME, ServerObject()
                                  .setInteger(EsConstants::TEAM_ID, team.id())
                                  .setString(EsConstants::TEAM_NAME, team.name()));
}

Request PetDALC::doSaveSkillSlots(const PetData& pet) {
  return send(SAVE_SKILL_SLOTS, ServerObject()
                                    .setInteger(EsConstants::PET_UID, pet.uid())
                                    .setIntegers(EsConstants::PET_SKILL_SLOTS, pet.skillSlots()));
}

// Each entry becomes an object of its own, so that a pet's uid and experience stay together. An
// empty list is still sent.
Request PetDALC::doUseExpPets(const std::vector<PetExp>& list) {
  std::vector<ServerObject> pets;
  for (const PetExp& pet : list) {
    pets.push_back(ServerObject()
                       .setInteger(EsConstants::PET_UID, pet.uid)
                       .setInteger(EsConstants::PET_EXP, pet.exp));
  }
  return send(USE_EXP, ServerObject().setObjects(EsConstants::CHARACTER_PETS, std::move(pets)));
}

// Goes through doUseExpPets with a list of one, so both calls produce the same form of request.
Request PetDALC::doUseExpPet(const PetData& pet, int exp) {
  return doUseExpPets({{pet.uid(), exp}});
}

Request PetDALC::doExchangePets(const std::vector<Ref<PetData>>& pets) {
  std::vector<int> uids;
  for (const Ref<PetData>& pet : pets) {
    // Null entries are skipped: uid 5, null and uid 9 give {5, 9}. If all are null, an empty list
    // is sent. PET_UID holds a list here but a single integer in doSaveSkillSlots.
    if (pet) uids.push_back(pet->uid());
  }
  return send(EXCHANGE_PETS, ServerObject().setIntegers(EsConstants::PET_UID, uids));
}
