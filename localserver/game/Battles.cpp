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

Fighter fighterOf(const Server& server, Json pet, const Player* owner) {
  const pugi::xml_node definition = findPet(server, pet.at(PET_ID));
  Fighter fighter{{}, statsOf(server, pet, owner), definition.attribute("type").value(), {}};
  // Use the skills in the current data file, because the pet's record may contain older ones.
  if (owner) pet[PET_SKILL_SLOTS] = petRecord(server, pet.at(PET_ID)).at(PET_SKILL_SLOTS);
  for (int id : std::exchange(pet.at(PET_SKILL_SLOTS), Json::array())) {
    const pugi::xml_node skill = withId(definition.child("skills"), id);
    const bool learnt = !owner || (skill.attribute("levelReq").as_int() <= pet.at(PET_LEVEL) &&
                                   skill.attribute("trainingReq").as_int() <= pet.at(PET_TRAINING));
    if (!skill || !learnt) continue;
    fighter.skills[id] = skill.attribute("link").value();
    pet[PET_SKILL_SLOTS].push_back(id);
  }
  fighter.record = std::move(pet);
  return fighter;
}

bool obeys(const Server& server, const std::vector<Fighter>& team, const pugi::xml_node& rule) {
  const std::string type = rule.attribute("type").value(), value = rule.attribute("value").value();
  const auto within = [&](std::ptrdiff_t amount) {
    return amount >= rule.attribute("minAmount").as_int(INT_MIN) &&
           amount <= rule.attribute("maxAmount").as_int(INT_MAX);
  };
  if (type.starts_with("pettype") && combatRules(server).element(value) < 0) return true;
  const auto ofElement = std::ranges::count(team, value, &Fighter::element);
  if (type == "petcount" || type == "teamsize") return within(std::ssize(team));
  if (type == "pettypelimit") return within(ofElement);
  if (type == "pettypeforce") return ofElement == std::ssize(team) && within(ofElement);
  if (type == "petlevel")
    return std::ranges::all_of(team, [&](const Fighter& pet) {
      return (!value.empty() && pet.element != value) ||
             within(pet.record.at(PET_LEVEL).get<int>());
    });
  if (type == "petrarity")
    return within(std::ranges::count_if(team, [&](const Fighter& pet) {
      return findPet(server, pet.record.at(PET_ID)).attribute("rarity").value() == value;
    }));
  return true;  // other restrictions only affect the fight itself
}

// Returns the bonus of the player's active potions, such as 0.5 for 50% more.
double boostOf(const Server& server, const Player& player, const char* kind) {
  double sum = 0;
  for (const Json& boost : runningBoosts(player)) {
    sum += withId(server.data.root("TimedModifierBook.xml"), boost.at(ITEM_ID))
               .child("modifiers")
               .find_child_by_attribute("type", kind)
               .attribute("value")
               .as_double();
  }
  return sum;
}

}  // namespace

unsigned nextSeed(Player& player) {
  const unsigned count = player.state().value("_seeds", 0u) + 1;
  player.state()["_seeds"] = count;
  return count * 1000 + player.id;
}

CombatRules combatRules(const Server& server) {
  return {server.data.root("SkillBook.xml"), server.data.root("PetTypeBook.xml")};
}

std::vector<Fighter> fightersOf(const Server& server, const Player& owner,
                                const std::vector<int>& uids) {
  std::vector<Fighter> fighters;
  for (int uid : uids)
    for (const Json& pet : owner.state().at(CHARACTER_PETS))
      if (pet.at(PET_UID) == uid && findPet(server, pet.at(PET_ID)))
        fighters.push_back(fighterOf(server, pet, &owner));
  if (fighters.empty()) throw Refusal{ErrorCode::NOT_ENOUGH_TEAM_PETS};
  return fighters;
}

std::vector<Fighter> fightersOf(const Server& server, const Player& owner, int team) {
  for (const Json& saved : owner.state().at(CHARACTER_TEAMS))
    if (saved.at(TEAM_ID) == team)
      return fightersOf(server, owner, saved.at(TEAM_PET_UIDS).get<std::vector<int>>());
  throw Refusal{ErrorCode::NOT_ENOUGH_TEAM_PETS};
}

Waves inTeams(const Server& server, const std::vector<Fighter>& pets) {
  Waves teams;
  for (const Fighter& pet : pets) {
    if (teams.empty() || std::ssize(teams.back()) >= variable(server, "petTeamSize"))
      teams.emplace_back();
    teams.back().push_back(pet);
  }
  return teams;
}

bool mayFight(const Server& server, const std::vector<Fighter>& team,
              const pugi::xml_node& battle) {
  const auto rules = battle.child("restrictions").children("restriction");
  return std::all_of(rules.begin(), rules.end(),
                     [&](const pugi::xml_node& rule) { return obeys(server, team, rule); });
}

Fighter strayFighter(const Server& server, Json pet, const pugi::xml_node& element) {
  pet[PET_SKILL_SLOTS] = XMLReader::integers(element, "skillSlots");
  return fighterOf(server, pet, nullptr);
}

Waves enemiesOf(const Server& server, const pugi::xml_node& battle) {
  std::map<int, std::vector<Fighter>> byNumber;
  for (const pugi::xml_node& enemy : battle.child("pets").children("pet")) {
    if (!findPet(server, enemy.attribute("id").as_int())) continue;
    Json pet = petRecord(server, enemy.attribute("id").as_int());
    pet[PET_LEVEL] = battle.attribute("level").as_int(1);
    Fighter fighter = strayFighter(server, pet, enemy);
    int& health = fighter.stats[HEALTH];
    health = std::max(1, health * battle.attribute("vigor").as_int(100) / 100);
    byNumber[enemy.attribute("wave").as_int(1)].push_back(std::move(fighter));
  }
  Waves waves;
  for (auto& [number, wave] : byNumber) waves.push_back(std::move(wave));
  return waves;
}

Json giveSpoils(const Server& server, Player& player, const std::string& tables, int draws,
                int experience) {
  int gold = 0;
  std::vector<Item> loot, pool;
  for (const std::string& link : XMLReader::split(tables)) {
    const pugi::xml_node table =
        server.data.root("LootBook.xml").find_child_by_attribute("link", link.c_str());
    for (const pugi::xml_node& element : table.child("loot").children("item")) {
      const Item item(element);
      if (item.type == CURRENCY && item.id == GOLD)
        gold += item.count;
      else if (isKnown(server, item))
        (item.type == CURRENCY ? loot : pool).push_back(item);
    }
  }
  std::mt19937 random(nextSeed(player));
  for (int i = 0; i < draws && !pool.empty(); ++i) loot.push_back(pool[random() % pool.size()]);

  Json results = {{ITEM_LIST, giveRewards(server, player, loot)}};
  const auto grant = [&](std::string_view key, int currency, double amount) {
    results[key] = std::lround(amount);
    give(server, player, Item(CURRENCY, currency, results[key]));
  };
  grant(BATTLE_GOLD, GOLD,
        gold * (1 + boostOf(server, player, "goldmult") + vipBonus(server, player, "gold")));
  grant(BATTLE_EXP, EXPERIENCE,
        experience * (1 + boostOf(server, player, "expmult") + vipBonus(server, player, "exp")));
  grant(BATTLE_BPS, BATTLE_POINTS, experience);
  return results;
}

}  // namespace localserver
