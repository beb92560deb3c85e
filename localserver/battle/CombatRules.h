#pragma once

#include <array>
#include <map>
#include <pugixml.hpp>
#include <set>
#include <string>
#include <vector>

namespace localserver {

enum Stat { NO_STAT, ATTACK, MAGIC, ARMOR, RESIST, HEALTH, LUCK, STAT_COUNT };
using Stats = std::array<int, STAT_COUNT>;
inline constexpr const char* statNames[STAT_COUNT] = {"",       "attack", "magic", "armor",
                                                      "resist", "health", "luck"};

// The effects of skills, read from SkillBook.xml. Visual effects and buffs have the same ids as in
// the client.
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

  static constexpr int NO_ELEMENT = -1, NO_EFFECT = -1;

  struct Buff;

  struct Action {
    enum Kind {
      NONE,
      CHANGE,
      DRAIN,
      PERCENT,
      SHIELD,
      END_BUFFS,
      END_NEGATIVE,
      END_POSITIVE,
      MANA_CHANGE,
      MANA_DRAIN,
      REMOVE
    };
    Kind kind;
    Target target;
    bool affectsLiving, affectsFainted;
    Stat stat;
    double multiplier;
    int least, most;
    int effect;  // visual effect, or NO_EFFECT
    std::vector<Buff> buffs;
  };

  struct Buff {
    int id, duration;
    bool positive, negative, passive;
    bool stuns = false, sleeps = false, silences = false, hides = false;
    int damageGiven = 0, damageTaken = 0;  // changes in damage, in per cent
    std::vector<Action> atTurnStart{}, atTurnEnd{};

    // True if the buff takes effect during the turns of other pets.
    bool protects() const { return hides || damageTaken < 0; }
    bool isSupported() const {
      return stuns || sleeps || silences || hides || damageGiven || damageTaken ||
             !atTurnStart.empty() || !atTurnEnd.empty();
    }
  };

  struct Skill {
    int cooldown, manaCost, healthCost;
    bool instant;  // true if the skill doesn't end the turn
    Target choice;
    bool choosesFainted;
    std::vector<int> onlyElements, exceptElements;  // elements of possible targets
    std::vector<Action> actions;

    // Passive skills are active until their pet faints, and can't be used as a move.
    bool isPassive() const;
    bool mayChoose(int element) const;
  };

  CombatRules(const pugi::xml_node& skillBook, const pugi::xml_node& elementBook);

  // Returns the keywords and attributes in the data file that aren't supported.
  const std::set<std::string>& unsupportedWords() const { return unsupportedWords_; }

  bool knows(const std::string& link) const;
  const Skill& skill(const std::string& link) const;
  int element(const std::string& link) const;  // an index, or NO_ELEMENT if unknown
  // Returns the extra damage that one element does to another, such as 0.3 for 30%.
  double advantage(int attacker, int defender) const;

 private:
  int readIndex(const auto& words, const pugi::xml_node& element, const char* name,
                int fallback = 0);
  void readAdvantage(const pugi::xml_node& modifier);
  Skill readSkill(const pugi::xml_node& element);
  std::vector<int> readElements(const pugi::xml_node& skill, const char* name) const;
  std::vector<Action> readActions(const pugi::xml_node& parent);
  Buff readBuff(const pugi::xml_node& element);
  void readEffect(const pugi::xml_node& effect, Buff& buff);
  void readTrigger(const pugi::xml_node& trigger, Buff& buff);

  std::vector<std::string> effects_, elements_;
  std::map<std::pair<int, int>, double> advantages_;
  std::map<std::string, Skill> skills_;
  std::set<std::string> unsupportedWords_;
  int buffCount_ = 0;
};

}  // namespace localserver
