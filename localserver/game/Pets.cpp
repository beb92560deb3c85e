#include <algorithm>

#include "dalcs/CharacterDALC.h"
#include "dalcs/PetDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/EventRun.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Record.h"
#include "model/equipment/EquipmentBook.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetRef.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int SLOTS = EquipmentRef::typeSize;
constexpr int EMPTY_SLOT = 0;
constexpr int NO_PIECE = -1;  // the id that clients send to remove a piece of equipment

Json& petOf(Player& player, int uid) {
  Json* pet = findEntry(player.state().at(CHARACTER_PETS), PET_UID, uid);
  if (!pet) throw Refusal{ErrorCode::INVALID_PET};
  return *pet;
}

Json& petOf(Session& session, const ServerObject& request) {
  return petOf(*session.player, request.getInteger(PET_UID));
}

pugi::xml_node definitionOf(const Server& server, const Json& pet) {
  return findPet(server, pet.at(PET_ID));
}

void report(Session& session, Deed::Kind kind, const Json& pet, int count = 1) {
  reportDeed(*session.player, {.kind = kind, .count = count, .pet = pet.at(PET_ID)});
}

// Experience

int highestLevel(const Server& server, const Player& player, const Json& pet) {
  const pugi::xml_node fusion =
      withId(definitionOf(server, pet).child("fusions"), pet.at(PET_FUSION));
  return std::min(fusion.attribute("maxLevel").as_int(),
                  starLevelOf(server, player).attribute("maxPetLevel").as_int());
}

// Gives experience to a pet. The player keeps what the pet can't use. Returns the pet's new values.
Json raisePet(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  Json& pet = petOf(session, request);
  const int offered = request.getInteger(PET_EXP);
  if (offered < 0) throw Refusal{ErrorCode::BAD_CLIENT_DATA};

  const int highest = highestLevel(session.server, player, pet);
  const int before = pet.at(PET_EXP);
  const int usable = std::max(PetRef::getExpFromLevel(highest) - before, 0);
  const int amount = std::min(offered, usable);
  pay(player, {CURRENCY, EXPERIENCE, amount}, ErrorCode::INSUFFICIENT_FUNDS);

  const int oldLevel = pet.at(PET_LEVEL);
  const int level = std::max(oldLevel, PetRef::getLevelFromExp(before + amount, highest));
  pet[PET_EXP] = before + amount;
  pet[PET_LEVEL] = level;
  report(session, Deed::LEVEL_PET, pet, level - oldLevel);
  keepBest(player, pet);
  return {{PET_UID, pet[PET_UID]}, {PET_EXP, pet[PET_EXP]}, {PET_LEVEL, level}};
}

Json giveExperience(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const std::vector<ServerObject> requested = request.getObjects(CHARACTER_PETS);
  if (requested.size() > player.state().at(CHARACTER_PETS).size())
    throw Refusal{ErrorCode::BAD_CLIENT_DATA};

  Json pets = Json::array();
  for (const ServerObject& pet : requested) pets.push_back(raisePet(session, pet));
  return {{CHARACTER_PETS, pets}, {CHARACTER_EXP, player.state().at(CHARACTER_EXP)}};
}

// Summoning, fusion, training, ranks

// Turns badges into a new pet.
Json summon(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const int id = request.getInteger(PET_ID);
  const pugi::xml_node definition = findPet(session.server, id);
  if (!definition) throw Refusal{ErrorCode::INVALID_PET};
  if (findEntry(player.state().at(CHARACTER_PETS), PET_ID, id)) throw Refusal{ErrorCode::PET_OWNED};

  const Item shards(SHARD, id, gradeOf(session.server, definition).attribute("shards").as_int());
  pay(player, shards, ErrorCode::INSUFFICIENT_SHARDS);
  Json reply = give(session.server, player, Item(PET, id, 1));
  reply[SHARD_OBJ] = shards.toJson();
  return reply;
}

// The price depends on the pet's new grade.
Json fuse(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  Json& pet = petOf(session, request);
  const pugi::xml_node definition = definitionOf(session.server, pet);
  const int next = pet.at(PET_FUSION).get<int>() + 1;
  const pugi::xml_node grade = gradeOf(session.server, definition, next);
  if (!withId(definition.child("fusions"), next) || !grade) throw Refusal{ErrorCode::INVALID_PET};

  const Item shards(SHARD, pet.at(PET_ID), grade.attribute("shards").as_int());
  pay(player, shards, ErrorCode::INSUFFICIENT_SHARDS);
  // If the player has too little gold, the Refusal also returns the shards.
  payGold(player, grade.attribute("fusionGold").as_int());

  pet[PET_FUSION] = next;
  report(session, Deed::FUSE_PET, pet);
  keepBest(player, pet);
  return {{PET_UID, pet[PET_UID]},
          {PET_FUSION, next},
          {SHARD_OBJ, shards.toJson()},
          {CHARACTER_GOLD, player.state()[CHARACTER_GOLD]}};
}

// Takes the items that a tier of training costs from the player. Returns how many they have left.
Json payItems(Player& player, const pugi::xml_node& tier) {
  Json itemsLeft = Json::array();
  for (const pugi::xml_node& element : tier.children("item")) {
    Item price(element);
    // If the price has no quantity, clients show 0, so don't charge anything.
    price.count = element.attribute("qty").as_int();
    pay(player, price, ErrorCode::DONT_OWN_ITEM);

    const int left = countOf(player, price.type, price.id);
    itemsLeft.push_back(Item(price.type, price.id, left).toJson());
  }
  return itemsLeft;
}

Json train(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  Json& pet = petOf(session, request);
  const pugi::xml_node definition = definitionOf(session.server, pet);
  const int next = pet.at(PET_TRAINING).get<int>() + 1;
  const pugi::xml_node tier = withId(definition.child("training"), next);
  if (!tier) throw Refusal{ErrorCode::INVALID_PET};

  const Json itemsLeft = payItems(player, tier);
  payGold(player, gradeOf(session.server, definition).attribute("trainingGold").as_int());

  pet[PET_TRAINING] = next;
  report(session, Deed::TRAIN_PET, pet);
  keepBest(player, pet);
  return {{PET_UID, pet[PET_UID]},
          {PET_TRAINING, next},
          {CHARACTER_INVENTORY_ITEMS, itemsLeft},
          {CHARACTER_GOLD, player.state()[CHARACTER_GOLD]}};
}

// Equipment

// Removes the piece of equipment that is worn in a slot, and returns it to the player for gold.
void takeOff(Session& session, Json& slot) {
  Player& player = *session.player;
  const Json* piece = findEntry(player.state().at(CHARACTER_EQUIPMENT), EQUIPMENT_UID, slot);
  if (piece) {
    const pugi::xml_node definition = findEquipment(session.server, piece->at(EQUIPMENT_ID));
    payGold(player, gradeOf(session.server, definition).attribute("unbindCostGold").as_int());
  }
  slot = EMPTY_SLOT;
}

// Puts a piece of equipment into a slot. The piece that was there before is destroyed.
void putOn(Session& session, Json& slot, int uid) {
  Player& player = *session.player;
  const Json* old = findEntry(player.state().at(CHARACTER_EQUIPMENT), EQUIPMENT_UID, slot);
  // Don't destroy a piece that isn't in the data files, because the player couldn't see it.
  if (old && findEquipment(session.server, old->at(EQUIPMENT_ID))) destroyPiece(player, slot);
  slot = uid;
}

Json setEquipment(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  Json& pet = petOf(session, request);
  const int slot = request.getInteger(EQUIPMENT_SLOT), uid = request.getInteger(EQUIPMENT_UID);
  if (slot < 0 || slot >= SLOTS) throw Refusal{ErrorCode::INVALID_EQUIP_SLOT};
  Json& worn = pet.at(PET_EQUIPMENT_UIDS);
  while (worn.size() < SLOTS) worn.push_back(EMPTY_SLOT);

  if (uid == NO_PIECE) {
    takeOff(session, worn[slot]);
    return Json::object();
  }

  const pugi::xml_node definition =
      findEquipment(session.server, pieceOf(player, uid).at(EQUIPMENT_ID));
  const bool fits = EquipmentRef::getType(definition.attribute("type").value()) == slot;
  if (!fits) throw Refusal{ErrorCode::INVALID_EQUIP_SLOT};
  if (isWorn(player, uid)) throw Refusal{ErrorCode::ALREADY_EQUIPPED};

  putOn(session, worn[slot], uid);
  report(session, Deed::EQUIP_PET, pet);
  return Json::object();
}

// Teams

// Returns the pets in the request, with 0 for each empty slot. Throws a Refusal if they can't form
// a team. Ignores pets beyond the team's size, because the tutorial sends all of the player's pets.
std::vector<int> petsForTeam(Player& player, const ServerObject& request, std::size_t size) {
  std::vector<int> uids = request.getIntegers(TEAM_PET_UIDS);
  uids.resize(size);
  for (int uid : uids) {
    if (uid == 0) continue;
    petOf(player, uid);  // throws a Refusal if there is no such pet
    if (std::ranges::count(uids, uid) > 1) throw Refusal{ErrorCode::INVALID_TEAM};
  }
  return uids;
}

// Returns the team with this id. Creates it if the player hasn't saved it before.
Json& teamOf(Player& player, int id) {
  Json& teams = player.state().at(CHARACTER_TEAMS);
  if (Json* team = findEntry(teams, TEAM_ID, id)) return *team;
  teams.push_back({{TEAM_ID, id}, {TEAM_NAME, ""}});
  return teams.back();
}

Json saveTeam(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const int id = request.getInteger(TEAM_ID);
  if (id < 0 || id >= player.state().at(CHARACTER_TEAMS_MAX))
    throw Refusal{ErrorCode::INVALID_TEAM};

  const std::vector<int> uids = petsForTeam(player, request, teamSizeOf(session.server, id));
  Json& team = teamOf(player, id);
  team[TEAM_PET_UIDS] = uids;
  return team;
}

const Answers answers{
    {ServerPlugin::PET_DALC, PetDALC::SAVE_TEAM, saveTeam},
    {ServerPlugin::PET_DALC, PetDALC::USE_EXP, giveExperience},
    {ServerPlugin::PET_DALC, PetDALC::SET_EQUIPMENT_SLOT, setEquipment},
    {ServerPlugin::PET_DALC, PetDALC::SUMMON, summon},
    {ServerPlugin::PET_DALC, PetDALC::SHARD_FUSE, fuse},
    {ServerPlugin::PET_DALC, PetDALC::TRAIN, train},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::SET_TEAM_PETS, saveTeam},
};

}  // namespace

}  // namespace localserver
