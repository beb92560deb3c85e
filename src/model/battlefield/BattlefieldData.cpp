/*
 * Converts the battlefield's state and battle requests between server objects and plain structs.
 * The state is read as a whole by BattlefieldData::fromEsObject(), and small searches by id then
 * answer questions about it. The pets in its inventory arrive without final values:
 * getAllPetsAndBattlefieldUnits() updates them each time before it joins them with the player's
 * own pets.
 */
#include "model/battlefield/BattlefieldData.h"

#include "es/EsConstants.h"
#include "es/Lists.h"
#include "model/battlefield/BattlefieldUnitBook.h"
#include "model/character/Character.h"
#include "runtime/core/Numbers.h"

using namespace EsConstants;

namespace {

// Nodes and areas share the keys for the guild but have their own keys for id and points, so the
// caller passes those two. The values are matched to the members by position.
BattlefieldControlStatusData readControl(const ServerObject& object, std::string_view idKey,
                                         std::string_view pointsKey) {
  return {object.getInteger(idKey), object.getInteger(BATTLEFIELD_GUILD_ID),
          object.getNumber(pointsKey), object.getString(GUILD_NAME),
          object.getString(GUILD_INITIALS)};
}

// Returns the first entry whose member `key` is `id`, or null.
template <class List, class Key>
auto* firstWith(List& list, Key key, int id) {
  // The result points into the list, so it is valid only while the list keeps its elements in
  // place. A const list gives a const pointer, while resetCooldown() can write through the result.
  const auto found = std::ranges::find(list, id, key);
  return found == list.end() ? nullptr : &*found;
}

// Gives a unit the experience from the catalogue, and the level that results from it.
void trainUnit(PetData& unit) {
  // The result of the lookup is used without a check, so the unit must be in the catalogue. This
  // is why updateUnits() calls isBattlefieldUnit() first.
  unit.setExp(BattlefieldUnitBook::lookup(unit.petID())->exp());
  const auto fusion = unit.petRef()->getFusionRef(unit.getMaxFusion());
  // Without a fusion entry, the unit's present level serves as the upper limit.
  const int maxLevel = fusion ? fusion->maxLevel() : unit.level();
  // The experience must be set before this step, because the level is worked out from it.
  unit.setLevel(PetRef::getLevelFromExp(unit.exp(), maxLevel));
}

// Updates the bonuses and the power of the pets in the battlefield inventory, and returns these
// pets. Units get their experience from the catalogue.
PetList updateUnits(const BattlefieldData& battlefield) {
  PetList units;
  for (const Ref<ItemData>& item : battlefield.inventory.items()) {
    // The inventory can hold other items too, and the cast skips them. Although the battlefield is
    // const, the pets behind its references are not, so each call changes them in place.
    auto* pet = dynamic_cast<PetData*>(item.get());
    if (!pet) continue;

    // Training comes first, so that the two updates below already see the new experience and
    // level.
    if (BattlefieldUnitBook::isBattlefieldUnit(pet->petID())) trainUnit(*pet);
    pet->updateEquipmentBonuses();
    pet->updatePowerLevel();
    units.push_back(pet);
  }
  return units;
}

}  // namespace

BattlefieldNodeStatusData BattlefieldNodeStatusData::fromEsObject(const ServerObject& object) {
  return {readControl(object, BATTLEFIELD_NODE_ID, BATTLEFIELD_NODE_POINTS)};
}

BattlefieldAreaStatusData BattlefieldAreaStatusData::fromEsObject(const ServerObject& object) {
  return {readControl(object, BATTLEFIELD_AREA_ID, BATTLEFIELD_AREA_POINTS)};
}

UnitCooldownData UnitCooldownData::fromEsObject(const ServerObject& object) {
  return {object.getInteger(PET_UID), toInt(object.getNumber(EVENT_COOLDOWN_TIME))};
}

// The values are matched to the members by position, so a new member needs its value at the same
// place here. The inventory is read from the answer itself, not from a nested object.
std::shared_ptr<BattlefieldData> BattlefieldData::fromEsObject(const ServerObject& answer) {
  return std::make_shared<BattlefieldData>(BattlefieldData{
      readList(answer, BATTLEFIELD_AREA_DATA, BattlefieldAreaStatusData::fromEsObject),
      readList(answer, BATTLEFIELD_NODE_DATA, BattlefieldNodeStatusData::fromEsObject),
      answer.getNumber(BATTLEFIELD_PERSONAL_POINTS),
      answer.getNumber(BATTLEFIELD_GUILD_TOTAL_POINTS), Inventory::fromEsObject(answer),
      readList(answer, EVENT_COOLDOWNS, UnitCooldownData::fromEsObject)});
}

const BattlefieldNodeStatusData* BattlefieldData::getNodeDataForNodeID(int id) const {
  return firstWith(nodeData, &BattlefieldControlStatusData::controlID, id);
}

const BattlefieldAreaStatusData* BattlefieldData::getAreaDataForAreaID(int id) const {
  return firstWith(areaData, &BattlefieldControlStatusData::controlID, id);
}

// A pet without an entry gives 0, the same as a pet whose cooldown was reset, so callers can treat
// both alike.
int BattlefieldData::getCooldownTimestamp(int petUID) const {
  const auto* cooldown = firstWith(cooldowns, &UnitCooldownData::id, petUID);
  return cooldown ? cooldown->time : 0;
}

// The entry stays in the list with the time 0. An unknown pet is ignored.
void BattlefieldData::resetCooldown(int petUID) {
  if (auto* cooldown = firstWith(cooldowns, &UnitCooldownData::id, petUID)) cooldown->time = 0;
}

// Battlefield pets come first, followed by the player's own. Without battlefield data, the result
// holds only the player's pets.
PetList getAllPetsAndBattlefieldUnits(const Character& player) {
  PetList pets;
  if (const auto battlefield = player.battlefieldData()) pets = updateUnits(*battlefield);
  pets.insert(pets.end(), player.pets().begin(), player.pets().end());
  return pets;
}

BattlefieldBattleRequestPetData BattlefieldBattleRequestPetData::fromEsObject(
    const ServerObject& object) {
  return {object.getInteger(BATTLEFIELD_BATTLE_PET_ID),
          object.getInteger(BATTLEFIELD_BATTLE_PET_UID)};
}

// Must use the same keys as fromEsObject(). Returns the object that was passed in, so calls can be
// chained.
ServerObject& BattlefieldBattleRequestPetData::toEsObject(ServerObject& object) const {
  return object.setInteger(BATTLEFIELD_BATTLE_PET_ID, id)
      .setInteger(BATTLEFIELD_BATTLE_PET_UID, uid);
}

BattlefieldBattleRequestData BattlefieldBattleRequestData::fromEsObject(
    const ServerObject& object) {
  return {object.getInteger(BATTLEFIELD_BATTLE_NODE_ID),
          object.getInteger(BATTLEFIELD_BATTLE_AREA_ID),
          object.getInteger(BATTLEFIELD_BATTLE_DIFFICULTY_ID),
          readList(object, BATTLEFIELD_BATTLE_PETS, BattlefieldBattleRequestPetData::fromEsObject)};
}

ServerObject& BattlefieldBattleRequestData::toEsObject(ServerObject& object) const {
  std::vector<ServerObject> units;
  // emplace_back() adds an empty object and returns a reference to it, which is filled before the
  // next addition can move the elements.
  for (const auto& pet : pets) pet.toEsObject(units.emplace_back());
  return object.setObjects(BATTLEFIELD_BATTLE_PETS, std::move(units))
      .setInteger(BATTLEFIELD_BATTLE_NODE_ID, nodeID)
      .setInteger(BATTLEFIELD_BATTLE_AREA_ID, areaID)
      .setInteger(BATTLEFIELD_BATTLE_DIFFICULTY_ID, difficultyID);
}
