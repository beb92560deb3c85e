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

int placeOf(const auto& words, const std::string& word) {
  const auto found = std::ranges::find(words, word);
  return found == std::end(words) ? -1 : static_cast<int>(found - std::begin(words));
}

std::string word(const pugi::xml_node& element, const char* name) {
  return lowerCase(element.attribute(name).value());
}

}  // namespace

int CombatRules::read(const auto& words, const pugi::xml_node& element, const char* name,
                      int otherwise) {
  const std::string given = word(element, name);
  if (given.empty() || given == "none") return otherwise;
  const int place = placeOf(words, given);
  if (place < 0) unknown_.insert(given);
  return place < 0 ? otherwise : place;
}

CombatRules::CombatRules(const pugi::xml_node& skillBook, const pugi::xml_node& elementBook) {
  for (const pugi::xml_node& type : elementBook.child("types").children("type"))
    elements_.push_back(word(type, "link"));
  for (const pugi::xml_node& effect : skillBook.child("fx").children("fx"))
    effects_.push_back(word(effect, "link"));
  for (const pugi::xml_node& pair : skillBook.child("modifiers").children("modifier")) {
    if (pair.attribute("healMultiplier")) unknown_.insert("healMultiplier");
    advantages_[{element(word(pair, "attackerType")), element(word(pair, "defenderType"))}] =
        pair.attribute("damageMultiplier").as_double();
  }
  for (const pugi::xml_node& skill : skillBook.child("skills").children("skill"))
    skills_[word(skill, "link")] = {.cooldown = skill.attribute("cooldown").as_int(),
                                    .manaCost = skill.attribute("manaCost").as_int(),
                                    .healthCost = skill.attribute("healthCost").as_int(),
                                    .instant = XMLReader::flag(skill, "instant"),
                                    .choice = Target(read(targetNames, skill, "selectTarget")),
                                    .choosesFainted = XMLReader::flag(skill, "selectDead"),
                                    .onlyElements = elements(skill, "selectTargetTypes"),
                                    .exceptElements = elements(skill, "selectExcludeTypes"),
                                    .actions = readActions(skill)};
}

bool CombatRules::Skill::isPassive() const {
  return std::ranges::any_of(actions, [](const Action& action) {
    return std::ranges::any_of(action.buffs, &Buff::passive);
  });
}

bool CombatRules::Skill::mayChoose(int element) const {
  return (onlyElements.empty() || std::ranges::count(onlyElements, element)) &&
         !std::ranges::count(exceptElements, element);
}

bool CombatRules::knows(const std::string& link) const { return skills_.contains(lowerCase(link)); }

const CombatRules::Skill& CombatRules::skill(const std::string& link) const {
  return skills_.at(lowerCase(link));
}

int CombatRules::element(const std::string& link) const {
  return link.empty() ? -1 : placeOf(elements_, lowerCase(link));
}

double CombatRules::advantage(int attacker, int defender) const {
  const auto found = advantages_.find({attacker, defender});
  return found == advantages_.end() ? 0 : found->second;
}

// Ignores unknown elements, as clients do.
std::vector<int> CombatRules::elements(const pugi::xml_node& skill, const char* name) const {
  std::vector<int> found;
  for (const std::string& link : XMLReader::texts(skill, name)) found.push_back(element(link));
  std::erase(found, -1);
  return found;
}

std::vector<CombatRules::Action> CombatRules::readActions(const pugi::xml_node& parent) {
  std::vector<Action> actions;
  for (const pugi::xml_node& element : parent.children("action")) {
    Action action{.kind = Action::Kind(read(actionNames, element, "type")),
                  .target = Target(read(targetNames, element, "target")),
                  .affectsLiving = XMLReader::unlessFalse(element, "triggerAlive"),
                  .affectsFainted = XMLReader::flag(element, "triggerDead"),
                  .stat = Stat(read(statNames, element, "stat")),
                  .multiplier = element.attribute("multiplier").as_double(),
                  .least = element.attribute("minAmount").as_int(),
                  .most = element.attribute("maxAmount").as_int(),
                  .effect = read(effects_, element, "fx", -1),
                  .buffs = {}};
    for (const pugi::xml_node& buff : element.children("buff"))
      action.buffs.push_back(readBuff(buff));
    actions.push_back(std::move(action));
  }
  return actions;
}

CombatRules::Buff CombatRules::readBuff(const pugi::xml_node& element) {
  Buff buff{.id = buffs_++,
            .duration = element.attribute("duration").as_int(1),
            .positive = word(element, "type") == "positive",
            .negative = word(element, "type") == "negative",
            .passive = word(element, "type") == "passive"};
  for (const pugi::xml_node& effect : element.children("effect")) {
    const std::string type = word(effect, "type");
    if (effect.attribute("linkType")) unknown_.insert("linkType");
    if (type == "stun")
      buff.stuns = true;
    else if (type == "sleep")
      buff.sleeps = true;
    else if (type == "silence")
      buff.silences = true;
    else if (type == "untargetable")
      buff.hides = true;
    else if (type == "damagegivenmult")
      buff.damageGiven += effect.attribute("amount").as_int();
    else if (type == "damagetakenmult")
      buff.damageTaken += effect.attribute("amount").as_int();
    else
      unknown_.insert(type);
  }
  for (const pugi::xml_node& trigger : element.children("trigger")) {
    const std::string type = word(trigger, "type");
    if (XMLReader::flag(trigger, "removeBuff")) unknown_.insert("removeBuff");
    // Read the actions even if the type is unknown, because their buffs need ids, too.
    const std::vector<Action> actions = readActions(trigger);
    if (type == "turnstart")
      std::ranges::copy(actions, std::back_inserter(buff.atTurnStart));
    else if (type == "turnend")
      std::ranges::copy(actions, std::back_inserter(buff.atTurnEnd));
    else
      unknown_.insert(type);
  }
  return buff;
}

}  // namespace localserver
