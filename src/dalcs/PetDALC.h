/*
 * Sends requests about pets to the server, where each request is an Action, a number with an
 * optional name, plus its arguments. If every argument fills exactly one key, a constexpr Sender
 * holds the action and then the keys in argument order. Requests built from a team, a list or a
 * pet's skill slots are declared as functions instead.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class ConsumableRef;
class EquipmentData;
class PetData;
class PetRef;
class PetTeam;

// One entry of the list that doUseExpPets takes, so a single request can cover several pets.
struct PetExp {
  int uid, exp;
};

class PetDALC : public DALC<PetDALC, ServerPlugin::PET_DALC> {
 public:
  // The numbers are not continuous, as 10 is not taken. SHARD_FUSE has the name "FUSION", so a
  // search for the constant's own name won't find that text.
  static constexpr Action PET_NAME{1, "PET_NAME"}, SAVE_TEAM{2, "SAVE_TEAM"}, SAVE_TEAM_NAME{3},
      USE_CONSUMABLE{4, "USE_CONSUMABLE"}, SAVE_SKILL_SLOTS{5}, SAVE_SKIN{6, "SAVE_SKIN"},
      USE_EXP{7, "USE_EXP"}, EXCHANGE_PETS{8, "EXCHANGE_PETS"}, UPGRADE_RANK{9, "UPGRADE_RANK"},
      SET_EQUIPMENT_SLOT{11}, SUMMON{12, "SUMMON"}, SHARD_FUSE{13, "FUSION"}, TRAIN{14, "TRAIN"};
  static inline DataAccess access{CLASS_ID};

  // Inside this class PET_NAME is the Action, while EsConstants::PET_NAME is the message key.
  static constexpr Sender<PetData, std::string_view> doPetName{PET_NAME, EsConstants::PET_UID,
                                                               EsConstants::PET_NAME};
  static Request doSaveTeam(const PetTeam& team);
  static Request doSaveTeamName(const PetTeam& team);
  static constexpr Sender<ConsumableRef, PetData, int> doUseConsumable{
      USE_CONSUMABLE, EsConstants::ITEM_ID, EsConstants::PET_UID, EsConstants::ITEM_QTY};
  static Request doSaveSkillSlots(const PetData& pet);
  static constexpr Sender<PetData, int> doSaveSkin{SAVE_SKIN, EsConstants::PET_UID,
                                                   EsConstants::PET_SKIN};
  static Request doUseExpPets(const std::vector<PetExp>& list);
  static Request doUseExpPet(const PetData& pet, int exp);
  static Request doExchangePets(const std::vector<Ref<PetData>>& pets);
  static constexpr Sender<PetData> doUpgradeRank{UPGRADE_RANK, EsConstants::PET_UID};
  // Empties the slot if the equipment is null.
  static constexpr Sender<int, PetData, const EquipmentData*> doSetEquipmentSlot{
      SET_EQUIPMENT_SLOT, EsConstants::EQUIPMENT_SLOT, EsConstants::PET_UID,
      EsConstants::EQUIPMENT_UID};
  static constexpr Sender<PetRef> doSummon{SUMMON, EsConstants::PET_ID};
  static constexpr Sender<PetData> doShardFuse{SHARD_FUSE, EsConstants::PET_UID};
  static constexpr Sender<PetData> doTraining{TRAIN, EsConstants::PET_UID};
};

using PetDALCEvent = PetDALC;
