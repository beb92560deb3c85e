#include <gmock/gmock.h>

#include "../Load.h"
#include "es/EsConstants.h"
#include "model/equipment/EquipmentData.h"
#include "model/equipment/EquipmentSetBook.h"
#include "model/rarity/RarityBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/display/Events.h"

using testing::ElementsAre;

namespace {

class Equipment : public testing::Test {
 protected:
  Equipment() {
    load<RarityBook>("RarityBook.xml", "<x/>");
    load<GemBook>("GemBook.xml", R"(<x>
      <subtypes><subtype link="Red" color="FF0000"/><subtype link="blue" color="0000FF"/>
        <subtype link="green"/></subtypes>
      <items>
        <item id="1" name="Ruby" subtypes="red" attackGain="3">
          <equipment types="Weapon,ring" attackGain="20"/><equipment types="weapon" attackGain="9"/>
          <equipment types="boots, helm" healthGain="5"/></item>
        <item id="2" name="Violet" subtypes="RED,blue"/>
        <item id="3" name="Rainbow" subtypes="red,blue,green"/>
        <item id="4" name="Pebble"><equipment luckGain="1"/></item>
      </items></x>)");
    load<EquipmentBook>("EquipmentBook.xml", R"(<x>
      <subtypes><subtype link="sword" color="102030"/><subtype link="claw"/></subtypes>
      <items>
        <item id="1" name="Blade" subtype="Sword" slots="red,blue" maxQuality="90" attackGain="150"
          armorGain="60" healthGain="400" attackPerc="0.05"/>
        <item id="2" name="Fang" type="weapon" subtype="claw" slots="red, blue" attackGain="1"/>
        <item id="3" name="Wand" type="Weapon" magicGain="40" attackGain="30" maxQuality="99"/>
        <item id="4" name="Cap" type="helm" maxQuality="0" luckGain="5"/>
        <item id="5" name="Boots" type="boots" maxQuality="3"/>
      </items></x>)");
    load<EquipmentSetBook>("EquipmentSetBook.xml", R"(<x><equipmentsets>
      <equipmentset id="2" name="Trio">
        <items><item id="1"/><item id="2"/><item id="77"/><item id="4"/></items>
        <bonuses><bonus count="0" luckGain="1"/><bonus count="2" luckGain="10" luckPerc="0.5"/>
          <bonus count="3" luckGain="100"/></bonuses>
      </equipmentset>
      <equipmentset id="3" name="Hats"><items><item id="4"/></items></equipmentset>
      <equipmentset id="5" name="Shoes"><items><item id="5"/></items></equipmentset>
      <equipmentset id="4" name="Later"><items><item id="5"/></items></equipmentset>
      </equipmentsets></x>)");
    load<VariableBook>("VariableBook.xml", R"(<x><variables>
      <equipmentUpgradeMult>0.5</equipmentUpgradeMult>
      <equipmentUpgradeBonusMult>0.25</equipmentUpgradeBonusMult>
      <equipmentUpgradeValueMin>5</equipmentUpgradeValueMin>
      <equipmentUpgradeValueMax>60</equipmentUpgradeValueMax></variables></x>)");
  }

  static Ref<EquipmentData> piece(int id, int quality, EquipmentData::Gems gems = {}, int uid = 0) {
    return make<EquipmentData>(EquipmentBook::lookup(id), uid, quality, std::move(gems));
  }
};

TEST_F(Equipment, StatsDependOnQualityAndGems) {
  const Ref<EquipmentData> blade = piece(1, 67, {GemBook::lookup(1), nullptr});
  EXPECT_EQ(blade->qualityPerc(), 0.7444);
  EXPECT_EQ(blade->qualityDisplay(), "74.44%");
  EXPECT_EQ(blade->getStatTotal(PetStats::STAT_ATTACK), 131);
  EXPECT_EQ(blade->getStatTotal(PetStats::STAT_ARMOR), 44);
  EXPECT_EQ(blade->getStatTotal(PetStats::STAT_HEALTH), 297);
  EXPECT_DOUBLE_EQ(blade->bonuses().getStatPerc(PetStats::STAT_ATTACK), 0.03722);
  EXPECT_EQ(blade->gemBonuses().getStatGain(PetStats::STAT_ATTACK), 20);
  EXPECT_EQ(blade->getPowerLevel(), 192);

  int changes = 0;
  blade->on(event::change, nullptr, [&] { ++changes; });
  blade->setQuality(90);
  EXPECT_EQ(blade->getStatTotal(PetStats::STAT_ATTACK), 170);
  blade->setGems({});
  EXPECT_EQ(blade->getStatTotal(PetStats::STAT_ATTACK), 150);
  EXPECT_EQ(changes, 2);

  EXPECT_EQ(piece(5, 1)->qualityDisplay(), "33.33%");
  EXPECT_EQ(piece(2, 99)->getStatTotal(PetStats::STAT_ATTACK), 0);  // rounded down
  EXPECT_EQ(piece(2, 80)->qualityDisplay(), "80%");
  EXPECT_EQ(piece(4, 0)->getStatTotal(PetStats::STAT_LUCK), 0);  // the maximum quality is 0
  EXPECT_EQ(piece(3, 99)->getPowerLevel(), 40);
}

TEST_F(Equipment, ChangingCopyKeepsOriginal) {
  const Ref<EquipmentData> blade = piece(1, 67, {GemBook::lookup(1)}, 12);
  const Ref<EquipmentData> preview = blade->copy();
  preview->setQuality(90);
  preview->setGems({});
  EXPECT_EQ(preview->uid(), 12);
  EXPECT_EQ(blade->quality(), 67);
  EXPECT_THAT(blade->getGemIDs(), ElementsAre(1));
}

TEST_F(Equipment, SacrificeAddsLimitedQuality) {
  const Ref<EquipmentData> blade = piece(1, 67);
  EXPECT_EQ(blade->getUpgradeValue(*piece(1, 1)), 50);  // both have the same subtype
  EXPECT_EQ(blade->getUpgradeValue(*piece(2, 1)), 34);
  EXPECT_EQ(piece(3, 67)->getUpgradeValue(*piece(3, 1)), 34);  // neither has a subtype
  EXPECT_EQ(piece(2, 1)->getUpgradeValue(*blade), 5);
  EXPECT_EQ(piece(2, 1000)->getUpgradeValue(*blade), 60);
}

TEST_F(Equipment, SetBonusCountsDifferentPieces) {
  const auto luck = [](const EquipmentList& worn) {
    return EquipmentData::getEquipmentSetBonusStats(worn).getStatGain(PetStats::STAT_LUCK);
  };
  const Ref<EquipmentData> blade = piece(1, 1), fang = piece(2, 1), wand = piece(3, 1),
                           cap = piece(4, 1);
  EXPECT_EQ(luck({nullptr, wand}), 0);
  EXPECT_EQ(luck({blade, piece(1, 50)}), 1);
  EXPECT_EQ(luck({blade, nullptr, fang}), 11);
  EXPECT_EQ(luck({blade, fang, wand, cap}), 111);
  EXPECT_EQ(EquipmentBook::lookup(1)->equipmentSetRef(), EquipmentSetBook::lookup(2));
  EXPECT_FALSE(EquipmentBook::lookup(3)->equipmentSetRef());
  EXPECT_EQ(EquipmentBook::lookup(5)->equipmentSetRef(), EquipmentSetBook::lookup(4));
}

TEST_F(Equipment, GemsMatchSocketsAndSlots) {
  const Record<GemRef> ruby = GemBook::lookup(1);
  const auto attack = [&](int slot) {
    return ruby->getStatsForEquipType(slot).getStatGain(PetStats::STAT_ATTACK);
  };
  EXPECT_EQ(attack(EquipmentRef::TYPE_WEAPON), 20);  // the first entry for this slot
  EXPECT_EQ(attack(EquipmentRef::TYPE_RING), 20);
  EXPECT_EQ(attack(EquipmentRef::TYPE_HELM), 3);  // the space in " helm" makes its entry invalid
  EXPECT_EQ(attack(EquipmentRef::TYPE_BOOTS), 0);
  EXPECT_EQ(attack(-1), 3);
  const Record<GemRef> pebble = GemBook::lookup(4);
  EXPECT_EQ(
      pebble->getStatsForEquipType(EquipmentRef::TYPE_WEAPON).getStatGain(PetStats::STAT_LUCK), 1);

  EXPECT_EQ(ruby->getItemColor(), 0xFF0000u);
  EXPECT_EQ(GemBook::lookup(2)->getItemColor() & 0xFFFFFF, 0x7F007Fu);
  EXPECT_EQ(GemBook::lookup(3)->getItemColor(), 0xFFFFFFu);
  EXPECT_EQ(pebble->getItemColor(), 0xFFFFFFu);
  EXPECT_EQ(EquipmentBook::lookup(1)->getItemColor(), 0x102030u);

  const Record<EquipmentRef> blade = EquipmentBook::lookup(1);
  EXPECT_EQ(blade->getSubtypeSlot(0), GemBook::getSubtype("RED"));
  EXPECT_EQ(blade->getSubtypeSlot(1), GemBook::lookupSubtype(1));
  EXPECT_FALSE(blade->getSubtypeSlot(2));
  EXPECT_FALSE(blade->getSubtypeSlot(-1));
  EXPECT_EQ(EquipmentBook::lookup(2)->slots().size(), 1u);
}

TEST_F(Equipment, IsReadFromServerObject) {
  ServerObject object;
  object.setInteger(EsConstants::EQUIPMENT_ID, 1)
      .setInteger(EsConstants::EQUIPMENT_UID, 12)
      .setInteger(EsConstants::EQUIPMENT_QUALITY, 45)
      .setIntegers(EsConstants::EQUIPMENT_GEMS, {0, 4});
  const Ref<EquipmentData> blade = EquipmentData::fromEsObject(object);
  ASSERT_TRUE(blade);
  EXPECT_EQ(blade->uid(), 12);
  EXPECT_FALSE(blade->getGem(0));
  EXPECT_EQ(blade->getGem(1), GemBook::lookup(4));
  EXPECT_FALSE(blade->getGem(2));
  EXPECT_EQ(EquipmentData::getEquipmentFromList({nullptr, blade}, 12), blade);
  EXPECT_FALSE(EquipmentData::getEquipmentFromList({nullptr, blade}, 13));

  EXPECT_FALSE(EquipmentData::fromEsObject(object.setInteger(EsConstants::EQUIPMENT_ID, 99)));
  object.remove(EsConstants::EQUIPMENT_GEMS);
  EXPECT_ANY_THROW(EquipmentData::fromEsObject(object));
}

}  // namespace
