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
  const int own = withId(definitionOf(server, pet).child("fusions"), pet.at(PET_FUSION))
                      .attribute("maxLevel")
                      .as_int();
  return std::min(own, starLevelOf(server, player).attribute("maxPetLevel").as_int());
}

// The player keeps any experience that the pets can't use.
Json giveExperience(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  Json pets = Json::array();
  const auto& all = request.getObjects(CHARACTER_PETS);
  if (all.size() > player.state().at(CHARACTER_PETS).size())
    throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  for (const ServerObject& given : all) {
    Json& pet = petOf(player, given.getInteger(PET_UID));
    const int highest = highestLevel(session.server, player, pet);
    const int before = pet.at(PET_EXP);
    const int most = std::max(PetRef::getExpFromLevel(highest) - before, 0);
    const int amount = given.getInteger(PET_EXP);
    if (amount < 0) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
    pay(player, {CURRENCY, EXPERIENCE, std::min(amount, most)}, ErrorCode::INSUFFICIENT_FUNDS);

    pet[PET_EXP] = before + std::min(amount, most);
    const int oldLevel = pet.at(PET_LEVEL);
    const int level = std::max(oldLevel, PetRef::getLevelFromExp(pet.at(PET_EXP), highest));
    report(session, Deed::LEVEL_PET, pet, level - oldLevel);
    pet[PET_LEVEL] = level;
    keepBest(player, pet);
    pets.push_back({{PET_UID, pet[PET_UID]}, {PET_EXP, pet[PET_EXP]}, {PET_LEVEL, level}});
  }
  return {{CHARACTER_PETS, pets}, {CHARACTER_EXP, player.state()[CHARACTER_EXP]}};
}

// Summoning, fusion, training, ranks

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
  payGold(player, grade.attribute("fusionGold").as_int());
  pet[PET_FUSION] = next;
  report(session, Deed::FUSE_PET, pet);
  keepBest(player, pet);
  return {{PET_UID, pet[PET_UID]},
          {PET_FUSION, next},
          {SHARD_OBJ, shards.toJson()},
          {CHARACTER_GOLD, player.state()[CHARACTER_GOLD]}};
}

Json train(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  Json& pet = petOf(session, request);
  const pugi::xml_node definition = definitionOf(session.server, pet);
  const int next = pet.at(PET_TRAINING).get<int>() + 1;
  const pugi::xml_node tier = withId(definition.child("training"), next);
  if (!tier) throw Refusal{ErrorCode::INVALID_PET};
  Json left = Json::array();
  for (const pugi::xml_node& element : tier.children("item")) {
    Item item(element);
    // If the price has no quantity, clients show 0, so don't charge anything.
    item.count = element.attribute("qty").as_int();
    pay(player, item, ErrorCode::DONT_OWN_ITEM);
    item.count = countOf(player, item.type, item.id);
    left.push_back(item.toJson());
  }
  const int gold = gradeOf(session.server, definition).attribute("trainingGold").as_int();
  payGold(player, gold);
  pet[PET_TRAINING] = next;
  report(session, Deed::TRAIN_PET, pet);
  keepBest(player, pet);
  return {{PET_UID, pet[PET_UID]},
          {PET_TRAINING, next},
          {CHARACTER_INVENTORY_ITEMS, left},
          {CHARACTER_GOLD, player.state()[CHARACTER_GOLD]}};
}

// Replaced equipment is destroyed. Players can pay gold to remove it intact.
Json setEquipment(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  Json& pieces = player.state().at(CHARACTER_EQUIPMENT);
  const auto definition = [&](const Json& piece) {
    return findEquipment(session.server, piece.at(EQUIPMENT_ID));
  };
  Json& pet = petOf(session, request);
  const int slot = request.getInteger(EQUIPMENT_SLOT), uid = request.getInteger(EQUIPMENT_UID);
  if (slot < 0 || slot >= SLOTS) throw Refusal{ErrorCode::INVALID_EQUIP_SLOT};
  Json& worn = pet.at(PET_EQUIPMENT_UIDS);
  while (worn.size() < SLOTS) worn.push_back(0);

  const Json* old = findEntry(pieces, EQUIPMENT_UID, worn[slot]);
  if (uid == -1) {
    if (old) {
      const int gold =
          gradeOf(session.server, definition(*old)).attribute("unbindCostGold").as_int();
      payGold(player, gold);
    }
    worn[slot] = 0;
    return Json::object();
  }

  if (EquipmentRef::getType(definition(pieceOf(player, uid)).attribute("type").value()) != slot)
    throw Refusal{ErrorCode::INVALID_EQUIP_SLOT};
  if (isWorn(player, uid)) throw Refusal{ErrorCode::ALREADY_EQUIPPED};
  // Don't destroy a piece that isn't in the data files, because the player couldn't see it.
  if (old && definition(*old)) pieces.erase(old - &pieces[0]);
  worn[slot] = uid;
  report(session, Deed::EQUIP_PET, pet);
  return Json::object();
}

// Ignores pets beyond the size of the team, because the tutorial sends all of the player's pets.
Json saveTeam(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const int id = request.getInteger(TEAM_ID);
  if (id < 0 || id >= player.state().at(CHARACTER_TEAMS_MAX))
    throw Refusal{ErrorCode::INVALID_TEAM};
  std::vector<int> uids = request.getIntegers(TEAM_PET_UIDS);
  uids.resize(teamSizeOf(session.server, id));
  for (int uid : uids) {
    if (uid == 0) continue;  // an empty slot
    petOf(player, uid);
    if (std::ranges::count(uids, uid) > 1) throw Refusal{ErrorCode::INVALID_TEAM};
  }
  Json& teams = player.state().at(CHARACTER_TEAMS);
  Json* team = findEntry(teams, TEAM_ID, id);
  if (!team) {
    teams.push_back({{TEAM_ID, id}, {TEAM_NAME, ""}});
    team = &teams.back();
  }
  (*team)[TEAM_PET_UIDS] = uids;
  return *team;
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
