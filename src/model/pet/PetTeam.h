#pragma once

#include <string>
#include <vector>

#include "es/ServerObject.h"
#include "runtime/core/Dispatcher.h"
#include "runtime/core/Lists.h"

class Character;
class PetData;

// The pets that the player uses in one kind of battle. Each slot contains the uid of a pet, or 0 if
// it is empty. Dispatches event::change when a slot changes.
class PetTeam : public Dispatcher {
 public:
  enum {
    TYPE_ATTACK,
    TYPE_DEFENSE,
    TYPE_PVP,
    TYPE_ARENA,
    TYPE_ARENA_GUILD,
    TYPE_DAILY_DUNGEON,
    TYPE_BOSS_PVP_DEFENSE,
    TYPE_BOSS_PVP_ATTACK
  };

  // If `name` is empty, the team is named after its number, for example "Team 1".
  PetTeam(int id, std::string name, std::vector<int> petUIDs);
  static Ref<PetTeam> createDefault(int id);  // creates a team of empty slots
  static Ref<PetTeam> fromEsObject(const ServerObject& object);
  Ref<PetTeam> clone() const { return make<PetTeam>(id_, name_, petUIDs_); }

  int id() const { return id_; }
  const std::string& name() const { return name_; }
  void setName(const std::string& name) { name_ = name; }

  const std::vector<int>& petUIDs() const { return petUIDs_; }
  void setPetUIDs(std::vector<int> uids);
  int getSlot(int slot) const { return valueAt(petUIDs_, slot, -1); }  // -1 if out of range
  int getPetSlot(int uid) const;                                       // -1 if not found
  bool hasPet(int uid) const { return getPetSlot(uid) >= 0; }
  void addPetToSlot(int uid, int slot);
  void clearSlot(int slot);

  // Returns the player's pets in this team, without empty slots.
  std::vector<Ref<PetData>> getPets(const Character& player) const;
  // Returns the first free slot, or -1 if the team is full. Assumes that there are no gaps.
  int getOpenSlot(const Character& player) const;

  bool isEqual(const PetTeam& other) const { return petUIDs_ == other.petUIDs_; }
  bool isValid() const;  // true if the team contains at least one pet

 private:
  int id_;
  std::string name_;
  std::vector<int> petUIDs_;
};
