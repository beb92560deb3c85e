#include "localserver/battle/Combat.h"

#include <gmock/gmock.h>

#include "es/BattleAction.h"
#include "es/EsConstants.h"

using namespace localserver;
using namespace EsConstants;
using testing::ElementsAre;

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
  </skills></data>)";

enum { HIT = 1, SPELL, DRAIN, HEAL, POISON, STUN, GUARD, RALLY, REST, FIRST, SECOND };
constexpr Combat::Place FRIEND{0, 0}, ENEMY{1, 0};

// The stats are: unused, attack, magic, armour, resistance, health, luck.
Fighter pet(Stats stats = {0, 100, 200, 0, 0, 1000, 0}, const char* element = "none") {
  Fighter fighter{Json::object(), stats, element, {}};
  for (const char* link :
       {"hit", "spell", "drain", "heal", "poison", "stun", "guard", "rally", "rest"})
    fighter.skills.emplace(fighter.skills.size() + 1, link);
  return fighter;
}

Fighter weakling() { return pet({0, 100, 200, 0, 0, 100, 0}); }

Fighter knowing(const char* first, const char* second = "rest", Fighter fighter = pet()) {
  fighter.skills.insert({{FIRST, first}, {SECOND, second}});
  return fighter;
}

CombatRules rules() {
  pugi::xml_document document;
  document.load_string(book);
  return {document.document_element(), document.document_element()};
}

struct Match : Combat {
  Match(const Waves& first = {{pet()}}, const Waves& second = {{pet()}}, unsigned seed = 1)
      : Combat(rules(), first, second, seed) {
    begin();
    takeActions();
  }

  void use(int skill, std::optional<Place> target = {}) { EXPECT_TRUE(useSkill(skill, target)); }
  int health(int side, int place = 0) const {
    return describe(side).at(BATTLE_PETS).at(place).at(BATTLE_PET_CURRENT_HEALTH);
  }
  int mana(int side) const {
    return describe(side).at(BATTLE_PETS).at(0).at(BATTLE_PET_CURRENT_MANA);
  }
  int cooldown(int skill) const {
    return describe(0).at(BATTLE_PETS).at(0).at(BATTLE_PET_COOLDOWNS).at(skill);
  }
  int acting() const { return turnAction().at(BATTLE_CURRENT_PET_INDEX); }
  std::vector<int> takeCodes() {
    std::vector<int> codes;
    for (const Json& action : takeActions()) codes.push_back(action.at(ACTION_TYPE));
    return codes;
  }
};

TEST(CombatDamage, DependsOnDefenseElementsAndLuck) {
  const struct {
    const char* what;
    int skill, armor, resist, luck;
    const char *attacker, *defender;
    int damage;
  } cases[] = {{"plain", HIT, 0, 0, 0, "none", "none", 100},
               {"armor", HIT, 80, 400, 0, "none", "none", 80},
               {"resist", SPELL, 400, 80, 0, "none", "none", 180},
               {"a third always hurts", HIT, 4000, 0, 0, "none", "none", 33},
               {"strong", HIT, 80, 0, 0, "fire", "leaf", 104},
               {"weak", HIT, 0, 0, 0, "leaf", "fire", 70},
               {"critical", HIT, 0, 0, 400, "fire", "leaf", 195}};
  for (const auto& each : cases) {
    Match match({{pet({0, 100, 200, 0, 0, 1000, each.luck}, each.attacker)}},
                {{pet({0, 0, 0, each.armor, each.resist, 1000, 0}, each.defender)}});
    match.use(each.skill, ENEMY);
    EXPECT_EQ(1000 - match.health(1), each.damage) << each.what;
    EXPECT_EQ(match.tally(0).damage, each.damage) << each.what;
  }
}

TEST(CombatDamage, ProtectionLastsItsFullRounds) {
  for (int hurt : {0, 1}) {
    Match match({{knowing("ward"), pet()}}, {{pet(), pet()}});
    match.use(FIRST);
    std::vector<int> hits;
    for (int before = 1000; hits.size() < 6; before = match.health(0, hurt)) {
      match.use(REST);
      match.use(HIT, Combat::Place{0, hurt});
      hits.push_back(before - match.health(0, hurt));
    }
    EXPECT_EQ(hits, (std::vector{50, 50, 50, 50, hurt ? 50 : 100, 100})) << hurt;
  }
}

TEST(CombatDamage, HitIsReportedInReplayOrder) {
  Match match({{pet({0, 100, 0, 0, 0, 1000, 0}, "fire")}},
              {{pet({0, 0, 0, 0, 0, 1000, 0}, "leaf")}});
  match.use(HIT, ENEMY);
  EXPECT_EQ(match.takeActions(), Json::parse(R"([
    {"act0": 7, "bat1": 0, "bat3": 0, "bat29": 1, "bat31": [0, 0, 0, 0, 0, 0, 0, 0, 0, 0]},
    {"act0": 8, "bat1": 1, "bat3": 0, "bat27": 1},
    {"act0": 4, "bat1": 1, "bat3": 0, "bat5": 870, "bat10": -130, "bat17": 30, "bat26": false,
     "bat18": 1},
    {"act0": 3, "bat8": 1, "bat9": 0}])"));
}

TEST(CombatMoves, InvalidMovesChangeNothing) {
  Match match({{pet()}}, {{weakling(), pet()}});
  match.use(HIT, ENEMY);
  match.use(REST);
  match.use(SPELL, Combat::Place{1, 1});
  match.use(REST);
  match.takeActions();
  const std::pair<int, std::optional<Combat::Place>> moves[] = {
      {HIT, ENEMY}, {HIT, FRIEND},     {HIT, {}},        {HIT, {{1, 7}}}, {HIT, {{2, 1}}},
      {0, {}},      {SPELL, {{1, 1}}}, {HEAL, {{1, 1}}}, {99, {}},        {-1, {}}};
  for (const auto& [skill, target] : moves) EXPECT_FALSE(match.useSkill(skill, target)) << skill;
  EXPECT_FALSE(match.handTurnTo(1));
  EXPECT_THAT(match.takeCodes(), ElementsAre());
}

TEST(CombatTurns, EachPetActsOncePerRoundUntilItFaints) {
  Match match({{pet(), weakling(), pet()}}, {{pet()}});
  std::vector<int> order;
  for (int i = 0; i < 9; ++i) {
    order.push_back(match.turn() * 10 + match.acting());
    i == 5 ? match.use(HIT, Combat::Place{0, 1}) : match.use(REST);
  }
  EXPECT_THAT(order, ElementsAre(0, 10, 1, 2, 0, 10, 2, 0, 10));
}

TEST(CombatTurns, CooldownCountsOwnTurns) {
  Match match;
  std::vector<bool> ready;
  for (int i = 0; i < 5; ++i) {
    ready.push_back(match.useSkill(SPELL, ENEMY));
    if (!ready.back()) match.use(REST);
    match.use(REST);
  }
  EXPECT_THAT(ready, ElementsAre(true, false, false, true, false));
}

TEST(CombatBuffs, InstantSkillHelpsOnlyInSameTurn) {
  Match match;
  match.use(RALLY);
  EXPECT_EQ(match.cooldown(RALLY), 1) << "clients show that it can't be used again";
  EXPECT_FALSE(match.useSkill(RALLY, {}));
  match.use(HIT, ENEMY);
  match.use(REST);
  EXPECT_EQ(match.cooldown(RALLY), 0);
  match.use(HIT, ENEMY);
  EXPECT_EQ(match.health(1), 1000 - 125 - 100);
}

TEST(CombatBuffs, TurnStartEffectRunsOnEveryTurnOfItsDuration) {
  Match match({{knowing("soothe")}});
  for (int i = 0; i < 4; ++i) {
    if (i == 0) match.use(FIRST);
    match.use(REST);
    match.use(HIT, FRIEND);
  }
  EXPECT_EQ(match.health(0), 1000 - 4 * 100 + 2 * 10);
}

TEST(CombatBuffs, BurnDamageDependsOnItsCaster) {
  Match match({{pet({0, 500, 0, 0, 0, 1000, 0})}},
              {{knowing("burn", "rest", weakling())}, {pet()}});
  match.use(REST);
  match.use(FIRST, FRIEND);
  EXPECT_EQ(match.health(0), 1000 - 30);
  match.use(HIT, ENEMY);
  EXPECT_EQ(match.health(0), 1000 - 30 - 30) << "even after that pet has fainted";
}

TEST(CombatBuffs, GuardAndShieldWearOff) {
  Match match;
  match.use(GUARD);
  std::vector<int> health;
  for (int i = 0; i < 3; ++i) {
    match.use(HIT, FRIEND);
    health.push_back(match.health(0));
    match.use(REST);
  }
  EXPECT_THAT(health, ElementsAre(1000, 970, 870));
}

TEST(CombatBuffs, StunCostsOneTurn) {
  Match match;
  match.use(STUN, ENEMY);
  EXPECT_FALSE(match.useSkill(HIT, FRIEND) || match.defend());
  match.takeActions();
  match.autoMove();
  EXPECT_THAT(match.takeCodes(),
              ElementsAre(BattleAction::BUFF_REMOVE, BattleAction::CURRENT_PLAYER));
  match.use(REST);
  match.use(HIT, FRIEND);
}

TEST(CombatBuffs, PoisonDefeatsPetUnlessCured) {
  for (const bool cured : {false, true}) {
    Match match;
    match.use(POISON, ENEMY);
    cured ? match.use(HEAL, ENEMY) : match.use(REST);
    match.use(REST);
    EXPECT_EQ(match.health(1), cured ? 600 : 0);
    EXPECT_EQ(match.winner(), cured ? std::nullopt : std::optional(0));
  }
}

TEST(CombatHealing, NeverExceedsDrainedOrMissingHealth) {
  Match match({{pet({0, 500, 900, 0, 0, 1000, 0})}}, {{weakling(), pet()}});
  match.use(REST);
  match.use(SPELL, FRIEND);
  match.use(REST);
  match.use(DRAIN, ENEMY);
  EXPECT_EQ(match.health(0), 900);
  match.use(REST);
  match.use(HEAL, FRIEND);
  EXPECT_EQ(match.health(0), 1000);
}

TEST(CombatWaves, NextWaveEntersWhileWinnersKeepTurn) {
  Match match({{pet()}}, {{weakling()}, {weakling(), weakling()}});
  match.use(HIT, ENEMY);
  EXPECT_THAT(match.takeCodes(),
              ElementsAre(BattleAction::SKILL, BattleAction::FX, BattleAction::HEALTH_CHANGE,
                          BattleAction::PET_ADD, BattleAction::PET_ADD, BattleAction::ADVANCE_WAVE,
                          BattleAction::CURRENT_PLAYER));
  EXPECT_EQ(match.turn(), 0);
  EXPECT_FALSE(match.useSkill(HIT, ENEMY)) << "each pet has an index of its own";
  match.use(SPELL, Combat::Place{1, 2});
  EXPECT_EQ(match.winner(), 0);
  EXPECT_EQ(match.tally(1).fainted.size(), 3u);
  EXPECT_FALSE(match.useSkill(REST, {}));
}

TEST(CombatTargets, SkillCanBeLimitedToElements) {
  Fighter dowser = pet();
  dowser.skills = {{FIRST, "dowse"}};
  for (const auto& [element, fits] :
       {std::pair("fire", true), {"leaf", false}, {"none", false}, {"plasma", false}}) {
    Match match({{dowser}}, {{pet({0, 100, 0, 0, 0, 1000, 0}, element)}});
    EXPECT_EQ(match.hasChoice(), fits) << element;
    EXPECT_EQ(match.useSkill(FIRST, ENEMY), fits) << element;
  }
}

TEST(CombatWaves, LastWaveCanFaintAtStartOfTurn) {
  Match match({{knowing("thorns")}}, {{weakling()}, {weakling()}});
  for (int wave = 0; wave < 2; ++wave) {
    EXPECT_EQ(match.winner(), std::nullopt);
    match.use(REST);
    match.use(REST);
  }
  EXPECT_EQ(match.winner(), 0);
}

TEST(CombatWaves, ReviveBringsBackAllWaves) {
  Match match({{weakling()}, {weakling()}}, {{pet()}});
  match.use(HIT, ENEMY);
  match.use(HIT, FRIEND);
  match.use(HIT, Combat::Place{0, 1});
  ASSERT_EQ(match.winner(), 1);
  match.revive(true);
  EXPECT_EQ(match.acting(), 2);
  match.use(HIT, ENEMY);
  match.use(HIT, Combat::Place{0, 2});
  EXPECT_EQ(match.winner(), std::nullopt);
  EXPECT_EQ(match.health(1), 800);
}

TEST(CombatWaves, ReviveAfterTimeOutStartsWithFirstWave) {
  const auto idle = [](int health) {
    return Fighter{Json::object(), {0, 0, 0, 0, 0, health, 0}, "none", {}};
  };
  Match match({{idle(100)}, {idle(200)}, {idle(300)}}, {{idle(1000)}});
  for (int turn = 0; turn < Combat::MAX_TURNS; ++turn) match.autoMove();
  ASSERT_EQ(match.winner(), 1);
  match.takeActions();

  match.revive(true);

  EXPECT_EQ(match.health(0), 100);
  // The pet that was still fighting makes room for the new one.
  EXPECT_EQ(match.takeCodes().front(), BattleAction::PET_REMOVE);
}

TEST(CombatTally, CountsDamageToAllWaves) {
  Match match({{pet({0, 100, 250, 0, 0, 1000, 0})}}, {{weakling()}, {pet()}});
  match.use(HIT, ENEMY);
  match.use(SPELL, Combat::Place{1, 1});
  const Combat::Tally tally = match.tally(0);
  EXPECT_EQ(tally.damage, 350);
  EXPECT_DOUBLE_EQ(tally.share, 350 / 1100.0);
}

TEST(CombatRules, UnknownKeywordDisablesOnlyItsAction) {
  EXPECT_THAT(rules().unknownWords(), ElementsAre("critchance", "death", "healMultiplier",
                                                  "linkType", "removeBuff", "transform"));
  EXPECT_EQ(rules().skill("hush").actions[0].buffs[0].id, 6) << "must match the client's numbering";
  Match match({{knowing("odd", "missing", pet({0, 100, 0, 0, 0, 1, 0}, "plasma"))}});
  EXPECT_FALSE(match.useSkill(SECOND, {}));
  match.use(FIRST, ENEMY);
  EXPECT_EQ(match.health(1), 900);
}

TEST(CombatCosts, SkillsRequireAndSpendManaAndHealth) {
  Match match({{knowing("bolt", "rush")}}, {{knowing("bolt", "sip")}});
  match.use(FIRST);
  match.use(FIRST);
  EXPECT_EQ(match.mana(0), 50);
  EXPECT_FALSE(match.useSkill(FIRST, {}));
  match.use(SECOND);
  match.use(SECOND);
  EXPECT_THAT((std::array{match.mana(0), match.mana(1), match.health(0)}),
              ElementsAre(10, 100, 400));
  EXPECT_FALSE(match.useSkill(SECOND, {}));
  EXPECT_EQ(match.tally(1).damage, 0);
  Match({{knowing("nova", "bolt")}}).use(FIRST);  // costs more mana than other pets can have
}

TEST(CombatBuffs, SilenceBlocksOnlySkillsWithCost) {
  Match match({{knowing("hush")}}, {{knowing("bolt", "rush")}});
  match.use(FIRST);
  EXPECT_FALSE(match.useSkill(FIRST, {}) || match.useSkill(SECOND, {}));
  match.use(HIT, FRIEND);
  match.use(REST);
  match.use(FIRST);
}

TEST(CombatBuffs, DamageEndsSleep) {
  Match match({{knowing("sleep")}});
  match.use(FIRST);
  EXPECT_FALSE(match.hasChoice());
  match.autoMove();
  match.use(HIT, ENEMY);
  EXPECT_TRUE(match.hasChoice());
}

TEST(CombatBuffs, HiddenPetIsHitOnlyByTeamAttacks) {
  Match match({{knowing("hide"), pet()}});
  match.use(FIRST);
  EXPECT_FALSE(match.useSkill(HIT, FRIEND));
  match.use(SPELL, Combat::Place{0, 1});
  EXPECT_EQ(match.health(0), 800);
}

TEST(CombatBuffs, PassiveSkillWorksUntilItsPetFaints) {
  Match match({{knowing("lead", "rest", weakling()), knowing("raise")}});
  EXPECT_FALSE(match.useSkill(FIRST, {}));
  match.use(HIT, ENEMY);
  match.use(HIT, FRIEND);
  match.use(HIT, ENEMY);
  EXPECT_EQ(match.health(1), 1000 - 150 - 100);
  EXPECT_FALSE(match.useSkill(FIRST, Combat::Place{0, 1})) << "it has not fainted";
  match.use(FIRST, FRIEND);
  EXPECT_EQ(match.health(0), 50);
  match.use(REST);
  match.use(HIT, ENEMY);
  EXPECT_EQ(match.health(1), 750 - 150);
}

TEST(CombatBuffs, PassiveSkillAffectsEveryWave) {
  Match match({{knowing("dread")}}, {{weakling()}, {pet()}});
  match.use(HIT, ENEMY);
  match.use(REST);
  match.use(HIT, FRIEND);
  EXPECT_EQ(match.health(0), 950);
}

TEST(CombatHealing, DoesNotReviveRemovedPets) {
  Match match({{weakling(), knowing("raise")}}, {{pet(), knowing("devour")}});
  match.use(REST);
  match.use(HIT, FRIEND);
  match.use(REST);
  match.use(FIRST);
  EXPECT_FALSE(match.useSkill(FIRST, FRIEND));
}

TEST(CombatTurns, StalemateEndsAfterMaximumTurns) {
  const Fighter idle{Json::object(), {}, "none", {}};
  Match match({{idle}}, {{idle}});
  for (int i = 0; i < Combat::MAX_TURNS; ++i) match.autoMove();
  EXPECT_EQ(match.winner(), 1);
}

TEST(CombatAutoPlay, AlwaysDamagesEnemiesOnly) {
  Fighter odd = pet();
  odd.skills = {{1, "salve"}, {2, "trance"}, {3, "jab"}};
  for (unsigned seed = 0; seed < 20; ++seed) {
    Match match({{odd, odd}}, {{pet()}}, seed);
    for (int blows = 1; blows <= 3; ++blows) {
      match.autoMove();
      EXPECT_LE(match.health(1), 1000 - 50 * blows);
      EXPECT_EQ(match.health(0) + match.health(0, 1), 2000);
      if (match.turn() == 1) match.use(REST);
    }
  }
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
