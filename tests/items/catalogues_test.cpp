#include <gmock/gmock.h>

#include "../Load.h"
#include "Project.h"
#include "model/app/AppInfo.h"
#include "model/equipment/EquipmentBook.h"
#include "model/item/ConsumableBook.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ElementalBoostBook.h"
#include "model/item/MaterialBook.h"
#include "model/item/ServiceBook.h"
#include "model/item/SkinBook.h"
#include "model/pet/PetTypeBook.h"
#include "model/rarity/RarityBook.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

TEST(Catalogues, ItemsKeepTheirIdAndGetDefaults) {
  load<RarityBook>("RarityBook.xml",
                   "<x><raritys><rarity link='1Star' color='00FF00'/></raritys></x>");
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

  EXPECT_EQ(MaterialBook::size(), 4);
  for (int id : {-1, 0, 2, 4}) EXPECT_FALSE(MaterialBook::lookup(id)) << id;

  const Record<MaterialRef> first = MaterialBook::lookup(1), last = MaterialBook::lookup(3);
  ASSERT_TRUE(first && last);
  EXPECT_EQ(first->name(), "???");
  EXPECT_EQ(first->desc(), "???");
  EXPECT_EQ(first->thumbnail(), "zembo_assets/images/materials/thumbnail/a.png");
  EXPECT_EQ(first->icon(), "");
  EXPECT_EQ(first->sellGold(), 12);
  EXPECT_EQ(first->costGold(), 7);
  EXPECT_FALSE(first->rarityRef());
  EXPECT_EQ(first->coloredName(), "???");
  EXPECT_EQ(last->name(), "New");
  EXPECT_TRUE(last->loadLocal());
  EXPECT_EQ(last->coloredName(), "<font color='#00FF00'>New</font>");

  EXPECT_THAT(Project::WARNINGS,
              ElementsAre("Item ID 1 / Type '2' has no name", "Item ID 1 / Type '2' costGold = 7",
                          "sellGold=\"6,5\" of material 3 is not a number",
                          HasSubstr("another material with the id 3"), HasSubstr("-1"),
                          HasSubstr("2000000000")));

  // Logging in again replaces the catalogue, but old records stay valid as long as something uses
  // them.
  load<MaterialBook>("MaterialBook.xml", "<x/>");
  EXPECT_EQ(MaterialBook::size(), 0);
  EXPECT_EQ(last->name(), "New");
}

TEST(Catalogues, RaritiesAndElementsAreFoundByLink) {
  load<RarityBook>("RarityBook.xml", R"(<x><raritys>
    <rarity link="1STAR" shards="12.9"/><rarity/><rarity link="1star"/></raritys></x>)");
  EXPECT_EQ(RarityBook::lookup("1Star"), RarityBook::lookupByID(0));
  EXPECT_EQ(RarityBook::lookup("1Star")->link(), "1star");
  EXPECT_EQ(RarityBook::lookup("1Star")->shards(), 12);
  EXPECT_EQ(RarityBook::lookup("")->id(), 1);
  EXPECT_FALSE(RarityBook::lookup("2star"));
  EXPECT_FALSE(RarityBook::lookupByID(3));
  EXPECT_FALSE(RarityBook::lookupByID(-1));

  load<PetTypeBook>("PetTypeBook.xml", R"(<x><types>
    <type link="None" visible="FALSE"/><type link="Fire" name="Fire" color="FF0000"/>
    <type link="air" color="red!"/></types></x>)");
  EXPECT_EQ(PetTypeBook::size(), 3);
  const Record<PetTypeRef> fire = PetTypeBook::getTypeRef("FIRE");
  ASSERT_TRUE(fire);
  EXPECT_EQ(fire->id(), PetTypeRef::FIRE);
  EXPECT_EQ(fire->link(), "fire");
  EXPECT_EQ(fire->colorUint(), 16711680u);
  EXPECT_EQ(fire->coloredName(), "<font color='#FF0000'>Fire</font>");
  EXPECT_TRUE(fire->visible());
  EXPECT_FALSE(PetTypeBook::lookupType(0)->visible());
  EXPECT_EQ(PetTypeBook::lookupType(2)->colorUint(), 0u);
  EXPECT_THAT(PetTypeBook::getTypeArray({"air", "earth", "fire"}), ElementsAre(2, 1));

  load<ConsumableBook>("ConsumableBook.xml", R"(<x><consumables>
    <consumable id="0" name="Any" attackBase="3.7" luckGain="2"/>
    <consumable id="1" name="Hot" bonusTypes="fire"/></consumables></x>)");
  EXPECT_FALSE(ConsumableBook::lookup(0)->hasBonusType(0));
  EXPECT_EQ(ConsumableBook::lookup(0)->stats().getStatBase(PetStats::STAT_ATTACK), 3);
  EXPECT_EQ(ConsumableBook::lookup(0)->stats().getStatGain(PetStats::STAT_LUCK), 2);
  EXPECT_TRUE(ConsumableBook::lookup(1)->hasBonusType(PetTypeRef::FIRE));
}

TEST(Catalogues, CurrenciesAreFoundByDisplayName) {
  load<CurrencyBook>("CurrencyBook.xml", R"(<x><currencies>
    <currency id="2" name="Gems" costGold="5" sellGold="2"/><currency id="1" name="Gold"/></currencies></x>)");
  EXPECT_EQ(CurrencyBook::lookupByName("GEMS")->id(), 2);
  EXPECT_FALSE(CurrencyBook::lookupByName("Pearls"));
  EXPECT_EQ(CurrencyRef::getCurrencyName(1), "Gold");
  EXPECT_EQ(CurrencyRef::getCurrencyName(9), "???");
  EXPECT_EQ(CurrencyBook::lookup(2)->costGold() + CurrencyBook::lookup(2)->sellGold(), 0);
}

TEST(Catalogues, WordForPetIsConfigurable) {
  AppInfo::readSettings("<x><petWord>Hero</petWord><petWordPlural>Heroes</petWordPlural></x>");
  EXPECT_EQ(ItemRef::getItemName(ItemRef::ITEM_TYPE_PET), "Hero");
  EXPECT_EQ(ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_PET), "Heroes");
  EXPECT_EQ(ItemRef::getItemName(ItemRef::ITEM_TYPE_SKIN), "Skin");
  AppInfo::readSettings("<x/>");
}

TEST(Catalogues, ServicesAreFoundByTypeAndValue) {
  load<ServiceBook>("ServiceBook.xml", R"(<x><services>
    <service id="5" name="a" type="Energy" value="50"/><service id="2" name="b" type="energy" value="10"/>
    <service id="3" name="c" type="NAME_CHANGE"/><service id="4" name="d" type="namechange"/>
    </services></x>)");
  EXPECT_EQ(ServiceBook::getFirstServiceByType(ServiceRef::SERVICE_TYPE_ENERGY)->id(), 2);
  EXPECT_EQ(ServiceBook::getServiceByTypeAndValue(ServiceRef::SERVICE_TYPE_ENERGY, 50)->id(), 5);
  EXPECT_FALSE(ServiceBook::getServiceByTypeAndValue(ServiceRef::SERVICE_TYPE_ENERGY, 51));
  EXPECT_EQ(ServiceBook::getServiceTypeHighestValue(ServiceRef::SERVICE_TYPE_ENERGY), 50);
  EXPECT_EQ(ServiceBook::getServiceTypeHighestValue(ServiceRef::SERVICE_TYPE_NAME_CHANGE), 0);
  EXPECT_EQ(ServiceBook::lookup(3)->serviceType(), ServiceRef::SERVICE_TYPE_NAME_CHANGE);
  EXPECT_EQ(ServiceBook::lookup(4)->serviceType(), 0);
  EXPECT_EQ(ServiceRef::getServiceName(ServiceRef::SERVICE_TYPE_TOKENS), "Honor");
  EXPECT_EQ(ServiceRef::getServiceName(9), "");
}

TEST(Catalogues, NameChangesGetMoreExpensive) {
  load<ServiceBook>("ServiceBook.xml", R"(<x><services>
    <service id="0" name="a" type="name_change" costCredits="100"/>
    <service id="2" name="b" type="name_change" costCredits="300"/>
    <service id="5" name="c" type="name_change" costCredits="200"/></services></x>)");
  for (const auto& [earlierNames, id] : {std::pair(0, 5), {1, 2}, {3, 2}})
    EXPECT_EQ(ServiceBook::getNameChange(earlierNames)->id(), id);
}

TEST(Catalogues, SkinsCoverOnlyTheirTiers) {
  load<SkinBook>("SkinBook.xml", R"(<x><skins>
    <skin id="3" petID="7" name="Bare"/>
    <skin id="1" petID="7" name="Snow"><training id="0" asset="a.svg"/>
      <training id="2" asset="b.svg" hitbox="10,20" flipped="True" scale="0.7"/></skin></skins></x>)");
  const Record<SkinRef> snow = SkinBook::lookup(1), bare = SkinBook::lookup(3);
  EXPECT_THAT(SkinBook::getPetSkins(7), ElementsAre(snow, bare));
  EXPECT_TRUE(SkinBook::getPetSkins(8).empty());
  EXPECT_EQ(snow->getFirstTrainingRef()->display().hitbox(), (Rect{-50, -140, 100, 140}));
  EXPECT_FALSE(snow->getTrainingRef(1));
  EXPECT_EQ(snow->getLastTrainingRef()->display().asset(), "b.svg");
  EXPECT_EQ(snow->getLastTrainingRef()->display().hitbox(), (Rect{10, 20, 100, 140}));
  EXPECT_EQ(snow->getLastTrainingRef()->display().scale(), 0.7);
  EXPECT_FALSE(bare->getFirstTrainingRef());
  EXPECT_FALSE(bare->getLastTrainingRef());
}

TEST(Catalogues, ElementalBoostsApplyToTheirBattleTypes) {
  load<ElementalBoostBook>("ElementalBoostBook.xml", R"(<x><boosts><boost id="1" name="a"/>
    <boost id="2" name="b" battleTypeRestrictions="arena,bosspvp"/>
    <boost id="3" name="c" battleTypeRestrictions="arena, bosspvp"/></boosts></x>)");
  const auto battles = [](int id) {
    std::vector<int> valid;
    for (int type = 0; type <= 13; ++type)
      if (ElementalBoostBook::lookup(id)->isValidForBattle(type)) valid.push_back(type);
    return valid;
  };
  EXPECT_THAT(battles(1), ElementsAre(1, 8, 11));
  EXPECT_THAT(battles(2), ElementsAre(9, 12));
  EXPECT_THAT(battles(3), ElementsAre(0, 9));

  // ElementalBoostBook.xml may be missing, unlike the other files.
  XMLBook::clear();
  ElementalBoostBook::init();
  EXPECT_EQ(ElementalBoostBook::size(), 0);
  EXPECT_ANY_THROW(MaterialBook::init());
}

}  // namespace
