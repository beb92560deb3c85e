#pragma once

#include <optional>
#include <random>

#include "localserver/Wire.h"
#include "localserver/battle/CombatRules.h"

namespace localserver {

// A pet at the start of a battle.
struct Fighter {
  Json record;  // the pet's record for clients
  Stats stats{};
  std::string element;
  std::map<int, std::string> skills;  // links into SkillBook.xml, by skill id
};

// A team, as a list of waves. Each wave enters the field when the previous one has been defeated.
using Waves = std::vector<std::vector<Fighter>>;

// A battle between two teams. The same seed and moves always give the same result.
//
// In each round, every pet on the field acts once, in the order of its team. Side 0 starts, and the
// sides take turns while both have pets that haven't acted. A side that defeats a wave makes the
// first move against the next one. Everything that happens is recorded as a list of actions, which
// clients replay.
class Combat {
 public:
  struct Place {
    int side, index;
    bool operator==(const Place&) const = default;
  };
  struct Tally {
    int damage = 0;              // damage dealt by this side
    std::vector<int> fainted{};  // catalogue ids of this side's fainted pets
    // Fraction of the opponent's total health that has been lost, from 0 to 1.
    double enemyHealthLost = 0;
  };
  // Mana at the start of a battle, and mana gained per turn. Pets with more expensive skills start
  // with more, and pets whose skills cost no mana have none.
  static constexpr int FULL_MANA = 100, MANA_PER_TURN = 10;
  // If nobody has won after this many turns, the second side wins.
  static constexpr int MAX_TURNS = 2000;

  // Throws an exception if a team or a wave is empty.
  Combat(CombatRules rules, const Waves& first, const Waves& second, unsigned seed);
  Combat(const Combat&) = delete;
  // Starts the battle. Send the pets to the clients before calling this, because a pet may faint at
  // once.
  void begin();

  int turn() const { return turn_; }                     // the side whose turn it is
  std::optional<int> winner() const { return winner_; }  // empty until the battle is decided
  const Json& actingRecord() const { return acting().record; }
  Tally tally(int side) const;

  // False if the acting pet is stunned or asleep, or has no skill that it can use.
  bool hasChoice();

  // These make a move for the side whose turn it is. They return false and change nothing if the
  // move isn't allowed.
  bool useSkill(int id, std::optional<Place> target);
  bool defend();             // halves the damage to the pet until its next turn
  bool handTurnTo(int pet);  // lets another pet on the same side act
  // Makes a move chosen by the computer, or ends the turn if the pet can't do anything.
  void autoMove();

  void concede(int side);
  // These give the losing side the next turn, with its last wave at full health or with all of its
  // waves.
  void reviveLastWave();
  void reviveAllWaves();

  // Returns a side and its pets on the field, in the format that clients expect.
  Json describe(int side) const;
  // Returns the action that tells clients whose turn it is.
  Json turnAction() const;
  // Returns everything that has happened since the last call.
  Json takeActions() { return std::exchange(actions_, Json::array()); }

 private:
  using Action = CombatRules::Action;
  using Skill = CombatRules::Skill;

  struct Pet;
  struct Buff {
    const CombatRules::Buff* rule;
    int index, turnsLeft;
    bool fresh;  // true if the next turn doesn't count
    Pet* source;
  };
  struct Pet : Fighter {
    Place place{};
    int elementId = CombatRules::NO_ELEMENT;
    int health = 0, shield = 0, mana = 0, fullMana = 0;
    bool defending = false, gone = false;  // `gone` is true if the pet has left the field
    std::vector<int> cooldowns{};          // turns until each skill is ready, by skill id
    std::vector<Buff> buffs{};

    bool alive() const { return health > 0; }
    bool has(bool CombatRules::Buff::*effect) const;
    bool helpless() const;
    double damageGivenFactor() const;
    double damageTakenFactor() const;
    double strength() const;
    double lostHealth() const;
  };
  struct Side {
    Waves roster;
    // Defeated waves are kept, because their buffs may still be active on other pets.
    std::vector<std::vector<Pet>> waves;
    std::size_t wave = 0;       // index of the wave on the field
    int current = 0, next = 0;  // indices of the acting and the next pet in that wave
    int petCount = 0;
    Tally tally;
  };
  struct Move {
    int skill;
    std::optional<Place> target;
  };
  // How clients show a change in health.
  struct Impact {
    int element;
    int bonus;  // the part of the damage that is due to the elements
    bool critical;
  };

  void lineUp(int side);
  Pet petOf(const Fighter& fighter, Place place) const;
  int fullManaFor(const std::map<int, std::string>& skills) const;

  const std::vector<Pet>& field(int side) const { return sides_[side].waves[sides_[side].wave]; }
  std::vector<Pet>& field(int side) { return sides_[side].waves[sides_[side].wave]; }
  const Pet& acting() const { return field(turn_)[sides_[turn_].current]; }
  Pet& acting() { return field(turn_)[sides_[turn_].current]; }
  int positionOnField(Place place) const;
  std::vector<Pet*> among(CombatRules::Target kind, Pet& actor, Pet* chosen = nullptr);
  std::vector<Pet*> targets(const Action& action, Pet& actor, Pet* chosen);
  std::vector<Pet*> choices(const Skill& skill);
  bool isReady(int skill) const;

  std::optional<Move> chooseMove();
  double worth(const Skill& skill, Pet* chosen);
  double worthOfAction(const Action& action, const Pet& target, const Pet* chosen) const;
  double worthOfHealthChange(const Action& action, const Pet& target) const;
  double expectedChange(const Action& action, const Pet& target) const;
  double worthOfBuff(const CombatRules::Buff& buff, const Pet& target) const;

  bool isBeaten(int side) const;
  bool hasPetToMove(int side) const;
  void continueWith(int side);
  void startRound();
  void beginTurn(int side);
  void selectNextPet(int side);
  void endTurn();
  void finishTurn(Pet& pet);
  void shortenCooldowns(Pet& pet);
  void shortenBuffs(Pet& pet);
  void sendNextWave(int side);
  void continueRound();
  int nextSide();
  void sendWave(int side, std::size_t wave);

  void countRestOfTurn(Pet& pet);
  void startCooldown(int id, const Skill& skill);
  void payFor(const Skill& skill, Pet& pet);
  void perform(const std::vector<Action>& actions, Pet& self, Pet* chosen, Pet& source);
  void performOn(Pet& target, const Action& action, Pet& source);
  void apply(const Action& action, Pet& actor, Pet& target);
  int hit(Pet& actor, Pet& target, double amount, Stat stat);
  int takeDamage(Pet& pet, int damage, Impact impact);
  int changeHealth(Pet& pet, int change, Impact impact = {});
  void updateBuffs(Pet& pet, int healthBefore);
  void faint(Pet& pet);
  int changeMana(Pet& pet, int change);
  void remove(Pet& pet);
  void setShield(Pet& pet, int shield);
  void setDefending(Pet& pet, bool defending);
  int roll(int least, int most);

  void startPassives(Pet& pet, std::optional<int> onlySide = {});
  void startPassives(const Action& action, Pet& source, std::optional<int> onlySide);
  void addBuff(Pet& pet, const CombatRules::Buff& rule, Pet& source);
  bool skipsNextTurn(const Pet& pet, const CombatRules::Buff& rule) const;
  void endBuffs(Pet& pet, const std::function<bool(const Buff&)>& ends);
  void trigger(Pet& pet, std::vector<Action> CombatRules::Buff::*actions);

  void addHealthChange(const Pet& pet, int change, Impact impact = {});
  void addAction(int action, const Pet& pet, Json keys = Json::object());
  static Json describe(const Pet& pet);
  static Json describe(const Buff& buff, const Pet& holder);
  static Json describeBuffs(const Pet& pet);

  const CombatRules rules_;
  std::mt19937 random_;
  std::array<Side, 2> sides_;
  int turn_ = 0, turnCount_ = 0, buffCount_ = 0;
  std::vector<int> usedThisTurn_;  // skills whose cooldown starts with this turn
  std::optional<int> winner_;
  Json actions_ = Json::array();
};

}  // namespace localserver
