#pragma once

#include <optional>
#include <random>

#include "localserver/Wire.h"
#include "localserver/battle/CombatRules.h"

namespace localserver {

// A pet as it comes to a battle.
struct Fighter {
  Json record;  // what clients are told of it besides
  Stats stats;
  std::string element;
  std::map<int, std::string> skills;  // links, by the pet's numbers for them
};

// A team: each wave takes the field when the one before has fainted.
using Waves = std::vector<std::vector<Fighter>>;

// One battle between two teams, the same for the same seed and moves. In each round every pet on
// the field acts once, in the order of its team; side 0 begins, and the sides take turns while both
// have pets that are due. Who beats a wave moves first against the next. What happens is told in
// the actions that clients replay.
class Combat {
 public:
  struct Place {
    int side, index;
    bool operator==(const Place&) const = default;
  };
  struct Tally {
    int damage = 0;              // dealt
    std::vector<int> fainted{};  // its own pets, by their numbers in the catalogue
    double share = 0;  // that the other side lacks of the health of all its waves: 1 when beaten
  };
  // A pet with a skill that costs mana begins with so much, or with what its dearest skill costs,
  // and gains some at each of its turns.
  static constexpr int FULL_MANA = 100, MANA_PER_TURN = 10;
  // Teams that cannot beat each other: the second has held out.
  static constexpr int MAX_TURNS = 2000;

  // Neither team nor any wave may be empty.
  Combat(CombatRules rules, const Waves& first, const Waves& second, unsigned seed);
  Combat(const Combat&) = delete;
  // Clients have to know the pets before: somebody may fall at once.
  void begin();

  int turn() const { return turn_; }                     // the side that is to move
  std::optional<int> winner() const { return winner_; }  // once there is no move any more
  const Json& actingRecord() const { return acting().record; }
  Tally tally(int side) const;

  // False for a pet that is stunned or asleep, or has no skill that it could use on anybody.
  bool hasChoice();

  // The moves of the side whose turn it is. Each is false, and changes nothing, where the rules
  // forbid it.
  bool useSkill(int id, std::optional<Place> target);
  bool defend();             // halves what hurts the pet until its next turn
  bool handTurnTo(int pet);  // another pet of the side acts
  // The computer's choice. It also passes for a pet that can do nothing.
  void autoMove();

  void concede(int side);
  // The losers' pets stand again at full health, or their waves come again from the first, and it
  // is their turn.
  void revive(bool allWaves);

  // The keys of a side that tell of its pets on the field.
  Json describe(int side) const;
  // The action that says whose turn it is.
  Json turnAction() const;
  // What has happened since the last call.
  Json takeActions() { return std::exchange(actions_, Json::array()); }

 private:
  using Action = CombatRules::Action;
  using Skill = CombatRules::Skill;

  struct Pet;
  struct Buff {
    const CombatRules::Buff* rule;
    int index, turnsLeft;
    bool fresh;  // its pet's next turn to end does not count
    Pet* source;
  };
  struct Pet : Fighter {
    Place place;
    int elementId, health, shield = 0, mana = 0, fullMana = 0;
    bool defending = false, gone = false;  // gone: clients show it no more
    std::vector<int> cooldowns{};          // by skill
    std::vector<Buff> buffs{};

    bool alive() const { return health > 0; }
    bool has(bool CombatRules::Buff::*effect) const;
    bool helpless() const;
    double factor(int CombatRules::Buff::*percent) const;
  };
  struct Side {
    Waves roster;
    std::vector<std::vector<Pet>> waves;  // buffs of those that are beaten go on
    std::size_t wave = 0;                 // on the field
    int current = 0, next = 0;            // places in that wave
    int petCount = 0;                     // each that enters has a number of its own
    Tally tally;
  };

  void lineUp(int side);
  Pet petOf(const Fighter& fighter, Place place) const;

  const std::vector<Pet>& field(int side) const { return sides_[side].waves[sides_[side].wave]; }
  std::vector<Pet>& field(int side) { return sides_[side].waves[sides_[side].wave]; }
  const Pet& acting() const { return field(turn_)[sides_[turn_].current]; }
  Pet& acting() { return field(turn_)[sides_[turn_].current]; }
  std::vector<Pet*> among(CombatRules::Target kind, Pet& actor, Pet* chosen);
  std::vector<Pet*> targets(const Action& action, Pet& actor, Pet* chosen);
  std::vector<Pet*> choices(const Skill& skill);
  bool isBeaten(int side);
  bool isReady(int skill) const;
  double worth(const Skill& skill, Pet* chosen);

  bool isDue(int side);
  void beginTurn(int side);
  void endTurn();
  void finishTurn(Pet& pet);
  std::optional<int> nextSide();
  void sendNextWave(int side);

  void perform(const std::vector<Action>& actions, Pet& self, Pet* chosen, Pet& actor);
  void apply(const Action& action, Pet& actor, Pet& target);
  int hit(Pet& actor, Pet& target, double amount, Stat stat);
  int changeHealth(Pet& pet, int change, int element = 0, int bonus = 0, bool critical = false);
  void faint(Pet& pet);
  void payFor(const Skill& skill, Pet& pet);
  int changeMana(Pet& pet, int change);
  void remove(Pet& pet);
  void startPassives(Pet& pet, int served = -1);
  void setShield(Pet& pet, int shield);
  void setDefending(Pet& pet, bool defending);
  void addBuff(Pet& pet, const CombatRules::Buff& rule, Pet& source);
  void endBuffs(Pet& pet, const std::function<bool(const Buff&)>& ends);
  void trigger(Pet& pet, std::vector<Action> CombatRules::Buff::*actions);

  void tellHealth(const Pet& pet, int change, int element = 0, int bonus = 0,
                  bool critical = false);
  void tell(int action, const Pet& pet, Json keys);
  static Json describe(const Pet& pet);
  static Json describe(const Buff& buff, const Pet& holder);
  static Json describeBuffs(const Pet& pet);
  int roll(int least, int most);

  const CombatRules rules_;
  std::mt19937 random_;
  std::array<Side, 2> sides_;
  int turn_ = 0, turnCount_ = 0, buffCount_ = 0;
  std::vector<int> usedThisTurn_;
  std::optional<int> winner_;
  Json actions_ = Json::array();
};

}  // namespace localserver
