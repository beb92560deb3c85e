#include "model/battle/BattleRestriction.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "model/arena/ArenaPlayerInfo.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTypeBook.h"
#include "model/rarity/RarityBook.h"
#include "plugins/ServerPlugin.h"

using namespace XMLReader;

namespace {

// Names in the data files, in the order of the enum.
constexpr std::string_view types[] = {
    "pettypelimit",   "pettypeforce",    "petcount",         "petlevel",
    "petduplicates",  "petdeath",        "teamsize",         "healingreceived",
    "damagereceived", "skillrepeat",     "skilltype",        "petmodify",
    "pettypemodify",  "petraritymodify", "actiontypemodify", "petrarity"};

// Returns nothing and warns staff if the type or the element of the rule is unknown.
std::optional<BattleRestriction> readRule(const pugi::xml_node& rule) {
  const std::string word = lowerCase(text(rule, "type"));
  const int type = indexOfWord(types, word);
  if (type < 0) {
    warnStaff("Unrecognized restriction type '" + word + "'");
    return std::nullopt;
  }

  const int minAmount = integer(rule, "minAmount", std::numeric_limits<int>::min());
  const int maxAmount = integer(rule, "maxAmount", std::numeric_limits<int>::max());
  const std::string value = text(rule, "value");
  const bool needsElement = type == BattleRestriction::TYPE_PET_TYPE_LIMIT ||
                            type == BattleRestriction::TYPE_PET_TYPE_FORCE;
  if (needsElement && !PetTypeBook::getTypeRef(value)) {
    warnStaff("Restriction '" + word + "' has the unknown element '" + value + "'");
    return std::nullopt;
  }

  return BattleRestriction{type, minAmount, maxAmount, value};
}

// Returns the number of pets in the team with this element.
int countElement(const PetList& team, const Record<PetTypeRef>& element) {
  return std::ranges::count_if(
      team, [&](const Ref<PetData>& pet) { return pet->petRef()->petTypeRef() == element; });
}

int countRarity(const PetList& team, const Record<RarityRef>& rarity) {
  return std::ranges::count_if(
      team, [&](const Ref<PetData>& pet) { return pet->petRef()->rarityRef() == rarity; });
}

// True if the pet's level is allowed. Only pets of the rule's element have to meet this rule, or
// all pets if it has none.
bool allowsLevel(const BattleRestriction& rule, const PetData& pet) {
  const Record<PetTypeRef>& element = pet.petRef()->petTypeRef();
  const bool concernsPet = rule.value.empty() || (element && element->link() == rule.value);
  return !concernsPet || (pet.level() >= rule.minAmount && pet.level() <= rule.maxAmount);
}

// True if the team has fewer pets than the rule allows.
bool hasRoom(const BattleRestriction& rule, const PetList& team) {
  return std::ssize(team) < rule.maxAmount;
}

// True if the rule allows the pet to join the team.
bool allows(const BattleRestriction& rule, const PetData& pet, const PetList& team) {
  const Record<PetTypeRef>& element = pet.petRef()->petTypeRef();
  switch (rule.type) {
    case BattleRestriction::TYPE_PET_TYPE_LIMIT: {
      const Record<PetTypeRef> limited = PetTypeBook::getTypeRef(rule.value);
      return element != limited || countElement(team, limited) < rule.maxAmount;
    }
    case BattleRestriction::TYPE_PET_TYPE_FORCE:
      return element == PetTypeBook::getTypeRef(rule.value) && hasRoom(rule, team);
    case BattleRestriction::TYPE_PET_COUNT:
    case BattleRestriction::TYPE_TEAM_SIZE:
      return hasRoom(rule, team);
    case BattleRestriction::TYPE_PET_LEVEL:
      return allowsLevel(rule, pet);
    case BattleRestriction::TYPE_PET_RARITY:
      return countRarity(team, RarityBook::lookup(rule.value)) < rule.maxAmount;
    default:
      return true;  // the other rules concern the battle, not the team
  }
}

}  // namespace

std::vector<BattleRestriction> BattleRestriction::parseXML(const pugi::xml_node& battle) {
  std::vector<BattleRestriction> rules;
  for (const pugi::xml_node& element : elements(battle, "restrictions", "restriction"))
    if (const std::optional<BattleRestriction> rule = readRule(element)) rules.push_back(*rule);
  return rules;
}

bool BattleRestriction::meetsRestrictionsSingle(const std::vector<BattleRestriction>& restrictions,
                                                const PetData* pet, const Pets& team) {
  return pet && std::ranges::all_of(restrictions, [&](const BattleRestriction& rule) {
           return allows(rule, *pet, team);
         });
}

bool BattleRestriction::meetsCooldownRestriction(const Pets& team, const ArenaPlayerInfo* arena) {
  const double now = ServerPlugin::getDate() / 1000;
  return !arena || std::ranges::none_of(team, [=](const Ref<PetData>& pet) {
    return arena->getCooldownEndTime(pet->uid()) > now;
  });
}
