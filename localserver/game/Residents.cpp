#include "localserver/game/Residents.h"

#include <random>

#include "dalcs/ChatDALC.h"
#include "es/EsConstants.h"
#include "localserver/Switches.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Record.h"
#include "model/equipment/EquipmentBook.h"
#include "model/pet/PetRef.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr const char* RESIDENT = "_resident";  // key for the index in residents.json
constexpr const char* SHELF = "residents";     // shelf with the residents' ids, by index

Json grownPet(const Server& server, int id, int uid, int level) {
  Json pet = petRecord(server, id);
  pet.update({{PET_UID, uid},
              {PET_LEVEL, level},
              {PET_EXP, PetRef::getExpFromLevel(level)},
              {PET_RANK, std::min(level / 12, 5)},
              {PET_TRAINING, std::min(level / 15, 3)}});
  for (const pugi::xml_node& fusion : findPet(server, id).child("fusions")) {
    pet[PET_FUSION] = fusion.attribute("id").as_int();
    if (fusion.attribute("maxLevel").as_int() >= level) break;
  }
  return pet;
}

// Returns the first item of this grade for which `fits` returns true, or an empty node.
pugi::xml_node itemOfGrade(const Server& server, const char* book, const std::string& grade,
                           auto fits) {
  return server.data.root(book).child("items").find_child([&](const pugi::xml_node& item) {
    return item.attribute("rarity").value() == grade && fits(item);
  });
}

// Fills the pet's slots with equipment, and the sockets with gems.
void dress(const Server& server, Json& pet, Json& equipment, const Json& gear) {
  const auto kinds = XMLReader::texts(findPet(server, pet.at(PET_ID)), "equipmentSubtypes");
  Json& worn = pet[PET_EQUIPMENT_UIDS] = Json::array();
  for (int slot = 0; slot < EquipmentRef::typeSize; ++slot) {
    const auto piece = itemOfGrade(server, "EquipmentBook.xml", gear.at(0), [&](auto& item) {
      return EquipmentRef::getType(item.attribute("type").value()) == slot &&
             std::ranges::count(kinds, item.attribute("subtype").value());
    });
    worn.push_back(piece ? equipment.size() + 1 : 0);
    if (!piece) continue;
    Json gems = Json::array();
    for (const std::string& socket : XMLReader::texts(piece, "slots")) {
      const auto gem = itemOfGrade(server, "GemBook.xml", gear.at(1), [&](auto& item) {
        return item.attribute("subtypes").value() == socket;
      });
      if (gem) gems.push_back(gem.attribute("id").as_int());
    }
    equipment.push_back({{EQUIPMENT_UID, worn.back()},
                         {EQUIPMENT_ID, piece.attribute("id").as_int()},
                         {EQUIPMENT_QUALITY, XMLReader::integer(piece, "maxQuality", 100)},
                         {EQUIPMENT_GEMS, gems}});
  }
}

Json stateOf(Server& server, const Json& resident, int place, const Json& veteran) {
  const int level = resident.at("level"), petLevel = resident.at("petLevel");
  Json pets = Json::array(), uids = Json::array(), teams = Json::array(), equipment = Json::array();
  for (int id : resident.at("team")) {
    if (!findPet(server, id))
      throw std::runtime_error("residents.json names pet " + std::to_string(id) +
                               ", which isn't in PetBook.xml");
    uids.push_back(uids.size() + 1);
    pets.push_back(grownPet(server, id, uids.back(), petLevel));
    if (resident.contains("gear")) dress(server, pets.back(), equipment, resident.at("gear"));
  }
  for (Json team : veteran.at(CHARACTER_TEAMS)) {
    team[TEAM_PET_UIDS] = uids;
    teams.push_back(team);
  }
  Json zones = veteran.at(CHARACTER_ZONES);
  zones.erase(zones.begin() + std::min<std::size_t>(1 + petLevel / 7, zones.size()), zones.end());

  std::string name = resident.at("name");
  while (server.accounts.withName(name)) name += '_';  // the name may already be taken by a player
  return {{RESIDENT, place},
          {CHARACTER_NAME, name},
          {CHARACTER_LEVEL, level},
          {CHARACTER_GOLD, 20'000 * level},
          {CHARACTER_PETS, pets},
          {CHARACTER_TEAMS, teams},
          {CHARACTER_EQUIPMENT, equipment},
          {CHARACTER_ZONES, zones},
          {TUTORIAL_ALL_RAILS, veteran.at(TUTORIAL_ALL_RAILS)}};
}

void takeTurns(Server& server, const Habit& habit, const std::vector<Player*>& who) {
  for (Player* resident : who) server.change([&] { habit.turn(server, *resident); });
}

// residents on|off: switches all habits on or off
// residents HABIT [PLAYER]: runs a habit once
void controlResidents(Server& server, std::istream& words) {
  const auto word = readWord<std::string>(words);
  if (word == "on" || word == "off") return void(server.residentsAwake = word == "on");
  const auto habit = std::ranges::find(Habits::all(), word, &Habit::name);
  if (habit == Habits::all().end()) throw std::runtime_error("there is no such habit");
  const bool all = (words >> std::ws).eof();
  takeTurns(server, *habit, all ? residents(server) : std::vector{&readPlayer(server, words)});
}

const Switches switches{{"residents", controlResidents}};

}  // namespace

bool isResident(const Player& player) { return player.state().contains(RESIDENT); }

std::vector<Player*> residents(Server& server) {
  std::vector<Player*> all;
  for (const auto& [place, id] : server.accounts.shelf(SHELF).all())
    all.push_back(server.accounts.withId(id));
  return all;
}

std::string nextSaying(Server& server, const char* kind, std::string_view name) {
  const Json sayings = server.readAccountFile("sayings.json").at(kind);
  Json& said = server.accounts.shelf("sayings").edit(kind);
  const std::size_t count = said.value("count", 0);
  said["count"] = count + 1;
  std::string saying = sayings.at(count % sayings.size());
  if (const auto gap = saying.find('%'); gap != saying.npos) saying.replace(gap, 1, name);
  return saying;
}

void sayToGuild(Server& server, Player& member, const std::string& text) {
  actAs(server, member, ServerPlugin::CHAT_DALC, ChatDALC::GUILD_MESSAGE, {{CHAT_MESSAGE, text}});
}

bool feelsLikeIt(const Server& server, int oneIn) {
  static std::mt19937 dice(static_cast<unsigned>(Loop::wallClock() / 1000));
  return !server.residentsAwake || dice() % oneIn == 0;
}

// Creates residents that don't exist yet, and updates the last login time of the others.
void addResidents(Server& server) {
  Shelf& shelf = server.accounts.shelf(SHELF);
  for (auto& [id, player] : server.accounts.players) {
    if (!isResident(player)) continue;
    shelf.edit(player.saved().at(RESIDENT)) = id;
    player.state()[CHARACTER_LAST_LOGIN] = dateText(Loop::wallClock());
  }

  const Json all = server.readAccountFile("residents.json");
  const Json veteran = server.readAccountFile("veteran.json").at("state");
  for (int place = 0; place < std::ssize(all); ++place) {
    if (shelf.find(place)) continue;
    Player& resident = server.accounts.createWithoutLogin(
        [&](int id) { return newPlayer(server, id, stateOf(server, all[place], place, veteran)); });
    for (const Json& pet : resident.saved().at(CHARACTER_PETS)) keepBest(resident, pet);
    shelf.edit(place) = resident.id;
  }
  server.accounts.save();
}

void followHabits(Server& server) {
  if (!server.residentsAwake) return;
  const auto second = static_cast<std::int64_t>(Loop::now() / 1000);
  for (const Habit& habit : Habits::all()) {
    // Each resident has a turn at a different second, so that they don't all speak at once.
    std::vector<Player*> due = residents(server);
    std::erase_if(due, [&](const Player* one) { return (second + 7 * one->id) % habit.seconds; });
    takeTurns(server, habit, due);
  }
}

}  // namespace localserver
