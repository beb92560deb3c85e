#include "localserver/game/Battles.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/PetValues.h"
#include "localserver/game/Record.h"
#include "localserver/game/Shop.h"
#include "model/error/ErrorCode.h"

namespace localserver {

using namespace EsConstants;

namespace {

bool hasLearnt(const Json& pet, const pugi::xml_node& skill) {
  return pet.at(PET_LEVEL) >= skill.attribute("levelReq").as_int() &&
         pet.at(PET_TRAINING) >= skill.attribute("trainingReq").as_int();
}

// Returns the ids of the skills that a stray pet has in its record.
Json skillsOfStray(const Json& pet, const pugi::xml_node& definition) {
  Json usable = Json::array();
  for (int id : pet.at(PET_SKILL_SLOTS))
    if (withId(definition.child("skills"), id)) usable.push_back(id);
  return usable;
}

// Returns the ids of the skills that a player's pet has learnt.
Json skillsLearnt(const Server& server, const Json& pet, const pugi::xml_node& definition) {
  // Don't use the skills in the pet's record, because they may be from an older data file.
  const Json newPet = petRecord(server, pet.at(PET_ID));
  Json learnt = Json::array();
  for (int id : newPet.at(PET_SKILL_SLOTS)) {
    const pugi::xml_node skill = withId(definition.child("skills"), id);
    if (skill && hasLearnt(pet, skill)) learnt.push_back(id);
  }
  return learnt;
}

// Returns the pet as a fighter. `owner` is null for stray pets.
Fighter fighterOf(const Server& server, Json pet, const Player* owner) {
  const pugi::xml_node definition = findPet(server, pet.at(PET_ID));
  const Json usableSkills =
      owner ? skillsLearnt(server, pet, definition) : skillsOfStray(pet, definition);

  Fighter fighter;
  fighter.stats = statsOf(server, pet, owner);
  fighter.element = definition.attribute("type").value();
  for (int id : usableSkills)
    fighter.skills[id] = withId(definition.child("skills"), id).attribute("link").value();

  fighter.record = std::move(pet);
  fighter.record[PET_SKILL_SLOTS] = usableSkills;
  return fighter;
}

// Returns one of the <pets> of a <battle>, at the battle's level.
Fighter enemyFighter(const Server& server, const pugi::xml_node& battle,
                     const pugi::xml_node& enemy) {
  Json pet = petRecord(server, enemy.attribute("id").as_int());
  pet[PET_LEVEL] = battle.attribute("level").as_int(1);

  Fighter fighter = strayFighter(server, pet, enemy);
  const int healthPercent = battle.attribute("vigor").as_int(100);
  fighter.stats[HEALTH] = std::max(1, fighter.stats[HEALTH] * healthPercent / 100);
  return fighter;
}

// True if the number is within the limits of a <restriction>.
bool allows(const pugi::xml_node& rule, std::ptrdiff_t number) {
  return number >= rule.attribute("minAmount").as_int(INT_MIN) &&
         number <= rule.attribute("maxAmount").as_int(INT_MAX);
}

// Checks a rule about the number of pets with an element. "pettypeforce" also forbids all others.
bool obeysElementRule(const Server& server, const std::vector<Fighter>& team,
                      const pugi::xml_node& rule) {
  const std::string element = rule.attribute("value").value();
  // Ignore unknown elements, as clients do.
  if (combatRules(server).element(element) == CombatRules::NO_ELEMENT) return true;

  const auto count = std::ranges::count(team, element, &Fighter::element);
  const bool forbidsOthers = rule.attribute("type").value() == std::string("pettypeforce");
  if (forbidsOthers && count < std::ssize(team)) return false;
  return allows(rule, count);
}

// True if the team meets a <restriction>.
bool obeys(const Server& server, const std::vector<Fighter>& team, const pugi::xml_node& rule) {
  const std::string type = rule.attribute("type").value(), value = rule.attribute("value").value();
  const auto hasAllowedLevel = [&](const Fighter& pet) {
    const bool concerned = value.empty() || pet.element == value;
    return !concerned || allows(rule, pet.record.at(PET_LEVEL).get<int>());
  };
  const auto hasRarity = [&](const Fighter& pet) {
    return findPet(server, pet.record.at(PET_ID)).attribute("rarity").value() == value;
  };

  if (type == "petcount" || type == "teamsize") return allows(rule, std::ssize(team));
  if (type == "petlevel") return std::ranges::all_of(team, hasAllowedLevel);
  if (type == "petrarity") return allows(rule, std::ranges::count_if(team, hasRarity));
  if (type == "pettypelimit" || type == "pettypeforce") return obeysElementRule(server, team, rule);
  return true;  // other restrictions only affect the fight itself
}

// The contents of some tables in LootBook.xml.
struct Loot {
  int gold = 0;
  std::vector<Item> currencies;  // other currencies, which the player always receives
  std::vector<Item> pool;        // items from which a few are drawn
};

// Reads the tables with these names, which are separated by commas. Skips unknown items.
Loot readLoot(const Server& server, const std::string& tables) {
  const pugi::xml_node book = server.data.root("LootBook.xml");
  Loot loot;
  for (const std::string& link : XMLReader::split(tables)) {
    const pugi::xml_node table = book.find_child_by_attribute("link", link.c_str());
    for (const pugi::xml_node& element : table.child("loot").children("item")) {
      const Item item(element);
      if (!isKnown(server, item)) continue;

      if (item.type != CURRENCY)
        loot.pool.push_back(item);
      else if (item.id == GOLD)
        loot.gold += item.count;
      else
        loot.currencies.push_back(item);
    }
  }
  return loot;
}

// Returns the bonus of the player's active potions, such as 0.5 for 50% more.
double boostOf(const Server& server, const Player& player, const char* kind) {
  const pugi::xml_node potions = server.data.root("TimedModifierBook.xml");
  double sum = 0;
  for (const Json& boost : activePotions(player)) {
    const pugi::xml_node modifiers = withId(potions, boost.at(ITEM_ID)).child("modifiers");
    const pugi::xml_node modifier = modifiers.find_child_by_attribute("type", kind);
    sum += modifier.attribute("value").as_double();
  }
  return sum;
}

// Returns a few random items from the pool. The same item can be drawn more than once.
std::vector<Item> drawItems(const std::vector<Item>& pool, int draws, unsigned seed) {
  std::vector<Item> drawn;
  if (pool.empty()) return drawn;

  std::mt19937 random(seed);
  for (int i = 0; i < draws; ++i) drawn.push_back(pool[random() % pool.size()]);
  return drawn;
}

// Gives the player all currencies of the loot except gold, and a few random items. Returns a list
// of what they received.
Json giveItems(const Server& server, Player& player, const Loot& loot, int draws) {
  std::vector<Item> items = loot.currencies;
  for (const Item& item : drawItems(loot.pool, draws, nextSeed(player))) items.push_back(item);
  return giveRewards(server, player, items);
}

// The types of the potions' modifiers and of the VIP bonus that increase an amount.
struct Bonus {
  const char *potions, *vip;
};
constexpr Bonus MORE_GOLD{.potions = "goldmult", .vip = "gold"};
constexpr Bonus MORE_EXPERIENCE{.potions = "expmult", .vip = "exp"};

int increased(int amount, const Bonus& bonus, const Server& server, const Player& player) {
  const double factor =
      1 + boostOf(server, player, bonus.potions) + vipBonus(server, player, bonus.vip);
  return static_cast<int>(std::lround(amount * factor));
}

}  // namespace

unsigned nextSeed(Player& player) {
  const unsigned count = player.state().value("_seeds", 0u) + 1;
  player.state()["_seeds"] = count;
  // The id makes the battles of different players differ. If two seeds are equal by chance, that
  // does no harm.
  return count * 1000 + player.id;
}

CombatRules combatRules(const Server& server) {
  return {server.data.root("SkillBook.xml"), server.data.root("PetTypeBook.xml")};
}

std::vector<Fighter> fightersOf(const Server& server, const Player& owner,
                                const std::vector<int>& uids) {
  std::vector<Fighter> fighters;
  for (int uid : uids) {
    const Json* pet = findEntry(owner.state().at(CHARACTER_PETS), PET_UID, uid);
    const bool exists = pet && findPet(server, pet->at(PET_ID));
    if (exists) fighters.push_back(fighterOf(server, *pet, &owner));
  }
  if (fighters.empty()) throw Refusal{ErrorCode::NOT_ENOUGH_TEAM_PETS};
  return fighters;
}

std::vector<Fighter> fightersOf(const Server& server, const Player& owner, int team) {
  const Json* saved = findEntry(owner.state().at(CHARACTER_TEAMS), TEAM_ID, team);
  if (!saved) throw Refusal{ErrorCode::NOT_ENOUGH_TEAM_PETS};
  return fightersOf(server, owner, saved->at(TEAM_PET_UIDS).get<std::vector<int>>());
}

Waves inTeams(const Server& server, const std::vector<Fighter>& pets) {
  const int teamSize = variable(server, "petTeamSize");
  Waves teams;
  for (const Fighter& pet : pets) {
    const bool needsNewTeam = teams.empty() || std::ssize(teams.back()) >= teamSize;
    if (needsNewTeam) teams.emplace_back();
    teams.back().push_back(pet);
  }
  return teams;
}

bool mayFight(const Server& server, const std::vector<Fighter>& team,
              const pugi::xml_node& battle) {
  for (const pugi::xml_node& rule : battle.child("restrictions").children("restriction"))
    if (!obeys(server, team, rule)) return false;
  return true;
}

Fighter strayFighter(const Server& server, Json pet, const pugi::xml_node& element) {
  pet[PET_SKILL_SLOTS] = XMLReader::integers(element, "skillSlots");
  return fighterOf(server, pet, nullptr);
}

Waves enemiesOf(const Server& server, const pugi::xml_node& battle) {
  std::map<int, std::vector<Fighter>> byNumber;  // the waves in the order in which they fight
  for (const pugi::xml_node& enemy : battle.child("pets").children("pet")) {
    const bool exists = !findPet(server, enemy.attribute("id").as_int()).empty();
    if (!exists) continue;
    const int wave = enemy.attribute("wave").as_int(1);
    byNumber[wave].push_back(enemyFighter(server, battle, enemy));
  }

  Waves waves;
  for (auto& [number, wave] : byNumber) waves.push_back(std::move(wave));
  return waves;
}

Json giveSpoils(const Server& server, Player& player, const Spoils& spoils) {
  const Loot loot = readLoot(server, spoils.tables);
  const Json received = giveItems(server, player, loot, spoils.draws);

  const int gold = increased(loot.gold, MORE_GOLD, server, player);
  const int experience = increased(spoils.experience, MORE_EXPERIENCE, server, player);
  const int battlePoints = spoils.experience;  // the same number, but without bonuses
  give(server, player, {CURRENCY, GOLD, gold});
  give(server, player, {CURRENCY, EXPERIENCE, experience});
  give(server, player, {CURRENCY, BATTLE_POINTS, battlePoints});
  return {{ITEM_LIST, received},
          {BATTLE_GOLD, gold},
          {BATTLE_EXP, experience},
          {BATTLE_BPS, battlePoints}};
}

}  // namespace localserver
