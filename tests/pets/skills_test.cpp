#include <gmock/gmock.h>

#include "Project.h"
#include "es/EsConstants.h"
#include "model/arena/ArenaPlayerInfo.h"
#include "model/audio/SoundBook.h"
#include "model/battle/BattleRef.h"
#include "model/battle/BattleRestriction.h"
#include "model/battle/BattleTarget.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTypeBook.h"
#include "model/rarity/RarityBook.h"
#include "model/skill/SkillBook.h"
#include "plugins/ServerPlugin.h"
#include "tests/Load.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

namespace {

class Skills : public testing::Test {
 protected:
  Skills() {
    Project::WARNINGS.clear();
    load<RarityBook>("RarityBook.xml",
                     "<x><raritys><rarity link='a'/><rarity link='b'/></raritys></x>");
    load<PetTypeBook>("PetTypeBook.xml",
                      "<x><types><type/><type link='fire'/><type link='tide'/></types></x>");
    load<SoundBook>("SoundBook.xml", "<x><sound link='zap'/></x>");
    load<SkillBook>("SkillBook.xml", R"(<x>
      <skills>
        <skill link="Bolt" selectAlive="FALSE" selectDead="TRUE" selectTarget="enemyTeam"
            selectTargetTypes="fire,gone" selectExcludeTypes="Fire">
          <action type="healthChange" target="select" stat="magic" fx="ZAP">
            <buff name="A" icon="a.png">
              <effect type="stun"/>
              <trigger type="turnstart"><action><buff name="B" type="passive" icon="a.png"/></action></trigger>
            </buff>
            <buff name="C" type="negative" icon="a.png"/>
          </action>
        </skill>
        <skill link="plain"><action><buff name="D"/></action></skill>
        <skill link="PLAIN" cooldown="2.9" selectAlive="yes"><action><buff name="E" icon="a.png"/></action></skill>
      </skills>
      <modifiers>
        <modifier attackerType="fire" defenderType="tide" damageMultiplier="-0.5"/>
        <modifier attackerType="fire" defenderType="gone" damageMultiplier="9"/>
      </modifiers>
      <fx><fx link="idle" asset="a.svg"/><fx link="Zap" asset="b.svg" scale="2" sound="ZAP,hum"/></fx>
      <indicators><indicator effectType="none"/><indicator position="Bottom"/></indicators></x>)");
  }
};

// The server refers to buffs and animations by these ids.
TEST_F(Skills, UseSameBuffAndAnimationIdsAsServer) {
  std::string names;
  for (int id = 0; const auto buff = SkillBook::lookupBuff(id); ++id) {
    names += buff->name();
    EXPECT_EQ(buff->id(), id);
  }
  EXPECT_EQ(names, "ABCDE");
  EXPECT_FALSE(SkillBook::lookupBuff(-1));
  EXPECT_TRUE(SkillBook::lookupBuff(0)->hasEffect(SkillEffectRef::TYPE_STUN));
  EXPECT_EQ(SkillBook::lookupFX(1)->link(), "zap");
  EXPECT_FALSE(SkillBook::lookupFX(2));
}

TEST_F(Skills, ReadTargetsAndActions) {
  const Record<SkillRef> bolt = SkillBook::lookupSkillLink("BOLT");
  ASSERT_TRUE(bolt);
  EXPECT_TRUE(bolt->selectDead());
  EXPECT_FALSE(bolt->selectAlive());
  EXPECT_EQ(bolt->selectTarget(), BattleTarget::TYPE_ENEMY_TEAM);
  EXPECT_TRUE(bolt->hasTargetType(PetTypeRef::FIRE));
  EXPECT_FALSE(bolt->hasTargetType(2));
  EXPECT_TRUE(bolt->hasExcludeType(PetTypeRef::FIRE));
  EXPECT_TRUE(bolt->hasBuffType(SkillBuffRef::TYPE_NEGATIVE));
  EXPECT_FALSE(bolt->hasBuffType(SkillBuffRef::TYPE_PASSIVE));  // passive only inside a trigger
  const SkillActionRef& action = bolt->actions()[0];
  EXPECT_EQ(action.fx, SkillBook::lookupFX(1));
  EXPECT_EQ(action.fx->sound(), SoundBook::lookup("zap"));
  EXPECT_FALSE(SkillBook::lookupFX(0)->hasSound());

  const Record<SkillRef> plain = SkillBook::lookupSkillLink("Plain");
  EXPECT_EQ(plain->cooldown(), 2);
  EXPECT_TRUE(plain->selectAlive());
  EXPECT_TRUE(plain->hasTargetType(2));

  EXPECT_EQ(SkillBook::indicators()[0].effectType(), SkillEffectRef::TYPE_NONE);
  EXPECT_EQ(SkillBook::indicators()[1].effectType(), -1);
  EXPECT_EQ(SkillBook::indicators()[1].position(), SkillBuffIndicatorRef::POSITION_BOTTOM);
  EXPECT_EQ(SkillBook::lookupModifierLink(1, 2)->damageMultiplier, -0.5);
  EXPECT_FALSE(SkillBook::lookupModifierLink(2, 1));
}

TEST_F(Skills, WarnAboutMistakesInData) {
  SkillBook::lookupSkillLink("bolt");
  load<PetBook>("PetBook.xml", R"(<x><pets><pet id="1" name="a">
      <skills><skill name="Bolt" link="blot" icon="a.png" thumbnail="a.png"/></skills></pet></pets></x>)");
  SkillBook::checkUse();
  EXPECT_THAT(Project::WARNINGS,
              ElementsAre(HasSubstr("'gone'"), HasSubstr("'gone'"), "Buff 'D' has no icon.",
                          "Pet Skill 'Bolt' has the unknown link 'blot'",
                          "FX 'idle' is not being used", "Skill 'PLAIN' is not being used"));
}

class Battles : public Skills {
 protected:
  Battles() {
    load<PetBook>("PetBook.xml", R"(<x><pets><pet id="1" name="a" type="fire" rarity="a"/>
      <pet id="2" name="b" type="tide" rarity="b"/><pet id="3" name="c"/></pets></x>)");
  }
  static Ref<PetData> pet(int id, int level = 1) {
    return make<PetData>(PetBook::lookup(id), PetState{.uid = id, .level = level});
  }
  static bool allows(const std::string& rule, const Ref<PetData>& candidate, const PetList& team) {
    pugi::xml_document document;
    document.load_string(
        ("<battle><restrictions><restriction " + rule + "/></restrictions></battle>").c_str());
    const auto rules = BattleRestriction::parseXML(document.document_element());
    return BattleRestriction::meetsRestrictionsSingle(rules, candidate, team);
  }
};

TEST_F(Battles, SplitEnemiesIntoWaves) {
  const auto enemy = [](int id, int wave) {
    return ZoneNodePetRef{PetBook::lookup(id), wave, {}, false};
  };
  const BattleRef battle("", {enemy(1, 1), enemy(1, 1), enemy(2, 2), enemy(3, 4)}, 4);
  EXPECT_EQ(battle.getNextWaveSize(0), 2);
  EXPECT_EQ(battle.getNextWaveSize(1), 1);
  EXPECT_EQ(battle.getNextWaveSize(2), 0);
  EXPECT_EQ(battle.getNextWaveSize(4), -1);
  EXPECT_EQ(battle.getPetTypeCount(PetTypeRef::FIRE), 2);
  EXPECT_FALSE(battle.hasPetType(5));
  EXPECT_EQ(battle.getPetByID(2), &battle.pets()[2]);
  EXPECT_FALSE(battle.getPetByID(9));
}

TEST_F(Battles, CheckTeamRestrictions) {
  const PetList both{pet(1), pet(2)};
  const struct {
    const char* rule;
    int candidate, level;
    PetList team;
    bool allowed;
  } cases[] = {{"type='petCount' maxAmount='2'", 3, 1, both, false},
               {"type='teamsize' maxAmount='3'", 3, 1, both, true},
               {"type='petTypeLimit' value='FIRE' maxAmount='1'", 1, 1, both, false},
               {"type='petTypeLimit' value='fire' maxAmount='1'", 2, 1, both, true},
               {"type='petTypeLimit' value='fire'", 1, 1, both, true},
               {"type='petTypeForce' value='fire'", 2, 1, {}, false},
               {"type='petTypeForce' value='fire'", 1, 1, both, true},
               {"type='petTypeForce' value='gone'", 2, 1, {}, true},  // ignores an unknown type
               {"type='petLevel' minAmount='10' maxAmount='20'", 1, 9, {}, false},
               {"type='petLevel' minAmount='10' maxAmount='20'", 1, 20, {}, true},
               {"type='petLevel' minAmount='10' value='tide'", 1, 9, {}, true},
               {"type='petLevel' minAmount='10' value='tide'", 2, 9, {}, false},
               {"type='petRarity' maxAmount='1' value='a'", 2, 1, both, false},
               {"type='skillRepeat' maxAmount='0'", 1, 1, both, true},
               {"type='juggling' maxAmount='0'", 1, 1, both, true}};
  for (const auto& [rule, candidate, level, team, allowed] : cases)
    EXPECT_EQ(allows(rule, pet(candidate, level), team), allowed) << rule << " for " << candidate;
  EXPECT_FALSE(allows("type='juggling'", nullptr, {}));
}

TEST_F(Battles, RejectRestingPets) {
  const double now = std::floor(ServerPlugin::getDate() / 1000);
  const auto arena = ArenaPlayerInfo::fromEsob(
      ServerObject()
          .setInteger(EsConstants::EVENT_POINTS, 0)
          .setInteger(EsConstants::EVENT_STREAK, 0)
          .setInteger(EsConstants::EVENT_REPICK, 0)
          .setNumber(EsConstants::EVENT_MULTIPLIER, 1)
          .setObjects(EsConstants::EVENT_OPPONENTS, {})
          .setObjects(EsConstants::EVENT_COOLDOWNS,
                      {ServerObject()
                           .setInteger(EsConstants::PET_UID, 2)
                           .setNumber(EsConstants::EVENT_COOLDOWN_TIME, now + 60)}));
  EXPECT_TRUE(BattleRestriction::meetsCooldownRestriction({pet(2)}, nullptr));
  EXPECT_TRUE(BattleRestriction::meetsCooldownRestriction({pet(1)}, arena.get()));
  EXPECT_FALSE(BattleRestriction::meetsCooldownRestriction({pet(1), pet(2)}, arena.get()));
  arena->resetCooldownEndTime(2);
  EXPECT_TRUE(BattleRestriction::meetsCooldownRestriction({pet(2)}, arena.get()));
}

}  // namespace
