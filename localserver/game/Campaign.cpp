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

// One difficulty of a zone, with the player's progress in it.
class Trail {
 public:
  Trail(const Server& server, Player& player, int zone, int difficulty)
      : zone(zone),
        difficulty(difficulty),
        player_(player),
        entry_(findRecord(server, "ZoneBook.xml", "zones", zone)) {
    for (const pugi::xml_node& each :
         server.data.root(entry_.attribute("xml").value()).child("zone").children("difficulty"))
      if (ZoneDifficultyRef::getType(each.attribute("type").value()) == difficulty) rules_ = each;
    if (!rules_) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  }

  pugi::xml_node node(int id) const { return withId(rules_.child("nodes"), id); }
  double resetHours() const { return rules_.attribute("resetTimer").as_double(); }

  Json& progress() const {
    if (Json* found = find(zone, difficulty)) return *found;
    Json& zones = player_.state().at(CHARACTER_ZONES);
    zones.push_back({{ZONE_ID, zone},
                     {ZONE_DIFFICULTY, difficulty},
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

  bool isCompleted(const pugi::xml_node& node) const {
    int needed = 0;
    for (const pugi::xml_node& battle : node.child("battles").children("battle"))
      needed += battle.attribute("health").as_int();
    return victories(node) >= std::max(needed, 1);
  }

  bool isOpen(const pugi::xml_node& wanted) const {
    const auto done = [&](int id) { return isCompleted(node(id)); };
    const auto closes = [&](const pugi::xml_node& other) {
      return std::ranges::count(XMLReader::ids(other, "lockNodes"),
                                wanted.attribute("id").as_int()) &&
             victories(other) > 0;
    };
    const auto others = rules_.child("nodes").children("node");
    const auto ways = XMLReader::ids(wanted, "unlockNodes");
    return isOpen() &&
           std::ranges::all_of(XMLReader::ids(wanted, "requiredNodes"),
                               [&](int id) { return !node(id) || done(id); }) &&
           (ways.empty() || std::ranges::any_of(ways, done)) &&
           std::none_of(others.begin(), others.end(), closes);
  }

  // Returns the node's next battle and its index, or an empty node if all battles are won.
  std::pair<pugi::xml_node, int> battleAt(const pugi::xml_node& node) const {
    int index = 0, reached = 0;
    for (const pugi::xml_node& battle : node.child("battles").children("battle")) {
      const int health = battle.attribute("health").as_int();
      reached += health;
      if (health == 0 || victories(node) < reached) return {battle, index};
      ++index;
    }
    return {};
  }

  void bookVictory(const pugi::xml_node& node, int stars) const {
    const int id = node.attribute("id").as_int(), count = victories(node) + 1;
    Json& own = progress();
    placeAt(own.at(ZONE_NODE_COMPLETES), id) = count;
    Json& best = placeAt(own.at(ZONE_STARS), id, NO_STARS);
    best = std::max(best.get<int>(), stars);
    if (XMLReader::flag(node, "completeZone") && isCompleted(node))
      own[ZONE_COMPLETES] = own.at(ZONE_COMPLETES).get<int>() + 1;
  }

  const int zone, difficulty;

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

  bool isOpen() const {
    return !XMLReader::flag(entry_, "locked") &&
           std::ranges::all_of(XMLReader::ids(entry_, "requiredZones"),
                               [&](int id) { return wasCompleted(id, STORY); }) &&
           std::ranges::all_of(
               XMLReader::texts(rules_, "requiredDifficulties"), [&](const std::string& name) {
                 return name.empty() || wasCompleted(zone, ZoneDifficultyRef::getType(name));
               });
  }

  Player& player_;
  pugi::xml_node entry_, rules_;
};

Json rewardVictory(const Server& server, const BattleEnd& end, int zone, int difficulty, int id) {
  Player& player = end.player;
  const Trail trail(server, player, zone, difficulty);
  const pugi::xml_node node = trail.node(id);
  const int stars = std::max<int>(MAX_STARS - std::ssize(end.own.fainted), 1);
  Json results = giveSpoils(server, player, trail.battleAt(node).first.attribute("loot").value(),
                            stars, node.attribute("exp").as_int());
  trail.bookVictory(node, stars);
  results[ZONE_STARS] = stars;
  results[ZONE_RESET_STAMP] = trail.progress().at(ZONE_RESET_STAMP);
  reportDeed(player, {.kind = Deed::WIN_NODE, .zone = zone, .node = id, .difficulty = difficulty});
  return results;
}

// Starts the next battle of a node. Returns the player's remaining energy for the reply.
Json fight(Session& session, int zone, int difficulty, int id, bool free = false) {
  Server& server = session.server;
  Player& player = *session.player;
  const Trail trail(server, player, zone, difficulty);
  const pugi::xml_node node = trail.node(id);
  const auto [battle, index] = trail.battleAt(node);
  if (!battle || !trail.isOpen(node))
    // The client shows: "This battle isn't open."
    throw Refusal{ErrorCode::INVALID_BATTLEFIELD_BATTLE};
  const std::vector<Fighter> team = fightersOf(server, player, PetTeam::TYPE_ATTACK);
  if (!mayFight(server, team, battle)) throw Refusal{ErrorCode::BATTLE_RESTRICTIONS};
  const int cost = free ? 0 : node.attribute("energy").as_int();
  const Json energy = spend(server, player, ENERGY, cost);

  player.state()[CHARACTER_ZONE_ID] = zone;
  player.state()[CHARACTER_ZONE_DIFFICULTY] = difficulty;
  BattleTerms terms{
      .type = BattleType::TYPE_NODE,
      .keys = {{ZONE_ID, zone},
               {ZONE_DIFFICULTY, difficulty},
               {ZONE_NODE_ID, id},
               {ZONE_NODE_BATTLE_INDEX, index}},
      .sides = {BattleSide::playedBy(session, {team}), {enemiesOf(server, battle)}},
      .onEnd =
          [=, &server](const BattleEnd& end) {
            return end.won ? rewardVictory(server, end, zone, difficulty, id) : Json();
          },
      .refund = [=, &server](Player& player) { spend(server, player, ENERGY, -cost); },
      .mayRevive = true};
  if (difficulty == STORY) adaptToTutorial(terms, player, zone, id);
  startBattle(server, std::move(terms));
  return energy;
}

Json enterNode(Session& session, const ServerObject& request) {
  return fight(session, request.getInteger(ZONE_ID), request.getInteger(ZONE_DIFFICULTY),
               request.getInteger(ZONE_NODE_ID));
}

// Resets the victories in a zone, but keeps its stars and everything that it has unlocked.
Json resetZone(Session& session, const ServerObject& request) {
  const Trail trail(session.server, *session.player, request.getInteger(ZONE_ID),
                    request.getInteger(ZONE_DIFFICULTY));
  Json& progress = trail.progress();
  if (trail.resetHours() <= 0 || trail.victories(trail.node(1)) == 0 ||
      progress.at(ZONE_RESET_STAMP) > Loop::wallClock())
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
  const int zone = readWord<int>(words), difficulty = readWord<int>(words);
  fight(*session, zone, difficulty, readWord<int>(words), true);
}

const Answers answers{{ServerPlugin::GAME_DALC, GameDALC::NODE_BATTLE, enterNode},
                      {ServerPlugin::CHARACTER_DALC, CharacterDALC::RESET_ZONE, resetZone}};
const Switches switches{{"fight", sendIntoBattle}};

}  // namespace

}  // namespace localserver
