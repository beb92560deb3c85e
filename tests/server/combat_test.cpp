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
  int attack = 100, magic = 200, armor = 0, resist = 0, health = 1000, luck = 0;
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
Fighter weakling() { return pet({.health = 100}); }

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
  } cases[] = {{"attack", "hit", {}, {}, 100},
               {"armor against attack", "hit", {}, {.armor = 80, .resist = 400}, 100 - 80 / 4},
               {"resist against magic", "spell", {}, {.armor = 400, .resist = 80}, 200 - 80 / 4},
               {"a third always remains", "hit", {}, {.armor = 4000}, 100 / 3},
               {"strong element",
                "hit",
                {.element = "fire"},
                {.armor = 80, .element = "leaf"},
                (100 - 80 / 4) * 130 / 100},
               {"weak element", "hit", {.element = "leaf"}, {.element = "fire"}, 100 * 70 / 100},
               {"critical hit",
                "hit",
                {.luck = 400, .element = "fire"},
                {.element = "leaf"},
                150 * 130 / 100}};
  for (const auto& each : cases) {
    Match match({{pet(each.attacker)}}, {{pet(each.defender)}});

    match.use(each.skill, ENEMY);

    EXPECT_EQ(1000 - match.health(ENEMY), each.damage) << each.what;
    EXPECT_EQ(match.tally(FRIEND.side).damage, each.damage) << each.what;
  }
}

TEST(CombatDamage, HitIsReportedInReplayOrder) {
  Match match({{pet({.element = "fire"})}}, {{pet({.element = "leaf"})}});

  match.use("hit", ENEMY);

  const std::vector<int> cooldowns(idOf("rest") + 1, 0);
  const Json expected = {{{ACTION_TYPE, BattleAction::SKILL},
                          {BATTLE_PLAYER_INDEX, FRIEND.side},
                          {BATTLE_PET_INDEX, FRIEND.index},
                          {BATTLE_SKILL_ID, idOf("hit")},
                          {BATTLE_PET_COOLDOWNS, cooldowns}},
                         {{ACTION_TYPE, BattleAction::FX},
                          {BATTLE_PLAYER_INDEX, ENEMY.side},
                          {BATTLE_PET_INDEX, ENEMY.index},
                          {BATTLE_FX, 1}},
                         {{ACTION_TYPE, BattleAction::HEALTH_CHANGE},
                          {BATTLE_PLAYER_INDEX, ENEMY.side},
                          {BATTLE_PET_INDEX, ENEMY.index},
                          {BATTLE_PET_CURRENT_HEALTH, 1000 - 130},
                          {BATTLE_HEALTH_CHANGE, -130},
                          {BATTLE_EFFECT_MODIFIER, 30},
                          {BATTLE_EFFECT_CRIT, false},
                          {BATTLE_EFFECT_TYPE, rules().element("fire")}},
                         {{ACTION_TYPE, BattleAction::CURRENT_PLAYER},
                          {BATTLE_CURRENT_PLAYER_INDEX, ENEMY.side},
                          {BATTLE_CURRENT_PET_INDEX, ENEMY.index}}};
  EXPECT_EQ(match.takeActions(), expected);
}

TEST(CombatMoves, InvalidMovesChangeNothing) {
  Match match({{pet()}}, {{weakling(), pet()}});
  match.use("hit", ENEMY);
  match.use("rest");
  match.use("spell", SECOND_ENEMY);
  match.use("rest");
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
    EXPECT_FALSE(match.useSkill(move.skill, move.target)) << move.reason;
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
  match.use("rest");

  match.use("hit", SECOND_FRIEND);

  EXPECT_THAT(match.restInTurn(5), ElementsAre(THIRD_FRIEND, FRIEND, ENEMY, THIRD_FRIEND, FRIEND));
}

TEST(CombatTurns, CooldownCountsOnlyTurnsOfItsPet) {
  Match match;
  match.use("spell", ENEMY);  // has a cooldown of 2 turns
  match.use("rest");

  for (int turn = 0; turn < 2; ++turn) {
    EXPECT_FALSE(match.tryToUse("spell", ENEMY));
    match.use("rest");
    match.use("rest");
  }

  match.use("spell", ENEMY);
}

TEST(CombatTurns, InstantSkillCanBeUsedOncePerTurn) {
  Match match;

  match.use("rally");

  EXPECT_FALSE(match.tryToUse("rally"));
  EXPECT_EQ(match.cooldown(FRIEND, "rally"), 1) << "clients show that it can't be used again";
  match.use("rest");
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
  match.use("rally");  // 25% more damage for one turn

  match.use("hit", ENEMY);
  match.use("rest");
  match.use("hit", ENEMY);

  EXPECT_EQ(match.health(ENEMY), 1000 - 125 - 100);
}

TEST(CombatBuffs, ProtectionLastsForFullRounds) {
  const Waves twoPets = {{knowing({"ward"}), pet()}};

  Match match(twoPets, twoPets);
  match.use("ward");  // halves the damage to the whole team for two rounds
  EXPECT_THAT(match.takeHits(5, FRIEND), ElementsAre(50, 50, 50, 50, 100));

  // The second pet hasn't acted in this round, so it is protected until its third turn from now.
  Match again(twoPets, twoPets);
  again.use("ward");
  EXPECT_THAT(again.takeHits(6, SECOND_FRIEND), ElementsAre(50, 50, 50, 50, 50, 100));
}

TEST(CombatBuffs, ShieldAbsorbsDamageUntilUsedUp) {
  Match match;

  match.use("guard");  // a shield of 70, and half the damage for two turns

  EXPECT_THAT(match.takeHits(3), ElementsAre(0, 50 + 50 - 70, 100));
}

TEST(CombatBuffs, TurnStartEffectRunsOnEveryTurnOfItsDuration) {
  Match match({{knowing({"soothe"})}});

  match.use("soothe");  // restores 10 health at the start of the next two turns
  match.takeHits(4);

  EXPECT_EQ(match.health(FRIEND), 1000 - 4 * 100 + 2 * 10);
}

TEST(CombatBuffs, BurnUsesAttackOfItsCaster) {
  Match match({{pet({.attack = 500})}}, {{knowing({"burn"})}});
  match.use("rest");

  match.use("burn", FRIEND);  // does 30% of the caster's attack at the start of each turn

  EXPECT_EQ(match.health(FRIEND), 1000 - 100 * 30 / 100);
}

TEST(CombatBuffs, BurnContinuesAfterItsCasterHasFainted) {
  Match match({{pet()}}, {{knowing({"burn"}, weakling())}, {pet()}});
  match.use("rest");
  match.use("burn", FRIEND);
  ASSERT_EQ(match.health(FRIEND), 1000 - 30);

  match.use("hit", ENEMY);

  EXPECT_EQ(match.health(FRIEND), 1000 - 30 - 30);
}

TEST(CombatBuffs, StunnedPetCanNeitherAttackNorDefend) {
  Match match;

  match.use("stun", ENEMY);

  EXPECT_FALSE(match.tryToUse("hit", FRIEND));
  EXPECT_FALSE(match.defend());
}

TEST(CombatBuffs, StunCostsOneTurn) {
  Match match;
  match.use("stun", ENEMY);
  match.takeActions();

  match.autoMove();

  EXPECT_THAT(match.takeActionTypes(),
              ElementsAre(BattleAction::BUFF_REMOVE, BattleAction::CURRENT_PLAYER));
  match.use("rest");
  match.use("hit", FRIEND);
}

TEST(CombatBuffs, PoisonCanDefeatPet) {
  Match match;
  match.use("poison", ENEMY);  // takes 60% of the full health at the start of the next two turns
  match.use("rest");
  EXPECT_EQ(match.health(ENEMY), 1000 - 600);

  match.use("rest");

  EXPECT_EQ(match.health(ENEMY), 0);
  EXPECT_EQ(match.winner(), FRIEND.side);
}

TEST(CombatBuffs, HealingSkillCuresPoison) {
  Match match;
  match.use("poison", ENEMY);

  match.use("heal", ENEMY);
  match.use("rest");

  EXPECT_EQ(match.health(ENEMY), 1000 - 600 + 200);
  EXPECT_EQ(match.winner(), std::nullopt);
}

TEST(CombatBuffs, SilenceBlocksOnlySkillsWithCost) {
  Match match({{knowing({"hush"})}}, {{knowing({"bolt", "rush"})}});

  match.use("hush");  // silences the enemies for one turn

  EXPECT_FALSE(match.tryToUse("bolt")) << "costs mana";
  EXPECT_FALSE(match.tryToUse("rush")) << "costs health";
  match.use("hit", FRIEND);
  match.use("rest");
  match.use("bolt");
}

TEST(CombatBuffs, DamageEndsSleep) {
  Match match({{knowing({"sleep"})}});
  match.use("sleep");
  ASSERT_FALSE(match.hasChoice());
  match.autoMove();

  match.use("hit", ENEMY);

  EXPECT_TRUE(match.hasChoice());
}

TEST(CombatBuffs, HiddenPetIsHitOnlyByTeamAttacks) {
  Match match({{knowing({"hide"}), pet()}});
  match.use("hide");
  EXPECT_FALSE(match.tryToUse("hit", FRIEND));

  match.use("spell", SECOND_FRIEND);  // hits the whole team

  EXPECT_EQ(match.health(FRIEND), 1000 - 200);
}

TEST(CombatPassives, CannotBeUsedAsMove) {
  Match match({{knowing({"lead"})}});

  EXPECT_FALSE(match.tryToUse("lead"));
}

TEST(CombatPassives, EndWhenTheirPetFaints) {
  Match match({{knowing({"lead"}, weakling()), pet()}});  // its team does 50% more damage
  match.use("hit", ENEMY);
  ASSERT_EQ(match.health(ENEMY), 1000 - 150);

  match.use("hit", FRIEND);
  match.use("hit", ENEMY);

  EXPECT_EQ(match.health(ENEMY), 1000 - 150 - 100);
}

TEST(CombatPassives, ReturnWhenTheirPetIsRevived) {
  Match match({{knowing({"lead"}, weakling()), knowing({"raise"})}});
  match.use("rest");
  match.use("hit", FRIEND);

  match.use("raise", FRIEND);
  match.use("hit", ENEMY);

  EXPECT_EQ(match.health(ENEMY), 1000 - 150);
}

TEST(CombatPassives, AffectEveryWave) {
  Match match({{knowing({"dread"})}}, {{weakling()}, {pet()}});  // halves the enemies' damage
  match.use("hit", ENEMY);
  match.use("rest");

  match.use("hit", FRIEND);

  EXPECT_EQ(match.health(FRIEND), 1000 - 50);
}

TEST(CombatHealing, DrainRestoresOnlyHealthThatTargetHadLeft) {
  Match match({{pet({.attack = 500})}}, {{weakling(), pet()}});
  match.use("rest");
  match.use("spell", FRIEND);
  match.use("rest");

  match.use("drain", ENEMY);  // could take 500, but the target has only 100

  EXPECT_EQ(match.health(FRIEND), 1000 - 200 + 100);
}

TEST(CombatHealing, StopsAtFullHealth) {
  Match match;
  match.takeHits(1);

  match.use("heal", FRIEND);  // could restore 200

  EXPECT_EQ(match.health(FRIEND), 1000);
}

TEST(CombatHealing, RevivesOnlyFaintedPets) {
  Match match({{weakling(), knowing({"raise"})}});
  match.use("rest");
  match.use("hit", FRIEND);
  EXPECT_FALSE(match.tryToUse("raise", SECOND_FRIEND)) << "it hasn't fainted";

  match.use("raise", FRIEND);

  EXPECT_EQ(match.health(FRIEND), 100 / 2);
}

TEST(CombatHealing, DoesNotReviveRemovedPets) {
  Match match({{weakling(), knowing({"raise"})}}, {{pet(), knowing({"devour"})}});
  match.use("rest");
  match.use("hit", FRIEND);
  match.use("rest");

  match.use("devour");  // removes all fainted enemies

  EXPECT_FALSE(match.tryToUse("raise", FRIEND));
}

TEST(CombatCosts, PetRegainsManaInEachTurn) {
  Match match({{knowing({"bolt"})}});
  ASSERT_EQ(match.mana(FRIEND), Combat::FULL_MANA);

  match.use("bolt");  // costs 60 mana
  match.use("rest");

  EXPECT_EQ(match.mana(FRIEND), Combat::FULL_MANA - 60 + Combat::MANA_PER_TURN);
  EXPECT_FALSE(match.tryToUse("bolt"));
}

TEST(CombatCosts, PetHasEnoughManaForItsMostExpensiveSkill) {
  Match match({{knowing({"nova", "bolt"})}});

  match.use("nova");  // costs 120 mana, more than other pets have
}

TEST(CombatCosts, ManaDrainMovesOnlyManaThatTargetHas) {
  const Waves pets = {{knowing({"bolt", "sip"})}};
  Match match(pets, pets);
  match.use("bolt");
  match.use("bolt");
  match.use("rest");
  ASSERT_EQ(match.mana(FRIEND), 50);
  ASSERT_EQ(match.mana(ENEMY), 50);

  match.use("sip");  // could take 70

  EXPECT_EQ(match.mana(ENEMY), 50 + 50);
  EXPECT_EQ(match.mana(FRIEND), Combat::MANA_PER_TURN);
}

TEST(CombatCosts, HealthCostIsNotCountedAsDamage) {
  Match match({{knowing({"rush"})}});

  match.use("rush");  // costs 600 health

  EXPECT_EQ(match.health(FRIEND), 1000 - 600);
  EXPECT_EQ(match.tally(ENEMY.side).damage, 0);
  match.use("rest");
  EXPECT_FALSE(match.tryToUse("rush")) << "the pet hasn't enough health left";
}

TEST(CombatWaves, NextWaveEntersWhileWinnersKeepTurn) {
  Match match({{pet()}}, {{weakling()}, {weakling(), weakling()}});

  match.use("hit", ENEMY);

  EXPECT_THAT(match.takeActionTypes(),
              ElementsAre(BattleAction::SKILL, BattleAction::FX, BattleAction::HEALTH_CHANGE,
                          BattleAction::PET_ADD, BattleAction::PET_ADD, BattleAction::ADVANCE_WAVE,
                          BattleAction::CURRENT_PLAYER));
  EXPECT_EQ(match.actingPet(), FRIEND);
  EXPECT_EQ(match.health(SECOND_ENEMY), 100);
  EXPECT_EQ(match.health(THIRD_ENEMY), 100);
}

TEST(CombatWaves, BattleEndsWithLastWave) {
  Match match({{pet()}}, {{weakling()}, {weakling(), weakling()}});
  match.use("hit", ENEMY);
  ASSERT_EQ(match.winner(), std::nullopt);

  match.use("spell", THIRD_ENEMY);  // hits the whole team

  EXPECT_EQ(match.winner(), FRIEND.side);
  EXPECT_EQ(match.tally(ENEMY.side).fainted.size(), 3u);
  EXPECT_FALSE(match.tryToUse("rest"));
}

TEST(CombatWaves, CanBeDefeatedAtStartOfTurn) {
  // Takes 50 health from each enemy at the start of its turns.
  const Fighter thorny = knowing({"thorns"});
  Match match({{thorny}}, {{weakling()}, {weakling()}});

  match.restInTurn(2);
  EXPECT_EQ(match.winner(), std::nullopt);
  EXPECT_EQ(match.health(SECOND_ENEMY), 100 - 50) << "the first wave has fainted";

  match.restInTurn(2);
  EXPECT_EQ(match.winner(), FRIEND.side);
}

TEST(CombatRevival, LastWaveReturnsWithFullHealthAndMovesNext) {
  Match match({{weakling()}, {weakling(), weakling()}});
  match.use("rest");
  match.use("hit", FRIEND);
  match.use("spell", SECOND_FRIEND);
  ASSERT_EQ(match.winner(), ENEMY.side);

  match.reviveLastWave();

  EXPECT_EQ(match.winner(), std::nullopt);
  EXPECT_EQ(match.actingPet(), SECOND_FRIEND);
  EXPECT_EQ(match.health(SECOND_FRIEND), 100);
  EXPECT_EQ(match.health(THIRD_FRIEND), 100);
}

TEST(CombatRevival, AllWavesFightAgain) {
  Match match({{weakling()}, {weakling()}});
  match.use("rest");
  match.use("hit", FRIEND);
  match.use("hit", SECOND_FRIEND);
  ASSERT_EQ(match.winner(), ENEMY.side);

  match.reviveAllWaves();

  // The revived pets get new indices.
  const Place firstWave{0, 2}, secondWave{0, 3};
  EXPECT_EQ(match.actingPet(), firstWave);
  match.use("rest");
  match.use("hit", firstWave);
  EXPECT_EQ(match.winner(), std::nullopt);
  EXPECT_EQ(match.health(secondWave), 100);
}

TEST(CombatRevival, AfterTimeOutFirstWaveReplacesPetsOnField) {
  const auto idle = [](int health) { return pet({.health = health, .skills = {}}); };
  Match match({{idle(100)}, {idle(200)}, {idle(300)}}, {{idle(1000)}});
  for (int turn = 0; turn < Combat::MAX_TURNS; ++turn) match.autoMove();
  ASSERT_EQ(match.winner(), ENEMY.side);
  match.takeActions();

  match.reviveAllWaves();

  EXPECT_EQ(match.takeActionTypes().front(), BattleAction::PET_REMOVE);
  const Place firstWave{0, 3};
  EXPECT_EQ(match.health(firstWave), 100);
}

TEST(CombatTally, CountsDamageToAllWaves) {
  Match match({{pet()}}, {{weakling()}, {pet()}});

  match.use("hit", ENEMY);
  match.use("spell", SECOND_ENEMY);

  const Combat::Tally tally = match.tally(FRIEND.side);
  EXPECT_EQ(tally.damage, 100 + 200);
  EXPECT_DOUBLE_EQ(tally.share, (100 + 200) / (100 + 1000.0));
}

TEST(CombatRules, ListUnknownWords) {
  EXPECT_THAT(rules().unknownWords(), ElementsAre("critchance", "death", "healMultiplier",
                                                  "linkType", "removeBuff", "transform"));
}

TEST(CombatRules, NumberNestedBuffsLikeClients) {
  // The buffs of "poison", "stun", "guard" and "rally" and the two of "odd" come before this one.
  EXPECT_EQ(rules().skill("hush").actions[0].buffs[0].id, 6);
}

TEST(CombatRules, UnknownWordDisablesOnlyItsAction) {
  Match match({{knowing({"odd"}, pet({.element = "plasma"}))}});

  match.use("odd", ENEMY);  // also does ordinary damage

  EXPECT_EQ(match.health(ENEMY), 1000 - 100);
}

TEST(CombatRules, SkillThatIsNotInBookCannotBeUsed) {
  Fighter fighter = pet();
  fighter.skills[50] = "missing";
  Match match({{fighter}});

  EXPECT_FALSE(match.useSkill(50, std::nullopt));
}

TEST(CombatAutoPlay, AlwaysDamagesEnemiesOnly) {
  // Heal a little, do nothing at all, and damage any pet, even a friend.
  const Fighter odd = pet({.skills = {"salve", "trance", "jab"}});
  for (unsigned seed = 0; seed < 20; ++seed) {
    Match match({{odd, odd}}, {{pet()}}, seed);
    for (int blows = 1; blows <= 3; ++blows) {
      match.autoMove();

      EXPECT_LE(match.health(ENEMY), 1000 - 50 * blows);
      EXPECT_EQ(match.health(FRIEND), 1000);
      EXPECT_EQ(match.health(SECOND_FRIEND), 1000);
      if (match.turn() == ENEMY.side) match.use("rest");
    }
  }
}

TEST(CombatAutoPlay, PassesRatherThanHarmOwnTeam) {
  Fighter harmful = pet({.skills = {}});
  harmful.skills[0] = "quake";
  Match match({{harmful}});

  match.autoMove();

  EXPECT_EQ(match.health(FRIEND), 1000);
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
