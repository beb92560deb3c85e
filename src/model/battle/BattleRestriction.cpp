#include "model/battle/BattleRestriction.h"

#include <algorithm>
#include <limits>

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

bool allows(const BattleRestriction& rule, const PetData& pet, const PetList& team) {
  const Record<PetTypeRef>& element = pet.petRef()->petTypeRef();
  const bool roomLeft = std::ssize(team) < rule.maxAmount;
  switch (rule.type) {
    case BattleRestriction::TYPE_PET_TYPE_LIMIT: {
      const Record<PetTypeRef> limited = PetTypeBook::getTypeRef(rule.value);
      return element != limited || std::ranges::count(team, limited, [](const auto& other) {
                                     return other->petRef()->petTypeRef();
                                   }) < rule.maxAmount;
    }
    case BattleRestriction::TYPE_PET_TYPE_FORCE:
      return element == PetTypeBook::getTypeRef(rule.value) && roomLeft;
    case BattleRestriction::TYPE_PET_COUNT:
    case BattleRestriction::TYPE_TEAM_SIZE:
      return roomLeft;
    case BattleRestriction::TYPE_PET_LEVEL:
      return (!rule.value.empty() && (!element || element->link() != rule.value)) ||
             (pet.level() >= rule.minAmount && pet.level() <= rule.maxAmount);
    case BattleRestriction::TYPE_PET_RARITY:
      return std::ranges::count(team, RarityBook::lookup(rule.value), [](const auto& other) {
               return other->petRef()->rarityRef();
             }) < rule.maxAmount;
    default:
      return true;
  }
}

}  // namespace

std::vector<BattleRestriction> BattleRestriction::parseXML(const pugi::xml_node& battle) {
  std::vector<BattleRestriction> rules;
  for (const pugi::xml_node& rule : elements(battle, "restrictions", "restriction")) {
    const std::string word = lowerCase(text(rule, "type"));
    const int type = indexOfWord(types, word);
    if (type < 0) {
      warnStaff("Unrecognized restriction type '" + word + "'");
      continue;
    }
    BattleRestriction read{type, integer(rule, "minAmount", std::numeric_limits<int>::min()),
                           integer(rule, "maxAmount", std::numeric_limits<int>::max()),
                           text(rule, "value")};
    const bool needsElement = type <= TYPE_PET_TYPE_FORCE;
    if (needsElement && !PetTypeBook::getTypeRef(read.value))
      warnStaff("Restriction '" + word + "' has the unknown element '" + read.value + "'");
    else
      rules.push_back(std::move(read));
  }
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
