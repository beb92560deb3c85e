#include <algorithm>

#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "es/EsConstants.h"
#include "localserver/Switches.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Tutorial.h"
#include "model/battle/BattleType.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetTeam.h"
#include "model/zone/ZoneBook.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int STORY = ZoneDifficultyRef::TYPE_STORY;
constexpr int MAX_STARS = 3, NO_STARS = -1;

struct NodeId {
  int zone, difficulty, node;
};

// One difficulty of a zone, with the player's progress in it.
class Trail {
 public:
  Trail(const Server& server, Player& player, int zone, int difficulty)
      : zone_(zone),
        difficulty_(difficulty),
        player_(player),
        entry_(findRecord(server, "ZoneBook.xml", "zones", zone)) {
    const pugi::xml_node file = server.data.root(entry_.attribute("xml").value());
    for (const pugi::xml_node& each : file.child("zone").children("difficulty"))
      if (ZoneDifficultyRef::getType(each.attribute("type").value()) == difficulty) rules_ = each;
    if (!rules_) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  }

  pugi::xml_node node(int id) const { return withId(rules_.child("nodes"), id); }
  double resetHours() const { return rules_.attribute("resetTimer").as_double(); }

  // Returns the player's progress. Adds an empty record if there is none.
  Json& progress() const {
    if (Json* found = find(zone_, difficulty_)) return *found;

    Json& zones = player_.state().at(CHARACTER_ZONES);
    zones.push_back({{ZONE_ID, zone_},
                     {ZONE_DIFFICULTY, difficulty_},
                     {ZONE_COMPLETES, 0},
                     {ZONE_RESET_STAMP, 0},
                     {ZONE_NODE_COMPLETES, Json::array()},
                     {ZONE_STARS, Json::array()}});
    return zones.back();
  }

  // Returns the number of victories since the last reset.
  int victories(const pugi::xml_node& node) const {
    return numberAt(progress().at(ZONE_NODE_COMPLETES), node.attribute("id").as_uint());
  }

  // True if the player may fight at this node.
  bool isOpen(const pugi::xml_node& node) const {
    return isReached() && isUnlocked(node) && !isClosedByOther(node);
  }

  struct Battle {
    pugi::xml_node record;  // empty if all battles are won
    int index = 0;
  };
  // Returns the battle that is next at this node. The "health" of a battle is the number of
  // victories that it takes, or 0 if it never ends.
  Battle nextBattle(const pugi::xml_node& node) const {
    int index = 0, needed = 0;
    for (const pugi::xml_node& battle : node.child("battles").children("battle")) {
      const int health = battle.attribute("health").as_int();
      needed += health;
      if (health == 0 || victories(node) < needed) return {battle, index};
      ++index;
    }
    return {};
  }

  void bookVictory(const pugi::xml_node& node, int stars) const {
    const int id = node.attribute("id").as_int();
    const int count = victories(node) + 1;
    Json& own = progress();
    placeAt(own.at(ZONE_NODE_COMPLETES), id) = count;

    Json& best = placeAt(own.at(ZONE_STARS), id, NO_STARS);
    best = std::max(best.get<int>(), stars);

    if (XMLReader::flag(node, "completeZone") && isCompleted(node))
      own[ZONE_COMPLETES] = own.at(ZONE_COMPLETES).get<int>() + 1;
  }

 private:
  Json* find(int zone, int difficulty) const {
    for (Json& each : player_.state().at(CHARACTER_ZONES))
      if (each.at(ZONE_ID) == zone && each.at(ZONE_DIFFICULTY) == difficulty) return &each;
    return nullptr;
  }

  bool wasCompleted(int zone, int difficulty) const {
    const Json* found = find(zone, difficulty);
    return found && found->at(ZONE_COMPLETES) > 0;
  }

  // True if the player has completed everything that comes before this trail.
  bool isReached() const {
    if (XMLReader::flag(entry_, "locked")) return false;

    for (int zone : XMLReader::ids(entry_, "requiredZones"))
      if (!wasCompleted(zone, STORY)) return false;
    for (const std::string& name : XMLReader::texts(rules_, "requiredDifficulties"))
      if (!name.empty() && !wasCompleted(zone_, ZoneDifficultyRef::getType(name))) return false;
    return true;
  }

  bool isCompleted(const pugi::xml_node& node) const {
    int needed = 0;
    for (const pugi::xml_node& battle : node.child("battles").children("battle"))
      needed += battle.attribute("health").as_int();
    return victories(node) >= std::max(needed, 1);
  }

  // True if all required nodes and at least one of the unlocking nodes are completed.
  bool isUnlocked(const pugi::xml_node& wanted) const {
    for (int id : XMLReader::ids(wanted, "requiredNodes")) {
      const pugi::xml_node required = node(id);
      if (required && !isCompleted(required)) return false;
    }
    const std::vector<int> ways = XMLReader::ids(wanted, "unlockNodes");
    return ways.empty() ||
           std::ranges::any_of(ways, [this](int id) { return isCompleted(node(id)); });
  }

  // True if the player has won at a node that locks this one.
  bool isClosedByOther(const pugi::xml_node& wanted) const {
    const int id = wanted.attribute("id").as_int();
    for (const pugi::xml_node& other : rules_.child("nodes").children("node")) {
      const bool locks = std::ranges::count(XMLReader::ids(other, "lockNodes"), id) > 0;
      if (locks && victories(other) > 0) return true;
    }
    return false;
  }

  const int zone_, difficulty_;
  Player& player_;
  pugi::xml_node entry_, rules_;
};

Json rewardVictory(const Server& server, const BattleEnd& end, const NodeId& id) {
  Player& player = end.player;
  const Trail trail(server, player, id.zone, id.difficulty);
  const pugi::xml_node node = trail.node(id.node);
  const pugi::xml_node battle = trail.nextBattle(node).record;

  // The player gets a star less for each fainted pet, but at least one.
  const int stars = std::max<int>(MAX_STARS - std::ssize(end.own.fainted), 1);
  Json results = giveSpoils(server, player,
                            {.tables = battle.attribute("loot").value(),
                             .draws = stars,
                             .experience = node.attribute("exp").as_int()});
  trail.bookVictory(node, stars);
  results[ZONE_STARS] = stars;
  results[ZONE_RESET_STAMP] = trail.progress().at(ZONE_RESET_STAMP);

  reportDeed(
      player,
      {.kind = Deed::WIN_NODE, .zone = id.zone, .node = id.node, .difficulty = id.difficulty});
  return results;
}

// Returns a node's next battle. Throws a Refusal if the player can't fight at this node now.
Trail::Battle openBattle(Session& session, const NodeId& id) {
  const Trail trail(session.server, *session.player, id.zone, id.difficulty);
  const pugi::xml_node node = trail.node(id.node);
  const Trail::Battle battle = trail.nextBattle(node);
  const bool isOpen = battle.record && trail.isOpen(node);
  // The client shows: "This battle isn't open."
  if (!isOpen) throw Refusal{ErrorCode::INVALID_BATTLEFIELD_BATTLE};
  return battle;
}

// Returns the player's team. Throws a Refusal if the battle doesn't allow it.
std::vector<Fighter> teamFor(const Server& server, const Player& player,
                             const pugi::xml_node& battle) {
  const std::vector<Fighter> team = fightersOf(server, player, PetTeam::TYPE_ATTACK);
  if (!mayFight(server, team, battle)) throw Refusal{ErrorCode::BATTLE_RESTRICTIONS};
  return team;
}

// Returns the settings of a node's next battle. Throws a Refusal if the player can't fight it now.
// `energyCost` is refunded if the battle is cancelled.
BattleTerms termsFor(Session& session, const NodeId& id, int energyCost) {
  Server& server = session.server;
  const auto [battle, index] = openBattle(session, id);
  const std::vector<Fighter> team = teamFor(server, *session.player, battle);

  const auto onEnd = [&server, id](const BattleEnd& end) {
    return end.won ? rewardVictory(server, end, id) : Json();
  };
  const auto returnEnergy = [&server, energyCost](Player& payer) {
    refund(server, payer, ENERGY, energyCost);
  };
  return {.type = BattleType::TYPE_NODE,
          .keys = {{ZONE_ID, id.zone},
                   {ZONE_DIFFICULTY, id.difficulty},
                   {ZONE_NODE_ID, id.node},
                   {ZONE_NODE_BATTLE_INDEX, index}},
          .sides = {BattleSide::playedBy(session, {team}), {enemiesOf(server, battle)}},
          .onEnd = onEnd,
          .refund = returnEnergy,
          .mayRevive = true};
}

// Starts a node's next battle. Returns the player's remaining energy for the reply.
Json fight(Session& session, const NodeId& id, int energyCost) {
  Server& server = session.server;
  Player& player = *session.player;
  BattleTerms terms = termsFor(session, id, energyCost);
  const Json energy = spend(server, player, ENERGY, energyCost);

  player.state()[CHARACTER_ZONE_ID] = id.zone;
  player.state()[CHARACTER_ZONE_DIFFICULTY] = id.difficulty;
  if (id.difficulty == STORY) adaptToTutorial(terms, player, id.zone, id.node);
  startBattle(server, std::move(terms));
  return energy;
}

Json enterNode(Session& session, const ServerObject& request) {
  const NodeId id{.zone = request.getInteger(ZONE_ID),
                  .difficulty = request.getInteger(ZONE_DIFFICULTY),
                  .node = request.getInteger(ZONE_NODE_ID)};
  const Trail trail(session.server, *session.player, id.zone, id.difficulty);
  const int energyCost = trail.node(id.node).attribute("energy").as_int();
  return fight(session, id, energyCost);
}

// Resets the victories in a zone, but keeps its stars and everything that it has unlocked.
Json resetZone(Session& session, const ServerObject& request) {
  const Trail trail(session.server, *session.player, request.getInteger(ZONE_ID),
                    request.getInteger(ZONE_DIFFICULTY));
  Json& progress = trail.progress();
  const bool wasStarted = trail.victories(trail.node(1)) > 0;
  const bool mustWait = progress.at(ZONE_RESET_STAMP) > Loop::wallClock();
  if (trail.resetHours() <= 0 || !wasStarted || mustWait)
    throw Refusal{ErrorCode::SERVICE_COOLDOWN};

  progress[ZONE_NODE_COMPLETES].clear();
  progress[ZONE_RESET_STAMP] = std::llround(Loop::wallClock() + trail.resetHours() * HOUR);
  return {{ZONE_RESET_STAMP, progress[ZONE_RESET_STAMP]}};
}

// fight PLAYER ZONE DIFFICULTY NODE: starts a battle as if the player had requested it, but without
// using energy
void sendIntoBattle(Server& server, std::istream& words) {
  Session* session = readPlayer(server, words).session;
  if (!session) throw std::runtime_error("the player is not logged in");

  const NodeId id{.zone = readWord<int>(words),
                  .difficulty = readWord<int>(words),
                  .node = readWord<int>(words)};
  constexpr int NO_ENERGY = 0;
  fight(*session, id, NO_ENERGY);
}

const Answers answers{{ServerPlugin::GAME_DALC, GameDALC::NODE_BATTLE, enterNode},
                      {ServerPlugin::CHARACTER_DALC, CharacterDALC::RESET_ZONE, resetZone}};
const Switches switches{{"fight", sendIntoBattle}};

}  // namespace

}  // namespace localserver
