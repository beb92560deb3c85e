#include <algorithm>
#include <cmath>

#include "dalcs/CharacterDALC.h"
#include "dalcs/EquipmentDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "model/error/ErrorCode.h"
#include "runtime/core/Numbers.h"

namespace localserver {

using namespace EsConstants;

namespace {

// Key in a player's state for the gold that they have paid in advance for inserting a gem.
constexpr const char* FEES = "_feesPaid";
constexpr int NO_GEM = -1;

pugi::xml_node definitionOf(const Server& server, const Json& piece) {
  return findEquipment(server, piece.at(EQUIPMENT_ID));
}

// Sockets

// Refunds the fee if the gem wasn't inserted, for example because the connection dropped.
void returnFee(const Server& server, Player& player) {
  const int fee = player.state().value(FEES, 0);
  if (fee != 0) give(server, player, {CURRENCY, GOLD, fee});
  player.state().erase(FEES);
}

void returnFeeAtLogIn(Server& server, Player& player, Json& record) {
  returnFee(server, player);
  record[CHARACTER_GOLD] = player.state().at(CHARACTER_GOLD);
}

// Clients pay the fee in advance, with a separate request. When they insert the gem, useGem()
// checks whether they have paid enough.
Json payFee(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const int gold = request.getInteger(CHARACTER_GOLD);
  if (gold < 0) throw Refusal{ErrorCode::BAD_CLIENT_DATA};

  returnFee(session.server, player);  // an earlier gem may not have been inserted
  payGold(player, gold);
  player.state()[FEES] = gold;
  return {{CHARACTER_GOLD, player.state().at(CHARACTER_GOLD)}};
}

// Throws a Refusal if the player has paid too little in advance for inserting this gem.
void requireFee(const Server& server, const Player& player, const pugi::xml_node& gem) {
  const int fee = gradeOf(server, gem).attribute("stoneGold").as_int();
  const int paid = player.state().value(FEES, 0);
  if (paid < fee) throw Refusal{ErrorCode::NOT_ENOUGH_GOLD};
}

// Takes a gem for a socket of this kind from the player. Returns its entry for the reply.
Json useGem(Session& session, int id, const std::string& socket) {
  Player& player = *session.player;
  const pugi::xml_node gem = findRecord(session.server, "GemBook.xml", "items", id);
  const bool fits = std::ranges::count(XMLReader::texts(gem, "subtypes"), socket) > 0;
  if (!fits) throw Refusal{ErrorCode::INVALID_GEM_SLOT};
  requireFee(session.server, player, gem);

  const Item used(GEM, id, 1);
  pay(player, used, ErrorCode::INVALID_GEM_COUNT);
  return used.toJson();
}

// Inserts a gem into a socket, and replaces any previous gem. NO_GEM empties the socket.
Json setGem(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  Json& piece = pieceOf(player, request.getInteger(EQUIPMENT_UID));
  const int slot = request.getInteger(EQUIPMENT_GEM_SLOT);
  const int id = request.getInteger(EQUIPMENT_GEM_ID);
  const auto sockets = XMLReader::texts(definitionOf(session.server, piece), "slots");
  if (slot < 0 || slot >= std::ssize(sockets)) throw Refusal{ErrorCode::INVALID_GEM_SLOT};
  Json& gems = piece.at(EQUIPMENT_GEMS);
  while (gems.size() < sockets.size()) gems.push_back(NO_GEM);

  Json reply = Json::object();
  const bool needsGem = id != NO_GEM && gems[slot] != id;
  if (needsGem) reply = useGem(session, id, sockets[slot]);
  gems[slot] = id;
  // The fee has been used. If it stayed here, returnFee() would refund it.
  player.state().erase(FEES);

  reply[EQUIPMENT_UID] = piece[EQUIPMENT_UID];
  reply[EQUIPMENT_GEMS] = gems;
  return reply;
}

// Upgrades

// Returns the quality that a piece adds to `target` when it is sacrificed.
int upgradeValue(const Server& server, const Json& piece, const pugi::xml_node& target) {
  // Read these variables directly, because variable() returns only whole numbers.
  const pugi::xml_node variables = server.data.root("VariableBook.xml").child("variables");
  double share = variables.child("equipmentUpgradeMult").text().as_double();
  const std::string_view subtype = definitionOf(server, piece).attribute("subtype").value();
  const bool isSameKind = !subtype.empty() && subtype == target.attribute("subtype").value();
  if (isSameKind) share += variables.child("equipmentUpgradeBonusMult").text().as_double();

  const double value = std::floor(piece.at(EQUIPMENT_QUALITY).get<int>() * share + 0.5);
  return std::clamp(static_cast<int>(value), variable(server, "equipmentUpgradeValueMin"),
                    variable(server, "equipmentUpgradeValueMax"));
}

// Destroys pieces of equipment. Returns the quality that they add to the piece `target`.
int sacrifice(const Server& server, Player& player, const std::vector<int>& uids, int target) {
  const pugi::xml_node definition = definitionOf(server, pieceOf(player, target));
  int increase = 0;
  for (int uid : uids) {
    if (uid == target || isWorn(player, uid)) throw Refusal{ErrorCode::INVALID_EQUIPMENT};
    // If the list contains a piece twice, pieceOf() throws a Refusal for the second one.
    increase += upgradeValue(server, pieceOf(player, uid), definition);
    destroyPiece(player, uid);
  }
  return increase;
}

// Improves a piece of equipment by sacrificing others.
Json upgrade(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const int target = request.getInteger(EQUIPMENT_UID);
  const pugi::xml_node definition = definitionOf(session.server, pieceOf(player, target));
  const int before = pieceOf(player, target).at(EQUIPMENT_QUALITY);
  const int best = XMLReader::integer(definition, "maxQuality", 100);
  if (before >= best) throw Refusal{ErrorCode::EQUIPMENT_MAX_QUALITY};
  const std::vector<int> sacrifices = request.getIntegers(EQUIPMENT_UIDS);
  if (sacrifices.empty()) throw Refusal{ErrorCode::BAD_CLIENT_DATA};

  const int increase = sacrifice(session.server, player, sacrifices, target);
  // If the player has too little gold, the Refusal restores the sacrificed pieces.
  payGold(player, increase * variable(session.server, "upgradeCost"));

  const int quality = std::min(before + increase, best);
  pieceOf(player, target)[EQUIPMENT_QUALITY] = quality;
  reportDeed(player, {.kind = Deed::UPGRADE_EQUIPMENT});
  return {{EQUIPMENT_UID, target},
          {EQUIPMENT_QUALITY, quality},
          {EQUIPMENT_UIDS, sacrifices},
          {CHARACTER_GOLD, player.state()[CHARACTER_GOLD]}};
}

// Badges, which are called shards in messages

bool isFullyFused(const Json& pet, const pugi::xml_node& definition) {
  const int nextFusion = pet.at(PET_FUSION).get<int>() + 1;
  return withId(definition.child("fusions"), nextFusion).empty();
}

// Turns this many badges of a kind of pet into fusion dust.
void grindBadges(const Server& server, Player& player, const pugi::xml_node& pet, int badges) {
  pay(player, {SHARD, pet.attribute("id").as_int(), badges}, ErrorCode::INSUFFICIENT_SHARDS);
  const double dustPerBadge = gradeOf(server, pet).attribute("fusionDust").as_double();
  give(server, player, Item(CURRENCY, FUSION_DUST, toInt(badges * dustPerBadge)));
}

// Turns the badges of fully fused pets into fusion dust.
Json grind(Session& session, const ServerObject&) {
  Player& player = *session.player;
  std::vector<int> ground;
  const Json pets = player.state().at(CHARACTER_PETS);
  for (const Json& pet : pets) {
    const int id = pet.at(PET_ID);
    const pugi::xml_node definition = findPet(session.server, id);
    if (!definition) continue;
    const int badges = countOf(player, SHARD, id);
    if (badges == 0 || !isFullyFused(pet, definition)) continue;

    grindBadges(session.server, player, definition, badges);
    ground.push_back(id);
  }
  return {{CHARACTER_FUSION_DUST, countOf(player, CURRENCY, FUSION_DUST)},
          {FUSION_DUST_PETS_GRINDED, ground}};
}

const Answers answers{
    {ServerPlugin::EQUIPMENT_DALC, EquipmentDALC::SET_GEM_SLOT, setGem},
    {ServerPlugin::EQUIPMENT_DALC, EquipmentDALC::UPGRADE_QUALITY, upgrade},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::REMOVE_GOLD, payFee},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::GRIND_MAX_FUSION_SHARDS, grind}};
const Hooks hooks{{.record = returnFeeAtLogIn}};

}  // namespace

}  // namespace localserver
