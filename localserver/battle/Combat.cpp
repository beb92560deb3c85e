#include "localserver/battle/Combat.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "es/BattleAction.h"
#include "es/EsConstants.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int LAST_SKILL = 99;  // skills with a higher id are ignored

int rounded(double value) { return static_cast<int>(std::lround(std::clamp(value, -1e9, 1e9))); }

}  // namespace

bool Combat::Pet::has(bool CombatRules::Buff::*effect) const {
  return std::ranges::any_of(buffs, [=](const Buff& buff) { return buff.rule->*effect; });
}

bool Combat::Pet::helpless() const {
  return has(&CombatRules::Buff::stuns) || has(&CombatRules::Buff::sleeps);
}

double Combat::Pet::factor(int CombatRules::Buff::*percent) const {
  double factor = 1;
  for (const Buff& buff : buffs) factor *= std::max(0, 100 + buff.rule->*percent) / 100.0;
  return factor;
}

Combat::Combat(CombatRules rules, const Waves& first, const Waves& second, unsigned seed)
    : rules_(std::move(rules)), random_(seed) {
  for (int side : {0, 1}) {
    const Waves& waves = side ? second : first;
    if (waves.empty() || std::ranges::any_of(waves, &Waves::value_type::empty))
      throw std::invalid_argument("a battle needs pets on both sides");
    sides_[side].roster = waves;
    lineUp(side);
  }
  actions_.push_back({{ACTION_TYPE, BattleAction::START_BATTLE},
                      {BATTLE_SEED, static_cast<int>(seed % 1'000'000'000)},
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
    for (const Fighter& fighter : wave) pets.push_back(petOf(fighter, {side, own.petCount++}));
  }
}

Combat::Pet Combat::petOf(const Fighter& fighter, Place place) const {
  Pet pet{fighter, place, rules_.element(fighter.element), 0};
  pet.health = pet.stats[HEALTH] = std::max(pet.stats[HEALTH], 1);
  std::erase_if(pet.skills, [&](const auto& skill) {
    return skill.first < 0 || skill.first > LAST_SKILL || !rules_.knows(skill.second);
  });
  for (const auto& [id, link] : pet.skills) {
    pet.cooldowns.resize(id + 1);
    if (const int cost = rules_.skill(link).manaCost; cost > 0)
      pet.mana = pet.fullMana = std::max({cost, pet.fullMana, FULL_MANA});
  }
  return pet;
}

Combat::Tally Combat::tally(int side) const {
  const Side& other = sides_.at(1 - side);
  double full = 0, left = 0;
  for (const Fighter& fighter : other.roster | std::views::join)
    full += std::max(fighter.stats[HEALTH], 1);
  for (const Pet& pet : other.waves | std::views::drop(other.wave) | std::views::join)
    left += pet.health;
  Tally tally = sides_.at(side).tally;
  tally.share = std::max(1 - left / full, 0.0);
  return tally;
}

// Moves

bool Combat::isReady(int id) const {
  const Pet& pet = acting();
  if (winner_ || pet.helpless() || !pet.skills.contains(id)) return false;
  const Skill& skill = rules_.skill(pet.skills.at(id));
  const bool costs = skill.manaCost > 0 || skill.healthCost > 0;
  return !skill.isPassive() && pet.cooldowns[id] == 0 && pet.mana >= skill.manaCost &&
         pet.health >= skill.healthCost && !(costs && pet.has(&CombatRules::Buff::silences));
}

bool Combat::hasChoice() {
  return std::ranges::any_of(acting().skills, [this](const auto& skill) {
    return isReady(skill.first) && !choices(rules_.skill(skill.second)).empty();
  });
}

bool Combat::useSkill(int id, std::optional<Place> target) {
  if (!isReady(id)) return false;
  Pet& pet = acting();
  const Skill& skill = rules_.skill(pet.skills.at(id));
  const std::vector<Pet*> allowed = choices(skill);
  const auto chosen = std::ranges::find_if(
      allowed, [&](const Pet* each) { return !each || each->place == target; });
  if (chosen == allowed.end()) return false;

  // An instant skill without a cooldown can be used only once in a turn.
  pet.cooldowns[id] = std::max<int>(skill.cooldown, skill.instant);
  if (skill.cooldown > 0) usedThisTurn_.push_back(id);
  addAction(BattleAction::SKILL, pet,
            {{BATTLE_SKILL_ID, id}, {BATTLE_PET_COOLDOWNS, pet.cooldowns}});
  payFor(skill, pet);
  perform(skill.actions, pet, *chosen, pet);
  if (!skill.instant || !pet.alive() || isBeaten(1 - turn_)) {
    endTurn();
  } else {
    // This turn counts towards the duration of the pet's new buffs, except those that protect the
    // pet or act at the start of a turn.
    for (Buff& buff : pet.buffs)
      buff.fresh &= buff.rule->protects() || !buff.rule->atTurnStart.empty();
  }
  return true;
}

bool Combat::defend() {
  if (winner_ || acting().helpless()) return false;
  setDefending(acting(), true);
  endTurn();
  return true;
}

bool Combat::handTurnTo(int pet) {
  if (winner_) return false;
  const std::vector<Pet>& pets = field(turn_);
  const int place = pet - pets.front().place.index;
  if (place < 0 || place >= std::ssize(pets) || !pets[place].alive()) return false;
  sides_[turn_].current = place;
  sides_[turn_].next = place + 1;
  usedThisTurn_.clear();
  return true;
}

void Combat::autoMove() {
  if (winner_) return;
  Pet& pet = acting();
  struct {
    double worth = -1;
    int skill = 0;
    std::optional<Place> target;
  } best;
  for (const auto& [id, link] : pet.skills) {
    if (!isReady(id)) continue;
    const Skill& skill = rules_.skill(link);
    for (Pet* chosen : choices(skill)) {
      // Make the choice less predictable.
      const double value = worth(skill, chosen) * roll(70, 130);
      if (value > best.worth)
        best = {value, id, chosen ? std::optional(chosen->place) : std::nullopt};
    }
  }
  if (!useSkill(best.skill, best.target)) endTurn();
}

// Estimates the value of a skill, which is roughly the health that it takes from enemies or gives
// to allies.
double Combat::worth(const Skill& skill, Pet* chosen) {
  Pet& pet = acting();
  const double blow = std::max(pet.stats[ATTACK], pet.stats[MAGIC]);
  double sum = skill.instant ? blow : 0;
  for (const Action& action : skill.actions) {
    for (const Pet* target : targets(action, pet, chosen)) {
      double change = pet.stats[action.stat] * action.multiplier;
      if (change == 0) change = (action.least + std::max(action.least, action.most)) / 2.0;
      if (action.kind == Action::PERCENT) change *= target->stats[HEALTH] / 100.0;
      const bool changesHealth = action.kind != Action::NONE && action.kind != Action::MANA_CHANGE;
      // The value of reviving a fainted pet is added below.
      if (!changesHealth || (chosen && !chosen->alive())) change = 0;
      const double missing = target->stats[HEALTH] - target->health;
      const double need = missing / target->stats[HEALTH];
      const bool friendly = target->place.side == turn_;
      const int good = friendly ? 1 : -1;  // healing is good for allies and bad for enemies
      if (!target->alive())
        sum += 2 * blow;
      else if (action.kind == Action::MANA_DRAIN)
        sum += target->mana > 0 ? blow / 2 : 0;
      else if (change < 0)
        sum += good * change * (1 + rules_.advantage(pet.elementId, target->elementId)) *
               (1 + need / 2);
      else
        sum += good * std::min(change, missing) * 1.5 * need;
      for (const CombatRules::Buff& buff : action.buffs) {
        if (!buff.isSupported() || std::ranges::count(target->buffs, &buff, &Buff::rule)) continue;
        const bool wanted = friendly ? !buff.negative : !buff.positive;
        sum += wanted ? blow * (friendly ? 0.3 + need : 1.2 - need) : -blow;
      }
    }
  }
  return sum;
}

void Combat::concede(int side) {
  actions_.push_back({{ACTION_TYPE, BattleAction::CONCEDE}, {BATTLE_PLAYER_INDEX, side}});
  winner_ = 1 - side;
}

void Combat::revive(bool allWaves) {
  const int side = 1 - winner_.value();
  winner_.reset();
  if (allWaves) {
    // After a time-out, some pets are still on the field and some waves haven't fought yet.
    for (Pet& pet : field(side))
      if (pet.alive()) addAction(BattleAction::PET_REMOVE, pet, Json::object());
    sides_[side].wave = sides_[side].waves.size() - 1;
    lineUp(side);
    sendNextWave(side);
  }
  for (Pet& pet : field(side))
    if (!pet.gone) changeHealth(pet, pet.stats[HEALTH]);
  sides_[0].next = sides_[1].next = turnCount_ = 0;
  beginTurn(side);
}

// Turns

bool Combat::isBeaten(int side) { return std::ranges::none_of(field(side), &Pet::alive); }

// True if the side has a pet that hasn't acted in this round.
bool Combat::isDue(int side) {
  return std::any_of(field(side).begin() + sides_[side].next, field(side).end(),
                     std::mem_fn(&Pet::alive));
}

void Combat::beginTurn(int side) {
  turn_ = side;
  usedThisTurn_.clear();
  Side& own = sides_[side];
  if (!isDue(side)) own.next = 0;
  do own.current = own.next++;
  while (!acting().alive());
  actions_.push_back(turnAction());
  setDefending(acting(), false);
  changeMana(acting(), MANA_PER_TURN);
  trigger(acting(), &CombatRules::Buff::atTurnStart);
  if (!acting().alive() || isBeaten(1 - side)) endTurn();
}

void Combat::endTurn() {
  finishTurn(acting());
  if (const auto side = nextSide()) beginTurn(*side);
}

void Combat::finishTurn(Pet& pet) {
  trigger(pet, &CombatRules::Buff::atTurnEnd);
  if (!pet.alive()) return;
  const std::vector<int> before = pet.cooldowns;
  for (int id = 0; id < std::ssize(before); ++id)
    if (before[id] > 0 && !std::ranges::count(usedThisTurn_, id)) --pet.cooldowns[id];
  if (pet.cooldowns != before)
    addAction(BattleAction::COOLDOWNS, pet, {{BATTLE_PET_COOLDOWNS, pet.cooldowns}});

  const auto wearsOff = [](const Buff& buff) { return !buff.rule->passive; };
  for (Buff& buff : pet.buffs)
    if (wearsOff(buff) && !std::exchange(buff.fresh, false)) --buff.turnsLeft;
  endBuffs(pet, [&](const Buff& buff) { return wearsOff(buff) && buff.turnsLeft <= 0; });
  if (std::ranges::any_of(pet.buffs, wearsOff))
    addAction(BattleAction::BUFF_DURATIONS, pet, {{BATTLE_PET_BUFFS, describeBuffs(pet)}});
}

// Returns the side that moves next, or nothing if the battle is decided.
std::optional<int> Combat::nextSide() {
  std::optional<int> victor;
  for (const int side : {1 - turn_, turn_}) {
    if (!isBeaten(side)) continue;
    if (sides_[side].wave + 1 == sides_[side].waves.size()) {
      winner_ = 1 - side;
      return std::nullopt;
    }
    sendNextWave(side);
    victor = 1 - side;
  }
  if (victor) return victor;
  if (++turnCount_ >= MAX_TURNS) {
    winner_ = 1;
    return std::nullopt;
  }
  for (const int side : {1 - turn_, turn_})
    if (isDue(side)) return side;
  sides_[0].next = sides_[1].next = 0;
  return 0;
}

void Combat::sendNextWave(int side) {
  // Clients remove the enemy's fainted pets when the player's next wave enters.
  if (side == 0)
    for (Pet& pet : field(1)) pet.gone = !pet.alive();
  ++sides_[side].wave;
  sides_[side].current = sides_[side].next = 0;
  for (const Pet& pet : field(side)) addAction(BattleAction::PET_ADD, pet, describe(pet));
  actions_.push_back({{ACTION_TYPE, BattleAction::ADVANCE_WAVE}, {BATTLE_PLAYER_INDEX, side}});
  for (Pet& pet : field(side)) startPassives(pet);
  for (Pet& pet : field(1 - side))
    if (pet.alive()) startPassives(pet, 1 - side);
}

// Effects of skills

// Returns the pets on the field that match `kind`, including fainted ones.
std::vector<Combat::Pet*> Combat::among(CombatRules::Target kind, Pet& actor, Pet* chosen) {
  const auto fits = [&](const Pet& pet) {
    const bool own = pet.place.side == actor.place.side;
    const bool withChosen = chosen && pet.place.side == chosen->place.side;
    // True for each Target that the pet matches, in the order of the enum.
    const bool answers[] = {false,
                            true,
                            &pet == &actor,
                            own,
                            own && &pet != &actor,
                            !own,
                            &pet == chosen,
                            withChosen,
                            withChosen && &pet != chosen};
    return answers[kind];
  };
  std::vector<Pet*> found;
  for (int side : {0, 1})
    for (Pet& pet : field(side))
      if (!pet.gone && fits(pet)) found.push_back(&pet);
  return found;
}

std::vector<Combat::Pet*> Combat::targets(const Action& action, Pet& actor, Pet* chosen) {
  std::vector<Pet*> pets = among(action.target, actor, chosen);
  std::erase_if(pets, [&](const Pet* pet) {
    return !(pet->alive() ? action.affectsLiving : action.affectsFainted);
  });
  return pets;
}

// Returns the pets that can be chosen as the target of a skill, or a single null if the skill needs
// no choice.
std::vector<Combat::Pet*> Combat::choices(const Skill& skill) {
  if (skill.choice == CombatRules::NOBODY) return {nullptr};
  std::vector<Pet*> pets = among(skill.choice, acting(), nullptr);
  std::erase_if(pets, [&](const Pet* pet) {
    if (!skill.mayChoose(pet->elementId)) return true;
    return pet->alive() ? skill.choosesFainted || pet->has(&CombatRules::Buff::hides)
                        : !skill.choosesFainted;
  });
  return pets;
}

// `self` determines the targets, and `actor` the strength. They differ if the actions belong to a
// buff that `actor` gave to `self`.
void Combat::perform(const std::vector<Action>& actions, Pet& self, Pet* chosen, Pet& actor) {
  for (const Action& action : actions) {
    for (Pet* target : targets(action, self, chosen)) {
      if (action.effect >= 0) addAction(BattleAction::FX, *target, {{BATTLE_FX, action.effect}});
      apply(action, actor, *target);
      for (const CombatRules::Buff& buff : action.buffs)
        if (target->alive()) addBuff(*target, buff, actor);
    }
  }
}

void Combat::apply(const Action& action, Pet& actor, Pet& target) {
  const double amount =
      actor.stats[action.stat] * action.multiplier + roll(action.least, action.most);
  switch (action.kind) {
    case Action::NONE:
      break;
    case Action::CHANGE:
      if (action.multiplier < 0 || amount < 0)
        hit(actor, target, -amount, action.stat);
      else
        changeHealth(target, rounded(amount), actor.elementId);
      break;
    case Action::DRAIN:
      if (const int taken = hit(actor, target, -amount, action.stat); actor.alive())
        changeHealth(actor, taken);
      break;
    case Action::PERCENT:
      changeHealth(target, rounded(target.stats[HEALTH] * amount / 100));
      break;
    case Action::SHIELD:
      setShield(target, std::max(target.shield, rounded(amount)));
      break;
    case Action::MANA_CHANGE:
      changeMana(target, rounded(amount));
      break;
    case Action::MANA_DRAIN:
      changeMana(actor, -changeMana(target, rounded(amount)));
      break;
    case Action::REMOVE:
      remove(target);
      break;
    case Action::END_BUFFS:
    case Action::END_NEGATIVE:
    case Action::END_POSITIVE:
      endBuffs(target, [&](const Buff& buff) {
        return !buff.rule->passive &&
               action.kind != (buff.rule->negative ? Action::END_POSITIVE : Action::END_NEGATIVE);
      });
  }
}

// Returns the health that the target has lost.
int Combat::hit(Pet& actor, Pet& target, double amount, Stat stat) {
  const int defence = stat == ATTACK  ? target.stats[ARMOR]
                      : stat == MAGIC ? target.stats[RESIST]
                                      : 0;
  const bool critical = roll(0, 399) < actor.stats[LUCK];
  const double plain = std::max(amount - defence / 4.0, amount / 3) * (critical ? 1.5 : 1) *
                       actor.factor(&CombatRules::Buff::damageGiven) *
                       target.factor(&CombatRules::Buff::damageTaken) *
                       (target.defending ? 0.5 : 1);
  const int bonus = rounded(plain * rules_.advantage(actor.elementId, target.elementId));
  const int damage = std::max(rounded(plain) + bonus, 1);
  const int caught = std::min(damage, target.shield);
  setShield(target, target.shield - caught);
  if (caught == damage) return 0;
  return -changeHealth(target, caught - damage, actor.elementId, bonus, critical);
}

// Returns the actual change in health, which is smaller than `change` if the pet had less health
// left.
int Combat::changeHealth(Pet& pet, int change, int element, int bonus, bool critical) {
  const int before = pet.health;
  pet.health += std::clamp(change, -before, pet.stats[HEALTH] - before);
  if (pet.health == before) return 0;
  // Show the full damage, even if the pet had less health left.
  addHealthChange(pet, std::min(change, pet.health - before), element, bonus, critical);
  sides_[1 - pet.place.side].tally.damage += std::max(before - pet.health, 0);
  if (!pet.alive())
    faint(pet);
  else if (before == 0)
    startPassives(pet);
  else if (change < 0)
    endBuffs(pet, [](const Buff& buff) { return buff.rule->sleeps; });
  return pet.health - before;
}

// Removes all buffs from the pet, except passive buffs from other pets. Also removes the passive
// buffs that this pet has given to others.
void Combat::faint(Pet& pet) {
  sides_[pet.place.side].tally.fainted.push_back(pet.record.value(PET_ID, 0));
  setShield(pet, 0);
  endBuffs(pet, [](const Buff& buff) { return !buff.rule->passive; });
  for (Pet* each : among(CombatRules::ALL, pet, nullptr))
    endBuffs(*each, [&](const Buff& buff) { return buff.rule->passive && buff.source == &pet; });
}

// Subtracts the cost of a skill. Pets always keep at least 1 health, and the cost doesn't count as
// damage.
void Combat::payFor(const Skill& skill, Pet& pet) {
  changeMana(pet, -skill.manaCost);
  if (const int paid = std::min(skill.healthCost, pet.health - 1); paid > 0) {
    pet.health -= paid;
    addHealthChange(pet, -paid);
  }
}

// Returns the actual change in mana.
int Combat::changeMana(Pet& pet, int change) {
  change = std::clamp(change, -pet.mana, pet.fullMana - pet.mana);
  pet.mana += change;
  if (change)
    addAction(BattleAction::MANA_CHANGE, pet,
              {{BATTLE_PET_CURRENT_MANA, pet.mana},
               {BATTLE_MANA_CHANGE, change},
               {BATTLE_EFFECT_MODIFIER, 0}});
  return change;
}

// Removes a fainted pet for good, unless all pets on its side have fainted.
void Combat::remove(Pet& pet) {
  if (pet.alive() || isBeaten(pet.place.side) || std::exchange(pet.gone, true)) return;
  addAction(BattleAction::PET_REMOVE, pet, Json::object());
}

// Adds the pet's passive buffs to their targets. Skips the side `served`, whose pets already have
// these buffs.
void Combat::startPassives(Pet& pet, int served) {
  for (const auto& [id, link] : pet.skills)
    for (const Action& action : rules_.skill(link).actions)
      for (const CombatRules::Buff& buff : action.buffs)
        if (buff.passive)
          for (Pet* target : among(action.target, pet, nullptr))
            if (target->place.side != served) addBuff(*target, buff, pet);
}

void Combat::setShield(Pet& pet, int shield) {
  if (std::exchange(pet.shield, shield) != shield)
    addAction(BattleAction::SHIELD, pet, {{BATTLE_SHIELD, shield}});
}

void Combat::setDefending(Pet& pet, bool defending) {
  if (std::exchange(pet.defending, defending) != defending)
    addAction(BattleAction::DEFEND, pet, {{BATTLE_PET_DEFENDING, defending}});
}

// Adds a buff, or restarts it if the pet already has it. Passive buffs from several pets add up.
void Combat::addBuff(Pet& pet, const CombatRules::Buff& rule, Pet& source) {
  // Don't count a turn that the pet still has in this round, so that a protective buff lasts for
  // full rounds.
  const int side = pet.place.side;
  const bool due = &pet - field(side).data() >= sides_[side].next;
  const bool fresh = &pet == &acting() || (due && rule.protects());
  Buff buff{&rule, buffCount_, rule.passive ? 0 : rule.duration, fresh, &source};
  const auto had = std::ranges::find(pet.buffs, &rule, &Buff::rule);
  if (had != pet.buffs.end() && !rule.passive) {
    buff.index = had->index;
    *had = buff;
    return addAction(BattleAction::BUFF_DURATIONS, pet, {{BATTLE_PET_BUFFS, describeBuffs(pet)}});
  }
  ++buffCount_;
  pet.buffs.push_back(buff);
  addAction(BattleAction::BUFF_ADD, pet, describe(buff, pet));
}

void Combat::endBuffs(Pet& pet, const std::function<bool(const Buff&)>& ends) {
  for (const Buff& buff : pet.buffs)
    if (ends(buff))
      addAction(BattleAction::BUFF_REMOVE, pet, {{BATTLE_PET_BUFF_INDEX, buff.index}});
  std::erase_if(pet.buffs, ends);
}

void Combat::trigger(Pet& pet, std::vector<Action> CombatRules::Buff::*actions) {
  for (const Buff& buff : std::vector(pet.buffs))
    if (pet.alive()) perform(buff.rule->*actions, pet, nullptr, *buff.source);
}

int Combat::roll(int least, int most) {
  return most > least ? least + static_cast<int>(random_() % (most - least + 1)) : least;
}

// Actions for clients

void Combat::addHealthChange(const Pet& pet, int change, int element, int bonus, bool critical) {
  addAction(BattleAction::HEALTH_CHANGE, pet,
            {{BATTLE_PET_CURRENT_HEALTH, pet.health},
             {BATTLE_HEALTH_CHANGE, change},
             {BATTLE_EFFECT_MODIFIER, bonus},
             {BATTLE_EFFECT_CRIT, critical},
             {BATTLE_EFFECT_TYPE, element}});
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
  return {{BATTLE_PLAYER_INDEX, side},
          {BATTLE_CURRENT_PET_INDEX, field(side)[sides_[side].current].place.index},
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
