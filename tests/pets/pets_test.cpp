/*
 * Tests the pet model against small catalogues written as XML in the code: catalogue entries,
 * stats, power, events, skills, equipment, ranks, teams and collections. The Pets fixture loads
 * the books anew before each test; tests then combine a PetBook entry with a PetState, or read a
 * pet from a server object, and check what the pet reports. StatsOfPet and Collections replace
 * PetBook with a catalogue of their own, which works because the constructor of Pets has already
 * run. The books and the current character are reached through static functions, so they are
 * shared by all objects in a test.
 */
#include <gmock/gmock.h>

#include "Project.h"
#include "es/EsConstants.h"
#include "model/character/Character.h"
#include "model/equipment/EquipmentSetBook.h"
#include "model/item/MaterialBook.h"
#include "model/item/SkinBook.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetCollection.h"
#include "model/pet/PetData.h"
#include "model/pet/PetRankBook.h"
#include "model/pet/PetShardLocatorRef.h"
#include "model/pet/PetTeam.h"
#include "model/pet/PetTypeBook.h"
#include "model/pet/PetUpgrades.h"
#include "model/rarity/RarityBook.h"
#include "model/skill/SkillBook.h"
#include "model/variable/VariableBook.h"
#include "tests/Load.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Rex has every attribute, and Dot almost none.
enum { TAG = 2, REX = 3, UNKNOWN_PET = 4, DOT = 5 };
// Only the sword has a subtype.
enum { SWORD = 1, RING = 2 };

// Tests count on the gaps in this data. Id 3 occurs twice and id 4 not at all, the skill link
// "gone" matches nothing in SkillBook, and training 1 asks for material 5 and for an item of type
// "nothing", neither of which the fixture provides. Filling such a gap changes the expected
// results below.
constexpr const char* PETS = R"(<x><pets>
  <pet id="2" name="Tag"><fusions><fusion id="1"/></fusions></pet>
  <pet id="3" name="Old"/>
  <pet id="3" name="Rex" rarity="RARE" type="Tech" equipmentSubtypes="sword,gone"
      exchangable="FALSE">
    <stats attackBase="1"/>
    <stats attackBase="50" attackGain="5" magicBase="20" magicGain="2" armorBase="30" armorGain="3"
      resistBase="25" resistGain="2" healthBase="400" healthGain="40" luckBase="10" luckGain="1"/>
    <skills>
      <skill id="1" link="bite" name="Bite" icon="a.png" thumbnail="a.png"/>
      <skill id="2" name="Roar" icon="a.png" levelReq="5" trainingReq="1" timedAttack="-2"/>
      <skill id="4" link="gone" name="Nap" icon="a.png" thumbnail="a.png" trainingReq="1"/>
    </skills>
    <fusions>
      <fusion id="0" maxLevel="10"/>
      <fusion id="1" maxLevel="20" attackPerc="0.1" attackGain="10" healthPerc="0.1"
        healthGain="50"/>
    </fusions>
    <training>
      <rank id="0" asset="a.svg" thumbnail="a.png" hitbox="10,20"/>
      <rank id="1" asset="a.svg" icon="b.png" flipped="True" attackPerc="0.05" attackGain="5"
          armorGain="5">
        <reward text="More"/><reward text="And more"/>
        <item type="material" id="4" qty="3"/><item type="material" id="5" qty="1"/>
        <item type="nothing" id="4"/>
      </rank>
      <rank id="2" asset="c.svg" thumbnail="c.png"/>
    </training>
  </pet>
  <pet id="5" name="Dot"/>
</pets></x>)";

class Pets : public testing::Test {
 protected:
  // Books that others refer to come first. PetBook, for example, looks up the links of skills
  // while it is loaded, so SkillBook has to be there by then.
  Pets() {
    load<RarityBook>("RarityBook.xml",
                     "<x><raritys><rarity link='common'/><rarity link='rare'/></raritys></x>");
    load<PetTypeBook>(
        "PetTypeBook.xml",
        "<x><types><type link='none'/><type link='tech'/><type link='dark'/></types></x>");
    // The capital letter differs from the link "bite" of Rex's first skill, and both must still
    // match.
    load<SkillBook>("SkillBook.xml", "<x><skills><skill link='Bite'/></skills></x>");
    load<GemBook>("GemBook.xml", "<x/>");
    load<EquipmentBook>("EquipmentBook.xml",
                        R"(<x><subtypes><subtype link="sword"/></subtypes><items>
      <item id="1" name="Edge" type="weapon" subtype="sword" attackGain="25" healthPerc="0.04"/>
      <item id="2" name="Ring" type="ring" luckGain="1"/></items></x>)");
    load<EquipmentSetBook>("EquipmentSetBook.xml", "<x/>");
    // Material 5, which Rex's training 1 also lists, is absent, so that requirement has to
    // disappear from the training.
    load<MaterialBook>("MaterialBook.xml",
                       "<x><materials><material id='4' name='Seed'/></materials></x>");
    load<PetBook>("PetBook.xml", PETS);
    // The skin has an appearance for training 1 only. In training 2, a pet with this skin falls
    // back to its own.
    load<SkinBook>("SkinBook.xml", R"(<x><skins><skin id="1" name="Coat">
      <training id="1" asset="coat.svg"/></skin></skins></x>)");
    // There is no rank 1, and rank 0 has no attributes, so lookups of a gap and of default values
    // can both be tested. Rank 2 adds 2 % to the attack.
    load<PetRankBook>("PetRankBook.xml", R"(<x>
      <ranks><rank id="0"/><rank id="2" attackPerc="0.02" upgradeRank="3" itemQty="9"/></ranks>
      <items><item itemID="4" itemType="material" type="tech"/>
        <item itemID="9" itemType="material" type="dark"/></items></x>)");
    // A single recorded pet reaches this rank. Only the first bonus fits a tech pet that isn't
    // common. The other two add 900 % each, so applying one by mistake would turn an attack of 103
    // into 1003.
    load<PetCollectionBook>("PetCollectionBook.xml", R"(<x><collections>
      <collection name="All"><rank count="1">
        <bonus type="tech" attackPerc="0.03" healthPerc="0.03"/>
        <bonus type="dark" attackPerc="9"/><bonus rarity="common" attackPerc="9"/></rank>
      </collection></collections></x>)");
    load<VariableBook>("VariableBook.xml",
                       "<x><variables><petTeamSize>3</petTeamSize></variables></x>");
  }
  // The current character is static and would outlive the fixture. Without this reset, a later
  // test would start with a player logged in, and powerlevel() would no longer be NaN where a test
  // expects it.
  ~Pets() override { Character::setCurrent(nullptr); }

  // Makes a new player the current one. The fixture holds on to it, so the returned reference
  // stays valid until the test ends or logIn() is called again.
  const Ref<Character>& logIn() {
    player_ = make<Character>(1, "Rowan");
    Character::setCurrent(player_);
    return player_;
  }

  // Two calls with the same id give two pieces of the same item, which differ in their uid. Tests
  // use this to tell a worn sword from a spare one.
  static Ref<EquipmentData> piece(int id, int uid) {
    constexpr int quality = 100;
    return make<EquipmentData>(EquipmentBook::lookup(id), uid, quality);
  }

  // Reads a pet from a <pet> element.
  static PetRef readPet(const char* element) {
    // The document is destroyed on return, so a PetRef must copy what it needs and not keep nodes
    // or text of the document.
    pugi::xml_document document;
    document.load_string(element);
    return PetRef(document.document_element());
  }

  // Returns a Rex with all kinds of upgrades.
  static Ref<PetData> upgradedRex() {
    // The values leave room for changes: training 2 still exists above training 1, and fusion 1
    // allows levels up to 20, so the tests of events can raise both.
    const auto pet = make<PetData>(
        PetBook::lookup(REX),
        PetState{.uid = 7, .name = "Rexie", .rank = 2, .fusion = 1, .training = 1, .level = 10});
    pet->setEquipmentSlot(piece(SWORD, 12), EquipmentRef::TYPE_WEAPON);
    return pet;
  }

  // Returns the collection of a player with one pet, which has reached a single rank.
  static Ref<PetCollection> collectionWithRex() {
    // The values are indexed by pet id, so the list needs REX + 1 = 4 entries to have one at index
    // 3. A shorter list would be written past its end.
    PetCollection::BestValues levels(REX + 1);
    levels[REX] = 1;
    return make<PetCollection>(levels, PetCollection::BestValues(), PetCollection::BestValues());
  }

  // Returns a pet in the format of the server.
  static ServerObject serverPet(int petId) {
    using namespace EsConstants;
    ServerObject object;
    // With 1 everywhere, the pet has uid 1, level 1, training 1 and skin 1. Tests that need
    // another value, a power level or equipment set it on the returned object, where the later
    // value replaces this one.
    for (auto key :
         {PET_UID, PET_RANK, PET_TRAINING, PET_LEVEL, PET_EXP, PET_SKIN, PET_ATTACK_BONUS,
          PET_MAGIC_BONUS, PET_ARMOR_BONUS, PET_RESIST_BONUS, PET_HEALTH_BONUS, PET_LUCK_BONUS})
      object.setInteger(key, 1);
    return object.setInteger(PET_FUSION, 0)
        .setInteger(PET_ID, petId)
        .setString(PET_NAME, "")
        .setIntegers(PET_SKILL_SLOTS, {4, 1});
  }

 private:
  // Empty until logIn() is called.
  Ref<Character> player_;
};

// The size is the highest id plus one, here 6, and not the number of pets, since ids serve as
// indices and may leave gaps.
TEST_F(Pets, LastEntryWithSameIdReplacesOthers) {
  EXPECT_EQ(PetBook::lookup(REX)->name(), "Rex");
  EXPECT_FALSE(PetBook::lookup(UNKNOWN_PET));
  EXPECT_EQ(PetBook::size(), DOT + 1);
}

// The catalogue writes "tech" and "rare" in lower case, so this also shows that case is ignored.
TEST_F(Pets, ReadElementAndRarity) {
  const PetRef pet = readPet("<pet id='1' name='Max' type='Tech' rarity='RARE'/>");

  EXPECT_EQ(pet.petTypeRef(), PetTypeBook::getTypeRef("tech"));
  EXPECT_EQ(pet.rarityRef(), RarityBook::lookup("rare"));
}

// The base values all differ, so two stats that were mixed up would be noticed.
TEST_F(Pets, ReadStats) {
  const PetRef pet = readPet(R"(<pet id="1" name="Max"><stats attackBase="50" magicBase="20"
      armorBase="30" resistBase="25" healthBase="400" luckBase="10" luckGain="1"/></pet>)");

  EXPECT_EQ(pet.stats().getStatBase(PetStats::STAT_ATTACK), 50);
  EXPECT_EQ(pet.stats().getStatBase(PetStats::STAT_MAGIC), 20);
  EXPECT_EQ(pet.stats().getStatBase(PetStats::STAT_ARMOR), 30);
  EXPECT_EQ(pet.stats().getStatBase(PetStats::STAT_RESIST), 25);
  EXPECT_EQ(pet.stats().getStatBase(PetStats::STAT_HEALTH), 400);
  EXPECT_EQ(pet.stats().getStatBase(PetStats::STAT_LUCK), 10);
  EXPECT_EQ(pet.stats().getStatGain(PetStats::STAT_LUCK), 1);
}

// A later element replaces an earlier one. If they were added up, the attack would be 51.
TEST_F(Pets, UseLastOfSeveralStats) {
  const PetRef pet =
      readPet("<pet id='1' name='Max'><stats attackBase='1'/><stats attackBase='50'/></pet>");

  EXPECT_EQ(pet.stats().getStatBase(PetStats::STAT_ATTACK), 50);
}

// Dot doesn't have the attribute at all, and Rex has it as "FALSE" in capitals, which must also be
// understood.
TEST_F(Pets, AreExchangeableByDefault) {
  EXPECT_TRUE(PetBook::lookup(DOT)->exchangable());
  EXPECT_FALSE(PetBook::lookup(REX)->exchangable());
}

TEST_F(Pets, ReadSkills) {
  const Record<PetRef> rex = PetBook::lookup(REX);

  EXPECT_EQ(rex->getSkillRef(1)->skillRef(), SkillBook::lookupSkillLink("bite"));
  EXPECT_FALSE(rex->getSkillRef(4)->skillRef());     // its link is unknown
  EXPECT_EQ(rex->getSkillRef(2)->timedAttack(), 0);  // instead of -2
  // Roar's levelReq of 5 equals the second argument, so that limit is inclusive. Bite and Nap
  // state no level and must not turn up here.
  EXPECT_THAT(rex->getLevelSkills(2, 5), ElementsAre(rex->getSkillRef(2)));
}

TEST_F(Pets, TrainingRequiresOnlyExistingItems) {
  const Record<PetTrainingRef> tier = PetBook::lookup(REX)->getTrainingRef(1);

  // Of the three items in the file, only material 4 can be found. The assertion stops the test if
  // the list is empty, because the next lines access its first element.
  ASSERT_THAT(tier->getRequiredItems(), SizeIs(1));
  EXPECT_EQ(tier->getRequiredItems()[0]->itemRef(), MaterialBook::lookup(4));
  EXPECT_EQ(tier->getRequiredItems()[0]->qty(), 3);
  EXPECT_THAT(tier->getRewardsText(), ElementsAre("More", "And more"));
}

// Training 1 has the same asset as training 0, "a.svg", and is left out although it is flipped and
// has another icon. Only a new asset counts, as "c.svg" in training 2.
TEST_F(Pets, ListTrainingsThatChangeAppearance) {
  const Record<PetRef> rex = PetBook::lookup(REX);

  EXPECT_THAT(rex->getTrainingVisuals(),
              ElementsAre(rex->getTrainingRef(0), rex->getTrainingRef(2)));
}

// The pet element itself has no thumbnail, so the highest tier supplies it, here "c.png".
TEST_F(Pets, CatalogueShowsLastTraining) {
  const Record<PetRef> rex = PetBook::lookup(REX);

  EXPECT_EQ(rex->thumbnail(), rex->getTrainingRef(2)->display().thumbnail());
}

// The file gives only "10,20", the position. It must be kept while the missing size is filled in.
TEST_F(Pets, HitboxWithoutSizeGetsDefaultSize) {
  const Rect box = PetBook::lookup(REX)->getFirstTrainingRef()->display().hitbox();

  EXPECT_EQ(box.x, 10);
  EXPECT_EQ(box.width, 100);
}

// The locator stands among the fusions but isn't one of them, and its texts are turned into
// constants of JobRef.
TEST_F(Pets, ReadWhereShardsAreFound) {
  const PetRef pet = readPet(R"(<pet id="1" name="Max"><fusions>
      <locator text="Over there" objective="DEFEAT" target="zonenode" nodeID="7"/></fusions></pet>)");

  ASSERT_THAT(pet.shardLocators(), SizeIs(1));
  const PetShardLocatorRef& place = *pet.shardLocators()[0];
  EXPECT_EQ(place.desc(), "Over there");
  EXPECT_EQ(place.objective(), JobRef::OBJ_DEFEAT);
  EXPECT_EQ(place.target(), JobRef::TARGET_NODE_IN_ZONE);
  EXPECT_EQ(place.nodeID(), 7);
}

TEST_F(Pets, AnimationNamesIgnoreCase) {
  EXPECT_STREQ(PetRef::animationLabelLookup("ATTACK2").c_str(), PetRef::ANIMATION_ATTACK_TWO);
}

// In the catalogue, Dot has only a name.
TEST_F(Pets, MayLackStatsFusionsAndTrainings) {
  // Fusion 9 and training 9 don't exist for Dot, so each getter has to cope with a missing entry
  // and return a neutral value: level cap 1, highest fusion 0 and no display.
  const auto dot = make<PetData>(PetBook::lookup(DOT), PetState{.fusion = 9, .training = 9});

  EXPECT_EQ(dot->getStatTotal(PetStats::STAT_HEALTH), 0);
  EXPECT_EQ(dot->getMaxLevel(), 1);
  EXPECT_EQ(dot->getMaxFusion(), 0);
  EXPECT_FALSE(dot->getDisplay());
  EXPECT_GT(dot->getHitbox().width, 0);  // it can still be clicked
}

TEST_F(Pets, WithoutRarityCannotBeFused) {
  const auto tag = make<PetData>(PetBook::lookup(TAG));

  // The assertion shows that there is a next fusion, so its absence can't be the reason for the
  // empty result below.
  ASSERT_TRUE(tag->petRef()->getFusionRef(1));
  EXPECT_FALSE(PetUpgrades::nextFusion(*tag));
}

// Needs no books, because the experience is computed from the level alone. Levels up to 1 need
// none, and the steps grow from 65 between levels 2 and 3 to 158 between levels 5 and 6.
TEST(PetExperience, GrowsWithLevel) {
  const std::pair<int, int> levels[] = {{-5, 0},  {1, 0},   {2, 90},    {3, 155},   {4, 243},
                                        {5, 363}, {6, 521}, {10, 1700}, {15, 4988}, {20, 11200}};

  for (const auto& [level, exp] : levels) EXPECT_EQ(PetRef::getExpFromLevel(level), exp) << level;
}

// Reverses getExpFromLevel(): level 5 starts at 363, so 362 still means level 4. The second
// argument caps the result, so 100000 gives only level 3, though it exceeds the 11200 needed for
// level 20. Negative experience and a cap of 0 both end at level 1.
TEST(PetExperience, DeterminesLevelUpToCap) {
  const int expForLevel5 = PetRef::getExpFromLevel(5);

  EXPECT_EQ(PetRef::getLevelFromExp(expForLevel5 - 1, 20), 4);
  EXPECT_EQ(PetRef::getLevelFromExp(expForLevel5, 20), 5);
  EXPECT_EQ(PetRef::getLevelFromExp(100000, 3), 3);
  EXPECT_EQ(PetRef::getLevelFromExp(-1, 10), 1);
  EXPECT_EQ(PetRef::getLevelFromExp(50, 0), 1);  // the level is at least 1
}

// Max has an attack and health of 100.
class StatsOfPet : public Pets {
 protected:
  // Max takes id 3, the same as REX, so that collectionWithRex() counts as a collection with Max
  // in it. Changing the id here would silently take away his collection bonus.
  StatsOfPet() {
    load<PetBook>("PetBook.xml", R"(<x><pets><pet id="3" name="Max" type="tech">
      <stats attackBase="100" attackGain="10" healthBase="100"/>
      <fusions><fusion id="0"/><fusion id="1" attackGain="100" attackPerc="0.1"/></fusions>
      <training><rank id="0"/><rank id="1" attackGain="50" attackPerc="0.2"/></training>
      </pet></pets></x>)");
  }

  static Ref<PetData> max(const PetState& state = {}) {
    return make<PetData>(PetBook::lookup(3), state);
  }
  // Max has no equipmentSubtypes, yet the setter accepts the sword. Whether a piece fits is
  // decided by getEquippableItems(), not here.
  static Ref<PetData> maxWithSword() {
    const Ref<PetData> pet = max();
    pet->setEquipmentSlot(piece(SWORD, 12), EquipmentRef::TYPE_WEAPON);
    return pet;
  }
  static int attackOf(const Ref<PetData>& pet) { return pet->getStatTotal(PetStats::STAT_ATTACK); }
};

// The first level adds nothing, so level 6 adds five gains: 100 + 5 * 10 = 150.
TEST_F(StatsOfPet, GrowWithLevel) {
  constexpr int gainPerLevel = 10;

  EXPECT_EQ(attackOf(max({.level = 1})), 100);
  EXPECT_EQ(attackOf(max({.level = 6})), 100 + 5 * gainPerLevel);
}

// The fusion adds 100 to the attack, and then 10 %.
TEST_F(StatsOfPet, GrowWithFusion) {
  // The order matters: adding first gives 200 * 1.1 = 220, while applying the percentage first
  // would give 100 * 1.1 + 100 = 210.
  EXPECT_EQ(attackOf(max({.fusion = 1})), (100 + 100) * 110 / 100);
}

// The training adds 50 to the attack, and then 20 %.
TEST_F(StatsOfPet, GrowWithTraining) {
  // This gives 150 * 1.2 = 180. Applying the percentage first would give only 170.
  EXPECT_EQ(attackOf(max({.training = 1})), (100 + 50) * 120 / 100);
}

// The fusion adds 10 %, and the rank 2 %.
TEST_F(StatsOfPet, GrowBySumOfPercentages) {
  const Ref<PetData> pet = max({.rank = 2, .fusion = 1});

  // The percentages are added up before they are applied once: 200 * 1.12 = 224. The 2 % come from
  // PetRankBook, which the base fixture loaded.
  EXPECT_EQ(attackOf(pet), (100 + 100) * (100 + 10 + 2) / 100);
}

// The collection adds its 3 % to 100. It is not taken from anywhere else if the argument is left
// out.
TEST_F(StatsOfPet, IncludeCollectionOnlyIfGiven) {
  constexpr int bonusOfCollection = 3;

  EXPECT_EQ(max()->getStatTotal(PetStats::STAT_ATTACK, collectionWithRex()),
            100 + bonusOfCollection);
  EXPECT_EQ(max()->getStatTotal(PetStats::STAT_ATTACK), 100);
}

TEST_F(StatsOfPet, IncludeOwnBonus) {
  const Ref<PetData> pet = max();

  pet->setStatBonus(PetStats::STAT_ATTACK, 3);

  EXPECT_EQ(attackOf(pet), 100 + 3);
}

// The sword adds 25 to the attack, and 4 % to the health.
TEST_F(StatsOfPet, IncludeEquipment) {
  const Ref<PetData> pet = maxWithSword();

  EXPECT_EQ(pet->getStatTotal(PetStats::STAT_ATTACK), 100 + 25);
  EXPECT_EQ(pet->getStatTotal(PetStats::STAT_HEALTH), 100 + 4);
}

// Without the flag, the sword would bring the attack to 125.
TEST_F(StatsOfPet, CanLeaveOutEquipment) {
  const int attack = maxWithSword()->getStatTotal(PetStats::STAT_ATTACK, nullptr,
                                                  {.pet = true, .equipment = false});

  EXPECT_EQ(attack, 100);
}

// The attack is 110 at level 2, and 35 % of it are 38.5. This is the case that tells rounding down
// from rounding to the nearest number, which would give 39. For 33 %, both give 36.
TEST_F(StatsOfPet, RoundPercentageDown) {
  const Ref<PetData> pet = max({.level = 2});
  ASSERT_EQ(attackOf(pet), 110);

  EXPECT_EQ(pet->getStatMult(PetStats::STAT_ATTACK, 33), 36);  // instead of 36.3
  EXPECT_EQ(pet->getStatMult(PetStats::STAT_ATTACK, 35), 38);  // instead of 38.5
}

TEST_F(Pets, CalculatePowerOnlyForLoggedInPlayer) {
  const Ref<PetData> rex = PetData::fromEsObject(serverPet(REX));
  // The power has to be checked with isnan(), because NaN doesn't even equal itself. The same pet
  // gets a number after logIn(), so the missing power isn't kept for good.
  EXPECT_TRUE(std::isnan(rex->powerlevel()));

  logIn();

  EXPECT_GT(rex->powerlevel(), 100);
}

TEST_F(Pets, KeepPowerFromServerUntilLevelChanges) {
  logIn();  // without a player, no power is calculated
  const Ref<PetData> rex =
      PetData::fromEsObject(serverPet(REX).setNumber(EsConstants::PET_POWER_LEVEL, 77));

  // A new rank alone must not discard the 77 of the server. The pet starts at level 1, so
  // setLevel(2) is a real change and leads to a fresh calculation.
  rex->setRank(2);
  EXPECT_EQ(rex->powerlevel(), 77);

  rex->setLevel(2);
  EXPECT_NE(rex->powerlevel(), 77);
}

TEST_F(Pets, PowerOfTeamIgnoresEmptySlots) {
  logIn();
  const Ref<PetData> rex = upgradedRex();
  // A default Ref is empty and stands for a slot without a pet. It must add nothing and must not
  // be dereferenced.
  const Ref<PetData> emptySlot;

  const double power = PetData::calculateTeamPowerLevel({rex});

  EXPECT_GT(power, 0);
  EXPECT_EQ(PetData::calculateTeamPowerLevel({rex, emptySlot}), power);
}

// Attack counts in full, armor and resist by a quarter, health by a ninth and luck by 70 %.
TEST_F(Pets, PowerIsWeightedSumOfStats) {
  load<PetBook>("PetBook.xml", R"(<x><pets><pet id="1" name="Max"><stats attackBase="1000"
      armorBase="400" resistBase="40" healthBase="900" luckBase="10"/></pet></pets></x>)");
  logIn();

  const auto max = make<PetData>(PetBook::lookup(1));

  // The sum is 1000 + 100 + 10 + 100 + 7 = 1217. The base values are chosen so that each division
  // comes out even, and the pet has no fusion, training or equipment that could change them.
  EXPECT_EQ(max->powerlevel(), 1000 + 400 / 4 + 40 / 4 + 900 / 9 + 10 * 70 / 100);
}

// Records the events that Rex dispatches.
class PetEvents : public Pets {
 protected:
  // Starts to listen only after rex has been built, so the equipping done in upgradedRex() isn't
  // recorded. TRAINING_CHANGE is missing from the list because it equals FUSION_CHANGE, and a
  // second handler would record the same event twice.
  PetEvents() {
    for (Name type :
         {event::change, PetEvent::FUSION_CHANGE, PetEvent::LEVEL_CHANGE, PetEvent::EXP_CHANGE,
          PetEvent::EQUIPMENT_CHANGE, PetEvent::SKILL_SLOTS_CHANGE})
      rex->on(type, nullptr, Handler([this, type] { heard.emplace_back(type.text()); }));
  }

  // Looks up Rex in PetBook, which works because the base constructor has loaded the books before
  // members are initialised.
  const Ref<PetData> rex = upgradedRex();
  // Names of the events in the order in which they were dispatched. ElementsAre checks this order
  // too.
  std::vector<std::string> heard;
};

// TRAINING_CHANGE and FUSION_CHANGE are the same event.
TEST_F(PetEvents, ReportTraining) {
  rex->setTraining(2);
  EXPECT_THAT(heard, ElementsAre("change", "FUSION_CHANGE"));
}

// Setting the level that the pet already has must stay silent. Raising it from 10 to 11 first
// dispatches the general event and then the specific one.
TEST_F(PetEvents, ReportOnlyNewLevel) {
  rex->setLevel(rex->level());
  EXPECT_THAT(heard, IsEmpty());

  rex->setLevel(rex->level() + 1);
  EXPECT_THAT(heard, ElementsAre("change", "LEVEL_CHANGE"));
}

// Unlike a new level or training, these changes don't dispatch event::change. A listener that
// needs them has to register for each event.
TEST_F(PetEvents, ReportExperienceEquipmentAndSkills) {
  rex->setExp(9);
  rex->setEquipmentSlot(nullptr, EquipmentRef::TYPE_WEAPON);
  rex->setSkillSlot(2, 9);

  EXPECT_THAT(heard, ElementsAre("EXP_CHANGE", "EQUIPMENT_CHANGE", "SKILL_SLOTS_CHANGE"));
}

TEST_F(Pets, IgnoreEquipmentForUnknownSlot) {
  const Ref<PetData> rex = upgradedRex();
  const std::vector<int> before = rex->getEquipmentUIDs();

  // The constant typeSize isn't a slot, so the call must neither store the ring nor touch the
  // sword.
  rex->setEquipmentSlot(piece(RING, 5), EquipmentRef::typeSize);

  EXPECT_EQ(rex->getEquipmentUIDs(), before);
}

// The pet starts without slots. Setting the one with index 2 creates the two before it, filled
// with 0 for an empty slot.
TEST_F(Pets, SkillSlotsAreAddedAsNeeded) {
  const auto rex = make<PetData>(PetBook::lookup(REX));

  rex->setSkillSlot(2, 9);

  EXPECT_THAT(rex->skillSlots(), ElementsAre(0, 0, 9));
}

TEST_F(Pets, UnknownPetFromServerIsSkippedWithWarning) {
  // Loading the books may already have left warnings, such as the one about Nap's unknown link.
  // They would spoil the count below.
  Project::WARNINGS.clear();

  EXPECT_FALSE(PetData::fromEsObject(serverPet(UNKNOWN_PET)));

  EXPECT_THAT(Project::WARNINGS, SizeIs(1));
}

// A wrong type raises an exception, whereas an unknown pet only gives an empty result and a
// warning.
TEST_F(Pets, RejectWrongTypesFromServer) {
  EXPECT_THROW(PetData::fromEsObject(serverPet(REX).setString(EsConstants::PET_SKIN, "x")),
               std::exception);
}

TEST_F(Pets, WithoutNameAreNamedAfterTheirKind) {
  EXPECT_EQ(PetData::fromEsObject(serverPet(REX))->name(), "Rex");
}

// The server sends only the uids of a pet's equipment.
TEST_F(Pets, FindTheirEquipmentAmongOwnedPieces) {
  constexpr int swordUID = 12, unknownUID = 99;
  const Ref<EquipmentData> sword = piece(SWORD, swordUID);
  const EquipmentList ownedPieces{piece(RING, 5), sword};
  // Neither uid 99, which nobody owns, nor the ring, which the server doesn't mention, may end up
  // on the pet.
  const ServerObject object =
      serverPet(REX).setIntegers(EsConstants::PET_EQUIPMENT_UIDS, {swordUID, unknownUID});

  const Ref<PetData> rex = PetData::fromEsObject(object, &ownedPieces);

  EXPECT_EQ(rex->getEquipmentSlot(EquipmentRef::TYPE_WEAPON), sword);
  EXPECT_FALSE(rex->getEquipmentSlot(EquipmentRef::TYPE_HELM));
}

// The server names uid 12, but without a list of pieces there is nothing to look it up in, so the
// slot stays empty.
TEST_F(Pets, WithoutOwnedPiecesHaveNoEquipment) {
  const ServerObject object = serverPet(REX).setIntegers(EsConstants::PET_EQUIPMENT_UIDS, {12});

  const Ref<PetData> rex = PetData::fromEsObject(object);

  EXPECT_FALSE(rex->getEquipmentSlot(EquipmentRef::TYPE_WEAPON));
}

TEST_F(Pets, WearSkinOnlyInTrainingTiersThatItCovers) {
  const auto rex = make<PetData>(PetBook::lookup(REX), PetState{.training = 1, .skinID = 1});
  EXPECT_EQ(rex->getDisplay()->asset(), "coat.svg");

  rex->setTraining(2);
  EXPECT_EQ(rex->getDisplay()->asset(), "c.svg");
}

// Training 3 has no entry, so trainingRef() is empty, and the display comes from the last existing
// tier. Only a pet without any tiers has no display.
TEST_F(Pets, BeyondLastTrainingTierKeepItsAppearance) {
  const auto rex = make<PetData>(PetBook::lookup(REX), PetState{.training = 3});

  ASSERT_FALSE(rex->trainingRef());
  EXPECT_EQ(rex->getDisplay()->asset(), "c.svg");
}

class PetSkills : public Pets {
 protected:
  static std::vector<int> ids(const PetData::Skills& skills) {
    std::vector<int> ids;
    for (const Record<PetSkillRef>& skill : skills) ids.push_back(skill->id());
    return ids;
  }
};

TEST_F(PetSkills, AreEitherEquippedOrNot) {
  constexpr int unknown = 3;
  // Id 3 belongs to no skill of Rex and is dropped. The others keep the order of the slots, not
  // that of the catalogue, and Roar remains as the skill that isn't equipped.
  const auto rex = make<PetData>(PetBook::lookup(REX), PetState{.skillSlots = {4, unknown, 1}});

  EXPECT_THAT(ids(rex->getSkills()), ElementsAre(4, 1));
  EXPECT_THAT(ids(rex->getUnequipedSkills()), ElementsAre(2));
}

// One fulfilled requirement is enough here: at level 6, Roar is known although its training is
// missing. Nap follows with training 1. Bite has no requirements and is not listed.
TEST_F(PetSkills, CountAsLearntOnceLevelOrTrainingIsHighEnough) {
  const auto rex = make<PetData>(PetBook::lookup(REX), PetState{.training = 0, .level = 6});
  EXPECT_THAT(ids(rex->getKnownSkills()), ElementsAre(2));  // requires level 5

  rex->setTraining(1);
  EXPECT_THAT(ids(rex->getKnownSkills()), ElementsAre(2, 4));
}

// Roar requires level 5 and the first training.
TEST_F(PetSkills, AreLockedUntilLevelAndTrainingAreHighEnough) {
  constexpr int roar = 2;
  const auto rexWith = [](const PetState& state) {
    return make<PetData>(PetBook::lookup(REX), state);
  };

  // Unlike for getKnownSkills(), both requirements must be met here. Each of the first two pets
  // fails just one of them.
  EXPECT_TRUE(rexWith({.training = 1, .level = 4})->skillIsLocked(roar));
  EXPECT_TRUE(rexWith({.training = 0, .level = 5})->skillIsLocked(roar));
  EXPECT_FALSE(rexWith({.training = 1, .level = 5})->skillIsLocked(roar));
}

// A result of false therefore doesn't prove that the pet has the skill.
TEST_F(PetSkills, AreNotLockedIfPetDoesNotHaveThem) {
  constexpr int unknown = 3;

  EXPECT_FALSE(make<PetData>(PetBook::lookup(REX))->skillIsLocked(unknown));
}

// Only Rex can wear swords. Rings fit every pet.
TEST_F(Pets, CanWearOnlyFittingEquipment) {
  logIn();
  const auto rex = make<PetData>(PetBook::lookup(REX));
  const auto dot = make<PetData>(PetBook::lookup(DOT));
  const Ref<EquipmentData> sword = piece(SWORD, 1), ring = piece(RING, 2);

  EXPECT_THAT(rex->getEquippableItems({sword, ring}), ElementsAre(sword, ring));
  EXPECT_THAT(dot->getEquippableItems({sword, ring}), ElementsAre(ring));
}

// Both swords are the same item, so the check must go by the single piece. The wearer has to
// belong to the logged-in player for its sword to count as taken.
TEST_F(Pets, CannotWearEquipmentOfOtherPet) {
  const Ref<Character> player = logIn();
  const auto wearer = make<PetData>(PetBook::lookup(REX));
  const auto rex = make<PetData>(PetBook::lookup(REX));
  player->addPet(wearer);
  const Ref<EquipmentData> wornSword = piece(SWORD, 1), spareSword = piece(SWORD, 2);

  wearer->setEquipmentSlot(wornSword, EquipmentRef::TYPE_WEAPON);

  EXPECT_THAT(rex->getEquippableItems({wornSword, spareSword}), ElementsAre(spareSword));
}

TEST_F(Pets, KnowForWhichSlotsThereIsEquipment) {
  logIn();
  const auto rex = make<PetData>(PetBook::lookup(REX));
  const EquipmentList pieces{piece(RING, 1)};

  EXPECT_TRUE(rex->hasEquippableItemSlot(EquipmentRef::TYPE_RING, pieces));
  EXPECT_FALSE(rex->hasEquippableItemSlot(EquipmentRef::TYPE_HELM, pieces));
}

// Rex is a tech pet, for which the book names material 4. Dot has no element, so no item matches.
TEST_F(Pets, RankItemDependsOnElement) {
  const Record<ItemRef> seed = MaterialBook::lookup(4);

  EXPECT_EQ(PetRankBook::getRankItem(*make<PetData>(PetBook::lookup(REX))), seed);
  EXPECT_FALSE(PetRankBook::getRankItem(*make<PetData>(PetBook::lookup(DOT))));
  EXPECT_TRUE(PetRankBook::isRankItem(seed));
}

TEST_F(Pets, RanksUseDefaultsForMissingValues) {
  const Record<PetRankRef> rank = PetRankBook::lookup(0);

  EXPECT_EQ(rank->upgradeRank(), -1);
  EXPECT_EQ(rank->itemQty(), 1);
  EXPECT_FALSE(PetRankBook::lookup(1));
}

// The uid 0 marks an empty slot, and 99 belongs to no pet of the player. Both are left out, so
// positions in the result don't correspond to slots.
TEST_F(Pets, TeamContainsOnlyOwnedPets) {
  const auto player = make<Character>(1, "Rowan");
  const Ref<PetData> rex = upgradedRex();
  player->addPet(rex);
  constexpr int empty = 0, unknown = 99;

  const auto team = make<PetTeam>(3, "", std::vector{empty, rex->uid(), unknown, empty});

  EXPECT_THAT(team->getPets(*player), ElementsAre(rex));
}

// The team stores only one slot, but petTeamSize allows three, so the index just after the last
// stored slot counts as open.
TEST_F(Pets, TeamHasRoomAfterItsPets) {
  const auto player = make<Character>(1, "Rowan");
  const Ref<PetData> rex = upgradedRex();
  player->addPet(rex);

  const auto team = make<PetTeam>(0, "", std::vector{rex->uid()});

  EXPECT_EQ(team->getOpenSlot(*player), 1);
}

// A missing slot gives -1, which differs from the 0 of a slot that exists but is empty.
TEST_F(Pets, TeamFindsSlotOfPet) {
  constexpr int unknown = 99, none = -1;
  const auto team = make<PetTeam>(0, "", std::vector{5, 6});

  EXPECT_EQ(team->getPetSlot(6), 1);
  EXPECT_EQ(team->getPetSlot(unknown), none);
  EXPECT_EQ(team->getSlot(2), none);  // there are only two slots
}

// Teams are numbered from 0, but their names count from 1.
TEST_F(Pets, TeamWithoutNameIsNamedAfterItsNumber) {
  EXPECT_EQ(make<PetTeam>(3, "", std::vector<int>())->name(), "Team 4");
}

// Slot 3 lies beyond the two existing ones, so slot 2 is created as well and stays empty.
TEST_F(Pets, TeamGetsSlotsUpToThatOfNewPet) {
  constexpr int empty = 0, newPet = 7;
  const auto team = make<PetTeam>(0, "", std::vector{5, 6});

  team->addPetToSlot(newPet, 3);

  EXPECT_THAT(team->petUIDs(), ElementsAre(5, 6, empty, newPet));
}

TEST_F(Pets, ClearingMissingSlotKeepsTeam) {
  const auto team = make<PetTeam>(0, "", std::vector{5, 6});

  // These are the indices just outside the valid range of 0 and 1.
  for (int missing : {-1, 2}) team->clearSlot(missing);

  EXPECT_THAT(team->petUIDs(), ElementsAre(5, 6));
}

// The copy must have its own list of slots. Otherwise pet 7 would replace pet 5 in the original
// too.
TEST_F(Pets, ChangingCopyOfTeamKeepsOriginal) {
  const auto team = make<PetTeam>(0, "", std::vector{5, 6});

  team->clone()->addPetToSlot(7, 0);

  EXPECT_THAT(team->petUIDs(), ElementsAre(5, 6));
}

// The three slots come from petTeamSize in VariableBook. They exist but hold no pets, which isn't
// enough for a valid team.
TEST_F(Pets, DefaultTeamIsEmpty) {
  EXPECT_THAT(PetTeam::createDefault(0)->petUIDs(), SizeIs(3));
  EXPECT_FALSE(PetTeam::createDefault(0)->isValid());
}

// A collection for tech pets of level 5, with ranks for 2, 4 and 6 pets, and a collection whose
// first rank is out of reach. All pets but DARK_PET are tech pets. Three of them have reached level
// 5, so the player has the first rank.
class Collections : public Pets {
 protected:
  // The values are the ids in the catalogue below. MISSING_PET exists there, but the player has no
  // level recorded for it.
  enum { TECH_PET = 1, SECOND_TECH_PET, THIRD_TECH_PET, RARE_PET, MISSING_PET, DARK_PET };
  // What each rank adds to the attack of all pets, and what the second also adds to rare pets.
  static constexpr int BONUS_OF_FIRST_RANK = 1, BONUS_OF_SECOND_RANK = 10, BONUS_OF_RARE_PETS = 5;

  Collections() {
    load<PetBook>("PetBook.xml", R"(<x><pets><pet id="1" name="a" type="tech"/>
      <pet id="2" name="b" type="tech"/><pet id="3" name="c" type="tech"/>
      <pet id="4" name="d" type="tech" rarity="rare"/><pet id="5" name="e" type="tech"/>
      <pet id="6" name="f" type="dark"/></pets></x>)");
    // The bonuses 1, 10, 100 and 1000 have different digits, so a wrong sum shows which ranks were
    // applied. The last rank of "Closed" needs no pets at all, but it comes after one that needs
    // 7, more than the catalogue has.
    load<PetCollectionBook>("PetCollectionBook.xml", R"(<x><collections>
      <collection name="Tech">
        <rank type="tech" count="2" level="5"><bonus attackGain="1"/></rank>
        <rank type="tech" count="4" level="5"><bonus attackGain="10"/>
          <bonus rarity="rare" attackGain="5"/></rank>
        <rank type="tech" count="6" level="5"><bonus attackGain="100"/></rank></collection>
      <collection name="Closed"><rank count="7"/>
        <rank count="0"><bonus attackGain="1000"/></rank></collection></collections></x>)");

    PetCollection::BestValues levels(DARK_PET + 1);
    levels[TECH_PET] = levels[SECOND_TECH_PET] = levels[THIRD_TECH_PET] = 5;
    // One level short of what the ranks require, so a single call of reachSecondRank() makes the
    // difference. DARK_PET has a high level but the wrong element and doesn't count.
    levels[RARE_PET] = 4;
    levels[DARK_PET] = 9;
    collection =
        make<PetCollection>(levels, PetCollection::BestValues(), PetCollection::BestValues());
  }

  // The uid equals the id, so two pets of the same kind also share their uid.
  static Ref<PetData> grown(int id, int level) {
    return make<PetData>(PetBook::lookup(id), PetState{.uid = id, .level = level});
  }
  // Records the fourth pet of level 5.
  void reachSecondRank() { collection->checkPet(grown(RARE_PET, 5)); }
  int attackBonus(int pet) const {
    return collection->getPetBonusStats(*PetBook::lookup(pet)).getStatGain(PetStats::STAT_ATTACK);
  }

  Ref<PetCollection> collection;
};

TEST_F(Collections, ReachRankWithEnoughPets) {
  const Record<PetCollectionRef> tech = PetCollectionBook::lookup(0);

  EXPECT_EQ(collection->getCollectionRank(*tech), tech->getRankRef(0));
  // Three pets count towards the second rank, which needs four.
  EXPECT_EQ(collection->getCollectionData(tech).nextRankCount, 3);
}

// Ranks are reached in order. The second one would be fulfilled by anybody, but the search must
// stop at the first, or the player would get 1000 attack.
TEST_F(Collections, DoNotSkipUnreachedRank) {
  const Record<PetCollectionRef> closed = PetCollectionBook::lookup(1);

  EXPECT_FALSE(collection->getCollectionRank(*closed));
}

TEST_F(Collections, GrantBonusOfHighestRankOnly) {
  EXPECT_EQ(attackBonus(TECH_PET), BONUS_OF_FIRST_RANK);

  reachSecondRank();

  EXPECT_EQ(attackBonus(TECH_PET), BONUS_OF_SECOND_RANK);  // not the sum of both
}

// The type on a rank says which pets count towards it, not which pets profit. Only conditions on
// the bonus itself restrict that.
TEST_F(Collections, GrantBonusToOtherElements) {
  EXPECT_EQ(attackBonus(DARK_PET), BONUS_OF_FIRST_RANK);
}

TEST_F(Collections, GrantMoreToRarePets) {
  reachSecondRank();

  EXPECT_EQ(attackBonus(RARE_PET), BONUS_OF_SECOND_RANK + BONUS_OF_RARE_PETS);
}

TEST_F(Collections, GrantBonusWithoutConditionsToUnknownPets) {
  const Record<PetTypeRef> anyElement;
  const Record<RarityRef> anyRarity;

  const PetBonusStats bonus = collection->getBonusStats(anyElement, anyRarity);

  EXPECT_EQ(bonus.getStatGain(PetStats::STAT_ATTACK), BONUS_OF_FIRST_RANK);
}

// The recorded level is 4, so another 4 changes nothing. In the list, one higher value is enough
// for true, and the lower 3 after it must not overwrite the 6.
TEST_F(Collections, RecordOnlyHigherValues) {
  EXPECT_FALSE(collection->checkPet(grown(RARE_PET, 4)));
  EXPECT_FALSE(collection->checkPet(nullptr));
  EXPECT_TRUE(collection->checkPets({grown(RARE_PET, 6), grown(RARE_PET, 3)}));

  EXPECT_EQ(collection->getPetLevel(RARE_PET), 6);
}

TEST_F(Collections, DispatchChangeForNewRankOnly) {
  int changes = 0;
  // The handler refers to a local counter, so nothing may make the collection dispatch after this
  // test has ended.
  collection->on(event::change, nullptr, Handler([&] { ++changes; }));

  reachSecondRank();
  EXPECT_EQ(changes, 1);

  collection->checkPet(grown(RARE_PET, 6));  // a higher level, but no new rank
  EXPECT_EQ(changes, 1);
}

// The pet has no stats of its own, so its power comes from the collection. It is measured before
// the rare pet is added, because addPet() passes the new pet on to the collection and so raises
// the attack bonus from 1 to 10.
TEST_F(Collections, NewRankStrengthensOtherPets) {
  const Ref<Character> player = logIn();
  player->setPetCollection(collection);
  const Ref<PetData> other = grown(TECH_PET, 5);
  player->addPet(other);
  const double powerBefore = other->powerlevel();

  player->addPet(grown(RARE_PET, 5));  // the fourth pet of level 5, which brings the second rank

  EXPECT_GT(other->powerlevel(), powerBefore);
}

}  // namespace
