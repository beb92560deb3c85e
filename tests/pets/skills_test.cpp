/*
 * Tests how skills are read from XML, and the rules that decide which pets may take part in a
 * battle. The Skills fixture loads elements and sounds before the SkillBook that refers to them,
 * and tests look up its entries by link or by number. Battles adds three pets, on which the tests
 * of waves, team restrictions and resting pets are based. Warnings collect in the static list
 * Project::WARNINGS, so a test that checks them must clear it just before the step under test.
 */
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

namespace {

// These are positions in the PetTypeBook loaded below, counted from 0. The empty type at its start
// takes 0, so removing it would shift both.
enum { FIRE = 1, TIDE = 2 };  // elements

// The skill "Bolt" has an action with several buffs. "Plain" is defined twice.
class Skills : public testing::Test {
 protected:
  Skills() {
    Project::WARNINGS.clear();
    load<RarityBook>("RarityBook.xml",
                     "<x><raritys><rarity link='a'/><rarity link='b'/></raritys></x>");
    load<PetTypeBook>("PetTypeBook.xml",
                      "<x><types><type/><type link='fire'/><type link='tide'/></types></x>");
    load<SoundBook>("SoundBook.xml", "<x><sound link='zap'/></x>");
    // Several links differ in case from their targets, and "gone" and "hum" have no target. Buff B
    // is nested in a trigger of A, and D belongs to a skill that is replaced by the next one. Both
    // matter for the numbering of buffs.
    load<SkillBook>("SkillBook.xml", R"(<x>
      <skills>
        <skill link="Bolt">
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

  // Reads a skill with these attributes. It replaces all others.
  static Record<SkillRef> readSkill(const std::string& attributes) {
    // The attributes must use single quotes or double quotes consistently within themselves, as
    // they are pasted into the element unchanged. The elements and sounds loaded by the fixture
    // remain available.
    const std::string skill = "<skill link='bolt' " + attributes + "/>";
    load<SkillBook>("SkillBook.xml", ("<x><skills>" + skill + "</skills></x>").c_str());
    return SkillBook::lookupSkillLink("bolt");
  }
};

// The server refers to buffs by these ids. In the file, they are called A to E.
TEST_F(Skills, NumberBuffsInOrderOfFile) {
  // Numbers are given in depth-first order, so B inside the trigger of A comes before C. D keeps
  // its number although its skill is replaced by the second "plain". Skipping it would shift E and
  // all later buffs against those of the server.
  EXPECT_EQ(SkillBook::lookupBuff(0)->name(), "A");
  EXPECT_EQ(SkillBook::lookupBuff(1)->name(), "B");
  EXPECT_EQ(SkillBook::lookupBuff(2)->name(), "C");
  EXPECT_EQ(SkillBook::lookupBuff(3)->name(), "D");
  EXPECT_EQ(SkillBook::lookupBuff(4)->name(), "E");
  EXPECT_FALSE(SkillBook::lookupBuff(5));

  EXPECT_EQ(SkillBook::lookupBuff(3)->id(), 3);
}

// The server refers to animations by these ids.
TEST_F(Skills, NumberAnimationsInOrderOfFile) {
  EXPECT_EQ(SkillBook::lookupFX(0)->link(), "idle");
  EXPECT_EQ(SkillBook::lookupFX(1)->link(), "zap");
  EXPECT_FALSE(SkillBook::lookupFX(2));
}

TEST_F(Skills, ReadWhomTheyCanTarget) {
  const Record<SkillRef> skill =
      readSkill("selectTarget='enemyTeam' selectAlive='FALSE' selectDead='TRUE'");

  EXPECT_EQ(skill->selectTarget(), BattleTarget::TYPE_ENEMY_TEAM);
  EXPECT_FALSE(skill->selectAlive());
  EXPECT_TRUE(skill->selectDead());
}

TEST_F(Skills, CanTargetOnlyOneElement) {
  const Record<SkillRef> skill = readSkill("selectTargetTypes='fire'");

  EXPECT_TRUE(skill->hasTargetType(FIRE));
  EXPECT_FALSE(skill->hasTargetType(TIDE));
}

// The element is written with a capital here and must still be found.
TEST_F(Skills, CanExcludeElement) {
  const Record<SkillRef> skill = readSkill("selectExcludeTypes='Fire'");

  EXPECT_TRUE(skill->hasExcludeType(FIRE));
  EXPECT_FALSE(skill->hasExcludeType(TIDE));
}

// Without a list of elements there is no restriction, which is different from a list that matches
// nothing.
TEST_F(Skills, TargetAllElementsByDefault) {
  const Record<SkillRef> plain = SkillBook::lookupSkillLink("Plain");

  EXPECT_TRUE(plain->selectAlive());
  EXPECT_TRUE(plain->hasTargetType(FIRE));
  EXPECT_TRUE(plain->hasTargetType(TIDE));
}

TEST_F(Skills, LastOfSeveralWithSameLinkCounts) {
  // The fraction is cut off, not rounded, which would give 3. The first "plain" has no cooldown,
  // so a 2 can only come from the second.
  EXPECT_EQ(SkillBook::lookupSkillLink("Plain")->cooldown(), 2);  // 2.9 in the file
}

// C is a direct buff of the action and counts. B is passive but sits inside the trigger of A, so
// the skill must not report it.
TEST_F(Skills, KnowBuffsOfTheirActionsButNotOfTriggers) {
  const Record<SkillRef> bolt = SkillBook::lookupSkillLink("Bolt");

  EXPECT_TRUE(bolt->hasBuffType(SkillBuffRef::TYPE_NEGATIVE));
  EXPECT_FALSE(bolt->hasBuffType(SkillBuffRef::TYPE_PASSIVE));
  EXPECT_TRUE(SkillBook::lookupBuff(0)->hasEffect(SkillEffectRef::TYPE_STUN));
}

TEST_F(Skills, FindAnimationAndSoundOfAction) {
  const SkillActionRef& action = SkillBook::lookupSkillLink("Bolt")->actions()[0];

  // The action says "ZAP" and the animation "Zap", and both are compared in lower case. Of its two
  // sounds, only "zap" exists in SoundBook.
  EXPECT_EQ(action.fx->link(), "zap");
  EXPECT_EQ(action.fx->sound(), SoundBook::lookup("zap"));
  EXPECT_FALSE(SkillBook::lookupFX(0)->hasSound());
}

// An explicit "none" and a missing type must stay distinct: the first gives TYPE_NONE, the second
// -1.
TEST_F(Skills, IndicatorsUseDefaultsForMissingValues) {
  const SkillBuffIndicatorRef& first = SkillBook::indicators()[0];
  const SkillBuffIndicatorRef& second = SkillBook::indicators()[1];

  EXPECT_EQ(first.effectType(), SkillEffectRef::TYPE_NONE);
  EXPECT_EQ(second.effectType(), -1);
  EXPECT_EQ(second.position(), SkillBuffIndicatorRef::POSITION_BOTTOM);
}

// A modifier applies in one direction only, from attacker to defender. For the reverse pair there
// is no entry, and the result is empty.
TEST_F(Skills, DamageDependsOnElements) {
  EXPECT_EQ(SkillBook::lookupModifierLink(FIRE, TIDE)->damageMultiplier, -0.5);
  EXPECT_FALSE(SkillBook::lookupModifierLink(TIDE, FIRE));
}

TEST_F(Skills, WarnAboutUnknownElementsAndMissingIcons) {
  // The fixture's own SkillBook already caused warnings, for example about the element "gone". The
  // matcher below expects exactly three.
  Project::WARNINGS.clear();

  load<SkillBook>("SkillBook.xml", R"(<x>
      <skills>
        <skill link="bolt" selectTargetTypes="wind"/>
        <skill link="rest"><action><buff name="Sleep"/></action></skill>
      </skills>
      <modifiers><modifier attackerType="fire" defenderType="rain"/></modifiers></x>)");

  EXPECT_THAT(Project::WARNINGS,
              testing::UnorderedElementsAre(HasSubstr("'wind'"), HasSubstr("'rain'"),
                                            "Buff 'Sleep' has no icon."));
}

// The skill's name matches an existing link, but only the misspelt link counts. Icon and thumbnail
// are given so that no other warning appears.
TEST_F(Skills, WarnIfPetRefersToUnknownSkill) {
  Project::WARNINGS.clear();

  load<PetBook>("PetBook.xml", R"(<x><pets><pet id="1" name="a"><skills>
      <skill name="Bolt" link="blot" icon="a.png" thumbnail="a.png"/></skills></pet></pets></x>)");

  EXPECT_THAT(Project::WARNINGS, ElementsAre("Pet Skill 'Bolt' has the unknown link 'blot'"));
}

TEST_F(Skills, WarnAboutUnusedSkillsAndAnimations) {
  load<SkillBook>("SkillBook.xml", R"(<x>
      <skills><skill link="bolt"/><skill link="rest"/></skills>
      <fx><fx link="idle" asset="a.svg"/></fx></x>)");
  Project::WARNINGS.clear();
  // Looking a skill up marks it as used, so an extra lookup anywhere in this test would hide the
  // warning about it.
  SkillBook::lookupSkillLink("bolt");  // counts as used

  SkillBook::checkUse();

  EXPECT_THAT(Project::WARNINGS,
              ElementsAre("FX 'idle' is not being used", "Skill 'rest' is not being used"));
}

// Pet 1 is a fire pet, pet 2 a rarer tide pet, and pet 3 has neither element nor rarity.
class Battles : public Skills {
 protected:
  Battles() {
    load<PetBook>("PetBook.xml", R"(<x><pets><pet id="1" name="a" type="fire" rarity="a"/>
      <pet id="2" name="b" type="tide" rarity="b"/><pet id="3" name="c"/></pets></x>)");
  }
  // The uid equals the id. RestingPets relies on this, since the cooldowns of the arena go by uid.
  static Ref<PetData> pet(int id, int level = 1) {
    return make<PetData>(PetBook::lookup(id), PetState{.uid = id, .level = level});
  }
};

class Waves : public Battles {
 protected:
  static ZoneNodePetRef enemy(int pet, int wave) { return {PetBook::lookup(pet), wave, {}, false}; }

  // Nobody fights in the third wave.
  const BattleRef battle{"", {enemy(1, 1), enemy(1, 1), enemy(2, 2), enemy(3, 4)}, 4};
};

// The argument is the current wave, so 0 asks for the first one. An empty wave gives 0 and a
// missing one -1, and callers must not confuse the two.
TEST_F(Waves, HaveDifferentSizes) {
  EXPECT_EQ(battle.getNextWaveSize(0), 2);
  EXPECT_EQ(battle.getNextWaveSize(1), 1);
  EXPECT_EQ(battle.getNextWaveSize(2), 0);
  EXPECT_EQ(battle.getNextWaveSize(4), -1);  // there is no fifth wave
}

TEST_F(Waves, AreSearchedForEnemies) {
  constexpr int unknown = 9;

  EXPECT_EQ(battle.getPetTypeCount(FIRE), 2);
  EXPECT_FALSE(battle.hasPetType(5));
  // The result points to the entry in the battle's own list, so it is valid only as long as the
  // battle. Pet 2 is the third enemy, at index 2.
  EXPECT_EQ(battle.getPetByID(2), &battle.pets()[2]);
  EXPECT_FALSE(battle.getPetByID(unknown));
}

class Restrictions : public Battles {
 protected:
  // Returns true if a battle with this restriction allows the candidate to join the team.
  static bool allows(const std::string& restriction, const Ref<PetData>& candidate,
                     const PetList& team) {
    // Builds the restriction through the XML parser, so each test covers both reading and applying
    // it. The candidate is passed separately and isn't part of the team yet.
    pugi::xml_document document;
    const std::string xml =
        "<battle><restrictions><restriction " + restriction + "/></restrictions></battle>";
    document.load_string(xml.c_str());
    return BattleRestriction::meetsRestrictionsSingle(
        BattleRestriction::parseXML(document.document_element()), candidate, team);
  }

  // One fire pet and one rarer tide pet. The list is initialised after the base constructor, which
  // loads the PetBook it needs.
  const PetList team{pet(1), pet(2)};
};

// The candidate is counted too: two members and one candidate make 3, which exceeds 2 but not 3.
// Both type names stand for the same limit.
TEST_F(Restrictions, LimitNumberOfPets) {
  EXPECT_FALSE(allows("type='petCount' maxAmount='2'", pet(3), team));
  EXPECT_TRUE(allows("type='teamsize' maxAmount='3'", pet(3), team));
}

TEST_F(Restrictions, LimitPetsOfElement) {
  // The team already has one fire pet, so a second exceeds the limit, while a tide pet isn't
  // counted. Without maxAmount there is no limit at all.
  EXPECT_FALSE(allows("type='petTypeLimit' value='FIRE' maxAmount='1'", pet(1), team));
  EXPECT_TRUE(allows("type='petTypeLimit' value='fire' maxAmount='1'", pet(2), team));
  EXPECT_TRUE(allows("type='petTypeLimit' value='fire'", pet(1), team));
}

TEST_F(Restrictions, AllowOnlyOneElement) {
  EXPECT_FALSE(allows("type='petTypeForce' value='fire'", pet(2), {}));
  // Only the candidate is checked. The tide pet that is already in the team doesn't matter.
  EXPECT_TRUE(allows("type='petTypeForce' value='fire'", pet(1), team));
}

TEST_F(Restrictions, IgnoreUnknownElement) {
  EXPECT_TRUE(allows("type='petTypeForce' value='gone'", pet(2), {}));
}

// Level 20 equals the maximum and is still allowed, so the upper limit is inclusive.
TEST_F(Restrictions, RequireLevel) {
  EXPECT_FALSE(allows("type='petLevel' minAmount='10' maxAmount='20'", pet(1, 9), {}));
  EXPECT_TRUE(allows("type='petLevel' minAmount='10' maxAmount='20'", pet(1, 20), {}));
}

TEST_F(Restrictions, CanRequireLevelOnlyForOneElement) {
  EXPECT_TRUE(allows("type='petLevel' minAmount='10' value='tide'", pet(1, 9), {}));
  EXPECT_FALSE(allows("type='petLevel' minAmount='10' value='tide'", pet(2, 9), {}));
}

TEST_F(Restrictions, LimitPetsOfRarity) {
  // The limit names rarity "a", yet pet 2 with the rarer "b" is refused. Having another rarity
  // than the value doesn't exempt a pet, as another element does for petTypeLimit.
  EXPECT_FALSE(allows("type='petRarity' maxAmount='1' value='a'", pet(2), team));
}

TEST_F(Restrictions, IgnoreUnknownTypeButNeverAllowEmptyCandidate) {
  EXPECT_TRUE(allows("type='juggling' maxAmount='0'", pet(1), team));
  EXPECT_TRUE(allows("type='skillRepeat' maxAmount='0'", pet(1), team));
  // An empty candidate is refused even though the restriction itself has no effect, so the check
  // for it can't be left to the single types.
  EXPECT_FALSE(allows("type='juggling'", nullptr, {}));
}

class RestingPets : public Battles {
 protected:
  // Used both as ids and as uids, because pet() gives a pet the same number for both.
  static constexpr int RESTING = 2, READY = 1;

  // The arena of a player whose pet RESTING can't fight for another minute.
  static std::shared_ptr<ArenaPlayerInfo> arena() {
    using namespace EsConstants;
    // The date is in milliseconds, while the cooldown is sent in seconds. Without the division,
    // the end would lie in the far future.
    const double now = std::floor(ServerPlugin::getDate() / 1000);
    return ArenaPlayerInfo::fromEsob(
        ServerObject()
            .setInteger(EVENT_POINTS, 0)
            .setInteger(EVENT_STREAK, 0)
            .setInteger(EVENT_REPICK, 0)
            .setNumber(EVENT_MULTIPLIER, 1)
            .setObjects(EVENT_OPPONENTS, {})
            .setObjects(EVENT_COOLDOWNS, {ServerObject()
                                              .setInteger(PET_UID, RESTING)
                                              .setNumber(EVENT_COOLDOWN_TIME, now + 60)}));
  }
  static bool mayFight(const PetList& team, const ArenaPlayerInfo* arena) {
    return BattleRestriction::meetsCooldownRestriction(team, arena);
  }
};

// A single resting pet is enough to keep the whole team out.
TEST_F(RestingPets, CannotFightInArena) {
  const auto info = arena();

  EXPECT_TRUE(mayFight({pet(READY)}, info.get()));
  EXPECT_FALSE(mayFight({pet(READY), pet(RESTING)}, info.get()));
}

// Cooldowns belong to the arena, so a null pointer means that there are none to check, not that
// the check fails.
TEST_F(RestingPets, CanFightOutsideArena) {
  const ArenaPlayerInfo* const noArena = nullptr;

  EXPECT_TRUE(mayFight({pet(RESTING)}, noArena));
}

TEST_F(RestingPets, CanFightAfterReset) {
  const auto info = arena();

  info->resetCooldownEndTime(RESTING);

  EXPECT_TRUE(mayFight({pet(RESTING)}, info.get()));
}

}  // namespace
