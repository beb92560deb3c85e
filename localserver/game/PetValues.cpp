#include "localserver/game/PetValues.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "es/EsConstants.h"
#include "es/PetBonusKeys.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "model/equipment/EquipmentBook.h"
#include "model/pet/PetBonusStats.h"
#include "runtime/core/Numbers.h"

namespace localserver {

using namespace EsConstants;

namespace {

static_assert(std::size(PET_BONUS_KEYS) == STAT_COUNT);

// Returns the bonuses of a gem, which can depend on the type of equipment.
pugi::xml_node gemIn(const pugi::xml_node& gem, const pugi::xml_node& piece) {
  const int pieceType = EquipmentRef::getType(piece.attribute("type").value());
  for (const pugi::xml_node& special : gem.children("equipment"))
    for (const std::string& type : XMLReader::texts(special, "types"))
      if (EquipmentRef::getType(type) == pieceType) return special;
  return gem;
}

// Adds the bonuses of a piece of equipment and its gems.
void addPiece(PetBonusStats& bonuses, const Server& server, const Json& piece) {
  const pugi::xml_node definition = findEquipment(server, piece.at(EQUIPMENT_ID));
  const int best = std::max(definition.attribute("maxQuality").as_int(100), 1);
  const double quality = piece.at(EQUIPMENT_QUALITY).get<double>() / best;
  // Clients round the quality to 0.01%, too.
  bonuses.addBonuses(definition, std::round(quality * 10'000) / 10'000);

  for (int id : piece.at(EQUIPMENT_GEMS)) {
    const pugi::xml_node gem = findRecord(server, "GemBook.xml", "items", id);
    if (gem) bonuses.addBonuses(gemIn(gem, definition));  // an empty socket has none
  }
}

// Adds the bonuses for wearing several pieces of the same set. `worn` contains the ids of the
// pieces.
void addSets(PetBonusStats& bonuses, const Server& server, const std::set<int>& worn) {
  const pugi::xml_node sets = server.data.root("EquipmentSetBook.xml").child("equipmentsets");
  for (const pugi::xml_node& set : sets) {
    int members = 0;
    for (int id : worn)
      if (withId(set.child("items"), id)) ++members;
    for (const pugi::xml_node& bonus : set.child("bonuses"))
      if (bonus.attribute("count").as_int() <= members) bonuses.addBonuses(bonus);
  }
}

PetBonusStats fromEquipment(const Server& server, const Json& pet, const Player& owner) {
  PetBonusStats bonuses;
  std::set<int> worn;
  for (const Json& piece : owner.state().at(CHARACTER_EQUIPMENT)) {
    const bool isWorn = std::ranges::count(pet.at(PET_EQUIPMENT_UIDS), piece.at(EQUIPMENT_UID)) > 0;
    if (!isWorn) continue;
    addPiece(bonuses, server, piece);
    worn.insert(piece.at(EQUIPMENT_ID).get<int>());
  }
  addSets(bonuses, server, worn);
  return bonuses;
}

// True if the pet has the element and the grade that the filter requires, if any.
bool passes(const pugi::xml_node& definition, const pugi::xml_node& filter) {
  const auto matches = [&](const char* name) {
    const std::string_view wanted = filter.attribute(name).value();
    return wanted.empty() || wanted == definition.attribute(name).value();
  };
  return matches("type") && matches("rarity");
}

// True if this pet counts towards a <rank> of a collection. `collection` contains the highest
// level, training and fusion that the player has reached with each pet, by pet id.
bool countsFor(const pugi::xml_node& rank, const pugi::xml_node& pet, const Json& collection) {
  if (!passes(pet, rank)) return false;

  const unsigned id = pet.attribute("id").as_uint();
  return numberAt(collection.at(PET_LEVELS), id) >= rank.attribute("level").as_int(1) &&
         numberAt(collection.at(PET_TRAINING), id) >= rank.attribute("training").as_int() &&
         numberAt(collection.at(PET_FUSIONS), id) >= rank.attribute("fusion").as_int();
}

// True if enough of the player's pets count towards a <rank> of a collection.
bool hasReached(const Server& server, const Player& player, const pugi::xml_node& rank) {
  const Json& collection = player.state().at(PET_COLLECTION);
  int count = 0;
  for (const pugi::xml_node& pet : server.data.root("PetBook.xml").child("pets").children("pet"))
    if (countsFor(rank, pet, collection)) ++count;
  return count >= rank.attribute("count").as_int();
}

// Adds the bonuses that a pet gets from the highest rank reached in each collection.
void addCollections(PetBonusStats& bonuses, const Server& server, const Player& owner,
                    const pugi::xml_node& pet) {
  for (const pugi::xml_node& collection :
       server.data.root("PetCollectionBook.xml").child("collections")) {
    pugi::xml_node reached;
    for (const pugi::xml_node& rank : collection.children("rank")) {
      if (!hasReached(server, owner, rank)) break;
      reached = rank;
    }
    for (const pugi::xml_node& bonus : reached.children("bonus"))
      if (passes(pet, bonus)) bonuses.addBonuses(bonus);
  }
}

// Returns the bonuses of the pet's upgrades and of its owner's collections. `owner` can be null.
PetBonusStats fromUpgrades(const Server& server, const Json& pet, const pugi::xml_node& definition,
                           const Player* owner) {
  PetBonusStats bonuses;
  bonuses.addBonuses(withId(definition.child("fusions"), pet.at(PET_FUSION)));
  bonuses.addBonuses(withId(definition.child("training"), pet.at(PET_TRAINING)));
  bonuses.addBonuses(findRecord(server, "PetRankBook.xml", "ranks", pet.at(PET_RANK)));
  if (owner) addCollections(bonuses, server, *owner, definition);
  return bonuses;
}

}  // namespace

Stats statsOf(const Server& server, const Json& pet, const Player* owner) {
  const pugi::xml_node definition = findPet(server, pet.at(PET_ID));
  const PetBonusStats grown = fromUpgrades(server, pet, definition, owner);
  PetBonusStats worn;
  if (owner) worn = fromEquipment(server, pet, *owner);

  const PetStats own(definition.child("stats"));
  const int levelsGained = pet.at(PET_LEVEL).get<int>() - 1;
  Stats stats{};
  for (int stat = ATTACK; stat < STAT_COUNT; ++stat) {
    const double fromLevels = double(own.getStatGain(stat)) * levelsGained;
    const double base = own.getStatBase(stat) + fromLevels + grown.getStatGain(stat);
    // Fixed bonuses, such as those of equipment, aren't multiplied.
    const double factor = 1 + (grown.getStatPerc(stat) + worn.getStatPerc(stat));
    const double fixedBonus = worn.getStatGain(stat) + pet.at(PET_BONUS_KEYS[stat]).get<int>();
    stats[stat] = toInt(base * factor + fixedBonus);
  }
  return stats;
}

int powerOf(const Stats& stats) {
  const double power = std::max(stats[ATTACK], stats[MAGIC]) + stats[ARMOR] / 4.0 +
                       stats[RESIST] / 4.0 + stats[HEALTH] / 9.0 + stats[LUCK] * 0.7;
  return static_cast<int>(std::lround(power));
}

Json publicPet(const Server& server, Json pet, const Player& owner) {
  pet[PET_POWER_LEVEL] = powerOf(statsOf(server, pet, &owner));
  Json worn = Json::array();
  for (int uid : pet.at(PET_EQUIPMENT_UIDS)) {  // the index in the list is the slot
    const Json* piece = findEntry(owner.state().at(CHARACTER_EQUIPMENT), EQUIPMENT_UID, uid);
    worn.push_back(piece ? *piece : Json::object());
  }
  pet[PET_EQUIPMENT] = worn;
  return pet;
}

}  // namespace localserver
