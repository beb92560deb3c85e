#pragma once

#include "model/item/Inventory.h"
#include "model/pet/PetData.h"

// Which guild holds a node or an area, and with how many points.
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

// A unit rests after a battle.
struct UnitCooldownData {
  int id = 0;    // the pet's uid
  int time = 0;  // when it ends, in seconds of the server's clock

  static UnitCooldownData fromEsObject(const ServerObject& object);
};

// The player's part in the battlefield that is on.
class BattlefieldData {
 public:
  std::vector<BattlefieldAreaStatusData> areaData;
  std::vector<BattlefieldNodeStatusData> nodeData;
  double personalPoints = 0, totalPoints = 0;  // the total is the guild's
  Inventory inventory;
  std::vector<UnitCooldownData> cooldowns;

  static std::shared_ptr<BattlefieldData> fromEsObject(const ServerObject& answer);

  // None, or 0, where nothing is known.
  const BattlefieldNodeStatusData* getNodeDataForNodeID(int id) const;
  const BattlefieldAreaStatusData* getAreaDataForAreaID(int id) const;
  int getCooldownTimestamp(int petUID) const;
  void resetCooldown(int petUID);
};

// The units of the battlefield, at the level with which they fight, and then the player's own pets.
PetList getAllPetsAndBattlefieldUnits(const Character& player);

struct BattlefieldBattleRequestPetData {
  int id = 0, uid = 0;

  static BattlefieldBattleRequestPetData fromEsObject(const ServerObject& object);
  ServerObject& toEsObject(ServerObject& object) const;
};

// One battle: where it is fought, and by whom.
struct BattlefieldBattleRequestData {
  int nodeID = 0, areaID = 0, difficultyID = 0;
  std::vector<BattlefieldBattleRequestPetData> pets;

  static BattlefieldBattleRequestData fromEsObject(const ServerObject& object);
  ServerObject& toEsObject(ServerObject& object) const;
};
