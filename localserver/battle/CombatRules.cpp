/*
 * Turns the skill and element XML into lookup tables that a battle can query by link or element
 * index. The constructor does all the reading: element and effect names come first and become
 * indices, then the damage modifiers, then the skills, whose actions, buffs and triggers are read
 * recursively. Names are matched in lower case, and keywords that aren't understood are collected
 * in unsupportedWords_ while reading goes on with a fallback. Buff ids come from one running
 * counter, so the order in which elements are visited is part of the result. Afterwards, the
 * public methods only look things up.
 */
#include "localserver/battle/CombatRules.h"

#include <algorithm>

#include "model/xml/XMLReader.h"
#include "runtime/core/Text.h"

namespace localserver {

namespace {

// Names in the data file, in the order of the enums.
constexpr const char* targetNames[] = {
    "",          "all",    "self",       "selfteam",        "selfteamothers",
    "enemyteam", "select", "selectteam", "selectteamothers"};
// The position of a name is cast to Action::Kind, so a new kind needs its name at the same place
// here. For example, "shield" is at index 4, the value of SHIELD. The empty first entry keeps
// index 0 for NONE.
constexpr const char* actionNames[] = {"",
                                       "healthchange",
                                       "healthdrain",
                                       "healthtotalperc",
                                       "shield",
                                       "buffremoveall",
                                       "buffremovenegative",
                                       "buffremovepositive",
                                       "manachange",
                                       "manadrain",
                                       "remove"};

constexpr int NOT_FOUND = -1;

int indexOf(const auto& words, const std::string& word) {
  const auto found = std::ranges::find(words, word);
  if (found == std::end(words)) return NOT_FOUND;
  return static_cast<int>(found - std::begin(words));
}

// A missing attribute gives an empty string, as pugixml returns an empty value for it.
std::string readKeyword(const pugi::xml_node& element, const char* name) {
  return lowerCase(element.attribute(name).value());
}

}  // namespace

// The order of these loops matters. Modifiers and skills look up names in elements_, and actions
// look up names in effects_, so both lists must be complete before then. Otherwise the names would
// count as unknown.
CombatRules::CombatRules(const pugi::xml_node& skillBook, const pugi::xml_node& elementBook) {
  for (const pugi::xml_node& type : elementBook.child("types").children("type"))
    elements_.push_back(readKeyword(type, "link"));
  for (const pugi::xml_node& effect : skillBook.child("fx").children("fx"))
    effects_.push_back(readKeyword(effect, "link"));
  for (const pugi::xml_node& modifier : skillBook.child("modifiers").children("modifier"))
    readAdvantage(modifier);
  // If two skills have the same link, the later one replaces the earlier, but the buffs of both
  // have used up ids.
  for (const pugi::xml_node& skill : skillBook.child("skills").children("skill"))
    skills_[readKeyword(skill, "link")] = readSkill(skill);
}

// Returns the index of an attribute's value in `words`. Returns `fallback` if there is no value, or
// if it is "none" or unknown.
int CombatRules::readIndex(const auto& words, const pugi::xml_node& element, const char* name,
                           int fallback) {
  const std::string word = readKeyword(element, name);
  if (word.empty() || word == "none") return fallback;

  const int index = indexOf(words, word);
  if (index == NOT_FOUND) {
    unsupportedWords_.insert(word);
    return fallback;
  }
  return index;
}

// The pair is ordered: the advantage of one element over another says nothing about the reverse. A
// later modifier for the same pair overwrites the earlier one.
void CombatRules::readAdvantage(const pugi::xml_node& modifier) {
  if (modifier.attribute("healMultiplier")) unsupportedWords_.insert("healMultiplier");

  const int attacker = element(readKeyword(modifier, "attackerType"));
  const int defender = element(readKeyword(modifier, "defenderType"));
  advantages_[{attacker, defender}] = modifier.attribute("damageMultiplier").as_double();
}

CombatRules::Skill CombatRules::readSkill(const pugi::xml_node& element) {
  return {.cooldown = element.attribute("cooldown").as_int(),
          .manaCost = element.attribute("manaCost").as_int(),
          .healthCost = element.attribute("healthCost").as_int(),
          .instant = XMLReader::flag(element, "instant"),
          .choice = Target(readIndex(targetNames, element, "selectTarget")),
          .choosesFainted = XMLReader::flag(element, "selectDead"),
          .onlyElements = readElements(element, "selectTargetTypes"),
          .exceptElements = readElements(element, "selectExcludeTypes"),
          .actions = readActions(element)};
}

// Ignores unknown elements, as clients do.
std::vector<int> CombatRules::readElements(const pugi::xml_node& skill, const char* name) const {
  std::vector<int> found;
  for (const std::string& link : XMLReader::texts(skill, name)) found.push_back(element(link));
  // Without this, a pet with NO_ELEMENT would match an unknown name in the list. If no name is
  // left in onlyElements, mayChoose() sees no restriction.
  std::erase(found, NO_ELEMENT);
  return found;
}

// Calls itself indirectly, through readBuff() and readTrigger(), so actions can be nested to any
// depth. An action of unknown type is kept as NONE, and its buffs are still read and numbered.
std::vector<CombatRules::Action> CombatRules::readActions(const pugi::xml_node& parent) {
  std::vector<Action> actions;
  for (const pugi::xml_node& element : parent.children("action")) {
    Action action{.kind = Action::Kind(readIndex(actionNames, element, "type")),
                  .target = Target(readIndex(targetNames, element, "target")),
                  .affectsLiving = XMLReader::unlessFalse(element, "triggerAlive"),
                  .affectsFainted = XMLReader::flag(element, "triggerDead"),
                  .stat = Stat(readIndex(statNames, element, "stat")),
                  .multiplier = element.attribute("multiplier").as_double(),
                  .least = element.attribute("minAmount").as_int(),
                  .most = element.attribute("maxAmount").as_int(),
                  .effect = readIndex(effects_, element, "fx", NO_EFFECT),
                  .buffs = {}};
    for (const pugi::xml_node& buff : element.children("buff"))
      action.buffs.push_back(readBuff(buff));
    actions.push_back(std::move(action));
  }
  return actions;
}

// For example, if the first buff has a trigger whose action holds another buff, the outer one gets
// id 0, the inner one 1, and the next buff after them 2. Without a duration, a buff lasts 1.
CombatRules::Buff CombatRules::readBuff(const pugi::xml_node& element) {
  const std::string type = readKeyword(element, "type");
  Buff buff{.id = buffCount_,
            .duration = element.attribute("duration").as_int(1),
            .positive = type == "positive",
            .negative = type == "negative",
            .passive = type == "passive"};
  // Count this buff before those in its triggers, because clients number them in the same order.
  ++buffCount_;

  for (const pugi::xml_node& effect : element.children("effect")) readEffect(effect, buff);
  for (const pugi::xml_node& trigger : element.children("trigger")) readTrigger(trigger, buff);
  return buff;
}

// Adds an effect such as <effect type="damagetakenmult" amount="-50"/> to the buff.
void CombatRules::readEffect(const pugi::xml_node& effect, Buff& buff) {
  if (effect.attribute("linkType")) unsupportedWords_.insert("linkType");

  const std::string type = readKeyword(effect, "type");
  // Amounts of the same type add up: -50 and 20 for "damagetakenmult" give a damageTaken of -30.
  const int amount = effect.attribute("amount").as_int();
  if (type == "stun")
    buff.stuns = true;
  else if (type == "sleep")
    buff.sleeps = true;
  else if (type == "silence")
    buff.silences = true;
  else if (type == "untargetable")
    buff.hides = true;
  else if (type == "damagegivenmult")
    buff.damageGiven += amount;
  else if (type == "damagetakenmult")
    buff.damageTaken += amount;
  else
    unsupportedWords_.insert(type);
}

// Adds the actions of a <trigger type="turnstart"> or <trigger type="turnend"> to the buff.
void CombatRules::readTrigger(const pugi::xml_node& trigger, Buff& buff) {
  if (XMLReader::flag(trigger, "removeBuff")) unsupportedWords_.insert("removeBuff");

  // Read the actions even if the type is unknown, because their buffs need ids, too.
  const std::vector<Action> actions = readActions(trigger);
  const std::string type = readKeyword(trigger, "type");
  if (type == "turnstart")
    std::ranges::copy(actions, std::back_inserter(buff.atTurnStart));
  else if (type == "turnend")
    std::ranges::copy(actions, std::back_inserter(buff.atTurnEnd));
  else
    unsupportedWords_.insert(type);
}

// A single passive buff makes the whole skill passive. Buffs inside triggers aren't examined.
bool CombatRules::Skill::isPassive() const {
  for (const Action& action : actions)
    if (std::ranges::any_of(action.buffs, &Buff::passive)) return true;
  return false;
}

// Exclusion wins if an element is in both lists. With onlyElements {2, 3} and exceptElements {3},
// only element 2 may be chosen.
bool CombatRules::Skill::mayChoose(int element) const {
  const bool isExcluded = std::ranges::count(exceptElements, element) > 0;
  const bool isListed = std::ranges::count(onlyElements, element) > 0;
  return !isExcluded && (onlyElements.empty() || isListed);
}

bool CombatRules::knows(const std::string& link) const { return skills_.contains(lowerCase(link)); }

// Throws std::out_of_range if the link is unknown, so check knows() first if that is possible.
const CombatRules::Skill& CombatRules::skill(const std::string& link) const {
  return skills_.at(lowerCase(link));
}

int CombatRules::element(const std::string& link) const {
  if (link.empty()) return NO_ELEMENT;

  const int index = indexOf(elements_, lowerCase(link));
  return index == NOT_FOUND ? NO_ELEMENT : index;
}

// Pairs without a modifier give 0, which means no extra damage.
double CombatRules::advantage(int attacker, int defender) const {
  const auto found = advantages_.find({attacker, defender});
  return found == advantages_.end() ? 0 : found->second;
}

}  // namespace localserver
