#include "localserver/battle/Combat.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "es/BattleAction.h"
#include "es/EsConstants.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int FIRST_SIDE = 0, SECOND_SIDE = 1;
constexpr int LAST_SKILL = 99;  // skills with a higher id are ignored
constexpr int MAX_LUCK = 400;   // with this luck, every hit is critical

// Returns the seed for the clients, who receive it as a signed number. They needn't draw the same
// random numbers as the server, because they only replay its actions.
int seedForClients(unsigned seed) { return static_cast<int>(seed % 1'000'000'000); }

int rounded(double value) { return static_cast<int>(std::lround(std::clamp(value, -1e9, 1e9))); }

void checkTeam(const Waves& waves) {
  const bool hasEmptyWave = std::ranges::any_of(waves, &Waves::value_type::empty);
  if (waves.empty() || hasEmptyWave)
    throw std::invalid_argument("a battle needs pets on both sides");
}

// Returns the defense against attacks that use this stat.
int defenseAgainst(Stat attack, const Stats& stats) {
  if (attack == ATTACK) return stats[ARMOR];
  if (attack == MAGIC) return stats[RESIST];
  return 0;
}

// Four points of defense prevent one point of damage, but a third of the damage always remains.
double afterDefense(double damage, int defense) {
  return std::max(damage - defense / 4.0, damage / 3);
}

// Returns the factor for a change in per cent, such as 1.5 for 50. It is never negative.
double factorFor(int percentChange) { return std::max(0, 100 + percentChange) / 100.0; }

// True if an action that ends buffs ends this one.
bool isEndedBy(CombatRules::Action::Kind kind, const CombatRules::Buff& buff) {
  if (buff.passive) return false;
  if (kind == CombatRules::Action::END_BUFFS) return true;
  return kind ==
         (buff.negative ? CombatRules::Action::END_NEGATIVE : CombatRules::Action::END_POSITIVE);
}

}  // namespace

bool Combat::Pet::has(bool CombatRules::Buff::*effect) const {
  return std::ranges::any_of(buffs, [=](const Buff& buff) { return buff.rule->*effect; });
}

bool Combat::Pet::helpless() const {
  return has(&CombatRules::Buff::stuns) || has(&CombatRules::Buff::sleeps);
}

// Returns the effect of all the pet's buffs on the damage that it does to others.
double Combat::Pet::damageGivenFactor() const {
  double factor = 1;
  for (const Buff& buff : buffs) factor *= factorFor(buff.rule->damageGiven);
  return factor;
}

// Returns the effect of all the pet's buffs on the damage that others do to it.
double Combat::Pet::damageTakenFactor() const {
  double factor = 1;
  for (const Buff& buff : buffs) factor *= factorFor(buff.rule->damageTaken);
  return factor;
}

double Combat::Pet::strength() const { return std::max(stats[ATTACK], stats[MAGIC]); }

// Returns the fraction of its health that the pet has lost, from 0 to 1.
double Combat::Pet::lostHealth() const {
  const double lost = stats[HEALTH] - health;
  return lost / stats[HEALTH];
}

Combat::Combat(CombatRules rules, const Waves& first, const Waves& second, unsigned seed)
    : rules_(std::move(rules)), random_(seed) {
  checkTeam(first);
  checkTeam(second);
  sides_[0].roster = first;
  sides_[1].roster = second;
  lineUp(0);
  lineUp(1);
  actions_.push_back({{ACTION_TYPE, BattleAction::START_BATTLE},
                      {BATTLE_SEED, seedForClients(seed)},
                      {BATTLE_PLAYER_INDEX, 0},
                      {BATTLE_CURRENT_PET_INDEX, 0}});
}

void Combat::begin() {
  for (int side : {0, 1})
    for (Pet& pet : field(side)) startPassives(pet);
  beginTurn(0);
}

// Adds all waves of the side's team. Called at the start, and again after a revival.
void Combat::lineUp(int side) {
  Side& own = sides_[side];
  for (const std::vector<Fighter>& wave : own.roster) {
    std::vector<Pet>& pets = own.waves.emplace_back();
    for (const Fighter& fighter : wave) {
      pets.push_back(petOf(fighter, {side, own.petCount}));
      ++own.petCount;
    }
  }
}

// Returns the fighter as a pet at full health. Removes skills that can't be used.
Combat::Pet Combat::petOf(const Fighter& fighter, Place place) const {
  Pet pet{fighter};
  pet.place = place;
  pet.elementId = rules_.element(fighter.element);
  pet.stats[HEALTH] = std::max(fighter.stats[HEALTH], 1);
  pet.health = pet.stats[HEALTH];

  std::erase_if(pet.skills, [&](const auto& skill) {
    const auto& [id, link] = skill;
    return id < 0 || id > LAST_SKILL || !rules_.knows(link);
  });
  if (!pet.skills.empty()) {
    const int lastSkill = pet.skills.rbegin()->first;
    pet.cooldowns.resize(lastSkill + 1);
  }

  pet.fullMana = fullManaFor(pet.skills);
  pet.mana = pet.fullMana;
  return pet;
}

// Returns enough mana for each of the skills, or 0 if none of them costs mana.
int Combat::fullManaFor(const std::map<int, std::string>& skills) const {
  int highestCost = 0;
  for (const auto& [id, link] : skills)
    highestCost = std::max(highestCost, rules_.skill(link).manaCost);
  if (highestCost == 0) return 0;
  return std::max(highestCost, FULL_MANA);
}

Combat::Tally Combat::tally(int side) const {
  const Side& enemy = sides_.at(1 - side);
  double fullHealth = 0;  // is at least 1 in the end, because the constructor rejects empty teams
  for (const Fighter& fighter : enemy.roster | std::views::join)
    fullHealth += std::max(fighter.stats[HEALTH], 1);

  // Skip earlier waves. After a time-out, some of their pets may still have health.
  double healthLeft = 0;
  for (const Pet& pet : enemy.waves | std::views::drop(enemy.wave) | std::views::join)
    healthLeft += pet.health;

  Tally result = sides_.at(side).tally;
  result.enemyHealthLost = 1 - healthLeft / fullHealth;
  return result;
}

// Moves

bool Combat::isReady(int id) const {
  const Pet& pet = acting();
  if (winner_ || pet.helpless() || !pet.skills.contains(id)) return false;

  const Skill& skill = rules_.skill(pet.skills.at(id));
  if (skill.isPassive() || pet.cooldowns[id] > 0) return false;

  const bool hasCost = skill.manaCost > 0 || skill.healthCost > 0;
  if (hasCost && pet.has(&CombatRules::Buff::silences)) return false;
  return pet.mana >= skill.manaCost && pet.health >= skill.healthCost;
}

bool Combat::hasChoice() {
  for (const auto& [id, link] : acting().skills)
    if (isReady(id) && !choices(rules_.skill(link)).empty()) return true;
  return false;
}

bool Combat::useSkill(int id, std::optional<Place> target) {
  if (!isReady(id)) return false;

  Pet& pet = acting();
  const Skill& skill = rules_.skill(pet.skills.at(id));
  const std::vector<Pet*> allowed = choices(skill);
  // A skill that needs no target has null as its only choice.
  const auto isChosen = [&](const Pet* choice) { return !choice || choice->place == target; };
  const auto chosen = std::ranges::find_if(allowed, isChosen);
  if (chosen == allowed.end()) return false;

  startCooldown(id, skill);
  payFor(skill, pet);
  perform(skill.actions, pet, *chosen, pet);

  const bool canGoOn = skill.instant && pet.alive() && !isBeaten(1 - turn_);
  if (canGoOn)
    countRestOfTurn(pet);
  else
    endTurn();
  return true;
}

// Called when a pet has used an instant skill. The rest of this turn counts towards the duration of
// the pet's new buffs, except those that protect the pet or act at the start of a turn.
void Combat::countRestOfTurn(Pet& pet) {
  for (Buff& buff : pet.buffs) {
    const bool needsFullTurns = buff.rule->protects() || !buff.rule->atTurnStart.empty();
    if (!needsFullTurns) buff.fresh = false;
  }
}

bool Combat::defend() {
  if (winner_ || acting().helpless()) return false;

  setDefending(acting(), true);
  endTurn();
  return true;
}

bool Combat::handTurnTo(int pet) {
  if (winner_) return false;

  const int position = positionOnField({turn_, pet});
  const bool isOnField = position >= 0 && position < std::ssize(field(turn_));
  if (!isOnField || !field(turn_)[position].alive()) return false;

  sides_[turn_].current = position;
  sides_[turn_].next = position + 1;
  usedThisTurn_.clear();
  return true;
}

void Combat::autoMove() {
  if (winner_) return;

  const std::optional<Move> move = chooseMove();
  if (move)
    useSkill(move->skill, move->target);
  else
    endTurn();
}

// Returns the best move of the acting pet, or nothing if it can't act or would only harm its own
// side.
std::optional<Combat::Move> Combat::chooseMove() {
  std::optional<Move> best;
  // Allows skills that are worth 0. The worth of skills that harm the pet's own side is far lower.
  double bestWorth = -1;
  for (const auto& [id, link] : acting().skills) {
    if (!isReady(id)) continue;

    const Skill& skill = rules_.skill(link);
    for (Pet* chosen : choices(skill)) {
      // Make the choice less predictable.
      const int luck = roll(70, 130);
      const double luckyWorth = worth(skill, chosen) * luck;
      if (luckyWorth <= bestWorth) continue;

      bestWorth = luckyWorth;
      best = {id, std::nullopt};
      if (chosen) best->target = chosen->place;
    }
  }
  return best;
}

// Estimates the value of a skill, which is roughly the health that it takes from enemies or gives
// to allies.
double Combat::worth(const Skill& skill, Pet* chosen) {
  double sum = 0;
  if (skill.instant) sum += acting().strength();  // the pet can still attack in the same turn
  for (const Action& action : skill.actions) {
    for (const Pet* target : targets(action, acting(), chosen)) {
      sum += worthOfAction(action, *target, chosen);
      for (const CombatRules::Buff& buff : action.buffs) sum += worthOfBuff(buff, *target);
    }
  }
  return sum;
}

// Estimates the value of what an action does to one of its targets, without its buffs. `chosen` is
// the pet at which the skill is aimed, or null.
double Combat::worthOfAction(const Action& action, const Pet& target, const Pet* chosen) const {
  const double blow = acting().strength();
  // Reviving a friend or removing a fainted enemy is worth two normal attacks.
  if (!target.alive()) return 2 * blow;
  if (action.kind == Action::NONE || action.kind == Action::MANA_CHANGE) return 0;
  if (action.kind == Action::MANA_DRAIN) return target.mana > 0 ? blow / 2 : 0;

  // If the skill is aimed at a fainted pet, ignore the health that it gives to others.
  const bool isForFainted = chosen && !chosen->alive();
  if (isForFainted) return 0;
  return worthOfHealthChange(action, target);  // shields count like healing
}

// Estimates the value of damage to an enemy or of healing a friend. The value is negative if it is
// the other way round.
double Combat::worthOfHealthChange(const Action& action, const Pet& target) const {
  const bool isFriend = target.place.side == turn_;
  const double change = expectedChange(action, target);
  if (change < 0) {
    // Damage is worth up to half as much again if the target has already lost most of its health.
    const double advantage = rules_.advantage(acting().elementId, target.elementId);
    const double worth = -change * (1 + advantage) * (1 + target.lostHealth() / 2);
    return isFriend ? -worth : worth;
  }

  // Healing is worth more than damage to a pet that is nearly defeated, but little to others.
  const double missing = target.stats[HEALTH] - target.health;
  const double worth = std::min(change, missing) * 1.5 * target.lostHealth();
  return isFriend ? worth : -worth;
}

// Returns the average change in the target's health, without its defense.
double Combat::expectedChange(const Action& action, const Pet& target) const {
  // Ignore the range of an action that depends on one of the pet's stats. In the data file, the end
  // of the range can be missing.
  const double fromStat = acting().stats[action.stat] * action.multiplier;
  const double middleOfRange = (action.least + std::max(action.least, action.most)) / 2.0;
  const double change = fromStat != 0 ? fromStat : middleOfRange;
  if (action.kind == Action::PERCENT) return change * (target.stats[HEALTH] / 100.0);
  return change;
}

// A wanted buff is worth between 0.2 and 1.3 attacks.
double Combat::worthOfBuff(const CombatRules::Buff& buff, const Pet& target) const {
  const bool alreadyActive = std::ranges::count(target.buffs, &buff, &Buff::rule) > 0;
  if (!buff.isSupported() || alreadyActive) return 0;

  const double blow = acting().strength();
  const bool friendly = target.place.side == turn_;
  const bool wanted = friendly ? !buff.negative : !buff.positive;
  if (!wanted) return -blow;

  // Help allies who have lost much health, and weaken enemies who have lost little.
  if (friendly) return blow * (0.3 + target.lostHealth());
  return blow * (1.2 - target.lostHealth());
}

void Combat::concede(int side) {
  actions_.push_back({{ACTION_TYPE, BattleAction::CONCEDE}, {BATTLE_PLAYER_INDEX, side}});
  winner_ = 1 - side;
}

void Combat::reviveLastWave() {
  const int loser = 1 - winner_.value();
  for (Pet& pet : field(loser)) {
    const int missingHealth = pet.stats[HEALTH] - pet.health;
    if (!pet.gone) changeHealth(pet, missingHealth);
  }
  continueWith(loser);
}

void Combat::reviveAllWaves() {
  const int loser = 1 - winner_.value();
  // After a time-out, some of the old pets are still on the field.
  for (const Pet& pet : field(loser))
    if (pet.alive()) addAction(BattleAction::PET_REMOVE, pet);

  // lineUp() adds the whole team again, behind its old waves.
  const std::size_t firstNewWave = sides_[loser].waves.size();
  lineUp(loser);
  sendWave(loser, firstNewWave);
  continueWith(loser);
}

// Continues a battle that was decided. This side makes the first move of a new round.
void Combat::continueWith(int side) {
  winner_.reset();
  turnCount_ = 0;
  startRound();
  beginTurn(side);
}

// Turns

bool Combat::isBeaten(int side) const { return std::ranges::none_of(field(side), &Pet::alive); }

// True if a pet on this side can still act in this round.
bool Combat::hasPetToMove(int side) const {
  return std::ranges::any_of(field(side) | std::views::drop(sides_[side].next), &Pet::alive);
}

void Combat::beginTurn(int side) {
  turn_ = side;
  usedThisTurn_.clear();
  selectNextPet(side);
  actions_.push_back(turnAction());

  Pet& pet = acting();
  setDefending(pet, false);
  changeMana(pet, MANA_PER_TURN);
  trigger(pet, &CombatRules::Buff::atTurnStart);
  if (!pet.alive() || isBeaten(1 - side)) endTurn();
}

// Makes the next pet that hasn't fainted the acting one. The first pet follows after the last one.
void Combat::selectNextPet(int side) {
  Side& own = sides_[side];
  if (!hasPetToMove(side)) own.next = 0;
  while (!field(side)[own.next].alive()) ++own.next;
  own.current = own.next;
  ++own.next;
}

void Combat::endTurn() {
  finishTurn(acting());

  const int enemy = 1 - turn_;
  const bool hasDefeatedWave = isBeaten(enemy), hasLostWave = isBeaten(turn_);
  if (hasDefeatedWave) sendNextWave(enemy);
  if (hasLostWave && !winner_) sendNextWave(turn_);
  if (winner_) return;

  // The side that has defeated a wave makes the first move against the next one. If both sides
  // have, it is the enemy.
  if (hasLostWave)
    beginTurn(enemy);
  else if (hasDefeatedWave)
    beginTurn(turn_);
  else
    continueRound();
}

// Sends the next wave of a side whose pets have all fainted. Without another wave, the side loses
// the battle.
void Combat::sendNextWave(int side) {
  const std::size_t nextWave = sides_[side].wave + 1;
  if (nextWave < sides_[side].waves.size())
    sendWave(side, nextWave);
  else
    winner_ = 1 - side;
}

// Called after a turn that hasn't defeated a wave. Other turns needn't be counted, because the
// number of waves limits them.
void Combat::continueRound() {
  ++turnCount_;
  if (turnCount_ >= MAX_TURNS)
    winner_ = SECOND_SIDE;
  else
    beginTurn(nextSide());
}

void Combat::finishTurn(Pet& pet) {
  trigger(pet, &CombatRules::Buff::atTurnEnd);
  if (!pet.alive()) return;

  shortenCooldowns(pet);
  shortenBuffs(pet);
}

void Combat::shortenCooldowns(Pet& pet) {
  const std::vector<int> before = pet.cooldowns;
  for (int id = 0; id < std::ssize(pet.cooldowns); ++id) {
    const bool startsNow = std::ranges::count(usedThisTurn_, id) > 0;
    if (pet.cooldowns[id] > 0 && !startsNow) --pet.cooldowns[id];
  }
  if (pet.cooldowns != before)
    addAction(BattleAction::COOLDOWNS, pet, {{BATTLE_PET_COOLDOWNS, pet.cooldowns}});
}

// Counts a turn towards the duration of the pet's buffs, and ends those that have run out.
void Combat::shortenBuffs(Pet& pet) {
  const auto wearsOff = [](const Buff& buff) { return !buff.rule->passive; };
  for (Buff& buff : pet.buffs) {
    if (!wearsOff(buff)) continue;
    if (!buff.fresh) --buff.turnsLeft;
    buff.fresh = false;
  }
  endBuffs(pet, [&](const Buff& buff) { return wearsOff(buff) && buff.turnsLeft <= 0; });
  if (std::ranges::any_of(pet.buffs, wearsOff))
    addAction(BattleAction::BUFF_DURATIONS, pet, {{BATTLE_PET_BUFFS, describeBuffs(pet)}});
}

// Returns the side that moves next. Starts a new round when all pets have acted.
int Combat::nextSide() {
  for (const int side : {1 - turn_, turn_})
    if (hasPetToMove(side)) return side;

  startRound();
  return FIRST_SIDE;
}

// Lets all pets on the field act once more.
void Combat::startRound() {
  for (Side& side : sides_) side.next = 0;
}

// Replaces a side's pets on the field by those of another wave.
void Combat::sendWave(int side, std::size_t wave) {
  // Clients remove the second side's fainted pets when a new wave of the first side enters.
  if (side == FIRST_SIDE)
    for (Pet& pet : field(SECOND_SIDE)) pet.gone = !pet.alive();

  Side& own = sides_[side];
  own.wave = wave;
  own.current = own.next = 0;
  for (const Pet& pet : field(side)) addAction(BattleAction::PET_ADD, pet, describe(pet));
  actions_.push_back({{ACTION_TYPE, BattleAction::ADVANCE_WAVE}, {BATTLE_PLAYER_INDEX, side}});

  // Start the passive buffs of the new pets, and then those that their enemies give to them. These
  // enemies have already given their buffs to their own side.
  for (Pet& pet : field(side)) startPassives(pet);
  const std::optional<int> onlySide = side;
  for (Pet& enemy : field(1 - side))
    if (enemy.alive()) startPassives(enemy, onlySide);
}

// Effects of skills

// Returns the index of a pet in the wave on the field. It is out of range if the pet belongs to
// another wave, because the pets of all waves are numbered consecutively.
int Combat::positionOnField(Place place) const {
  return place.index - field(place.side).front().place.index;
}

// Returns the pets on the field that match `kind`, including fainted ones.
std::vector<Combat::Pet*> Combat::among(CombatRules::Target kind, Pet& actor, Pet* chosen) {
  const auto matches = [&](const Pet& pet) {
    const bool own = pet.place.side == actor.place.side;
    const bool withChosen = chosen && pet.place.side == chosen->place.side;
    switch (kind) {
      case CombatRules::NOBODY:
        return false;
      case CombatRules::ALL:
        return true;
      case CombatRules::SELF:
        return &pet == &actor;
      case CombatRules::OWN_TEAM:
        return own;
      case CombatRules::OWN_OTHERS:
        return own && &pet != &actor;
      case CombatRules::ENEMY_TEAM:
        return !own;
      case CombatRules::CHOSEN:
        return &pet == chosen;
      case CombatRules::CHOSEN_TEAM:
        return withChosen;
      case CombatRules::CHOSEN_OTHERS:
        return withChosen && &pet != chosen;
    }
    return false;
  };

  std::vector<Pet*> found;
  for (int side : {0, 1})
    for (Pet& pet : field(side))
      if (!pet.gone && matches(pet)) found.push_back(&pet);
  return found;
}

std::vector<Combat::Pet*> Combat::targets(const Action& action, Pet& actor, Pet* chosen) {
  std::vector<Pet*> pets = among(action.target, actor, chosen);
  std::erase_if(pets, [&](const Pet* pet) {
    const bool affected = pet->alive() ? action.affectsLiving : action.affectsFainted;
    return !affected;
  });
  return pets;
}

// Returns the pets that can be chosen as the target of a skill, or a single null if the skill needs
// no choice.
std::vector<Combat::Pet*> Combat::choices(const Skill& skill) {
  if (skill.choice == CombatRules::NOBODY) return {nullptr};

  std::vector<Pet*> pets = among(skill.choice, acting());
  std::erase_if(pets, [&](const Pet* pet) {
    if (!skill.mayChoose(pet->elementId)) return true;
    if (skill.choosesFainted) return pet->alive();
    return !pet->alive() || pet->has(&CombatRules::Buff::hides);
  });
  return pets;
}

void Combat::startCooldown(int id, const Skill& skill) {
  Pet& pet = acting();
  if (skill.cooldown > 0) {
    pet.cooldowns[id] = skill.cooldown;
    usedThisTurn_.push_back(id);  // this turn doesn't count towards the cooldown
  } else if (skill.instant) {
    // Block the skill until the end of this turn. Otherwise it could be used again and again.
    pet.cooldowns[id] = 1;
  }
  addAction(BattleAction::SKILL, pet,
            {{BATTLE_SKILL_ID, id}, {BATTLE_PET_COOLDOWNS, pet.cooldowns}});
}

// Subtracts the cost of a skill. Pets always keep at least 1 health, and the cost doesn't count as
// damage.
void Combat::payFor(const Skill& skill, Pet& pet) {
  changeMana(pet, -skill.manaCost);

  const int healthCost = std::min(skill.healthCost, pet.health - 1);
  if (healthCost <= 0) return;
  pet.health -= healthCost;
  addHealthChange(pet, -healthCost);
}

// Performs the actions of a skill that the pet `self` uses, or of a buff that it has. The strength
// of the actions depends on `source`, which is the same pet, or the one that gave it the buff.
void Combat::perform(const std::vector<Action>& actions, Pet& self, Pet* chosen, Pet& source) {
  for (const Action& action : actions)
    for (Pet* target : targets(action, self, chosen)) performOn(*target, action, source);
}

void Combat::performOn(Pet& target, const Action& action, Pet& source) {
  if (action.effect != CombatRules::NO_EFFECT)
    addAction(BattleAction::FX, target, {{BATTLE_FX, action.effect}});
  apply(action, source, target);
  for (const CombatRules::Buff& buff : action.buffs)
    if (target.alive()) addBuff(target, buff, source);
}

void Combat::apply(const Action& action, Pet& actor, Pet& target) {
  // Negative in actions that take health or mana.
  const double change =
      actor.stats[action.stat] * action.multiplier + roll(action.least, action.most);
  const double damage = -change;

  switch (action.kind) {
    case Action::NONE:
      break;
    case Action::CHANGE: {
      // An attack does some damage even if the pet's stat is 0.
      const bool isAttack = action.multiplier < 0 || damage > 0;
      if (isAttack)
        hit(actor, target, damage, action.stat);
      else
        changeHealth(target, rounded(change),
                     {.element = actor.elementId, .bonus = 0, .critical = false});
      break;
    }
    case Action::DRAIN: {
      const int taken = hit(actor, target, damage, action.stat);
      if (actor.alive()) changeHealth(actor, taken);
      break;
    }
    case Action::PERCENT:
      changeHealth(target, rounded(target.stats[HEALTH] * change / 100));
      break;
    case Action::SHIELD:
      setShield(target, std::max(target.shield, rounded(change)));
      break;
    case Action::MANA_CHANGE:
      changeMana(target, rounded(change));
      break;
    case Action::MANA_DRAIN: {
      const int taken = -changeMana(target, rounded(change));
      changeMana(actor, taken);
      break;
    }
    case Action::REMOVE:
      remove(target);
      break;
    case Action::END_BUFFS:
    case Action::END_NEGATIVE:
    case Action::END_POSITIVE:
      endBuffs(target, [&](const Buff& buff) { return isEndedBy(action.kind, *buff.rule); });
  }
}

// Damages the target. `stat` determines which defense it has. Returns the health that it has lost.
int Combat::hit(Pet& actor, Pet& target, double amount, Stat stat) {
  const bool critical = roll(0, MAX_LUCK - 1) < actor.stats[LUCK];

  double baseDamage = afterDefense(amount, defenseAgainst(stat, target.stats));
  if (critical) baseDamage *= 1.5;
  baseDamage *= actor.damageGivenFactor();
  baseDamage *= target.damageTakenFactor();
  if (target.defending) baseDamage *= 0.5;

  // Clients receive the bonus separately, so it needs a rounded value of its own.
  const double advantage = rules_.advantage(actor.elementId, target.elementId);
  const int bonus = rounded(baseDamage * advantage);
  const int damage = std::max(rounded(baseDamage) + bonus, 1);
  return takeDamage(target, damage,
                    {.element = actor.elementId, .bonus = bonus, .critical = critical});
}

// Takes the damage from the pet's shield first, and the rest from its health. Returns the health
// that the pet has lost.
int Combat::takeDamage(Pet& pet, int damage, Impact impact) {
  const int absorbed = std::min(damage, pet.shield);
  setShield(pet, pet.shield - absorbed);

  const int remaining = damage - absorbed;
  const int change = changeHealth(pet, -remaining, impact);
  return -change;
}

// Heals the pet, or damages it if `change` is negative. Returns the actual change, which is smaller
// if the pet reaches its full health or faints.
int Combat::changeHealth(Pet& pet, int change, Impact impact) {
  const int before = pet.health;
  const int actual = std::clamp(change, -before, pet.stats[HEALTH] - before);
  if (actual == 0) return 0;

  pet.health += actual;
  // Show the full damage, even if the pet had less health left.
  const int shown = change < 0 ? change : actual;
  addHealthChange(pet, shown, impact);

  const int damage = -actual;
  if (damage > 0) sides_[1 - pet.place.side].tally.damage += damage;
  updateBuffs(pet, before);
  return actual;
}

// Called when the pet has been damaged or healed. Fainted pets lose most of their buffs, revived
// pets start their passive ones, and damage wakes a sleeping pet.
void Combat::updateBuffs(Pet& pet, int healthBefore) {
  const bool wasRevived = healthBefore == 0;
  const bool wasDamaged = pet.health < healthBefore;
  if (!pet.alive())
    faint(pet);
  else if (wasRevived)
    startPassives(pet);
  else if (wasDamaged)
    endBuffs(pet, [](const Buff& buff) { return buff.rule->sleeps; });
}

// Ends the pet's shield and buffs. Only the passive buffs that other pets gave it remain.
void Combat::faint(Pet& pet) {
  sides_[pet.place.side].tally.fainted.push_back(pet.record.value(PET_ID, 0));
  setShield(pet, 0);
  endBuffs(pet, [](const Buff& buff) { return !buff.rule->passive; });

  // Passive buffs end when the pet that gave them faints.
  const auto isFromPet = [&](const Buff& buff) {
    return buff.rule->passive && buff.source == &pet;
  };
  for (Pet* holder : among(CombatRules::ALL, pet)) endBuffs(*holder, isFromPet);
}

// Returns the actual change in mana.
int Combat::changeMana(Pet& pet, int change) {
  const int actual = std::clamp(change, -pet.mana, pet.fullMana - pet.mana);
  if (actual == 0) return 0;

  pet.mana += actual;
  addAction(BattleAction::MANA_CHANGE, pet,
            {{BATTLE_PET_CURRENT_MANA, pet.mana},
             {BATTLE_MANA_CHANGE, actual},
             {BATTLE_EFFECT_MODIFIER, 0}});
  return actual;
}

// Removes a fainted pet for good, unless all pets on its side have fainted.
void Combat::remove(Pet& pet) {
  if (pet.alive() || pet.gone || isBeaten(pet.place.side)) return;

  pet.gone = true;
  addAction(BattleAction::PET_REMOVE, pet);
}

void Combat::setShield(Pet& pet, int shield) {
  if (shield == pet.shield) return;

  pet.shield = shield;
  addAction(BattleAction::SHIELD, pet, {{BATTLE_SHIELD, shield}});
}

void Combat::setDefending(Pet& pet, bool defending) {
  if (defending == pet.defending) return;

  pet.defending = defending;
  addAction(BattleAction::DEFEND, pet, {{BATTLE_PET_DEFENDING, defending}});
}

int Combat::roll(int least, int most) {
  if (most <= least) return least;
  return least + static_cast<int>(random_() % (most - least + 1));
}

// Buffs

// Adds the pet's passive buffs to their targets. If `onlySide` is given, skips the other side.
void Combat::startPassives(Pet& pet, std::optional<int> onlySide) {
  for (const auto& [id, link] : pet.skills)
    for (const Action& action : rules_.skill(link).actions) startPassives(action, pet, onlySide);
}

void Combat::startPassives(const Action& action, Pet& source, std::optional<int> onlySide) {
  for (const CombatRules::Buff& buff : action.buffs) {
    if (!buff.passive) continue;

    for (Pet* target : among(action.target, source)) {
      const bool isIncluded = !onlySide || target->place.side == *onlySide;
      if (isIncluded) addBuff(*target, buff, source);
    }
  }
}

// Adds a buff, or restarts it if the pet already has it. Passive buffs from several pets add up.
void Combat::addBuff(Pet& pet, const CombatRules::Buff& rule, Pet& source) {
  const auto active = std::ranges::find(pet.buffs, &rule, &Buff::rule);
  const bool restarts = active != pet.buffs.end() && !rule.passive;
  if (restarts) {
    active->turnsLeft = rule.duration;
    active->fresh = skipsNextTurn(pet, rule);
    active->source = &source;
    addAction(BattleAction::BUFF_DURATIONS, pet, {{BATTLE_PET_BUFFS, describeBuffs(pet)}});
    return;
  }

  const Buff buff{.rule = &rule,
                  .index = buffCount_,
                  .turnsLeft = rule.passive ? 0 : rule.duration,
                  .fresh = skipsNextTurn(pet, rule),
                  .source = &source};
  ++buffCount_;
  pet.buffs.push_back(buff);
  addAction(BattleAction::BUFF_ADD, pet, describe(buff, pet));
}

// True if the pet's next turn doesn't count towards the duration of a new buff.
bool Combat::skipsNextTurn(const Pet& pet, const CombatRules::Buff& rule) const {
  // The acting pet gets the buff during its own turn, so the rest of that turn doesn't count. After
  // an instant skill, countRestOfTurn() can change this.
  if (&pet == &acting()) return true;

  // A protective buff lasts for full rounds, so a turn that the pet still has in this round doesn't
  // count.
  const bool hasTurnLeft = positionOnField(pet.place) >= sides_[pet.place.side].next;
  return hasTurnLeft && rule.protects();
}

void Combat::endBuffs(Pet& pet, const std::function<bool(const Buff&)>& ends) {
  for (const Buff& buff : pet.buffs)
    if (ends(buff))
      addAction(BattleAction::BUFF_REMOVE, pet, {{BATTLE_PET_BUFF_INDEX, buff.index}});
  std::erase_if(pet.buffs, ends);
}

// Performs the actions that the pet's buffs have for the start or the end of a turn.
void Combat::trigger(Pet& pet, std::vector<Action> CombatRules::Buff::*actions) {
  // Use a copy, because the actions may add or end buffs.
  const std::vector<Buff> buffs = pet.buffs;
  for (const Buff& buff : buffs)
    if (pet.alive()) perform(buff.rule->*actions, pet, nullptr, *buff.source);
}

// Actions for clients

void Combat::addHealthChange(const Pet& pet, int change, Impact impact) {
  addAction(BattleAction::HEALTH_CHANGE, pet,
            {{BATTLE_PET_CURRENT_HEALTH, pet.health},
             {BATTLE_HEALTH_CHANGE, change},
             {BATTLE_EFFECT_MODIFIER, impact.bonus},
             {BATTLE_EFFECT_CRIT, impact.critical},
             {BATTLE_EFFECT_TYPE, impact.element}});
}

void Combat::addAction(int action, const Pet& pet, Json keys) {
  keys[ACTION_TYPE] = action;
  keys[BATTLE_PLAYER_INDEX] = pet.place.side;
  keys[BATTLE_PET_INDEX] = pet.place.index;
  actions_.push_back(std::move(keys));
}

Json Combat::turnAction() const {
  return {{ACTION_TYPE, BattleAction::CURRENT_PLAYER},
          {BATTLE_CURRENT_PLAYER_INDEX, turn_},
          {BATTLE_CURRENT_PET_INDEX, acting().place.index}};
}

Json Combat::describe(int side) const {
  Json pets = Json::array();
  for (const Pet& pet : field(side)) pets.push_back(describe(pet));

  const Pet& current = field(side)[sides_[side].current];
  return {{BATTLE_PLAYER_INDEX, side},
          {BATTLE_CURRENT_PET_INDEX, current.place.index},
          {BATTLE_PETS, pets}};
}

Json Combat::describe(const Pet& pet) {
  Json keys = {
      {BATTLE_PET_INDEX, pet.place.index},     {BATTLE_PET_TOTAL_HEALTH, pet.stats[HEALTH]},
      {BATTLE_PET_CURRENT_HEALTH, pet.health}, {BATTLE_PET_TOTAL_MANA, pet.fullMana},
      {BATTLE_PET_CURRENT_MANA, pet.mana},     {BATTLE_PET_DEFENDING, pet.defending},
      {BATTLE_PET_BUFFS, Json::array()},  // buffs are sent as separate actions
      {BATTLE_PET_COOLDOWNS, pet.cooldowns}};
  keys.update(pet.record);
  return keys;
}

// If the buff was given by an enemy, omits its source, because clients search for the source only
// on the pet's own side.
Json Combat::describe(const Buff& buff, const Pet& holder) {
  Json keys = {{BATTLE_PET_BUFF_INDEX, buff.index},
               {BATTLE_PET_BUFF_ID, buff.rule->id},
               {BATTLE_PET_BUFF_DURATION, buff.turnsLeft}};
  if (buff.source->place.side == holder.place.side)
    keys[BATTLE_SOURCE_PET_INDEX] = buff.source->place.index;
  return keys;
}

Json Combat::describeBuffs(const Pet& pet) {
  Json buffs = Json::array();
  for (const Buff& buff : pet.buffs) buffs.push_back(describe(buff, pet));
  return buffs;
}

}  // namespace localserver
