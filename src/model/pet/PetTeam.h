#pragma once

#include <string>
#include <vector>

#include "es/ServerObject.h"
#include "runtime/core/Dispatcher.h"
#include "runtime/core/Lists.h"

class Character;
class PetData;

// The pets that the player sends into one kind of battle, by their uids; 0 is an empty slot. It
// raises event::change when they change.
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

  // Without a name the team is called by its number.
  PetTeam(int id, std::string name, std::vector<int> petUIDs);
  static Ref<PetTeam> createDefault(int id);  // with the usual number of empty slots
  static Ref<PetTeam> fromEsObject(const ServerObject& object);
  Ref<PetTeam> clone() const { return make<PetTeam>(id_, name_, petUIDs_); }

  int id() const { return id_; }
  const std::string& name() const { return name_; }
  void setName(const std::string& name) { name_ = name; }

  const std::vector<int>& petUIDs() const { return petUIDs_; }
  void setPetUIDs(std::vector<int> uids);
  int getSlot(int slot) const { return valueAt(petUIDs_, slot, -1); }  // -1 outside the team
  int getPetSlot(int uid) const;  // the first with this pet, or -1
  bool hasPet(int uid) const { return getPetSlot(uid) >= 0; }
  void addPetToSlot(int uid, int slot);
  void clearSlot(int slot);

  // The player's pets in the slots, without gaps.
  std::vector<Ref<PetData>> getPets(const Character& player) const;
  // How many slots are taken, which is the next free one; -1 for a full team.
  int getOpenSlot(const Character& player) const;

  bool isEqual(const PetTeam& other) const { return petUIDs_ == other.petUIDs_; }
  bool isValid() const;  // holds any pet

 private:
  int id_;
  std::string name_;
  std::vector<int> petUIDs_;
};
