#include "localserver/battle/CombatRules.h"

#include <algorithm>
#include <stdexcept>

namespace localserver {

namespace {

// In the order of their enums.
constexpr const char* targetNames[] = {
    "",          "all",    "self",       "selfteam",        "selfteamothers",
    "enemyteam", "select", "selectteam", "selectteamothers"};
constexpr const char* actionNames[] = {
    "",       "healthchange",  "healthdrain",        "healthtotalperc",
    "shield", "buffremoveall", "buffremovenegative", "buffremovepositive"};

[[noreturn]] void unknown(const std::string& word) {
  throw std::runtime_error("battles don't know \"" + word + "\"");
}

int placeOf(const auto& words, const std::string& word) {
  const auto found = std::ranges::find(words, word);
  if (found == std::end(words)) unknown(word);
  return static_cast<int>(found - std::begin(words));
}

std::string word(const pugi::xml_node& element, const char* name) {
  return element.attribute(name).value();
}

}  // namespace

CombatRules::CombatRules(const pugi::xml_node& skillBook, const pugi::xml_node& elementBook) {
  for (const pugi::xml_node& type : elementBook.child("types").children("type"))
    elements_.push_back(word(type, "link"));
  for (const pugi::xml_node& effect : skillBook.child("fx").children("fx"))
    effects_.push_back(word(effect, "link"));
  for (const pugi::xml_node& pair : skillBook.child("modifiers").children("modifier"))
    advantages_[{element(word(pair, "attackerType")), element(word(pair, "defenderType"))}] =
        pair.attribute("damageMultiplier").as_double();
  for (const pugi::xml_node& skill : skillBook.child("skills").children("skill"))
    skills_[word(skill, "link")] = {
        skill.attribute("cooldown").as_int(), skill.attribute("instant").as_bool(),
        Target(placeOf(targetNames, word(skill, "selectTarget"))), readActions(skill)};
}

int CombatRules::element(const std::string& link) const { return placeOf(elements_, link); }

double CombatRules::advantage(int attacker, int defender) const {
  const auto found = advantages_.find({attacker, defender});
  return found == advantages_.end() ? 0 : found->second;
}

std::vector<CombatRules::Action> CombatRules::readActions(const pugi::xml_node& parent) {
  std::vector<Action> actions;
  for (const pugi::xml_node& element : parent.children("action")) {
    Action action{.kind = Action::Kind(placeOf(actionNames, word(element, "type"))),
                  .target = Target(placeOf(targetNames, word(element, "target"))),
                  .stat = Stat(placeOf(statNames, word(element, "stat"))),
                  .multiplier = element.attribute("multiplier").as_double(),
                  .least = element.attribute("minAmount").as_int(),
                  .most = element.attribute("maxAmount").as_int(),
                  .effect = element.attribute("fx") ? placeOf(effects_, word(element, "fx")) : -1,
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
            .negative = word(element, "type") == "negative"};
  for (const pugi::xml_node& effect : element.children("effect")) {
    const std::string type = word(effect, "type");
    if (type == "stun")
      buff.stuns = true;
    else if (type == "damagegivenmult")
      buff.damageGiven += effect.attribute("amount").as_int();
    else if (type == "damagetakenmult")
      buff.damageTaken += effect.attribute("amount").as_int();
    else
      unknown(type);
  }
  for (const pugi::xml_node& trigger : element.children("trigger")) {
    const std::string type = word(trigger, "type");
    if (type != "turnstart" && type != "turnend") unknown(type);
    for (Action& action : readActions(trigger))
      (type == "turnstart" ? buff.atTurnStart : buff.atTurnEnd).push_back(std::move(action));
  }
  return buff;
}

}  // namespace localserver
