#include "localserver/battle/Combat.h"

#include <algorithm>
#include <cmath>

#include "es/BattleAction.h"
#include "es/EsConstants.h"

namespace localserver {

using namespace EsConstants;

namespace {

int rounded(double value) { return static_cast<int>(std::lround(value)); }

}  // namespace

bool Combat::Pet::stunned() const {
  return std::ranges::any_of(buffs, [](const Buff& buff) { return buff.rule->stuns; });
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
    int index = 0;
    for (const std::vector<Fighter>& wave : waves) {
      std::vector<Pet>& pets = sides_[side].waves.emplace_back();
      for (const Fighter& fighter : wave) {
        pets.push_back(
            {fighter, {side, index++}, rules_.element(fighter.element), fighter.stats[HEALTH]});
        pets.back().cooldowns.resize(fighter.skills.empty() ? 0
                                                            : fighter.skills.rbegin()->first + 1);
      }
    }
  }
  actions_.push_back({{ACTION_TYPE, BattleAction::START_BATTLE},
                      {BATTLE_SEED, static_cast<int>(seed % 1'000'000'000)},
                      {BATTLE_PLAYER_INDEX, 0},
                      {BATTLE_CURRENT_PET_INDEX, 0}});
  beginTurn(0);
}

// Moves

bool Combat::isReady(int skill) const {
  const Pet& pet = acting();
  return !winner_ && !pet.stunned() && pet.skills.contains(skill) && pet.cooldowns[skill] == 0 &&
         !std::ranges::count(usedThisTurn_, skill);
}

bool Combat::useSkill(int id, std::optional<Place> target) {
  if (!isReady(id)) return false;
  Pet& pet = acting();
  const Skill& skill = rules_.skill(pet.skills.at(id));
  Pet* chosen = nullptr;
  for (Pet* each : targets(skill.choice, pet, nullptr))
    if (target && each->place.side == target->side && each->place.index == target->index)
      chosen = each;
  if (skill.choice != CombatRules::NOBODY && !chosen) return false;

  pet.cooldowns[id] = skill.cooldown;
  usedThisTurn_.push_back(id);
  tell(BattleAction::SKILL, pet, {{BATTLE_SKILL_ID, id}, {BATTLE_PET_COOLDOWNS, pet.cooldowns}});
  perform(skill.actions, pet, chosen);
  if (!skill.instant || !pet.alive() || targets(CombatRules::ENEMY_TEAM, pet, nullptr).empty()) {
    endTurn();
  } else {
    for (Buff& buff : pet.buffs) buff.fresh = false;  // this turn has the good of it
  }
  return true;
}

bool Combat::defend() {
  if (winner_ || acting().stunned()) return false;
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
    const bool chooses = skill.choice != CombatRules::NOBODY;
    for (Pet* chosen : chooses ? targets(skill.choice, pet, nullptr) : std::vector<Pet*>{nullptr}) {
      const double felt = worth(skill, chosen) * roll(70, 130);  // not quite predictable
      if (felt > best.worth)
        best = {felt, id, chosen ? std::optional(chosen->place) : std::nullopt};
    }
  }
  if (!useSkill(best.skill, best.target)) endTurn();
}

// Roughly the health that the skill takes from enemies and gives to friends.
double Combat::worth(const Skill& skill, Pet* chosen) {
  Pet& pet = acting();
  const double blow = std::max(pet.stats[ATTACK], pet.stats[MAGIC]);
  double sum = skill.instant ? blow : 0;
  for (const Action& action : skill.actions) {
    for (const Pet* target : targets(action.target, pet, chosen)) {
      const double amount = pet.stats[action.stat] * action.multiplier;
      const double missing = target->stats[HEALTH] - target->health;
      const double need = missing / target->stats[HEALTH];
      const bool friendly = target->place.side == turn_;
      if (amount < 0)
        sum -= amount * (1 + rules_.advantage(pet.elementId, target->elementId)) * (1 + need / 2);
      else
        sum += std::min(amount, missing) * 1.5 * need;
      for (const CombatRules::Buff& buff : action.buffs)
        if (!std::ranges::count(target->buffs, &buff, &Buff::rule))
          sum += blow * (friendly ? 0.3 + need : 1.2 - need);
    }
  }
  return sum;
}

void Combat::concede(int side) {
  actions_.push_back({{ACTION_TYPE, BattleAction::CONCEDE}, {BATTLE_PLAYER_INDEX, side}});
  winner_ = 1 - side;
}

void Combat::revive() {
  const int side = 1 - winner_.value();
  winner_.reset();
  for (Pet& pet : field(side)) changeHealth(pet, pet.stats[HEALTH]);
  sides_[0].next = sides_[1].next = 0;
  beginTurn(side);
}

// Turns

// Whether a pet of the side has not acted in this round.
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
  trigger(acting(), &CombatRules::Buff::atTurnStart);
  if (!acting().alive()) endTurn();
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
    tell(BattleAction::COOLDOWNS, pet, {{BATTLE_PET_COOLDOWNS, pet.cooldowns}});

  for (Buff& buff : pet.buffs)
    if (!std::exchange(buff.fresh, false)) --buff.turnsLeft;
  endBuffs(pet, [](const Buff& buff) { return buff.turnsLeft <= 0; });
  if (!pet.buffs.empty())
    tell(BattleAction::BUFF_DURATIONS, pet, {{BATTLE_PET_BUFFS, describeBuffs(pet)}});
}

// None when the battle is decided.
std::optional<int> Combat::nextSide() {
  std::optional<int> victor;
  for (const int side : {1 - turn_, turn_}) {
    if (std::ranges::any_of(field(side), &Pet::alive)) continue;
    if (sides_[side].waves.size() == 1) {
      winner_ = 1 - side;
      return std::nullopt;
    }
    sendNextWave(side);
    victor = 1 - side;
  }
  if (victor) return victor;
  for (const int side : {1 - turn_, turn_})
    if (isDue(side)) return side;
  sides_[0].next = sides_[1].next = 0;
  return 0;
}

void Combat::sendNextWave(int side) {
  sides_[side].waves.pop_front();
  sides_[side].current = sides_[side].next = 0;
  for (const Pet& pet : field(side)) tell(BattleAction::PET_ADD, pet, describe(pet));
  actions_.push_back({{ACTION_TYPE, BattleAction::ADVANCE_WAVE}, {BATTLE_PLAYER_INDEX, side}});
}

// What skills do

std::vector<Combat::Pet*> Combat::targets(CombatRules::Target kind, Pet& actor, Pet* chosen) {
  const auto fits = [&](const Pet& pet) {
    const bool own = pet.place.side == actor.place.side;
    const bool withChosen = chosen && pet.place.side == chosen->place.side;
    // In the order of the kinds.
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
      if (pet.alive() && fits(pet)) found.push_back(&pet);
  return found;
}

void Combat::perform(const std::vector<Action>& actions, Pet& actor, Pet* chosen) {
  for (const Action& action : actions) {
    for (Pet* target : targets(action.target, actor, chosen)) {
      if (action.effect >= 0) tell(BattleAction::FX, *target, {{BATTLE_FX, action.effect}});
      apply(action, actor, *target);
      for (const CombatRules::Buff& buff : action.buffs)
        if (target->alive()) addBuff(*target, buff);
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
      changeHealth(actor, hit(actor, target, -amount, action.stat));
      break;
    case Action::PERCENT:
      changeHealth(target, rounded(target.stats[HEALTH] * amount / 100));
      break;
    case Action::SHIELD:
      setShield(target, std::max(target.shield, rounded(amount)));
      break;
    case Action::END_BUFFS:
    case Action::END_NEGATIVE:
    case Action::END_POSITIVE:
      endBuffs(target, [&](const Buff& buff) {
        return action.kind != (buff.rule->negative ? Action::END_POSITIVE : Action::END_NEGATIVE);
      });
  }
}

// Gives the health that the target has lost.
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

// Gives by how much it has really changed. A blow is told whole, also where less was left to take.
int Combat::changeHealth(Pet& pet, int change, int element, int bonus, bool critical) {
  const int before = pet.health;
  pet.health = std::clamp(before + change, 0, pet.stats[HEALTH]);
  if (pet.health == before) return 0;
  tell(BattleAction::HEALTH_CHANGE, pet,
       {{BATTLE_PET_CURRENT_HEALTH, pet.health},
        {BATTLE_HEALTH_CHANGE, std::min(change, pet.health - before)},
        {BATTLE_EFFECT_MODIFIER, bonus},
        {BATTLE_EFFECT_CRIT, critical},
        {BATTLE_EFFECT_TYPE, element}});
  sides_[1 - pet.place.side].tally.damage += std::max(before - pet.health, 0);
  if (!pet.alive()) {
    ++sides_[pet.place.side].tally.fainted;
    setShield(pet, 0);
    endBuffs(pet, [](const Buff&) { return true; });
  }
  return pet.health - before;
}

void Combat::setShield(Pet& pet, int shield) {
  if (std::exchange(pet.shield, shield) != shield)
    tell(BattleAction::SHIELD, pet, {{BATTLE_SHIELD, shield}});
}

void Combat::setDefending(Pet& pet, bool defending) {
  if (std::exchange(pet.defending, defending) != defending)
    tell(BattleAction::DEFEND, pet, {{BATTLE_PET_DEFENDING, defending}});
}

// One that the pet has already begins anew.
void Combat::addBuff(Pet& pet, const CombatRules::Buff& rule) {
  const bool fresh = &pet == &acting();
  if (const auto had = std::ranges::find(pet.buffs, &rule, &Buff::rule); had != pet.buffs.end()) {
    *had = {&rule, had->index, rule.duration, fresh};
    return tell(BattleAction::BUFF_DURATIONS, pet, {{BATTLE_PET_BUFFS, describeBuffs(pet)}});
  }
  pet.buffs.push_back({&rule, buffCount_++, rule.duration, fresh});
  tell(BattleAction::BUFF_ADD, pet, describe(pet.buffs.back()));
}

void Combat::endBuffs(Pet& pet, const std::function<bool(const Buff&)>& ends) {
  for (const Buff& buff : pet.buffs)
    if (ends(buff)) tell(BattleAction::BUFF_REMOVE, pet, {{BATTLE_PET_BUFF_INDEX, buff.index}});
  std::erase_if(pet.buffs, ends);
}

void Combat::trigger(Pet& pet, std::vector<Action> CombatRules::Buff::*actions) {
  for (const Buff& buff : std::vector(pet.buffs))
    if (pet.alive()) perform(buff.rule->*actions, pet, nullptr);
}

int Combat::roll(int least, int most) {
  return most > least ? least + static_cast<int>(random_() % (most - least + 1)) : least;
}

// Telling

void Combat::tell(int action, const Pet& pet, Json keys) {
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
  const std::vector<Pet>& wave = sides_.at(side).waves.front();
  Json pets = Json::array();
  for (const Pet& pet : wave) pets.push_back(describe(pet));
  return {{BATTLE_PLAYER_INDEX, side},
          {BATTLE_CURRENT_PET_INDEX, wave[sides_[side].current].place.index},
          {BATTLE_PETS, pets}};
}

Json Combat::describe(const Pet& pet) {
  Json keys = {{BATTLE_PET_INDEX, pet.place.index},
               {BATTLE_PET_TOTAL_HEALTH, pet.stats[HEALTH]},
               {BATTLE_PET_CURRENT_HEALTH, pet.health},
               {BATTLE_PET_TOTAL_MANA, 0},
               {BATTLE_PET_CURRENT_MANA, 0},
               {BATTLE_PET_DEFENDING, pet.defending},
               {BATTLE_PET_BUFFS, describeBuffs(pet)},
               {BATTLE_PET_COOLDOWNS, pet.cooldowns}};
  keys.update(pet.record);
  return keys;
}

Json Combat::describe(const Buff& buff) {
  return {{BATTLE_PET_BUFF_INDEX, buff.index},
          {BATTLE_PET_BUFF_ID, buff.rule->id},
          {BATTLE_PET_BUFF_DURATION, buff.turnsLeft}};
}

Json Combat::describeBuffs(const Pet& pet) {
  Json buffs = Json::array();
  for (const Buff& buff : pet.buffs) buffs.push_back(describe(buff));
  return buffs;
}

}  // namespace localserver
