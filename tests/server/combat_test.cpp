#include "localserver/battle/Combat.h"

#include <gmock/gmock.h>

#include "es/BattleAction.h"
#include "es/EsConstants.h"

using namespace localserver;
using namespace EsConstants;
using testing::Each, testing::ElementsAre, testing::IsEmpty;
using Place = Combat::Place;

namespace {

constexpr const char* book = R"(<data>
  <types><type link="none"/><type link="fire"/><type link="leaf"/></types>
  <fx><fx link="unused"/><fx link="bang"/></fx>
  <modifiers>
    <modifier attackerType="fire" defenderType="leaf" damageMultiplier="0.3" healMultiplier="1"/>
    <modifier attackerType="leaf" defenderType="fire" damageMultiplier="-0.3"/>
  </modifiers>
  <skills>
    <skill link="hit" selectTarget="enemyteam">
      <action type="healthchange" stat="attack" multiplier="-1" target="select" fx="bang"/></skill>
    <skill link="spell" selectTarget="enemyteam" cooldown="2">
      <action type="healthchange" stat="magic" multiplier="-1" target="selectteam"/></skill>
    <skill link="drain" selectTarget="enemyteam">
      <action type="healthdrain" stat="attack" multiplier="-1" target="select"/></skill>
    <skill link="heal" selectTarget="selfteam">
      <action type="buffremovenegative" target="select"/>
      <action type="healthchange" stat="magic" multiplier="1" target="select"/></skill>
    <skill link="poison" selectTarget="enemyteam"><action target="select">
      <buff type="negative" duration="2"><trigger type="turnstart">
        <action type="healthtotalperc" minAmount="-60" maxAmount="-60" target="self"/>
      </trigger></buff></action></skill>
    <skill link="stun" selectTarget="enemyteam"><action target="select">
      <buff type="negative" duration="1"><effect type="stun"/></buff></action></skill>
    <skill link="guard"><action type="shield" minAmount="70" maxAmount="70" target="self">
      <buff duration="2"><effect type="damagetakenmult" amount="-50"/></buff></action></skill>
    <skill link="rally" instant="true"><action target="selfteam">
      <buff duration="1"><effect type="damagegivenmult" amount="25"/></buff></action></skill>
    <skill link="rest"/>
    <skill link="odd" selectTarget="enemyteam"><action type="transform" target="select"/>
      <action target="select"><buff><effect type="critchance" linkType="fire"/>
        <trigger type="death" removeBuff="true"><action><buff/></action></trigger></buff></action>
      <action type="HealthChange" stat="attack" multiplier="-1" target="select"/></skill>
    <skill link="bolt" manaCost="60"/>
    <skill link="rush" healthCost="600"/>
    <skill link="sip"><action type="manadrain" minAmount="-70" maxAmount="-70" target="enemyteam"/></skill>
    <skill link="hush"><action target="enemyteam">
      <buff duration="1"><effect type="silence"/></buff></action></skill>
    <skill link="sleep"><action target="enemyteam">
      <buff duration="9"><effect type="sleep"/></buff></action></skill>
    <skill link="hide"><action target="self">
      <buff duration="9"><effect type="untargetable"/></buff></action></skill>
    <skill link="raise" selectTarget="selfteam" selectDead="true">
      <action type="healthtotalperc" minAmount="50" target="select" triggerDead="true"/></skill>
    <skill link="devour"><action type="remove" target="enemyteam" triggerDead="true"/></skill>
    <skill link="lead"><action target="selfteam">
      <buff type="passive"><effect type="damagegivenmult" amount="50"/></buff></action></skill>
    <skill link="dowse" selectTarget="enemyteam" selectTargetTypes="Fire,gone,leaf"
      selectExcludeTypes="leaf"/>
    <skill link="ward" instant="true"><action target="selfteam">
      <buff duration="2"><effect type="damagetakenmult" amount="-50"/></buff></action></skill>
    <skill link="thorns"><action target="self"><buff type="passive"><trigger type="turnstart">
      <action type="healthchange" minAmount="-50" maxAmount="-50" target="enemyteam"/>
    </trigger></buff></action></skill>
    <skill link="dread"><action target="enemyteam">
      <buff type="passive"><effect type="damagegivenmult" amount="-50"/></buff></action></skill>
    <skill link="burn" selectTarget="enemyteam"><action target="select">
      <buff type="negative" duration="9"><trigger type="turnstart">
        <action type="healthdrain" stat="attack" multiplier="-0.3" target="self"/>
      </trigger></buff></action></skill>
    <skill link="soothe" instant="true"><action target="self">
      <buff duration="2"><trigger type="turnstart">
        <action type="healthchange" minAmount="10" target="self"/></trigger></buff></action></skill>
    <skill link="nova" manaCost="120"/>
    <skill link="salve" selectTarget="selfteam">
      <action type="healthchange" minAmount="50" maxAmount="60" target="select"/></skill>
    <skill link="trance" selectTarget="enemyteam">
      <action type="transform" stat="attack" multiplier="-9" target="select">
        <buff type="negative"><effect type="critchance"/></buff></action></skill>
    <skill link="jab" selectTarget="all">
      <action type="healthchange" minAmount="-60" maxAmount="-50" target="select"/></skill>
    <skill link="quake">
      <action type="healthchange" minAmount="-50" maxAmount="-50" target="selfteam"/></skill>
  </skills></data>)";

// What the skills above do, if the pet has the default values of PetOptions.
constexpr int HIT_DAMAGE = 100, SPELL_DAMAGE = 200, POISON_DAMAGE = 600, HEALING = 200;
constexpr int BOLT_COST = 60;  // in mana
constexpr int BANG = 1;        // index of the visual effect
constexpr int FULL_HEALTH = 1000, WEAK_HEALTH = 100;

// The pets of each side are numbered through all waves.
constexpr Place FRIEND{0, 0}, SECOND_FRIEND{0, 1}, THIRD_FRIEND{0, 2};
constexpr Place ENEMY{1, 0}, SECOND_ENEMY{1, 1}, THIRD_ENEMY{1, 2};

const pugi::xml_node& data() {
  static pugi::xml_document document;
  static const pugi::xml_node root = [] {
    document.load_string(book);
    return document.document_element();
  }();
  return root;
}

CombatRules rules() { return {data(), data()}; }

// In these tests, the id of a skill is its position in the book, starting at 1.
int idOf(const std::string& skill) {
  int id = 0;
  for (const pugi::xml_node& element : data().child("skills").children("skill")) {
    ++id;
    if (element.attribute("link").value() == skill) return id;
  }
  throw std::invalid_argument(skill);
}

struct PetOptions {
  int attack = 100, magic = 200, armor = 0, resist = 0, health = FULL_HEALTH, luck = 0;
  const char* element = "none";
  std::vector<std::string> skills = {"hit",  "spell", "drain", "heal", "poison",
                                     "stun", "guard", "rally", "rest"};
};

Fighter pet(const PetOptions& options = {}) {
  Fighter fighter;
  fighter.record = Json::object();
  fighter.element = options.element;
  fighter.stats[ATTACK] = options.attack;
  fighter.stats[MAGIC] = options.magic;
  fighter.stats[ARMOR] = options.armor;
  fighter.stats[RESIST] = options.resist;
  fighter.stats[HEALTH] = options.health;
  fighter.stats[LUCK] = options.luck;
  for (const std::string& skill : options.skills) fighter.skills[idOf(skill)] = skill;
  return fighter;
}

// Returns a pet that faints from one hit.
Fighter weakling() { return pet({.health = WEAK_HEALTH}); }

// Adds skills to those that every pet has.
Fighter knowing(const std::vector<std::string>& skills, Fighter fighter = pet()) {
  for (const std::string& skill : skills) fighter.skills[idOf(skill)] = skill;
  return fighter;
}

// Returns a team whose pets all fight at the same time.
template <typename... Pets>
Waves team(const Pets&... pets) {
  return {std::vector<Fighter>{pets...}};
}

// Returns a team of waves with one pet each. A pet enters when the one before it has fainted.
template <typename... Pets>
Waves oneByOne(const Pets&... pets) {
  return {std::vector<Fighter>{pets}...};
}

struct Match : Combat {
  Match(const Waves& friends = team(pet()), const Waves& enemies = team(pet()), unsigned seed = 1)
      : Combat(rules(), friends, enemies, seed) {
    begin();
    takeActions();
  }

  // Checks that it is this pet's turn. Returns the match for the pet's move.
  Match& as(Place pet) {
    EXPECT_EQ(actingPet(), pet);
    return *this;
  }
  // Returns false if the move isn't allowed.
  bool tryToUse(const std::string& skill, std::optional<Place> target = {}) {
    return useSkill(idOf(skill), target);
  }
  void use(const std::string& skill, std::optional<Place> target = {}) {
    EXPECT_TRUE(tryToUse(skill, target)) << skill;
  }
  // Hits this pet, and returns the damage.
  int hit(Place target) {
    const int before = health(target);
    use("hit", target);
    return before - health(target);
  }
  // Lets the enemies hit this pet in each of their turns, while its own team rests. Returns the
  // damage of each hit.
  std::vector<int> letEnemiesHit(Place target, int count) {
    std::vector<int> damage;
    for (int i = 0; i < count; ++i) {
      if (turn() == FRIEND.side) use("rest");
      damage.push_back(hit(target));
    }
    return damage;
  }
  // Lets each pet rest when its turn comes. Returns the pets in the order in which they acted.
  std::vector<Place> letPetsRest(int turns) {
    std::vector<Place> order;
    for (int i = 0; i < turns; ++i) {
      order.push_back(actingPet());
      use("rest");
    }
    return order;
  }
  // The pets must have no skills. Otherwise, somebody may win earlier.
  void playUntilTimeOut() {
    for (int turn = 0; turn < MAX_TURNS; ++turn) autoMove();
  }

  Place actingPet() const { return {turn(), turnAction().at(BATTLE_CURRENT_PET_INDEX)}; }
  int health(Place pet) const { return onField(pet).at(BATTLE_PET_CURRENT_HEALTH); }
  int mana(Place pet) const { return onField(pet).at(BATTLE_PET_CURRENT_MANA); }
  int cooldown(Place pet, const std::string& skill) const {
    return onField(pet).at(BATTLE_PET_COOLDOWNS).at(idOf(skill));
  }
  // Returns the types of all actions that were reported to the clients since the last call.
  std::vector<int> takeActionTypes() {
    std::vector<int> types;
    for (const Json& action : takeActions()) types.push_back(action.at(ACTION_TYPE));
    return types;
  }
  // Returns the first action of this type that was reported to the clients since the last call.
  Json takeAction(int type) {
    for (const Json& action : takeActions())
      if (action.at(ACTION_TYPE) == type) return action;
    throw std::out_of_range("no such action was reported");
  }

 private:
  Json onField(Place place) const {
    const Json side = describe(place.side);
    for (const Json& pet : side.at(BATTLE_PETS))
      if (pet.at(BATTLE_PET_INDEX) == place.index) return pet;
    throw std::out_of_range("this pet isn't on the field");
  }
};

Place placeIn(const Json& action) {
  return {action.at(BATTLE_PLAYER_INDEX), action.at(BATTLE_PET_INDEX)};
}

// Returns the damage when a pet with these values uses the skill on another.
int damageOf(const std::string& skill, const PetOptions& attacker, const PetOptions& defender) {
  Match match(team(pet(attacker)), team(pet(defender)));
  match.use(skill, ENEMY);
  return FULL_HEALTH - match.health(ENEMY);
}

TEST(CombatDamage, IsReducedByQuarterOfArmor) {
  EXPECT_EQ(damageOf("hit", {.attack = 100}, {.armor = 80}), 100 - 20);
  EXPECT_EQ(damageOf("hit", {.attack = 100}, {.resist = 80}), 100) << "resist is against magic";
}

TEST(CombatDamage, OfMagicIsReducedByQuarterOfResist) {
  EXPECT_EQ(damageOf("spell", {.magic = 200}, {.resist = 80}), 200 - 20);
  EXPECT_EQ(damageOf("spell", {.magic = 200}, {.armor = 80}), 200) << "armor is against attacks";
}

TEST(CombatDamage, IsNeverReducedBelowOneThird) {
  EXPECT_EQ(damageOf("hit", {.attack = 300}, {.armor = 9999}), 100);
}

// Fire is strong against leaf by 30%.
TEST(CombatDamage, DependsOnElements) {
  EXPECT_EQ(damageOf("hit", {.attack = 100, .element = "fire"}, {.element = "leaf"}), 130);
  EXPECT_EQ(damageOf("hit", {.attack = 100, .element = "leaf"}, {.element = "fire"}), 70);
}

TEST(CombatDamage, IsReducedByArmorBeforeElementsCount) {
  const PetOptions attacker{.attack = 120, .element = "fire"};
  const PetOptions defender{.armor = 80, .element = "leaf"};

  EXPECT_EQ(damageOf("hit", attacker, defender), (120 - 20) * 130 / 100);
}

TEST(CombatDamage, OfCriticalHitIsHalfAsMuchAgain) {
  constexpr int always = 400;  // enough luck to make every hit critical

  EXPECT_EQ(damageOf("hit", {.attack = 100, .luck = always}, {}), 150);
  EXPECT_EQ(
      damageOf("hit", {.attack = 100, .luck = always, .element = "fire"}, {.element = "leaf"}),
      150 * 130 / 100);
}

TEST(CombatReport, ListsEffectsOfHitInReplayOrder) {
  Match match;

  match.use("hit", ENEMY);

  EXPECT_THAT(match.takeActionTypes(),
              ElementsAre(BattleAction::SKILL, BattleAction::FX, BattleAction::HEALTH_CHANGE,
                          BattleAction::CURRENT_PLAYER));
}

TEST(CombatReport, ShowsWhoUsedWhichSkill) {
  Match match;

  match.as(FRIEND).use("spell", ENEMY);  // takes two turns to recharge

  const Json action = match.takeAction(BattleAction::SKILL);
  EXPECT_EQ(placeIn(action), FRIEND);
  EXPECT_EQ(action.at(BATTLE_SKILL_ID), idOf("spell"));
  EXPECT_EQ(action.at(BATTLE_PET_COOLDOWNS).at(idOf("spell")), 2);
}

TEST(CombatReport, ShowsVisualEffectOnTarget) {
  Match match;

  match.as(FRIEND).use("hit", ENEMY);

  const Json action = match.takeAction(BattleAction::FX);
  EXPECT_EQ(placeIn(action), ENEMY);
  EXPECT_EQ(action.at(BATTLE_FX), BANG);
}

// Fire does 30% more damage to leaf.
TEST(CombatReport, ShowsDamageWithBonusOfElement) {
  Match match(team(pet({.attack = 100, .element = "fire"})), team(pet({.element = "leaf"})));

  match.as(FRIEND).use("hit", ENEMY);

  const Json action = match.takeAction(BattleAction::HEALTH_CHANGE);
  EXPECT_EQ(placeIn(action), ENEMY);
  EXPECT_EQ(action.at(BATTLE_HEALTH_CHANGE), -130);
  EXPECT_EQ(action.at(BATTLE_PET_CURRENT_HEALTH), FULL_HEALTH - 130);
  EXPECT_EQ(action.at(BATTLE_EFFECT_MODIFIER), 30);
  EXPECT_EQ(action.at(BATTLE_EFFECT_TYPE), rules().element("fire"));
  EXPECT_EQ(action.at(BATTLE_EFFECT_CRIT), false);
}

TEST(CombatReport, ShowsAllNewPetsBeforeTheirWaveBegins) {
  const Waves enemies = {{weakling()}, {pet(), pet()}};
  Match match(team(pet()), enemies);

  match.use("hit", ENEMY);  // the weakling faints

  EXPECT_THAT(match.takeActionTypes(),
              ElementsAre(BattleAction::SKILL, BattleAction::FX, BattleAction::HEALTH_CHANGE,
                          BattleAction::PET_ADD, BattleAction::PET_ADD, BattleAction::ADVANCE_WAVE,
                          BattleAction::CURRENT_PLAYER));
}

TEST(CombatReport, ShowsEndOfBuff) {
  Match match;
  match.as(FRIEND).use("stun", ENEMY);  // for one turn

  match.as(ENEMY).autoMove();

  EXPECT_EQ(placeIn(match.takeAction(BattleAction::BUFF_REMOVE)), ENEMY);
}

TEST(CombatMoves, SkillNeedsSuitableTarget) {
  Match match;
  constexpr Place missingPet{ENEMY.side, 7}, missingSide{2, 0};

  EXPECT_FALSE(match.tryToUse("hit", FRIEND)) << "only for enemies";
  EXPECT_FALSE(match.tryToUse("heal", ENEMY)) << "only for friends";
  EXPECT_FALSE(match.tryToUse("hit")) << "no target";
  EXPECT_FALSE(match.tryToUse("hit", missingPet));
  EXPECT_FALSE(match.tryToUse("hit", missingSide));

  EXPECT_THAT(match.takeActions(), IsEmpty());
}

TEST(CombatMoves, FaintedPetCannotBeAttacked) {
  Match match(team(pet()), team(weakling(), pet()));
  match.as(FRIEND).use("hit", ENEMY);  // the weakling faints
  match.as(SECOND_ENEMY).use("rest");

  EXPECT_FALSE(match.as(FRIEND).tryToUse("hit", ENEMY));
}

TEST(CombatMoves, UnknownSkillsAreRejected) {
  Match match;

  for (const int unknownID : {-1, 0, 99})
    EXPECT_FALSE(match.useSkill(unknownID, std::nullopt)) << unknownID;
}

TEST(CombatMoves, TurnCannotBeHandedToMissingPet) {
  Match match;  // one pet on each side

  EXPECT_FALSE(match.handTurnTo(SECOND_FRIEND.index));
}

// The skill "dowse" can be used only on fire.
TEST(CombatMoves, SkillCanBeLimitedToElements) {
  const Fighter leaf = pet({.element = "leaf"}), fire = pet({.element = "fire"});
  const Fighter unknown = pet({.element = "plasma"});
  Match match(team(knowing({"dowse"})), team(leaf, unknown, fire));

  EXPECT_FALSE(match.tryToUse("dowse", ENEMY)) << "leaf";
  EXPECT_FALSE(match.tryToUse("dowse", SECOND_ENEMY)) << "an unknown element";
  EXPECT_TRUE(match.tryToUse("dowse", THIRD_ENEMY)) << "fire";
}

TEST(CombatMoves, PetWithoutSuitableTargetHasNoChoice) {
  const Fighter dowser = pet({.skills = {"dowse"}});  // can be used only on fire

  EXPECT_FALSE(Match(team(dowser), team(pet({.element = "leaf"}))).hasChoice());
  EXPECT_TRUE(Match(team(dowser), team(pet({.element = "fire"}))).hasChoice());
}

TEST(CombatTurns, EachPetActsOncePerRound) {
  Match match(team(pet(), pet(), pet()), team(pet()));

  EXPECT_THAT(match.letPetsRest(6),
              ElementsAre(FRIEND, ENEMY, SECOND_FRIEND, THIRD_FRIEND, FRIEND, ENEMY));
}

TEST(CombatTurns, FaintedPetIsSkipped) {
  Match match(team(pet(), weakling(), pet()), team(pet()));
  match.as(FRIEND).use("rest");

  match.as(ENEMY).use("hit", SECOND_FRIEND);  // the weakling faints

  EXPECT_THAT(match.letPetsRest(5), ElementsAre(THIRD_FRIEND, FRIEND, ENEMY, THIRD_FRIEND, FRIEND));
}

TEST(CombatTurns, CooldownCountsOnlyTurnsOfItsPet) {
  Match match;
  match.as(FRIEND).use("spell", ENEMY);  // takes two turns to recharge

  match.as(ENEMY).use("rest");
  EXPECT_FALSE(match.as(FRIEND).tryToUse("spell", ENEMY)) << "only the enemy has had a turn";

  match.letPetsRest(2);
  EXPECT_FALSE(match.as(FRIEND).tryToUse("spell", ENEMY)) << "the friend has had one turn";

  match.letPetsRest(2);
  EXPECT_TRUE(match.as(FRIEND).tryToUse("spell", ENEMY)) << "the friend has had two turns";
}

TEST(CombatTurns, InstantSkillCanBeUsedOncePerTurn) {
  Match match;

  match.as(FRIEND).use("rally");

  EXPECT_FALSE(match.as(FRIEND).tryToUse("rally"));
  EXPECT_EQ(match.cooldown(FRIEND, "rally"), 1) << "clients show that it can't be used again";
  match.as(FRIEND).use("rest");
  EXPECT_EQ(match.cooldown(FRIEND, "rally"), 0);
}

// The player has to win within the maximum number of turns.
TEST(CombatTurns, StalemateEndsInDefeat) {
  const Fighter idle = pet({.skills = {}});
  Match match(team(idle), team(idle));

  match.playUntilTimeOut();

  EXPECT_EQ(match.winner(), ENEMY.side);
}

TEST(CombatBuffs, RallyRaisesDamageInSameTurnOnly) {
  Match match;

  match.as(FRIEND).use("rally");  // adds 25% and doesn't end the turn

  EXPECT_EQ(match.as(FRIEND).hit(ENEMY), HIT_DAMAGE * 125 / 100);
  match.as(ENEMY).use("rest");
  EXPECT_EQ(match.as(FRIEND).hit(ENEMY), HIT_DAMAGE);
}

TEST(CombatBuffs, ProtectionLastsForFullRounds) {
  const Waves twoPets = team(knowing({"ward"}), pet());
  Match match(twoPets, twoPets);
  constexpr int hitsPerRound = 2;  // one by each enemy

  match.as(FRIEND).use("ward");  // halves the damage to the whole team for two rounds

  EXPECT_THAT(match.letEnemiesHit(FRIEND, 2 * hitsPerRound), Each(HIT_DAMAGE / 2));
  EXPECT_THAT(match.letEnemiesHit(FRIEND, 1), ElementsAre(HIT_DAMAGE));
}

TEST(CombatBuffs, ProtectionIsNotShorterForPetsThatActLater) {
  const Waves twoPets = team(knowing({"ward"}), pet());
  Match match(twoPets, twoPets);
  constexpr int hitsPerRound = 2;  // one by each enemy

  match.as(FRIEND).use("ward");  // halves the damage to the whole team for two rounds

  EXPECT_THAT(match.letEnemiesHit(SECOND_FRIEND, 2 * hitsPerRound), Each(HIT_DAMAGE / 2));
}

TEST(CombatBuffs, ShieldAbsorbsDamageUntilUsedUp) {
  Match match;

  match.as(FRIEND).use("guard");  // a shield of 70, and half the damage for two turns

  EXPECT_THAT(match.letEnemiesHit(FRIEND, 3), ElementsAre(0, 50 + 50 - 70, HIT_DAMAGE));
}

TEST(CombatBuffs, TurnStartEffectRunsOnEveryTurnOfItsDuration) {
  Match match(team(knowing({"soothe"})));

  match.as(FRIEND).use("soothe");  // restores 10 health at the start of the next two turns
  match.letEnemiesHit(FRIEND, 4);

  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH - 4 * HIT_DAMAGE + 2 * 10);
}

TEST(CombatBuffs, BurnUsesAttackOfItsCaster) {
  Match match(team(knowing({"burn"}, pet({.attack = 100}))), team(pet({.attack = 500})));

  // Does 30% of the caster's attack at the start of each turn.
  match.as(FRIEND).use("burn", ENEMY);

  EXPECT_EQ(match.health(ENEMY), FULL_HEALTH - 100 * 30 / 100);
}

TEST(CombatBuffs, BurnContinuesAfterItsCasterHasFainted) {
  constexpr int burn = 30;  // damage at the start of each turn
  Match match(oneByOne(knowing({"burn"}, weakling()), pet()));
  match.as(FRIEND).use("burn", ENEMY);
  EXPECT_EQ(match.health(ENEMY), FULL_HEALTH - burn);

  match.as(ENEMY).use("hit", FRIEND);  // the caster faints, and the enemy's next turn begins

  EXPECT_EQ(match.health(ENEMY), FULL_HEALTH - 2 * burn);
}

TEST(CombatBuffs, StunnedPetCanNeitherAttackNorDefend) {
  Match match;

  match.as(FRIEND).use("stun", ENEMY);

  EXPECT_FALSE(match.as(ENEMY).tryToUse("hit", FRIEND));
  EXPECT_FALSE(match.as(ENEMY).defend());
}

TEST(CombatBuffs, StunCostsOneTurn) {
  Match match;
  match.as(FRIEND).use("stun", ENEMY);

  match.as(ENEMY).autoMove();
  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH) << "a stunned pet can only pass";

  match.as(FRIEND).use("rest");
  EXPECT_TRUE(match.as(ENEMY).tryToUse("hit", FRIEND));
}

// Poison takes 60% of the full health at the start of each of the next two turns.
TEST(CombatBuffs, PoisonCanDefeatPet) {
  Match match;
  match.as(FRIEND).use("poison", ENEMY);
  ASSERT_EQ(match.health(ENEMY), FULL_HEALTH - POISON_DAMAGE);

  match.as(ENEMY).use("rest");
  match.as(FRIEND).use("rest");

  EXPECT_EQ(match.health(ENEMY), 0);
  EXPECT_EQ(match.winner(), FRIEND.side);
}

TEST(CombatBuffs, HealingSkillCuresPoison) {
  Match match;
  match.as(FRIEND).use("poison", ENEMY);  // does damage at the start of the next two turns

  match.as(ENEMY).use("heal", ENEMY);
  match.as(FRIEND).use("rest");

  // The enemy's second turn has begun, but the poison did damage only once.
  EXPECT_EQ(match.health(ENEMY), FULL_HEALTH - POISON_DAMAGE + HEALING);
}

TEST(CombatBuffs, SilenceBlocksOnlySkillsWithCost) {
  Match match(team(knowing({"hush"})), team(knowing({"bolt", "rush"})));

  match.as(FRIEND).use("hush");  // silences the enemies for one turn

  EXPECT_FALSE(match.as(ENEMY).tryToUse("bolt")) << "costs mana";
  EXPECT_FALSE(match.as(ENEMY).tryToUse("rush")) << "costs health";
  EXPECT_TRUE(match.as(ENEMY).tryToUse("hit", FRIEND)) << "costs nothing";
}

TEST(CombatBuffs, SilenceEnds) {
  Match match(team(knowing({"hush"})), team(knowing({"bolt"})));
  match.as(FRIEND).use("hush");  // silences the enemies for one turn
  match.as(ENEMY).use("rest");
  match.as(FRIEND).use("rest");

  EXPECT_TRUE(match.as(ENEMY).tryToUse("bolt"));
}

TEST(CombatBuffs, DamageEndsSleep) {
  Match match(team(knowing({"sleep"})));
  match.as(FRIEND).use("sleep");
  ASSERT_FALSE(match.as(ENEMY).hasChoice());
  match.as(ENEMY).autoMove();

  match.as(FRIEND).use("hit", ENEMY);

  EXPECT_TRUE(match.as(ENEMY).hasChoice());
}

TEST(CombatBuffs, HiddenPetIsHitOnlyByTeamAttacks) {
  Match match(team(knowing({"hide"}), pet()));
  match.as(FRIEND).use("hide");
  EXPECT_FALSE(match.as(ENEMY).tryToUse("hit", FRIEND));

  match.as(ENEMY).use("spell", SECOND_FRIEND);  // hits the whole team

  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH - SPELL_DAMAGE);
}

TEST(CombatPassives, CannotBeUsedAsMove) {
  Match match(team(knowing({"lead"})));

  EXPECT_FALSE(match.as(FRIEND).tryToUse("lead"));
}

// The passive skill "lead" raises the damage of its pet's team by 50%.
TEST(CombatPassives, EndWhenTheirPetFaints) {
  const Fighter leader = knowing({"lead"}, weakling());
  Match match(team(leader, pet()));
  EXPECT_EQ(match.as(FRIEND).hit(ENEMY), HIT_DAMAGE * 150 / 100);

  match.as(ENEMY).use("hit", FRIEND);  // the leader faints

  EXPECT_EQ(match.as(SECOND_FRIEND).hit(ENEMY), HIT_DAMAGE);
}

// The passive skill "lead" raises the damage of its pet's team by 50%.
TEST(CombatPassives, ReturnWhenTheirPetIsRevived) {
  const Fighter leader = knowing({"lead"}, weakling());
  Match match(team(pet()), team(leader, knowing({"raise"})));
  match.as(FRIEND).use("hit", ENEMY);  // the leader faints

  match.as(SECOND_ENEMY).use("raise", ENEMY);
  match.as(FRIEND).use("rest");

  EXPECT_EQ(match.as(ENEMY).hit(FRIEND), HIT_DAMAGE * 150 / 100);
}

// The passive skill "dread" halves the damage of the pet's enemies.
TEST(CombatPassives, AffectEveryWave) {
  Match match(team(knowing({"dread"})), oneByOne(weakling(), pet()));
  match.as(FRIEND).use("hit", ENEMY);  // defeats the first wave, so the friend moves again
  match.as(FRIEND).use("rest");

  EXPECT_EQ(match.as(SECOND_ENEMY).hit(FRIEND), HIT_DAMAGE / 2);
}

TEST(CombatHealing, DrainRestoresOnlyHealthThatTargetHadLeft) {
  Match match(team(pet({.health = 100})), team(pet({.attack = 500})));
  match.as(FRIEND).use("spell", ENEMY);

  match.as(ENEMY).use("drain", FRIEND);  // could take 500 health, but there are only 100

  EXPECT_EQ(match.health(ENEMY), FULL_HEALTH - SPELL_DAMAGE + 100);
}

TEST(CombatHealing, StopsAtFullHealth) {
  static_assert(HEALING > HIT_DAMAGE);
  Match match;
  match.as(FRIEND).use("hit", ENEMY);

  match.as(ENEMY).use("heal", ENEMY);

  EXPECT_EQ(match.health(ENEMY), FULL_HEALTH);
}

TEST(CombatHealing, RevivesOnlyFaintedPets) {
  Match match(team(pet()), team(weakling(), knowing({"raise"})));
  match.as(FRIEND).use("hit", ENEMY);  // the weakling faints

  EXPECT_FALSE(match.as(SECOND_ENEMY).tryToUse("raise", SECOND_ENEMY)) << "it hasn't fainted";
  EXPECT_TRUE(match.as(SECOND_ENEMY).tryToUse("raise", ENEMY));

  EXPECT_EQ(match.health(ENEMY), WEAK_HEALTH / 2);
}

TEST(CombatHealing, DoesNotReviveRemovedPets) {
  Match match(team(knowing({"devour"})), team(weakling(), knowing({"raise"})));
  match.as(FRIEND).use("hit", ENEMY);  // the weakling faints
  match.as(SECOND_ENEMY).use("rest");

  match.as(FRIEND).use("devour");  // removes all fainted pets of the other team

  EXPECT_FALSE(match.as(SECOND_ENEMY).tryToUse("raise", ENEMY));
}

TEST(CombatCosts, PetRegainsManaAtStartOfItsTurn) {
  Match match(team(knowing({"bolt"})));
  ASSERT_EQ(match.mana(FRIEND), Combat::FULL_MANA);

  match.as(FRIEND).use("bolt");
  EXPECT_EQ(match.mana(FRIEND), Combat::FULL_MANA - BOLT_COST);
  match.as(ENEMY).use("rest");

  EXPECT_EQ(match.mana(FRIEND), Combat::FULL_MANA - BOLT_COST + Combat::MANA_PER_TURN);
}

TEST(CombatCosts, SkillNeedsEnoughMana) {
  static_assert(Combat::FULL_MANA - BOLT_COST + Combat::MANA_PER_TURN < BOLT_COST);
  Match match(team(knowing({"bolt"})));
  match.as(FRIEND).use("bolt");
  match.as(ENEMY).use("rest");

  EXPECT_FALSE(match.as(FRIEND).tryToUse("bolt"));
}

TEST(CombatCosts, PetHasEnoughManaForItsMostExpensiveSkill) {
  Match match(team(knowing({"nova", "bolt"})));

  // Costs 120 mana, more than other pets have.
  EXPECT_TRUE(match.as(FRIEND).tryToUse("nova"));
}

TEST(CombatCosts, ManaDrainMovesOnlyManaThatTargetHas) {
  const Fighter drainer = knowing({"bolt", "sip"});
  Match match(team(drainer), team(drainer));
  match.as(FRIEND).use("bolt");  // both spend some of their mana
  match.as(ENEMY).use("bolt");
  const int friendsMana = match.mana(FRIEND), enemysMana = match.mana(ENEMY);
  ASSERT_LT(enemysMana, 70);

  match.as(FRIEND).use("sip");  // takes up to 70 mana

  EXPECT_EQ(match.mana(FRIEND), friendsMana + enemysMana);
}

TEST(CombatCosts, HealthCostIsNotCountedAsDamage) {
  Match match(team(knowing({"rush"})));

  match.as(FRIEND).use("rush");  // costs 600 health

  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH - 600);
  EXPECT_EQ(match.tally(ENEMY.side).damage, 0);
}

TEST(CombatCosts, SkillNeedsEnoughHealth) {
  Match match(team(knowing({"rush"}, pet({.health = 599}))));

  EXPECT_FALSE(match.as(FRIEND).tryToUse("rush")) << "costs 600 health";
}

TEST(CombatWaves, WinnerOfWaveMovesFirstAgainstNext) {
  Match match(team(pet()), oneByOne(weakling(), pet()));

  match.as(FRIEND).use("hit", ENEMY);  // defeats the first wave

  EXPECT_EQ(match.actingPet(), FRIEND);
  EXPECT_EQ(match.health(SECOND_ENEMY), FULL_HEALTH) << "the second wave is on the field";
}

TEST(CombatWaves, BattleEndsWithLastWave) {
  Match match(team(pet()), oneByOne(weakling(), weakling()));

  match.as(FRIEND).use("hit", ENEMY);  // defeats the first wave, so the friend moves again
  EXPECT_EQ(match.winner(), std::nullopt);

  match.as(FRIEND).use("hit", SECOND_ENEMY);
  EXPECT_EQ(match.winner(), FRIEND.side);
  EXPECT_FALSE(match.tryToUse("rest"));
}

// The skill "thorns" takes 50 health from every enemy whenever a turn of its pet begins.
TEST(CombatWaves, NextWaveEntersEvenAtStartOfTurn) {
  Match match(team(knowing({"thorns"})), oneByOne(pet({.health = 2 * 50}), pet()));
  match.as(FRIEND).use("rest");

  match.as(ENEMY).use("rest");  // the friend's second turn begins, and this enemy faints

  EXPECT_TRUE(match.as(FRIEND).tryToUse("hit", SECOND_ENEMY));
}

// A match in which the enemy has defeated two waves of one weakling each.
struct LostMatch : Match {
  LostMatch() : Match(oneByOne(weakling(), weakling())) {
    as(FRIEND).use("rest");
    as(ENEMY).use("hit", FRIEND);
    as(ENEMY).use("hit", SECOND_FRIEND);
    EXPECT_EQ(winner(), ENEMY.side);
  }
};

TEST(CombatRevival, LastWaveReturnsWithFullHealthAndMovesNext) {
  LostMatch match;

  match.reviveLastWave();

  EXPECT_EQ(match.winner(), std::nullopt);
  EXPECT_EQ(match.health(SECOND_FRIEND), WEAK_HEALTH) << "the full health of a weakling";
  EXPECT_EQ(match.actingPet(), SECOND_FRIEND);
}

TEST(CombatRevival, AllPetsOfWaveReturn) {
  Match match(team(weakling(), weakling()));
  match.as(FRIEND).use("rest");
  match.as(ENEMY).use("spell", FRIEND);  // hits the whole team

  match.reviveLastWave();

  EXPECT_EQ(match.health(FRIEND), WEAK_HEALTH);
  EXPECT_EQ(match.health(SECOND_FRIEND), WEAK_HEALTH);
}

TEST(CombatRevival, AllWavesFightAgain) {
  LostMatch match;

  match.reviveAllWaves();

  // The two pets return as new ones, with the next free indices.
  constexpr Place firstWave{FRIEND.side, 2}, secondWave{FRIEND.side, 3};
  match.as(firstWave).use("rest");
  match.as(ENEMY).use("hit", firstWave);  // defeats the first wave again
  EXPECT_TRUE(match.as(ENEMY).tryToUse("hit", secondWave));
}

// The pets have no skills, so the first one is still on the field when the time is up.
TEST(CombatRevival, ReplacesPetThatIsStillOnField) {
  const Fighter idle = pet({.skills = {}});
  Match match(team(idle), team(idle));
  match.playUntilTimeOut();

  match.reviveAllWaves();

  EXPECT_EQ(placeIn(match.takeAction(BattleAction::PET_REMOVE)), FRIEND);
  EXPECT_EQ(match.actingPet(), SECOND_FRIEND) << "the same pet returns as a new one";
}

TEST(CombatTally, CountsDamageToAllWaves) {
  Match match(team(pet()), oneByOne(weakling(), pet()));

  match.as(FRIEND).use("hit", ENEMY);  // defeats the first wave, so the friend moves again
  match.as(FRIEND).use("spell", SECOND_ENEMY);

  const Combat::Tally tally = match.tally(FRIEND.side);
  constexpr int damage = HIT_DAMAGE + SPELL_DAMAGE, enemyHealth = WEAK_HEALTH + FULL_HEALTH;
  EXPECT_EQ(tally.damage, damage);
  EXPECT_DOUBLE_EQ(tally.enemyHealthLost, double(damage) / enemyHealth);
}

TEST(CombatTally, CountsFaintedPetsOfAllWaves) {
  LostMatch match;

  EXPECT_EQ(match.tally(FRIEND.side).fainted.size(), 2u);
}

TEST(CombatRules, ListUnknownWords) {
  EXPECT_THAT(rules().unsupportedWords(), ElementsAre("critchance", "death", "healMultiplier",
                                                      "linkType", "removeBuff", "transform"));
}

TEST(CombatRules, NumberNestedBuffsLikeClients) {
  // The buffs of "poison", "stun", "guard" and "rally" and the two of "odd" come before this one.
  EXPECT_EQ(rules().skill("hush").actions[0].buffs[0].id, 6);
}

TEST(CombatRules, UnknownWordDisablesOnlyItsAction) {
  Match match(team(knowing({"odd"}, pet({.element = "plasma"}))));

  match.as(FRIEND).use("odd", ENEMY);  // also does ordinary damage

  EXPECT_EQ(match.health(ENEMY), FULL_HEALTH - HIT_DAMAGE);
}

TEST(CombatRules, SkillThatIsNotInBookCannotBeUsed) {
  Fighter fighter = pet();
  fighter.skills[50] = "missing";
  Match match(team(fighter));

  EXPECT_FALSE(match.as(FRIEND).useSkill(50, std::nullopt));
}

TEST(CombatAutoPlay, PrefersToDamageEnemies) {
  // "salve" heals, "trance" does nothing, and "jab" damages any pet, even a friend.
  const Fighter attacker = pet({.skills = {"salve", "trance", "jab"}});
  for (unsigned seed = 0; seed < 30; ++seed) {
    Match match(team(attacker, pet()), team(pet()), seed);

    match.as(FRIEND).autoMove();

    EXPECT_LT(match.health(ENEMY), FULL_HEALTH) << "with seed " << seed;
  }
}

TEST(CombatAutoPlay, PassesRatherThanHarmOwnTeam) {
  Match match(team(pet({.skills = {"quake"}})));  // damages its own team

  match.as(FRIEND).autoMove();

  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH);
  EXPECT_EQ(match.actingPet(), ENEMY);
}

TEST(CombatAutoPlay, IsRepeatableWithSameSeed) {
  const Waves twoPets = team(pet(), pet());
  const auto play = [&](unsigned seed) {
    Match match(twoPets, twoPets, seed);
    for (int i = 0; i < 40; ++i) match.autoMove();
    return match.takeActions();
  };

  EXPECT_EQ(play(5), play(5));
  EXPECT_NE(play(5), play(6));
}

}  // namespace
