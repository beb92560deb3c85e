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

struct Match : Combat {
  Match(const Waves& friends = {{pet()}}, const Waves& enemies = {{pet()}}, unsigned seed = 1)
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
  // The enemies hit a pet in each of their turns, while its own team rests. Returns the damage of
  // each hit.
  std::vector<int> takeHits(int count, Place target = FRIEND) {
    std::vector<int> damage;
    for (int i = 0; i < count; ++i) {
      if (turn() == FRIEND.side) use("rest");
      const int before = health(target);
      use("hit", target);
      damage.push_back(before - health(target));
    }
    return damage;
  }
  // Lets each pet rest when its turn comes. Returns the pets in the order in which they acted.
  std::vector<Place> restInTurn(int turns) {
    std::vector<Place> order;
    for (int i = 0; i < turns; ++i) {
      order.push_back(actingPet());
      use("rest");
    }
    return order;
  }

  Place actingPet() const { return {turn(), turnAction().at(BATTLE_CURRENT_PET_INDEX)}; }
  int health(Place pet) const { return onField(pet).at(BATTLE_PET_CURRENT_HEALTH); }
  int mana(Place pet) const { return onField(pet).at(BATTLE_PET_CURRENT_MANA); }
  int cooldown(Place pet, const std::string& skill) const {
    return onField(pet).at(BATTLE_PET_COOLDOWNS).at(idOf(skill));
  }
  // Returns the types of all actions since the last call.
  std::vector<int> takeActionTypes() {
    std::vector<int> types;
    for (const Json& action : takeActions()) types.push_back(action.at(ACTION_TYPE));
    return types;
  }

 private:
  Json onField(Place place) const {
    const Json side = describe(place.side);
    for (const Json& pet : side.at(BATTLE_PETS))
      if (pet.at(BATTLE_PET_INDEX) == place.index) return pet;
    throw std::out_of_range("this pet isn't on the field");
  }
};

TEST(CombatDamage, DependsOnDefenseElementsAndLuck) {
  const struct {
    const char *what, *skill;
    PetOptions attacker, defender;
    int damage;
  } cases[] = {
      {"attack", "hit", {}, {}, HIT_DAMAGE},
      {"armor against attack", "hit", {}, {.armor = 80, .resist = 400}, HIT_DAMAGE - 80 / 4},
      {"resist against magic", "spell", {}, {.armor = 400, .resist = 80}, SPELL_DAMAGE - 80 / 4},
      {"a third always remains", "hit", {}, {.armor = 4000}, HIT_DAMAGE / 3},
      {"strong element",
       "hit",
       {.element = "fire"},
       {.armor = 80, .element = "leaf"},
       (HIT_DAMAGE - 80 / 4) * 130 / 100},
      {"weak element", "hit", {.element = "leaf"}, {.element = "fire"}, HIT_DAMAGE * 70 / 100},
      {"critical hit",
       "hit",
       {.luck = 400, .element = "fire"},
       {.element = "leaf"},
       HIT_DAMAGE * 3 / 2 * 130 / 100}};
  for (const auto& each : cases) {
    Match match({{pet(each.attacker)}}, {{pet(each.defender)}});

    match.use(each.skill, ENEMY);

    EXPECT_EQ(FULL_HEALTH - match.health(ENEMY), each.damage) << each.what;
    EXPECT_EQ(match.tally(FRIEND.side).damage, each.damage) << each.what;
  }
}

TEST(CombatDamage, HitIsReportedCompletelyAndInReplayOrder) {
  Match match({{pet({.element = "fire"})}}, {{pet({.element = "leaf"})}});

  match.as(FRIEND).use("hit", ENEMY);

  // The list of cooldowns has an entry for each id up to that of the pet's last skill.
  const std::vector<int> cooldowns(idOf("rest") + 1, 0);
  const int bonus = HIT_DAMAGE * 30 / 100;  // for fire against leaf
  const Json expected = {{{ACTION_TYPE, BattleAction::SKILL},
                          {BATTLE_PLAYER_INDEX, FRIEND.side},
                          {BATTLE_PET_INDEX, FRIEND.index},
                          {BATTLE_SKILL_ID, idOf("hit")},
                          {BATTLE_PET_COOLDOWNS, cooldowns}},
                         {{ACTION_TYPE, BattleAction::FX},
                          {BATTLE_PLAYER_INDEX, ENEMY.side},
                          {BATTLE_PET_INDEX, ENEMY.index},
                          {BATTLE_FX, BANG}},
                         {{ACTION_TYPE, BattleAction::HEALTH_CHANGE},
                          {BATTLE_PLAYER_INDEX, ENEMY.side},
                          {BATTLE_PET_INDEX, ENEMY.index},
                          {BATTLE_PET_CURRENT_HEALTH, FULL_HEALTH - HIT_DAMAGE - bonus},
                          {BATTLE_HEALTH_CHANGE, -HIT_DAMAGE - bonus},
                          {BATTLE_EFFECT_MODIFIER, bonus},
                          {BATTLE_EFFECT_CRIT, false},
                          {BATTLE_EFFECT_TYPE, rules().element("fire")}},
                         {{ACTION_TYPE, BattleAction::CURRENT_PLAYER},
                          {BATTLE_CURRENT_PLAYER_INDEX, ENEMY.side},
                          {BATTLE_CURRENT_PET_INDEX, ENEMY.index}}};
  EXPECT_EQ(match.takeActions(), expected);
}

TEST(CombatMoves, InvalidMovesChangeNothing) {
  Match match({{pet()}}, {{weakling(), pet()}});
  match.as(FRIEND).use("hit", ENEMY);  // the weakling faints
  match.as(SECOND_ENEMY).use("rest");
  match.as(FRIEND).use("spell", SECOND_ENEMY);  // needs two turns to recharge
  match.as(SECOND_ENEMY).use("rest");
  match.takeActions();

  const struct {
    const char* reason;
    int skill;
    std::optional<Place> target;
  } moves[] = {{"the target has fainted", idOf("hit"), ENEMY},
               {"the target is a friend", idOf("hit"), FRIEND},
               {"the target is an enemy", idOf("heal"), SECOND_ENEMY},
               {"there is no target", idOf("hit"), std::nullopt},
               {"no such pet", idOf("hit"), Place{1, 7}},
               {"no such side", idOf("hit"), Place{2, 1}},
               {"the skill has a cooldown", idOf("spell"), SECOND_ENEMY},
               {"no such skill", 0, std::nullopt},
               {"no such skill", 99, std::nullopt},
               {"no such skill", -1, std::nullopt}};
  for (const auto& move : moves)
    EXPECT_FALSE(match.as(FRIEND).useSkill(move.skill, move.target)) << move.reason;
  EXPECT_FALSE(match.handTurnTo(SECOND_FRIEND.index)) << "no such pet";

  EXPECT_THAT(match.takeActions(), IsEmpty());
}

TEST(CombatMoves, SkillCanBeLimitedToElements) {
  const struct {
    const char* element;
    bool allowed;
  } cases[] = {{"fire", true}, {"leaf", false}, {"none", false}, {"plasma", false}};
  for (const auto& [element, allowed] : cases) {
    Match match({{pet({.skills = {"dowse"}})}}, {{pet({.element = element})}});

    EXPECT_EQ(match.hasChoice(), allowed) << element;
    EXPECT_EQ(match.tryToUse("dowse", ENEMY), allowed) << element;
  }
}

TEST(CombatTurns, EachPetActsOncePerRound) {
  Match match({{pet(), pet(), pet()}}, {{pet()}});

  EXPECT_THAT(match.restInTurn(6),
              ElementsAre(FRIEND, ENEMY, SECOND_FRIEND, THIRD_FRIEND, FRIEND, ENEMY));
}

TEST(CombatTurns, FaintedPetIsSkipped) {
  Match match({{pet(), weakling(), pet()}}, {{pet()}});
  match.as(FRIEND).use("rest");

  match.as(ENEMY).use("hit", SECOND_FRIEND);

  EXPECT_THAT(match.restInTurn(5), ElementsAre(THIRD_FRIEND, FRIEND, ENEMY, THIRD_FRIEND, FRIEND));
}

TEST(CombatTurns, CooldownCountsOnlyTurnsOfItsPet) {
  Match match;
  match.as(FRIEND).use("spell", ENEMY);  // has a cooldown of two turns
  match.as(ENEMY).use("rest");

  for (int turnsLeft = 2; turnsLeft > 0; --turnsLeft) {
    EXPECT_FALSE(match.as(FRIEND).tryToUse("spell", ENEMY));
    match.as(FRIEND).use("rest");
    match.as(ENEMY).use("rest");
  }

  match.as(FRIEND).use("spell", ENEMY);
}

TEST(CombatTurns, InstantSkillCanBeUsedOncePerTurn) {
  Match match;

  match.as(FRIEND).use("rally");

  EXPECT_FALSE(match.as(FRIEND).tryToUse("rally"));
  EXPECT_EQ(match.cooldown(FRIEND, "rally"), 1) << "clients show that it can't be used again";
  match.as(FRIEND).use("rest");
  EXPECT_EQ(match.cooldown(FRIEND, "rally"), 0);
}

TEST(CombatTurns, StalemateEndsAfterMaximumTurns) {
  const Fighter idle = pet({.skills = {}});
  Match match({{idle}}, {{idle}});

  for (int i = 0; i < Combat::MAX_TURNS; ++i) match.autoMove();

  EXPECT_EQ(match.winner(), ENEMY.side);
}

TEST(CombatBuffs, BuffOfOneTurnIncludesTurnOfInstantSkill) {
  Match match;
  match.as(FRIEND).use("rally");  // 25% more damage for one turn

  match.as(FRIEND).use("hit", ENEMY);
  match.as(ENEMY).use("rest");
  match.as(FRIEND).use("hit", ENEMY);

  const int rallied = HIT_DAMAGE * 125 / 100;
  EXPECT_EQ(match.health(ENEMY), FULL_HEALTH - rallied - HIT_DAMAGE);
}

// "ward" halves the damage to the whole team for two rounds. Both enemies hit once in each round.
TEST(CombatBuffs, ProtectionLastsForFullRounds) {
  const Waves twoPets = {{knowing({"ward"}), pet()}};
  Match match(twoPets, twoPets);

  match.as(FRIEND).use("ward");

  EXPECT_THAT(match.takeHits(2 * 2), Each(HIT_DAMAGE / 2));
  EXPECT_THAT(match.takeHits(1), ElementsAre(HIT_DAMAGE));
}

// When "ward" is used, the second pet still has its turn in this round. That turn doesn't count, so
// the pet is protected until it acts in the third round, after the first enemy's hit.
TEST(CombatBuffs, ProtectionIsNotShorterForPetsThatActLater) {
  const Waves twoPets = {{knowing({"ward"}), pet()}};
  Match match(twoPets, twoPets);

  match.as(FRIEND).use("ward");

  EXPECT_THAT(match.takeHits(2 * 2 + 1, SECOND_FRIEND), Each(HIT_DAMAGE / 2));
  EXPECT_THAT(match.takeHits(1, SECOND_FRIEND), ElementsAre(HIT_DAMAGE));
}

TEST(CombatBuffs, ShieldAbsorbsDamageUntilUsedUp) {
  Match match;

  match.as(FRIEND).use("guard");  // a shield of 70, and half the damage for two turns

  EXPECT_THAT(match.takeHits(3), ElementsAre(0, 50 + 50 - 70, HIT_DAMAGE));
}

TEST(CombatBuffs, TurnStartEffectRunsOnEveryTurnOfItsDuration) {
  Match match({{knowing({"soothe"})}});

  match.as(FRIEND).use("soothe");  // restores 10 health at the start of the next two turns
  match.takeHits(4);

  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH - 4 * HIT_DAMAGE + 2 * 10);
}

TEST(CombatBuffs, BurnUsesAttackOfItsCaster) {
  Match match({{pet({.attack = 500})}}, {{knowing({"burn"}, pet({.attack = 100}))}});
  match.as(FRIEND).use("rest");

  // Does 30% of the caster's attack at the start of each turn.
  match.as(ENEMY).use("burn", FRIEND);

  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH - 100 * 30 / 100);
}

TEST(CombatBuffs, BurnContinuesAfterItsCasterHasFainted) {
  constexpr int burn = 30;  // damage at the start of each turn
  Match match({{pet()}}, {{knowing({"burn"}, weakling())}, {pet()}});
  match.as(FRIEND).use("rest");
  match.as(ENEMY).use("burn", FRIEND);
  ASSERT_EQ(match.health(FRIEND), FULL_HEALTH - burn);

  match.as(FRIEND).use("hit", ENEMY);  // the caster faints, and the next turn begins

  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH - burn - burn);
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
  match.takeActions();

  match.as(ENEMY).autoMove();

  // The stun ends with the turn, in which nothing else happens.
  EXPECT_THAT(match.takeActionTypes(),
              ElementsAre(BattleAction::BUFF_REMOVE, BattleAction::CURRENT_PLAYER));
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
  Match match({{knowing({"hush"})}}, {{knowing({"bolt", "rush"})}});

  match.as(FRIEND).use("hush");  // silences the enemies for one turn

  EXPECT_FALSE(match.as(ENEMY).tryToUse("bolt")) << "costs mana";
  EXPECT_FALSE(match.as(ENEMY).tryToUse("rush")) << "costs health";
  EXPECT_TRUE(match.as(ENEMY).tryToUse("hit", FRIEND)) << "costs nothing";
}

TEST(CombatBuffs, SilenceEnds) {
  Match match({{knowing({"hush"})}}, {{knowing({"bolt"})}});
  match.as(FRIEND).use("hush");  // silences the enemies for one turn
  match.as(ENEMY).use("rest");
  match.as(FRIEND).use("rest");

  EXPECT_TRUE(match.as(ENEMY).tryToUse("bolt"));
}

TEST(CombatBuffs, DamageEndsSleep) {
  Match match({{knowing({"sleep"})}});
  match.as(FRIEND).use("sleep");
  ASSERT_FALSE(match.as(ENEMY).hasChoice());
  match.as(ENEMY).autoMove();

  match.as(FRIEND).use("hit", ENEMY);

  EXPECT_TRUE(match.as(ENEMY).hasChoice());
}

TEST(CombatBuffs, HiddenPetIsHitOnlyByTeamAttacks) {
  Match match({{knowing({"hide"}), pet()}});
  match.as(FRIEND).use("hide");
  EXPECT_FALSE(match.as(ENEMY).tryToUse("hit", FRIEND));

  match.as(ENEMY).use("spell", SECOND_FRIEND);  // hits the whole team

  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH - SPELL_DAMAGE);
}

TEST(CombatPassives, CannotBeUsedAsMove) {
  Match match({{knowing({"lead"})}});

  EXPECT_FALSE(match.as(FRIEND).tryToUse("lead"));
}

// As long as the weak pet stands, its passive skill "lead" raises its team's damage by 50%.
TEST(CombatPassives, EndWhenTheirPetFaints) {
  constexpr int raised = HIT_DAMAGE * 150 / 100;
  Match match({{knowing({"lead"}, weakling()), pet()}});
  match.as(FRIEND).use("hit", ENEMY);
  ASSERT_EQ(match.health(ENEMY), FULL_HEALTH - raised);

  match.as(ENEMY).use("hit", FRIEND);  // the weak pet faints
  match.as(SECOND_FRIEND).use("hit", ENEMY);

  EXPECT_EQ(match.health(ENEMY), FULL_HEALTH - raised - HIT_DAMAGE);
}

// The passive skill "lead" raises the damage of its pet's team by 50%.
TEST(CombatPassives, ReturnWhenTheirPetIsRevived) {
  Match match({{knowing({"lead"}, weakling()), knowing({"raise"})}});
  match.as(FRIEND).use("rest");
  match.as(ENEMY).use("hit", FRIEND);  // the leader faints

  match.as(SECOND_FRIEND).use("raise", FRIEND);
  match.as(FRIEND).use("hit", ENEMY);

  EXPECT_EQ(match.health(ENEMY), FULL_HEALTH - HIT_DAMAGE * 150 / 100);
}

// The passive skill "dread" halves the damage of the pet's enemies.
TEST(CombatPassives, AffectEveryWave) {
  Match match({{knowing({"dread"})}}, {{weakling()}, {pet()}});
  match.as(FRIEND).use("hit", ENEMY);  // defeats the first wave
  match.as(FRIEND).use("rest");        // has the first move against the second wave

  match.as(SECOND_ENEMY).use("hit", FRIEND);

  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH - HIT_DAMAGE / 2);
}

TEST(CombatHealing, DrainRestoresOnlyHealthThatTargetHadLeft) {
  Match match({{pet({.attack = 500})}}, {{weakling(), pet()}});
  match.as(FRIEND).use("rest");
  match.as(ENEMY).use("spell", FRIEND);
  match.as(SECOND_ENEMY).use("rest");

  match.as(FRIEND).use("drain", ENEMY);  // could take 500, but the weakling has only 100

  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH - SPELL_DAMAGE + WEAK_HEALTH);
}

TEST(CombatHealing, StopsAtFullHealth) {
  static_assert(HEALING > HIT_DAMAGE);
  Match match;
  match.as(FRIEND).use("rest");
  match.as(ENEMY).use("hit", FRIEND);

  match.as(FRIEND).use("heal", FRIEND);

  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH);
}

TEST(CombatHealing, RevivesOnlyFaintedPets) {
  Match match({{weakling(), knowing({"raise"})}});
  match.as(FRIEND).use("rest");
  match.as(ENEMY).use("hit", FRIEND);
  EXPECT_FALSE(match.as(SECOND_FRIEND).tryToUse("raise", SECOND_FRIEND)) << "it hasn't fainted";

  match.as(SECOND_FRIEND).use("raise", FRIEND);

  EXPECT_EQ(match.health(FRIEND), WEAK_HEALTH / 2);
}

TEST(CombatHealing, DoesNotReviveRemovedPets) {
  Match match({{weakling(), knowing({"raise"})}}, {{pet(), knowing({"devour"})}});
  match.as(FRIEND).use("rest");
  match.as(ENEMY).use("hit", FRIEND);  // the weakling faints
  match.as(SECOND_FRIEND).use("rest");

  match.as(SECOND_ENEMY).use("devour");  // removes all fainted pets of the other team

  EXPECT_FALSE(match.as(SECOND_FRIEND).tryToUse("raise", FRIEND));
}

TEST(CombatCosts, PetRegainsManaAtStartOfItsTurn) {
  Match match({{knowing({"bolt"})}});
  ASSERT_EQ(match.mana(FRIEND), Combat::FULL_MANA);

  match.as(FRIEND).use("bolt");
  EXPECT_EQ(match.mana(FRIEND), Combat::FULL_MANA - BOLT_COST);
  match.as(ENEMY).use("rest");

  EXPECT_EQ(match.mana(FRIEND), Combat::FULL_MANA - BOLT_COST + Combat::MANA_PER_TURN);
}

TEST(CombatCosts, SkillNeedsEnoughMana) {
  static_assert(Combat::FULL_MANA - BOLT_COST + Combat::MANA_PER_TURN < BOLT_COST);
  Match match({{knowing({"bolt"})}});
  match.as(FRIEND).use("bolt");
  match.as(ENEMY).use("rest");

  EXPECT_FALSE(match.as(FRIEND).tryToUse("bolt"));
}

TEST(CombatCosts, PetHasEnoughManaForItsMostExpensiveSkill) {
  Match match({{knowing({"nova", "bolt"})}});

  // Costs 120 mana, more than other pets have.
  EXPECT_TRUE(match.as(FRIEND).tryToUse("nova"));
}

TEST(CombatCosts, ManaDrainMovesOnlyManaThatTargetHas) {
  const Waves pets = {{knowing({"bolt", "sip"})}};
  Match match(pets, pets);
  match.as(FRIEND).use("bolt");
  match.as(ENEMY).use("bolt");
  match.as(FRIEND).use("rest");
  constexpr int left = Combat::FULL_MANA - BOLT_COST + Combat::MANA_PER_TURN;
  ASSERT_EQ(match.mana(FRIEND), left);
  ASSERT_EQ(match.mana(ENEMY), left);

  match.as(ENEMY).use("sip");  // could take 70 mana, but there are only 50

  EXPECT_EQ(match.mana(ENEMY), left + left);
  EXPECT_EQ(match.mana(FRIEND), Combat::MANA_PER_TURN) << "regained at the start of its turn";
}

TEST(CombatCosts, HealthCostIsNotCountedAsDamage) {
  Match match({{knowing({"rush"})}});

  match.as(FRIEND).use("rush");  // costs 600 health

  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH - 600);
  EXPECT_EQ(match.tally(ENEMY.side).damage, 0);
}

TEST(CombatCosts, SkillNeedsEnoughHealth) {
  Match match({{knowing({"rush"}, pet({.health = 599}))}});

  EXPECT_FALSE(match.as(FRIEND).tryToUse("rush")) << "costs 600 health";
}

TEST(CombatWaves, NextWaveEntersWhileWinnersKeepTurn) {
  Match match({{pet()}}, {{weakling()}, {weakling(), weakling()}});

  match.as(FRIEND).use("hit", ENEMY);

  EXPECT_THAT(match.takeActionTypes(),
              ElementsAre(BattleAction::SKILL, BattleAction::FX, BattleAction::HEALTH_CHANGE,
                          BattleAction::PET_ADD, BattleAction::PET_ADD, BattleAction::ADVANCE_WAVE,
                          BattleAction::CURRENT_PLAYER));
  EXPECT_EQ(match.actingPet(), FRIEND);
  EXPECT_EQ(match.health(SECOND_ENEMY), WEAK_HEALTH);
  EXPECT_EQ(match.health(THIRD_ENEMY), WEAK_HEALTH);
}

TEST(CombatWaves, BattleEndsWithLastWave) {
  Match match({{pet()}}, {{weakling()}, {weakling(), weakling()}});
  match.as(FRIEND).use("hit", ENEMY);
  ASSERT_EQ(match.winner(), std::nullopt);

  // The winner of a wave makes the first move against the next one. This spell hits the whole team.
  match.as(FRIEND).use("spell", THIRD_ENEMY);

  EXPECT_EQ(match.winner(), FRIEND.side);
  EXPECT_EQ(match.tally(ENEMY.side).fainted.size(), 3u);
  EXPECT_FALSE(match.tryToUse("rest"));
}

// At the start of each turn of its pet, "thorns" takes half a weakling's health from every enemy.
TEST(CombatWaves, CanBeDefeatedAtStartOfTurn) {
  Match match({{knowing({"thorns"})}}, {{weakling()}, {weakling()}});
  ASSERT_EQ(match.health(ENEMY), WEAK_HEALTH / 2);

  match.as(FRIEND).use("rest");
  match.as(ENEMY).use("rest");

  // The first wave has fainted. The pet's next turn against the second wave has already begun.
  EXPECT_EQ(match.actingPet(), FRIEND);
  EXPECT_EQ(match.health(SECOND_ENEMY), WEAK_HEALTH / 2);

  match.as(FRIEND).use("rest");
  match.as(SECOND_ENEMY).use("rest");

  EXPECT_EQ(match.winner(), FRIEND.side);
}

TEST(CombatRevival, LastWaveReturnsWithFullHealthAndMovesNext) {
  Match match({{weakling()}, {weakling(), weakling()}});
  match.as(FRIEND).use("rest");
  match.as(ENEMY).use("hit", FRIEND);           // defeats the first wave, and moves again
  match.as(ENEMY).use("spell", SECOND_FRIEND);  // hits the whole second wave
  ASSERT_EQ(match.winner(), ENEMY.side);

  match.reviveLastWave();

  EXPECT_EQ(match.winner(), std::nullopt);
  EXPECT_EQ(match.actingPet(), SECOND_FRIEND);
  EXPECT_EQ(match.health(SECOND_FRIEND), WEAK_HEALTH);
  EXPECT_EQ(match.health(THIRD_FRIEND), WEAK_HEALTH);
}

TEST(CombatRevival, AllWavesFightAgain) {
  Match match({{weakling()}, {weakling()}});
  match.as(FRIEND).use("rest");
  match.as(ENEMY).use("hit", FRIEND);         // defeats the first wave, and moves again
  match.as(ENEMY).use("hit", SECOND_FRIEND);  // defeats the second wave
  ASSERT_EQ(match.winner(), ENEMY.side);

  match.reviveAllWaves();

  // The two pets return as new ones, with the next free indices.
  const Place firstWave{FRIEND.side, 2}, secondWave{FRIEND.side, 3};
  match.as(firstWave).use("rest");
  match.as(ENEMY).use("hit", firstWave);
  EXPECT_EQ(match.winner(), std::nullopt);
  EXPECT_EQ(match.health(secondWave), WEAK_HEALTH);
}

// Nobody can attack, so the player loses by time-out while the first of three waves is on the
// field.
TEST(CombatRevival, AfterTimeOutFirstWaveReplacesPetsOnField) {
  const auto idle = [](int health) { return pet({.health = health, .skills = {}}); };
  Match match({{idle(100)}, {idle(200)}, {idle(300)}}, {{idle(1000)}});
  for (int turn = 0; turn < Combat::MAX_TURNS; ++turn) match.autoMove();
  ASSERT_EQ(match.winner(), ENEMY.side);
  match.takeActions();

  match.reviveAllWaves();

  EXPECT_EQ(match.takeActionTypes().front(), BattleAction::PET_REMOVE);
  const Place newFirstPet{FRIEND.side, 3};  // the old pets keep the indices 0 to 2
  EXPECT_EQ(match.health(newFirstPet), 100);
}

TEST(CombatTally, CountsDamageToAllWaves) {
  Match match({{pet()}}, {{weakling()}, {pet()}});

  match.as(FRIEND).use("hit", ENEMY);  // defeats the first wave
  match.as(FRIEND).use("spell", SECOND_ENEMY);

  const Combat::Tally tally = match.tally(FRIEND.side);
  constexpr int damage = HIT_DAMAGE + SPELL_DAMAGE, enemyHealth = WEAK_HEALTH + FULL_HEALTH;
  EXPECT_EQ(tally.damage, damage);
  EXPECT_DOUBLE_EQ(tally.enemyHealthLost, double(damage) / enemyHealth);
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
  Match match({{knowing({"odd"}, pet({.element = "plasma"}))}});

  match.as(FRIEND).use("odd", ENEMY);  // also does ordinary damage

  EXPECT_EQ(match.health(ENEMY), FULL_HEALTH - HIT_DAMAGE);
}

TEST(CombatRules, SkillThatIsNotInBookCannotBeUsed) {
  Fighter fighter = pet();
  fighter.skills[50] = "missing";
  Match match({{fighter}});

  EXPECT_FALSE(match.as(FRIEND).useSkill(50, std::nullopt));
}

// The pets can heal a little, do nothing at all, or take 50 to 60 health from any pet, even from a
// friend.
TEST(CombatAutoPlay, AlwaysDamagesEnemiesOnly) {
  const Fighter odd = pet({.skills = {"salve", "trance", "jab"}});
  for (unsigned seed = 0; seed < 30; ++seed) {
    Match match({{odd, odd}}, {{pet()}}, seed);

    match.as(FRIEND).autoMove();
    match.as(ENEMY).use("rest");
    match.as(SECOND_FRIEND).autoMove();

    EXPECT_LE(match.health(ENEMY), FULL_HEALTH - 2 * 50);
    EXPECT_EQ(match.health(FRIEND), FULL_HEALTH);
    EXPECT_EQ(match.health(SECOND_FRIEND), FULL_HEALTH);
  }
}

TEST(CombatAutoPlay, PassesRatherThanHarmOwnTeam) {
  Match match({{pet({.skills = {"quake"}})}});  // damages its own team

  match.as(FRIEND).autoMove();

  EXPECT_EQ(match.health(FRIEND), FULL_HEALTH);
  EXPECT_EQ(match.actingPet(), ENEMY);
}

TEST(CombatAutoPlay, IsRepeatableWithSameSeed) {
  const auto play = [](unsigned seed) {
    Match match({{pet(), pet()}}, {{pet(), pet()}}, seed);
    for (int i = 0; i < 40; ++i) match.autoMove();
    return match.takeActions();
  };

  EXPECT_EQ(play(5), play(5));
  EXPECT_NE(play(5), play(6));
}

}  // namespace
