/*
 * Feeds short pieces of XML to the game's catalogues and checks what their lookups return: which
 * record wins for a repeated key, what fills in for a missing attribute, and which mistakes leave
 * a warning. The books are reached through static calls, so a test has to load what it depends on
 * instead of counting on what an earlier test left. Fixtures do this in their constructor, which
 * GoogleTest runs again before each test. Where records link to another book, that one is loaded
 * first, as rarities are before materials.
 */
#include <gmock/gmock.h>

#include "Project.h"
#include "model/app/AppInfo.h"
#include "model/battle/BattleType.h"
#include "model/equipment/EquipmentBook.h"
#include "model/item/ConsumableBook.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ElementalBoostBook.h"
#include "model/item/MaterialBook.h"
#include "model/item/ServiceBook.h"
#include "model/item/SkinBook.h"
#include "model/pet/PetTypeBook.h"
#include "model/rarity/RarityBook.h"
#include "tests/Load.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Two groups of materials with an id repeated across them, gaps between ids, and two ids that the
// book can't store. The exact warnings expected below depend on this data, so adding a mistake
// here changes that test too.
class Materials : public testing::Test {
 protected:
  Materials() {
    // The link is written "1Star" here and "1STAR" in the materials, so finding the rarity depends
    // on ignoring case.
    load<RarityBook>("RarityBook.xml",
                     "<x><raritys><rarity link='1Star' color='00FF00'/></raritys></x>");
    // Drops warnings from earlier tests and from the rarities, so that the list holds just those
    // of the materials.
    Project::WARNINGS.clear();
    load<MaterialBook>("MaterialBook.xml", R"(<x>
      <materials>
        <material id="3" rarity="1STAR" name="Old"/>
        <material id="1" rarity="none" thumbnail="a.png" icon="" sellGold="12.9" costGold="7"/>
      </materials>
      <materials>
        <material id="3" rarity="1STAR" name="New" desc="d" loadLocal="TRUE" sellGold="6,5"/>
        <material id="-1" name="Negative"/>
        <material id="2000000000" name="Huge"/>
      </materials></x>)");
  }
};

// The size is the highest stored id plus one, not the number of materials: ids 1 and 3 give 4,
// with 0 and 2 as empty places. The ids -1 and 2000000000 don't count towards it.
TEST_F(Materials, AreFoundByIdAndLastWithSameIdCounts) {
  EXPECT_EQ(MaterialBook::lookup(3)->name(), "New");
  EXPECT_EQ(MaterialBook::size(), 3 + 1);
  for (int unused : {-1, 0, 2, 4}) EXPECT_FALSE(MaterialBook::lookup(unused)) << unused;
}

// Material 1 has neither a name nor a description. Its rarity "none" isn't in the book, so the
// reference is null and the colored name comes without a font tag.
TEST_F(Materials, WithoutNameShowQuestionMarks) {
  const Record<MaterialRef> material = MaterialBook::lookup(1);

  EXPECT_EQ(material->name(), "???");
  EXPECT_EQ(material->desc(), "???");
  EXPECT_EQ(material->coloredName(), "???");
  EXPECT_FALSE(material->rarityRef());
}

// The folder is put before a file name, but an empty icon stays empty instead of turning into the
// bare path of a folder. The flag "TRUE" is understood in capitals.
TEST_F(Materials, HavePicturesInTheirFolder) {
  const Record<MaterialRef> material = MaterialBook::lookup(1);

  EXPECT_EQ(material->thumbnail(), "zembo_assets/images/materials/thumbnail/a.png");
  EXPECT_EQ(material->icon(), "");
  EXPECT_TRUE(MaterialBook::lookup(3)->loadLocal());
}

// Fractions are cut off, not rounded: 12.9 gives 12, where rounding would give 13.
TEST_F(Materials, HaveWholePrices) {
  EXPECT_EQ(MaterialBook::lookup(1)->sellGold(), 12);  // 12.9 in the file
  EXPECT_EQ(MaterialBook::lookup(1)->costGold(), 7);
}

// The rarity's color is stored as "00FF00", and the "#" is added when the tag is built.
TEST_F(Materials, HaveNamesInColorOfRarity) {
  EXPECT_EQ(MaterialBook::lookup(3)->coloredName(), "<font color='#00FF00'>New</font>");
}

// ElementsAre checks the number and the order of the warnings as well as their text. They follow
// the file, and for the second material 3 the unreadable price is reported before the repeated id.
TEST_F(Materials, WarnAboutMistakesInData) {
  EXPECT_THAT(Project::WARNINGS,
              ElementsAre("Item ID 1 / Type '2' has no name", "Item ID 1 / Type '2' costGold = 7",
                          "sellGold=\"6,5\" of material 3 is not a number",
                          HasSubstr("another material with the id 3"), HasSubstr("-1"),
                          HasSubstr("2000000000")));
}

// A record that is still held outlives its book: loading an empty one drops the size to 0, but the
// old material keeps its name. Code that holds a material across a login relies on this.
TEST_F(Materials, StayValidWhileUsedAfterNextLogin) {
  const Record<MaterialRef> used = MaterialBook::lookup(3);

  load<MaterialBook>("MaterialBook.xml", "<x/>");

  EXPECT_EQ(MaterialBook::size(), 0);
  EXPECT_EQ(used->name(), "New");
}

// Links are kept in lower case, so "1STAR" in the file reads back as "1star", and the text to look
// up may use any case too.
TEST(Rarities, AreFoundByLinkInAnyCase) {
  load<RarityBook>("RarityBook.xml", "<x><raritys><rarity link='1STAR'/></raritys></x>");

  const Record<RarityRef> rarity = RarityBook::lookup("1Star");

  ASSERT_TRUE(rarity);
  EXPECT_EQ(rarity->link(), "1star");
  EXPECT_FALSE(RarityBook::lookup("2star"));
}

// A missing link counts as an empty one. Only the second rarity lacks it, so the lookup must give
// number 1.
TEST(Rarities, WithoutLinkAreFoundByEmptyOne) {
  load<RarityBook>("RarityBook.xml", "<x><raritys><rarity link='1star'/><rarity/></raritys></x>");

  EXPECT_EQ(RarityBook::lookup(""), RarityBook::lookupByID(1));
}

// Cut off like the prices of materials, so 12.9 becomes 12.
TEST(Rarities, HaveWholePriceInShards) {
  load<RarityBook>("RarityBook.xml", "<x><raritys><rarity shards='12.9'/></raritys></x>");

  EXPECT_EQ(RarityBook::lookupByID(0)->shards(), 12);
}

// The opposite of materials, where the last record with the same id wins.
TEST(Rarities, WithSameLinkAreFoundByFirst) {
  load<RarityBook>("RarityBook.xml",
                   "<x><raritys><rarity link='1star'/><rarity link='1star'/></raritys></x>");

  EXPECT_EQ(RarityBook::lookup("1star"), RarityBook::lookupByID(0));
}

// Rarities have no id in the file; their position gives it, so reordering the file renumbers them.
// Numbers outside the range give null on both sides.
TEST(Rarities, AreNumberedFromZero) {
  load<RarityBook>("RarityBook.xml", "<x><raritys><rarity/><rarity/></raritys></x>");

  EXPECT_EQ(RarityBook::lookupByID(1)->id(), 1);
  EXPECT_FALSE(RarityBook::lookupByID(2));
  EXPECT_FALSE(RarityBook::lookupByID(-1));
}

// Links are written in mixed case, one element is hidden, and "red!" can't be read as a color.
class Elements : public testing::Test {
 protected:
  Elements() {
    load<PetTypeBook>("PetTypeBook.xml", R"(<x><types>
      <type link="None" visible="FALSE"/><type link="Fire" name="Fire" color="FF0000"/>
      <type link="air" color="red!"/></types></x>)");
  }
};

// The id equals the constant that the code uses for this element, so the link in the data has to
// match a known one. The assertion stops the test before a null record would be used.
TEST_F(Elements, AreFoundByLink) {
  const Record<PetTypeRef> fire = PetTypeBook::getTypeRef("FIRE");

  ASSERT_TRUE(fire);
  EXPECT_EQ(fire->id(), PetTypeRef::FIRE);
  EXPECT_EQ(fire->link(), "fire");
}

// "earth" isn't among the loaded types. It is skipped without leaving a gap, and the others keep
// the order of the list.
TEST_F(Elements, UnknownLinksAreIgnoredInLists) {
  EXPECT_THAT(PetTypeBook::getTypeArray({"air", "earth", "fire"}),
              ElementsAre(PetTypeRef::AIR, PetTypeRef::FIRE));
}

// The color is written as hexadecimal digits without a prefix. Text that can't be read gives 0,
// which is black.
TEST_F(Elements, HaveColors) {
  const Record<PetTypeRef> fire = PetTypeBook::getTypeRef("fire");

  EXPECT_EQ(fire->colorUint(), 0xFF0000u);
  EXPECT_EQ(fire->coloredName(), "<font color='#FF0000'>Fire</font>");
  EXPECT_EQ(PetTypeBook::getTypeRef("air")->colorUint(), 0u);  // "red!" isn't a colour
}

// Fire has no such attribute and is visible; hiding takes an explicit "FALSE", again in any case.
TEST_F(Elements, AreVisibleByDefault) {
  EXPECT_TRUE(PetTypeBook::getTypeRef("fire")->visible());
  EXPECT_FALSE(PetTypeBook::getTypeRef("none")->visible());
}

// A consumable without bonus types has none at all: asking for NONE is false too, although the
// book contains an element with that link.
TEST_F(Elements, CanGetBonusFromConsumable) {
  load<ConsumableBook>("ConsumableBook.xml", R"(<x><consumables>
    <consumable id="0" name="Any"/><consumable id="1" name="Hot" bonusTypes="fire"/>
    </consumables></x>)");

  EXPECT_TRUE(ConsumableBook::lookup(1)->hasBonusType(PetTypeRef::FIRE));
  EXPECT_FALSE(ConsumableBook::lookup(0)->hasBonusType(PetTypeRef::NONE));
}

// Base and gain are separate values of a stat, and fractions are cut off: 3.7 becomes 3.
TEST(Consumables, HaveWholeStats) {
  load<ConsumableBook>("ConsumableBook.xml", R"(<x><consumables>
    <consumable id="0" name="Any" attackBase="3.7" luckGain="2"/></consumables></x>)");

  const PetStats& stats = ConsumableBook::lookup(0)->stats();

  EXPECT_EQ(stats.getStatBase(PetStats::STAT_ATTACK), 3);
  EXPECT_EQ(stats.getStatGain(PetStats::STAT_LUCK), 2);
}

// Gems have prices in the file so that a test can show that they are ignored.
class Currencies : public testing::Test {
 protected:
  Currencies() {
    load<CurrencyBook>("CurrencyBook.xml", R"(<x><currencies>
      <currency id="2" name="Gems" costGold="5" sellGold="2"/><currency id="1" name="Gold"/>
      </currencies></x>)");
  }
};

// Upper and lower case don't matter here either, and an unknown name gives null.
TEST_F(Currencies, AreFoundByDisplayName) {
  EXPECT_EQ(CurrencyBook::lookupByName("GEMS")->id(), 2);
  EXPECT_FALSE(CurrencyBook::lookupByName("Pearls"));
}

// An id that isn't in the book gives a placeholder, so callers can show the result without
// checking it first.
TEST_F(Currencies, UnknownOnesAreCalledQuestionMarks) {
  EXPECT_EQ(CurrencyRef::getCurrencyName(1), "Gold");
  EXPECT_EQ(CurrencyRef::getCurrencyName(9), "???");
}

// The file says 5 and 2 for this currency, but both prices read as 0.
TEST_F(Currencies, HaveNoPrice) {
  EXPECT_EQ(CurrencyBook::lookup(2)->costGold(), 0);
  EXPECT_EQ(CurrencyBook::lookup(2)->sellGold(), 0);
}

// The settings are shared by the whole program, so a changed word would reach later tests. The
// destructor also runs after a failed assertion.
class ItemNames : public testing::Test {
 protected:
  ~ItemNames() override { AppInfo::readSettings("<x/>"); }  // restores the defaults
};

// Singular and plural are two separate settings; the plural isn't formed from the singular.
TEST_F(ItemNames, WordForPetIsConfigurable) {
  AppInfo::readSettings("<x><petWord>Hero</petWord><petWordPlural>Heroes</petWordPlural></x>");

  EXPECT_EQ(ItemRef::getItemName(ItemRef::ITEM_TYPE_PET), "Hero");
  EXPECT_EQ(ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_PET), "Heroes");
}

// The higher id of the energy services comes first, and their type is written in two ways.
// "namechange" lacks the underscore that the known type has.
class Services : public testing::Test {
 protected:
  Services() {
    load<ServiceBook>("ServiceBook.xml", R"(<x><services>
      <service id="5" name="a" type="Energy" value="50"/>
      <service id="2" name="b" type="energy" value="10"/>
      <service id="3" name="c" type="NAME_CHANGE"/><service id="4" name="d" type="namechange"/>
      </services></x>)");
  }
};

// The first service is the one with the lowest id, so 2 wins although 5 comes earlier in the file.
// A value must match exactly: 51 finds nothing, not the nearest service with 50.
TEST_F(Services, AreFoundByTypeAndValue) {
  constexpr int energy = ServiceRef::SERVICE_TYPE_ENERGY;

  EXPECT_EQ(ServiceBook::getFirstServiceByType(energy)->id(), 2);
  EXPECT_EQ(ServiceBook::getServiceByTypeAndValue(energy, 50)->id(), 5);
  EXPECT_FALSE(ServiceBook::getServiceByTypeAndValue(energy, 51));
}

// The only name change has no value, which counts as 0.
TEST_F(Services, KnowHighestValueOfType) {
  EXPECT_EQ(ServiceBook::getServiceTypeHighestValue(ServiceRef::SERVICE_TYPE_ENERGY), 50);
  EXPECT_EQ(ServiceBook::getServiceTypeHighestValue(ServiceRef::SERVICE_TYPE_NAME_CHANGE), 0);
}

// A type that isn't recognized becomes 0, and the service still stays in the book.
TEST_F(Services, MayHaveUnknownType) {
  constexpr int unknown = 0;

  EXPECT_EQ(ServiceBook::lookup(3)->serviceType(), ServiceRef::SERVICE_TYPE_NAME_CHANGE);
  EXPECT_EQ(ServiceBook::lookup(4)->serviceType(), unknown);
}

// A number without a service type gives an empty name, unlike currencies, which show question
// marks.
TEST_F(Services, HaveNamesForPlayers) {
  EXPECT_EQ(ServiceRef::getServiceName(ServiceRef::SERVICE_TYPE_TOKENS), "Honor");
  EXPECT_EQ(ServiceRef::getServiceName(9), "");
}

// Each name change costs more than the one before, until the most expensive price is reached.
TEST_F(Services, NameChangesGetMoreExpensive) {
  // The dearer one has the lower id and comes first, so the expected order can only come from the
  // price.
  load<ServiceBook>("ServiceBook.xml", R"(<x><services>
    <service id="1" name="a" type="name_change" costCredits="300"/>
    <service id="2" name="b" type="name_change" costCredits="200"/></services></x>)");

  EXPECT_EQ(ServiceBook::getNameChange(0)->costCredits(), 200);
  EXPECT_EQ(ServiceBook::getNameChange(1)->costCredits(), 300);
  // There are just two prices, so the index 2 stays at the last one.
  EXPECT_EQ(ServiceBook::getNameChange(2)->costCredits(), 300);
}

// It is the only name change in the book, and yet the result is null instead of this service.
TEST_F(Services, NameChangeWithIdZeroIsNotForSale) {
  load<ServiceBook>("ServiceBook.xml", R"(<x><services>
    <service id="0" name="a" type="name_change" costCredits="100"/></services></x>)");

  EXPECT_FALSE(ServiceBook::getNameChange(0));
}

// Snow is a skin for the training tiers 0 and 2, and Bare for none.
class Skins : public testing::Test {
 protected:
  Skins() {
    // Bare comes first despite its higher id. Snow's tier 0 leaves out the hitbox and the scale to
    // show the defaults, while tier 2 sets its own.
    load<SkinBook>("SkinBook.xml", R"(<x><skins>
      <skin id="3" petID="7" name="Bare"/>
      <skin id="1" petID="7" name="Snow"><training id="0" asset="a.svg"/>
        <training id="2" asset="b.svg" hitbox="10,20" flipped="True" scale="0.7"/></skin>
      </skins></x>)");
  }

  // Reads a skin with these training tiers.
  static SkinRef readSkin(const std::string& trainings) {
    pugi::xml_document document;
    document.load_string(("<skin id='1' petID='7' name='Coat'>" + trainings + "</skin>").c_str());
    // The document is destroyed on return, so the skin has to take what it needs from the element
    // while it is constructed.
    return SkinRef(document.document_element());
  }
};

// The skins come ordered by id, 1 before 3, although the file lists them the other way round. A
// pet without skins gives an empty list.
TEST_F(Skins, AreFoundByPet) {
  EXPECT_THAT(SkinBook::getPetSkins(7), ElementsAre(SkinBook::lookup(1), SkinBook::lookup(3)));
  EXPECT_TRUE(SkinBook::getPetSkins(8).empty());
}

// First and last mean the tiers that exist. The missing tier 1 between them gives null, not the
// look of a neighbor.
TEST_F(Skins, CoverOnlySomeTrainingTiers) {
  const SkinRef skin =
      readSkin("<training id='0' asset='young.svg'/><training id='2' asset='grown.svg'/>");

  EXPECT_EQ(skin.getFirstTrainingRef()->display().asset(), "young.svg");
  EXPECT_FALSE(skin.getTrainingRef(1));
  EXPECT_EQ(skin.getLastTrainingRef()->display().asset(), "grown.svg");
}

TEST_F(Skins, MayCoverNoTrainingTier) {
  const SkinRef skin = readSkin("");

  EXPECT_FALSE(skin.getFirstTrainingRef());
  EXPECT_FALSE(skin.getLastTrainingRef());
}

// The hitbox in the file replaces just the position, so "10,20" keeps the usual size of 100 by
// 140. By default the box is centered on x = 0 and ends at y = 0, as -140 + 140 = 0.
TEST_F(Skins, HaveHitboxAndScale) {
  const Record<SkinRef> snow = SkinBook::lookup(1);

  EXPECT_EQ(snow->getFirstTrainingRef()->display().hitbox(), (Rect{-50, -140, 100, 140}));
  EXPECT_EQ(snow->getLastTrainingRef()->display().hitbox(), (Rect{10, 20, 100, 140}));
  EXPECT_EQ(snow->getLastTrainingRef()->display().scale(), 0.7);
}

class BattleBoosts : public testing::Test {
 protected:
  // Returns the battle types in which a boost works.
  static std::vector<int> battlesOf(const std::string& attributes) {
    // The attributes go into the tag as they are, so they need single or double quotes of their
    // own.
    const std::string xml = "<x><boosts><boost id='1' name='a' " + attributes + "/></boosts></x>";
    load<ElementalBoostBook>("ElementalBoostBook.xml", xml.c_str());

    std::vector<int> battles;
    // Type 0 is included because unknown names are read as 0. A battle type numbered above
    // TYPE_BATTLEFIELD would be missed, so the limit has to follow the highest one.
    for (int type = 0; type <= BattleType::TYPE_BATTLEFIELD; ++type)
      if (ElementalBoostBook::lookup(1)->isValidForBattle(type)) battles.push_back(type);
    return battles;
  }
};

// The types are collected in ascending order of their numbers, and the expected list has to keep
// that order.
TEST_F(BattleBoosts, WorkOnlyAgainstMonstersByDefault) {
  EXPECT_THAT(battlesOf(""), ElementsAre(BattleType::TYPE_NODE, BattleType::TYPE_GUILD_RAID,
                                         BattleType::TYPE_DAILY_DUNGEON));
}

// A list replaces the default instead of adding to it, so battles against monsters drop out.
TEST_F(BattleBoosts, CanBeLimitedToSomeBattles) {
  EXPECT_THAT(battlesOf("battleTypeRestrictions='arena,bosspvp'"),
              ElementsAre(BattleType::TYPE_ARENA, BattleType::TYPE_BOSS_PVP));
}

// The list is split at commas without trimming. " bosspvp" with its leading space matches no type
// and becomes 0, so the boost doesn't work there.
TEST_F(BattleBoosts, IgnoreBattlesWrittenWithSpaces) {
  constexpr int unknown = 0;

  EXPECT_THAT(battlesOf("battleTypeRestrictions='arena, bosspvp'"),
              ElementsAre(unknown, BattleType::TYPE_ARENA));
}

// With no files left, the elemental boosts become an empty book, while the materials throw. Other
// tests are unaffected as long as they load their own books.
TEST(Catalogues, OnlyElementalBoostsMayBeMissing) {
  XMLBook::clear();

  ElementalBoostBook::init();
  EXPECT_EQ(ElementalBoostBook::size(), 0);

  EXPECT_ANY_THROW(MaterialBook::init());
}

}  // namespace
