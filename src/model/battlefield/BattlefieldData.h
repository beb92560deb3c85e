#pragma once

#include "model/item/Inventory.h"
#include "model/pet/PetData.h"

// The guild that controls a node or an area, and its points.
struct BattlefieldControlStatusData {
  int controlID = 0, guildID = 0;
  double points = 0;
  std::string guildName, guildInitials;
};

struct BattlefieldNodeStatusData : BattlefieldControlStatusData {
  static BattlefieldNodeStatusData fromEsObject(const ServerObject& object);
};

struct BattlefieldAreaStatusData : BattlefieldControlStatusData {
  static BattlefieldAreaStatusData fromEsObject(const ServerObject& object);
};

struct UnitCooldownData {
  int id = 0;    // uid of the pet
  int time = 0;  // end of the cooldown in seconds since 1970

  static UnitCooldownData fromEsObject(const ServerObject& object);
};

// The player's progress in the current battlefield event.
class BattlefieldData {
 public:
  std::vector<BattlefieldAreaStatusData> areaData;
  std::vector<BattlefieldNodeStatusData> nodeData;
  double personalPoints = 0, totalPoints = 0;  // points of the player and the guild
  Inventory inventory;
  std::vector<UnitCooldownData> cooldowns;

  static std::shared_ptr<BattlefieldData> fromEsObject(const ServerObject& answer);

  // These functions return null or 0 if there is no data for the id.
  const BattlefieldNodeStatusData* getNodeDataForNodeID(int id) const;
  const BattlefieldAreaStatusData* getAreaDataForAreaID(int id) const;
  int getCooldownTimestamp(int petUID) const;
  void resetCooldown(int petUID);
};

// Returns the player's battlefield units, followed by the player's regular pets.
PetList getAllPetsAndBattlefieldUnits(const Character& player);

struct BattlefieldBattleRequestPetData {
  int id = 0, uid = 0;

  static BattlefieldBattleRequestPetData fromEsObject(const ServerObject& object);
  ServerObject& toEsObject(ServerObject& object) const;
};

// Describes a battle to be fought and the pets that take part.
struct BattlefieldBattleRequestData {
  int nodeID = 0, areaID = 0, difficultyID = 0;
  std::vector<BattlefieldBattleRequestPetData> pets;

  static BattlefieldBattleRequestData fromEsObject(const ServerObject& object);
  ServerObject& toEsObject(ServerObject& object) const;
};
