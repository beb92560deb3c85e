#pragma once

#include <array>
#include <map>
#include <pugixml.hpp>
#include <string>
#include <vector>

namespace localserver {

enum Stat { NO_STAT, ATTACK, MAGIC, ARMOR, RESIST, HEALTH, LUCK, STAT_COUNT };
using Stats = std::array<int, STAT_COUNT>;
inline constexpr const char* statNames[STAT_COUNT] = {"",       "attack", "magic", "armor",
                                                      "resist", "health", "luck"};

// What SkillBook.xml says that skills do. Effects and buffs have the numbers that clients give
// them.
class CombatRules {
 public:
  enum Target {
    NOBODY,
    ALL,
    SELF,
    OWN_TEAM,
    OWN_OTHERS,
    ENEMY_TEAM,
    CHOSEN,
    CHOSEN_TEAM,
    CHOSEN_OTHERS
  };

  struct Buff;

  struct Action {
    enum Kind { NONE, CHANGE, DRAIN, PERCENT, SHIELD, END_BUFFS, END_NEGATIVE, END_POSITIVE };
    Kind kind;
    Target target;
    Stat stat;
    double multiplier;
    int least, most;
    int effect;  // -1 for none
    std::vector<Buff> buffs;
  };

  struct Buff {
    int id, duration;
    bool negative, stuns = false;
    int damageGiven = 0, damageTaken = 0;  // per cent more
    std::vector<Action> atTurnStart{}, atTurnEnd{};
  };

  struct Skill {
    int cooldown;
    bool instant;  // the turn goes on after it
    Target choice;
    std::vector<Action> actions;
  };

  // Throws at a keyword that these rules don't play.
  CombatRules(const pugi::xml_node& skillBook, const pugi::xml_node& elementBook);

  const Skill& skill(const std::string& link) const { return skills_.at(link); }
  int element(const std::string& link) const;  // its number
  // How much more an element hurts another: 0.3 for 30%.
  double advantage(int attacker, int defender) const;

 private:
  std::vector<Action> readActions(const pugi::xml_node& parent);
  Buff readBuff(const pugi::xml_node& element);

  std::vector<std::string> effects_, elements_;
  std::map<std::pair<int, int>, double> advantages_;
  std::map<std::string, Skill> skills_;
  int buffs_ = 0;
};

}  // namespace localserver
