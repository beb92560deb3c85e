#pragma once

#include <cmath>
#include <set>
#include <span>

#include "dalcs/BundleDALC.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/JobDALC.h"
#include "dalcs/PetDALC.h"
#include "es/BattleAction.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/PetValues.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Quests.h"
#include "model/equipment/EquipmentBook.h"
#include "tests/server/Playground.h"

using namespace EsConstants;

constexpr int GOLDEN_CHEST = 4, SUMMON_QUEST = 4;
constexpr int STORY = 0, HARD = 1, HEROIC = 2;

struct Stop {
  int zone, difficulty;
  pugi::xml_node node;

  int id() const { return node.attribute("id").as_int(); }
  pugi::xml_node battle() const { return node.child("battles").child("battle"); }
};

// Plays the whole campaign on the server, without screens. The player uses auto-play, spends all
// diamonds on chests and picks the most promising pets, but never pays money or uses gems, ranks,
// upgrades or resets.
class Career : public WithServer {
 protected:
  Career() {
    tellServer("clock 2037-03-02 09:00:00");
    client->logIn("newcomer@local.test");
    tellServer("copy veteran newcomer rail1");
    // Set SEED to any number, such as 5000, to change the luck in battles and loot.
    if (const char* seed = getenv("SEED")) state()["_seeds"] = std::atoi(seed);
  }

  Session& session() { return *server->sessions.at(0); }
  Player& player() { return *session().player; }
  Json& state() { return player().state(); }
  pugi::xml_node definitionOf(const Json& pet) {
    return findRecord(*server, "PetBook.xml", "pets", pet.at(PET_ID));
  }

  // Makes a request. Returns false if the server rejects it.
  bool ask(const DALCAction& request, const Json& keys = Json::object()) {
    Json before = state();
    try {
      findAnswer(request.dalc, request.code)->answer(session(), toServerObject(keys));
    } catch (const Refusal&) {
      state() = std::move(before);
      return false;
    }
    settleProgress(*server, player());
    return true;
  }

  // Isles and difficulties, in the order in which players should complete them.
  static constexpr std::pair<int, const char*> legs[] = {
      {1, "story"}, {2, "story"},  {1, "hard"},   {3, "story"}, {2, "hard"},
      {3, "hard"},  {1, "heroic"}, {2, "heroic"}, {3, "heroic"}};
  // Returns all battles of the campaign, in this order.
  std::vector<Stop> road() {
    std::vector<Stop> stops;
    for (const auto& [zone, type] : legs) {
      const pugi::xml_node record = findRecord(*server, "ZoneBook.xml", "zones", zone);
      const pugi::xml_node file = server->data.root(record.attribute("xml").value());
      const pugi::xml_node nodes =
          file.child("zone").find_child_by_attribute("type", type).child("nodes");
      for (const pugi::xml_node& node : nodes) stops.push_back({zone, difficultyOf(type), node});
    }
    return stops;
  }

  static int difficultyOf(std::string_view type) {
    if (type == "story") return STORY;
    return type == "hard" ? HARD : HEROIC;
  }

  // Collects all rewards, and spends the diamonds and badges.
  void collect() {
    handOutJobs(*server, player());
    // Go through copies of the lists, because the requests change them.
    for (const Json& job : Json(state().at(CHARACTER_JOBS_ACTIVE))) {
      const int goal = findJob(*server, job.at(JOB_ID)).attribute("count").as_int();
      if (job.at(JOB_PROGRESS) >= goal) ask(JobDALC::GET_LOOT, {{JOB_ID, job.at(JOB_ID)}});
    }
    for (const Json& line : Json(state().at(QUESTLINE_QUESTLINES)))
      if (line.at(QUESTLINE_ISLOOTED) == false) ask(JobDALC::GET_QUESTLINE_LOOT, line);

    if (findEntry(state().at(CHARACTER_JOBS_ACTIVE), JOB_ID, SUMMON_QUEST))
      ask(CharacterDALC::TUTORIAL_GET_RAVADAZO);
    ask(CharacterDALC::CLAIM_STAR_REWARDS);
    while (ask(BundleDALC::BUY_ITEM, {{BUNDLE_ID, GOLDEN_CHEST}, {ITEM_QTY, 1}})) {
    }  // until the diamonds are used up

    for (const Json& item : Json(state().at(CHARACTER_INVENTORY_ITEMS))) {
      if (item.at(ITEM_TYPE) != SHARD) continue;
      const Json& petID = item.at(ITEM_ID);  // badges have the id of their pet
      const bool isOwned = findEntry(state().at(CHARACTER_PETS), PET_ID, petID);
      if (!isOwned) ask(PetDALC::SUMMON, {{PET_ID, petID}});
    }
  }

  // Returns the power that the pet would have with this much more experience, and after every
  // fusion that the player has badges for.
  int potentialPowerOf(Json pet, int experience) {
    const pugi::xml_node definition = definitionOf(pet);
    const pugi::xml_node fusions = definition.child("fusions");
    int fusion = pet.at(PET_FUSION);
    int badges = countOf(player(), SHARD, pet.at(PET_ID));
    while (withId(fusions, fusion + 1)) {
      badges -= gradeOf(*server, definition, fusion + 1).attribute("shards").as_int();
      if (badges < 0) break;
      ++fusion;
    }

    const int roughLevel = std::cbrt((pet.at(PET_EXP).get<int>() + experience) / 1.3);
    pet[PET_LEVEL] = std::min(roughLevel, withId(fusions, fusion).attribute("maxLevel").as_int());
    return powerOf(statsOf(*server, pet, nullptr));
  }

  // Returns how useful the pet would be in a battle.
  virtual double worthOf(const Json& pet, const Stop& stop) {
    const int soon = state().at(CHARACTER_EXP).get<int>() + stop.node.attribute("exp").as_int() / 2;
    return potentialPowerOf(pet, soon);
  }

  std::vector<int> chooseTeam(const Stop& stop) {
    std::multimap<double, Json, std::greater<>> ranking;
    for (const Json& pet : state().at(CHARACTER_PETS)) ranking.emplace(worthOf(pet, stop), pet);

    std::vector<int> uids;
    std::vector<Fighter> team;
    for (const auto& [promise, pet] : ranking) {
      if (std::ssize(uids) == variable(*server, "petTeamSize")) break;
      team.push_back({pet, {}, definitionOf(pet).attribute("type").value(), {}});
      if (mayFight(*server, team, stop.battle()))
        uids.push_back(pet.at(PET_UID));
      else
        team.pop_back();
    }
    ask(PetDALC::SAVE_TEAM, {{TEAM_ID, 0}, {TEAM_PET_UIDS, uids}});
    return uids;
  }

  Json& pet(int uid) { return *findEntry(state().at(CHARACTER_PETS), PET_UID, uid); }

  // Fills the pet's empty equipment slots.
  void equip(int uid) {
    const auto fitting = XMLReader::texts(definitionOf(pet(uid)), "equipmentSubtypes");
    for (const Json& piece : Json(state().at(CHARACTER_EQUIPMENT))) {
      const pugi::xml_node kind =
          findRecord(*server, "EquipmentBook.xml", "items", piece.at(EQUIPMENT_ID));
      const std::size_t slot = EquipmentRef::getType(kind.attribute("type").value());
      const Json& worn = pet(uid).at(PET_EQUIPMENT_UIDS);
      const bool fits = std::ranges::count(fitting, kind.attribute("subtype").value()) > 0;
      const bool slotIsEmpty = slot >= worn.size() || worn[slot] == 0;
      if (fits && slotIsEmpty)
        ask(PetDALC::SET_EQUIPMENT_SLOT,
            {{PET_UID, uid}, {EQUIPMENT_SLOT, slot}, {EQUIPMENT_UID, piece.at(EQUIPMENT_UID)}});
    }
  }

  // Gives the pet experience. Returns false if it can't gain any more.
  bool teach(int uid, int experience) {
    const Json before = state().at(CHARACTER_EXP);
    ask(PetDALC::USE_EXP, {{CHARACTER_PETS, {{{PET_UID, uid}, {PET_EXP, experience}}}}});
    return state().at(CHARACTER_EXP) != before;
  }

  // Hands out the saved experience in portions, each to the least experienced pet that can use it.
  void feed(std::vector<int> team) {
    const int portion = std::max(state().at(CHARACTER_EXP).get<int>() / 4, 100);
    while (!team.empty() && state().at(CHARACTER_EXP) >= portion) {
      const auto hungriest =
          std::ranges::min_element(team, {}, [&](int uid) { return pet(uid).at(PET_EXP); });
      if (!teach(*hungriest, portion)) team.erase(hungriest);
    }
  }

  void prepareFor(const Stop& stop) {
    collect();
    const std::vector<int> team = chooseTeam(stop);
    for (int uid : team) {
      ask(PetDALC::SHARD_FUSE, {{PET_UID, uid}});
      ask(PetDALC::TRAIN, {{PET_UID, uid}});
      equip(uid);
    }
    feed(team);
  }

  // Waits until the energy is restored.
  void rest() {
    ++rests;
    tellServer("clock +" + std::to_string(8 * 3600));
    ask(CharacterDALC::DAILY_REWARD);
  }

  // Shares a battle's experience among the team, as the victory window does.
  void share(int experience) {
    auto team = state().at(CHARACTER_TEAMS).at(0).at(TEAM_PET_UIDS).get<std::vector<int>>();
    std::erase(team, 0);
    for (int uid : team) teach(uid, experience / std::ssize(team));
  }

  // Fights a battle. Returns the number of moves until the victory, or 0 after a defeat.
  int fight(const Stop& stop) {
    const int cost = stop.node.attribute("energy").as_int();
    if (refill(*server, player(), ENERGY).at(CHARACTER_ENERGY) < cost) rest();

    const Json before = state().at(CHARACTER_BPS);  // a victory adds battle points
    if (!ask(GameDALC::NODE_BATTLE,
             {{ZONE_ID, stop.zone}, {ZONE_DIFFICULTY, stop.difficulty}, {ZONE_NODE_ID, stop.id()}}))
      return 0;
    const auto won = [&] { return state().at(CHARACTER_BPS) != before; };
    const Ref<GameRoom> room = session().room;
    constexpr int maxMoves = 200;
    int moves = 0;
    while (!won() && moves < maxMoves) {
      room->play(session(), ServerObject().setInteger(ACTION_TYPE, BattleAction::AUTO_PLAY));
      ++moves;
    }
    session().leaveRoom();

    if (won()) share(stop.node.attribute("exp").as_int());
    settleProgress(*server, player());
    Loop::step(0);  // receives the messages of the battle, which nobody reads
    client->messages.clear();
    return won() ? moves : 0;
  }

  // True if the battle can be repeated at any time and with any team.
  static bool isFreeToRepeat(const Stop& stop) {
    return !stop.battle().attribute("health") && !stop.battle().child("restrictions");
  }

  // Gains experience in two battles at a place where the team has won before.
  void trainAt(const Stop& familiar) {
    if (!fight(familiar)) chooseTeam(familiar);
    fight(familiar);
  }

  struct Outcome {
    int moves = 0;  // moves until the victory, or 0 if the last attempt was lost, too
    int defeats = 0;
  };

  // Repeats the battle until the player wins, and trains after each defeat.
  Outcome fightUntilWon(const Stop& stop, const Stop& familiar, int maxDefeats) {
    Outcome outcome;
    outcome.moves = fight(stop);
    while (outcome.moves == 0 && outcome.defeats < maxDefeats) {
      ++outcome.defeats;
      trainAt(familiar);
      prepareFor(stop);
      outcome.moves = fight(stop);
    }
    return outcome;
  }

  // True if the quest belongs to the story and needs neither other players nor other isles.
  bool isQuest(const Json& active) {
    const pugi::xml_node job = findJob(*server, active.at(JOB_ID));
    const std::string target = job.attribute("target").value();
    const int zone = job.attribute("zoneID").as_int();
    return job.child("lore") && target != "pvp" && !target.ends_with("guild") &&
           (zone == 0 || std::ranges::count(legs, zone, &std::pair<int, const char*>::first));
  }

  // Repeats earlier battles that active quests ask for.
  void catchUpOnQuests(std::span<const Stop> passed) {
    for (const Json& active : Json(state().at(CHARACTER_JOBS_ACTIVE))) {
      const pugi::xml_node job = findJob(*server, active.at(JOB_ID));
      const int zone = job.attribute("zoneID").as_int();
      const int node = job.attribute("nodeID").as_int();
      const auto place = std::ranges::find_if(
          passed, [&](const Stop& stop) { return stop.zone == zone && stop.id() == node; });

      const bool wasPassed = place != passed.end();
      if (wasPassed && active.at(JOB_PROGRESS) == 0 && isQuest(active)) fight(*place);
    }
  }

  Ref<Client> client = make<Client>(*server);
  int rests = 0;
};
