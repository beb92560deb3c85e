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

// Returns a pet that has been fused, trained and ranked up as far as is usual at this level.
Json grownPet(const Server& server, int id, int uid, int level) {
  Json pet = petRecord(server, id);
  pet.update({{PET_UID, uid},
              {PET_LEVEL, level},
              {PET_EXP, PetRef::getExpFromLevel(level)},
              {PET_RANK, std::min(level / 12, 5)},
              {PET_TRAINING, std::min(level / 15, 3)}});

  // Choose the first fusion that allows this level, or the last one.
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

// Returns a gem of this grade for each socket of a piece of equipment.
Json gemsFor(const Server& server, const pugi::xml_node& piece, const std::string& grade) {
  Json gems = Json::array();
  for (const std::string& socket : XMLReader::texts(piece, "slots")) {
    const auto fits = [&](const pugi::xml_node& gem) {
      return gem.attribute("subtypes").value() == socket;
    };
    const pugi::xml_node gem = itemOfGrade(server, "GemBook.xml", grade, fits);
    if (gem) gems.push_back(gem.attribute("id").as_int());
  }
  return gems;
}

// The grades of a resident's equipment and gems.
struct Gear {
  std::string equipmentGrade, gemGrade;
};

// Fills the pet's slots with new pieces of equipment, and their sockets with gems. Adds the pieces
// to the resident's `equipment`.
void dress(const Server& server, Json& pet, Json& equipment, const Gear& gear) {
  const auto subtypes = XMLReader::texts(findPet(server, pet.at(PET_ID)), "equipmentSubtypes");
  Json worn = Json::array();
  for (int slot = 0; slot < EquipmentRef::typeSize; ++slot) {
    const auto fits = [&](const pugi::xml_node& piece) {
      return EquipmentRef::getType(piece.attribute("type").value()) == slot &&
             std::ranges::count(subtypes, piece.attribute("subtype").value());
    };
    const pugi::xml_node piece =
        itemOfGrade(server, "EquipmentBook.xml", gear.equipmentGrade, fits);
    if (!piece) {
      worn.push_back(0);  // leaves the slot empty
      continue;
    }

    const int uid = std::ssize(equipment) + 1;
    worn.push_back(uid);
    equipment.push_back({{EQUIPMENT_UID, uid},
                         {EQUIPMENT_ID, piece.attribute("id").as_int()},
                         {EQUIPMENT_QUALITY, XMLReader::integer(piece, "maxQuality", 100)},
                         {EQUIPMENT_GEMS, gemsFor(server, piece, gear.gemGrade)}});
  }
  pet[PET_EQUIPMENT_UIDS] = worn;
}

// Returns the veteran's zones, as far as a resident whose pets have this level has completed them.
Json zonesAt(int petLevel, const Json& veteran) {
  Json zones = veteran.at(CHARACTER_ZONES);
  const std::size_t count = std::min<std::size_t>(1 + petLevel / 7, zones.size());
  zones.erase(zones.begin() + count, zones.end());
  return zones;
}

// Adds underscores to a name until no player has it.
std::string unusedName(Server& server, std::string name) {
  while (server.accounts.withName(name)) name += '_';
  return name;
}

// A resident's pets, and the equipment that they wear.
struct Team {
  Json pets = Json::array(), uids = Json::array(), equipment = Json::array();
};

// Creates the pets of a new resident. `resident` is an entry of residents.json.
Team teamOf(const Server& server, const Json& resident) {
  std::optional<Gear> gear;
  if (resident.contains("gear")) gear = Gear{resident.at("gear").at(0), resident.at("gear").at(1)};

  Team team;
  for (int id : resident.at("team")) {
    if (!findPet(server, id))
      throw std::runtime_error("residents.json names pet " + std::to_string(id) +
                               ", which isn't in PetBook.xml");
    const int uid = std::ssize(team.uids) + 1;
    team.uids.push_back(uid);
    team.pets.push_back(grownPet(server, id, uid, resident.at("petLevel")));
    if (gear) dress(server, team.pets.back(), team.equipment, *gear);
  }
  return team;
}

// Returns the veteran's saved teams, but with the resident's pets in all of them.
Json savedTeams(const Json& veteran, const Json& petUids) {
  Json teams = veteran.at(CHARACTER_TEAMS);
  for (Json& team : teams) team[TEAM_PET_UIDS] = petUids;
  return teams;
}

// Returns the state of a new resident. `resident` is the entry at the index `place` of
// residents.json. Zones, teams and the finished tutorial are copied from the veteran's account.
Json stateOf(Server& server, const Json& resident, int place, const Json& veteran) {
  const int level = resident.at("level"), petLevel = resident.at("petLevel");
  const Team team = teamOf(server, resident);
  return {{RESIDENT, place},
          {CHARACTER_NAME, unusedName(server, resident.at("name"))},
          {CHARACTER_LEVEL, level},
          {CHARACTER_GOLD, 20'000 * level},
          {CHARACTER_PETS, team.pets},
          {CHARACTER_TEAMS, savedTeams(veteran, team.uids)},
          {CHARACTER_EQUIPMENT, team.equipment},
          {CHARACTER_ZONES, zonesAt(petLevel, veteran)},
          {TUTORIAL_ALL_RAILS, veteran.at(TUTORIAL_ALL_RAILS)}};
}

void takeTurns(Server& server, const Habit& habit, const std::vector<Player*>& turnTakers) {
  for (Player* resident : turnTakers) server.change([&] { habit.turn(server, *resident); });
}

// residents on|off: switches all habits on or off
// residents HABIT [PLAYER]: runs a habit once
void controlResidents(Server& server, std::istream& words) {
  const auto word = readWord<std::string>(words);
  if (word == "on" || word == "off") {
    server.residentsAwake = word == "on";
    return;
  }

  const auto habit = std::ranges::find(Habits::all(), word, &Habit::name);
  if (habit == Habits::all().end()) throw std::runtime_error("there is no such habit");
  const bool namesPlayer = !(words >> std::ws).eof();
  if (namesPlayer)
    takeTurns(server, *habit, {&readPlayer(server, words)});
  else
    takeTurns(server, *habit, residents(server));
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
  const auto gap = saying.find('%');
  if (gap != std::string::npos) saying.replace(gap, 1, name);
  return saying;
}

void sayToGuild(Server& server, Player& member, const std::string& text) {
  actAs(server, member, ServerPlugin::CHAT_DALC, ChatDALC::GUILD_MESSAGE, {{CHAT_MESSAGE, text}});
}

bool feelsLikeIt(const Server& server, int oneIn) {
  static std::mt19937 dice(static_cast<unsigned>(Loop::wallClock() / 1000));
  if (!server.residentsAwake) return true;
  return dice() % oneIn == 0;
}

// Updates the residents that exist.
static void refreshResidents(Server& server) {
  Shelf& residentIds = server.accounts.shelf(SHELF);
  for (auto& [id, player] : server.accounts.players) {
    if (!isResident(player)) continue;
    // Residents never log in, but their profiles show when they last did.
    player.state()[CHARACTER_LAST_LOGIN] = dateText(Loop::wallClock());
    // If the server was stopped right after it had created a resident, their id isn't stored yet.
    // Without it, addResidents() would create them a second time.
    residentIds.edit(player.saved().at(RESIDENT)) = id;
  }
}

// Creates the resident who is described by the entry at the index `place` of residents.json.
static void addResident(Server& server, const Json& plan, int place, const Json& veteran) {
  const auto makeState = [&](int id) {
    return newPlayer(server, id, stateOf(server, plan, place, veteran));
  };
  Player& resident = server.accounts.createWithoutLogin(makeState);
  server.accounts.shelf(SHELF).edit(place) = resident.id;
  // These pets were created with their levels, so add those to the resident's collection.
  for (const Json& pet : resident.saved().at(CHARACTER_PETS)) keepBest(resident, pet);
}

// Creates the residents that don't exist yet, and updates the others.
void addResidents(Server& server) {
  refreshResidents(server);

  const Json plans = server.readAccountFile("residents.json");
  const Json veteran = server.readAccountFile("veteran.json").at("state");
  for (int place = 0; place < std::ssize(plans); ++place) {
    const bool exists = server.accounts.shelf(SHELF).find(place) != nullptr;
    if (!exists) addResident(server, plans[place], place, veteran);
  }
  server.accounts.save();
}

// The server calls this once a second, so each resident has one turn in every `habit.seconds`.
void followHabits(Server& server) {
  if (!server.residentsAwake) return;
  const auto second = static_cast<std::int64_t>(Loop::now() / 1000);
  for (const Habit& habit : Habits::all()) {
    // Each resident has a turn at a different second, so that they don't all speak at once.
    const auto hasTurn = [&](const Player* resident) {
      return (second + 7 * resident->id) % habit.seconds == 0;
    };
    std::vector<Player*> turnTakers;
    std::ranges::copy_if(residents(server), std::back_inserter(turnTakers), hasTurn);
    takeTurns(server, habit, turnTakers);
  }
}

}  // namespace localserver
