/*
 * Stores a team as a list of pet uids, where the position is the slot. Changes to slots go through
 * setPetUIDs() or addPetToSlot(), which notify listeners. Turning uids into pets needs the
 * player's record, so getPets() looks them up on each call and the team holds no pets itself.
 */
#include "model/pet/PetTeam.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "model/character/Character.h"
#include "model/pet/PetData.h"
#include "model/variable/VariableBook.h"

PetTeam::PetTeam(int id, std::string name, std::vector<int> petUIDs)
    : id_(id), name_(std::move(name)), petUIDs_(std::move(petUIDs)) {
  if (!name_.empty()) return;

  const auto number = std::int64_t{id} + 1;  // 64 bits, because `id` may be the highest integer
  name_ = "Team " + std::to_string(number);
}

Ref<PetTeam> PetTeam::createDefault(int id) {
  // A negative size would turn into a huge unsigned count in the vector's constructor, so it is
  // raised to 0.
  const int slots = std::max(VariableBook::petTeamSize(), 0);
  return make<PetTeam>(id, "", std::vector<int>(slots));
}

Ref<PetTeam> PetTeam::fromEsObject(const ServerObject& object) {
  return make<PetTeam>(object.getInteger(EsConstants::TEAM_ID),
                       object.getString(EsConstants::TEAM_NAME),
                       object.getIntegers(EsConstants::TEAM_PET_UIDS));
}

void PetTeam::setPetUIDs(std::vector<int> uids) {
  petUIDs_ = std::move(uids);
  dispatch(event::change);
}

// Passing 0 finds the first empty slot, so hasPet(0) is true for a team with a gap.
int PetTeam::getPetSlot(int uid) const {
  const auto slot = std::ranges::find(petUIDs_, uid);
  return slot == petUIDs_.end() ? -1 : static_cast<int>(slot - petUIDs_.begin());
}

void PetTeam::addPetToSlot(int uid, int slot) {
  if (setValueAt(petUIDs_, slot, uid)) dispatch(event::change);
}

void PetTeam::clearSlot(int slot) {
  const bool exists = slot < std::ssize(petUIDs_);  // addPetToSlot() would add missing slots
  if (exists) addPetToSlot(0, slot);
}

PetList PetTeam::getPets(const Character& player) const {
  PetList pets;
  // A uid that the player's record can't resolve is skipped too, so positions in the result
  // needn't match slots.
  for (int uid : petUIDs_)
    if (Ref<PetData> pet = player.getPet(uid)) pets.push_back(std::move(pet));
  return pets;
}

int PetTeam::getOpenSlot(const Character& player) const {
  // With pets in slots 0 and 1 of a team of three, this counts two, and slot 2 is returned.
  const int taken = static_cast<int>(getPets(player).size());
  return taken >= VariableBook::petTeamSize() ? -1 : taken;
}

bool PetTeam::isValid() const {
  return std::ranges::any_of(petUIDs_, [](int uid) { return uid != 0; });
}
