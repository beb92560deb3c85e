/*
 * Checks how pieces of equipment get their stats, power, upgrade value and set bonus. The books
 * describe a piece at its best quality; EquipmentData scales this by its own quality, then adds
 * the gems' bonuses for the slot in full. Set bonuses are calculated from the whole list of worn
 * pieces. The fixture loads gems before equipment, whose sockets refer to gem subtypes, and
 * equipment before the sets made of it. The last tests build pieces from server objects instead.
 */
#include <gmock/gmock.h>

#include "es/EsConstants.h"
#include "model/equipment/EquipmentData.h"
#include "model/equipment/EquipmentSetBook.h"
#include "model/rarity/RarityBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/display/Events.h"
#include "tests/Load.h"

using testing::ElementsAre;

namespace {

// Blade and Fang are weapons with sockets, and Wand is a weapon without a subtype. Blade, Fang and
// Cap belong to the set "Trio".
enum { BLADE = 1, FANG, WAND, CAP, BOOTS };
// Ruby gives other bonuses in some slots. Violet has two colours, Rainbow three, and Pebble none.
enum { RUBY = 1, VIOLET, RAINBOW, PEBBLE };

class Equipment : public testing::Test {
 protected:
  Equipment() {
    // No item here names a rarity, so an empty book is enough.
    load<RarityBook>("RarityBook.xml", "<x/>");
    // Two of Ruby's entries are for weapons, to show which one wins. "boots, helm" contains a
    // space, so the helm isn't recognized, and Pebble's entry names no slot.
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
    // Blade has no type and counts as a weapon. Fang has no maximum quality and gets 100, while
    // Cap's is explicitly 0.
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
    // Piece 77 doesn't exist. Cap and Boots are each in two sets, and for Boots the set with the
    // higher id comes first, which tells file order from id order.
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
    // The limits of 5 and 60 leave room for the usual results of 34 and 50 and cut off only the
    // extreme ones.
    load<VariableBook>("VariableBook.xml", R"(<x><variables>
      <equipmentUpgradeMult>0.5</equipmentUpgradeMult>
      <equipmentUpgradeBonusMult>0.25</equipmentUpgradeBonusMult>
      <equipmentUpgradeValueMin>5</equipmentUpgradeValueMin>
      <equipmentUpgradeValueMax>60</equipmentUpgradeValueMax></variables></x>)");
  }

  // The position of a gem in the list is its socket, and null leaves that socket empty.
  static Ref<EquipmentData> piece(int id, int quality, EquipmentData::Gems gems = {}, int uid = 0) {
    return make<EquipmentData>(EquipmentBook::lookup(id), uid, quality, std::move(gems));
  }
  static int attackOf(const EquipmentData& piece) {
    return piece.getStatTotal(PetStats::STAT_ATTACK);
  }
  static int attackOfRubyIn(int slot) {
    const PetBonusStats& bonus = GemBook::lookup(RUBY)->getStatsForEquipType(slot);
    return bonus.getStatGain(PetStats::STAT_ATTACK);
  }
};

// The share is kept to four decimals: 67 / 90 = 0.74444... becomes 0.7444. Needless zeros are left
// out, so 80 of the default 100 is "80%".
TEST_F(Equipment, QualityIsShownInPercent) {
  EXPECT_EQ(piece(BLADE, 67)->qualityPerc(), 0.7444);  // 67 of 90
  EXPECT_EQ(piece(BLADE, 67)->qualityDisplay(), "74.44%");
  EXPECT_EQ(piece(BOOTS, 1)->qualityDisplay(), "33.33%");  // 1 of 3
  EXPECT_EQ(piece(FANG, 80)->qualityDisplay(), "80%");
}

// At its best quality of 90, Blade adds 150 to attack, 60 to armor and 400 to health, and also
// raises the attack by 5 %.
TEST_F(Equipment, HalfQualityHalvesStats) {
  const Ref<EquipmentData> blade = piece(BLADE, 90 / 2);

  // The total doesn't include the 5 %: it is 75, although raising it by half of that would give
  // 76.
  EXPECT_EQ(blade->getStatTotal(PetStats::STAT_ATTACK), 150 / 2);
  EXPECT_EQ(blade->getStatTotal(PetStats::STAT_ARMOR), 60 / 2);
  EXPECT_EQ(blade->getStatTotal(PetStats::STAT_HEALTH), 400 / 2);
  EXPECT_DOUBLE_EQ(blade->bonuses().getStatPerc(PetStats::STAT_ATTACK), 0.05 / 2);
}

// At its best quality of 100, Fang adds 1 to attack.
TEST_F(Equipment, StatsAreRoundedDown) {
  // 99 of 100 gives 0.99, which becomes 0.
  EXPECT_EQ(attackOf(*piece(FANG, 100)), 1);
  EXPECT_EQ(attackOf(*piece(FANG, 99)), 0);
}

// Quality 0 of 0 must not end in a division by zero; the luck of 5 counts as 0.
TEST_F(Equipment, WithoutMaximumQualityHasNoStats) {
  EXPECT_EQ(piece(CAP, 0)->getStatTotal(PetStats::STAT_LUCK), 0);
}

// Blade alone has 150 * 67 / 90 = 111, and Ruby raises it to 131. Its 20 isn't scaled, and the
// empty second socket adds nothing.
TEST_F(Equipment, GemsAddTheirStatsRegardlessOfQuality) {
  const int attack = attackOf(*piece(BLADE, 67));

  const Ref<EquipmentData> blade = piece(BLADE, 67, {GemBook::lookup(RUBY), nullptr});

  EXPECT_EQ(attackOf(*blade), attack + 20);
  EXPECT_EQ(blade->gemBonuses().getStatGain(PetStats::STAT_ATTACK), 20);
}

// Armor counts a quarter and health a sixth: 150 + 15 + 66.7 rounds to 232. Blade's 5 % doesn't
// count.
TEST_F(Equipment, PowerCountsStrongerKindOfAttack) {
  EXPECT_EQ(piece(WAND, 99)->getPowerLevel(), 40);  // its magic, not its attack of 30
  EXPECT_EQ(piece(BLADE, 90)->getPowerLevel(), std::round(150 + 60 / 4.0 + 400 / 6.0));
}

// At its best quality of 90, Blade adds 150 to attack. Ruby adds 20.
TEST_F(Equipment, ReportsNewQualityAndGems) {
  const Ref<EquipmentData> blade = piece(BLADE, 67, {GemBook::lookup(RUBY)});
  int changes = 0;
  // Each setter has to report exactly one change, and the totals read afterwards must already be
  // recalculated.
  blade->on(event::change, nullptr, [&] { ++changes; });

  blade->setQuality(90);
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(attackOf(*blade), 150 + 20);

  blade->setGems({});
  EXPECT_EQ(changes, 2);
  EXPECT_EQ(attackOf(*blade), 150);
}

// The copy keeps the uid, but has its own quality and its own list of gems.
TEST_F(Equipment, ChangingCopyKeepsOriginal) {
  const Ref<EquipmentData> blade = piece(BLADE, 67, {GemBook::lookup(RUBY)}, 12);

  const Ref<EquipmentData> copy = blade->copy();
  copy->setQuality(90);
  copy->setGems({});

  EXPECT_EQ(copy->uid(), 12);
  EXPECT_EQ(blade->quality(), 67);
  EXPECT_THAT(blade->getGemIDs(), ElementsAre(RUBY));
}

TEST_F(Equipment, SacrificeAddsPartOfItsQuality) {
  const Ref<EquipmentData> blade = piece(BLADE, 67);

  EXPECT_EQ(blade->getUpgradeValue(*piece(FANG, 1)), std::round(67 * 0.5));
  EXPECT_EQ(blade->getUpgradeValue(*piece(BLADE, 1)), std::round(67 * (0.5 + 0.25)));
}

// Two missing subtypes are both null, but that must not count as a match: the result is 34, not
// 50.
TEST_F(Equipment, SacrificeWithoutSubtypeNeverMatchesSubtype) {
  EXPECT_EQ(piece(WAND, 67)->getUpgradeValue(*piece(WAND, 1)), std::round(67 * 0.5));
}

// Half of 1 is raised to 5, and half of 1000 is lowered to 60.
TEST_F(Equipment, SacrificeAddsLimitedQuality) {
  const Ref<EquipmentData> blade = piece(BLADE, 67);

  EXPECT_EQ(piece(FANG, 1)->getUpgradeValue(*blade), 5);
  EXPECT_EQ(piece(FANG, 1000)->getUpgradeValue(*blade), 60);
}

// The set gives 1 luck for any of its pieces, 10 more for two different ones, and 100 more for all
// three. The wand doesn't belong to it.
TEST_F(Equipment, SetBonusCountsDifferentPieces) {
  const auto luck = [](const EquipmentList& worn) {
    return EquipmentData::getEquipmentSetBonusStats(worn).getStatGain(PetStats::STAT_LUCK);
  };
  // The blades differ only in quality, so together they count as one piece of the set.
  const Ref<EquipmentData> blade = piece(BLADE, 1), otherBlade = piece(BLADE, 50),
                           fang = piece(FANG, 1), wand = piece(WAND, 1), cap = piece(CAP, 1);

  EXPECT_EQ(luck({nullptr, wand}), 0);
  EXPECT_EQ(luck({blade, otherBlade}), 1);
  EXPECT_EQ(luck({blade, nullptr, fang}), 1 + 10);
  // Cap counts here although Hats, a later set, contains it too.
  EXPECT_EQ(luck({blade, fang, wand, cap}), 1 + 10 + 100);
}

// The order in the file decides, not the id: Boots is in set 5 first and then in set 4.
TEST_F(Equipment, BelongsToLastSetThatContainsIt) {
  EXPECT_EQ(EquipmentBook::lookup(BLADE)->equipmentSetRef(), EquipmentSetBook::lookup(2));
  EXPECT_EQ(EquipmentBook::lookup(BOOTS)->equipmentSetRef(), EquipmentSetBook::lookup(4));
  EXPECT_FALSE(EquipmentBook::lookup(WAND)->equipmentSetRef());
}

// Ruby adds 3 to the attack, but 20 in weapons and rings.
TEST_F(Equipment, GemBonusDependsOnSlot) {
  // The first fitting entry wins, so a weapon gets 20, not the 9 from the second one.
  EXPECT_EQ(attackOfRubyIn(EquipmentRef::TYPE_WEAPON), 20);
  EXPECT_EQ(attackOfRubyIn(EquipmentRef::TYPE_RING), 20);
  // " helm" with its space isn't a known slot, so the usual bonus applies.
  EXPECT_EQ(attackOfRubyIn(EquipmentRef::TYPE_HELM), 3);
}

// The entry for boots has only health, and nothing of the usual attack is added to it.
TEST_F(Equipment, GemBonusForSlotReplacesUsualBonus) {
  const PetBonusStats& inBoots =
      GemBook::lookup(RUBY)->getStatsForEquipType(EquipmentRef::TYPE_BOOTS);

  EXPECT_EQ(inBoots.getStatGain(PetStats::STAT_HEALTH), 5);
  EXPECT_EQ(inBoots.getStatGain(PetStats::STAT_ATTACK), 0);  // instead of 3
}

// No entry fits -1, so the gem falls back to its own stats.
TEST_F(Equipment, GemOutsideEquipmentHasUsualBonus) {
  constexpr int noEquipment = -1;

  EXPECT_EQ(attackOfRubyIn(noEquipment), 3);
}

// An entry for unknown slots counts for weapons.
TEST_F(Equipment, GemEntryWithoutSlotsIsForWeapons) {
  const PetBonusStats& stats =
      GemBook::lookup(PEBBLE)->getStatsForEquipType(EquipmentRef::TYPE_WEAPON);

  EXPECT_EQ(stats.getStatGain(PetStats::STAT_LUCK), 1);
}

// Each channel is averaged: 255 / 2 gives 127, or 7F, for red and blue. The mask removes bits
// above the 24 of the color before comparing. With no color or more than two, the result is white.
TEST_F(Equipment, GemMixesTwoColors) {
  constexpr Color white = 0xFFFFFF;

  EXPECT_EQ(GemBook::lookup(RUBY)->getItemColor(), 0xFF0000u);
  EXPECT_EQ(GemBook::lookup(VIOLET)->getItemColor() & 0xFFFFFF, 0x7F007Fu);
  EXPECT_EQ(GemBook::lookup(RAINBOW)->getItemColor(), white);
  EXPECT_EQ(GemBook::lookup(PEBBLE)->getItemColor(), white);
}

TEST_F(Equipment, HasColorOfItsSubtype) {
  EXPECT_EQ(EquipmentBook::lookup(BLADE)->getItemColor(), 0x102030u);
}

// Sockets keep the order of the attribute, and subtypes are found in any case. An index outside
// the list gives null, so callers needn't check the range.
TEST_F(Equipment, SocketsAcceptGemsOfSubtype) {
  const Record<EquipmentRef> blade = EquipmentBook::lookup(BLADE);

  EXPECT_EQ(blade->getSubtypeSlot(0), GemBook::getSubtype("RED"));
  EXPECT_EQ(blade->getSubtypeSlot(1), GemBook::getSubtype("blue"));
  EXPECT_FALSE(blade->getSubtypeSlot(2));
  EXPECT_FALSE(blade->getSubtypeSlot(-1));
}

TEST_F(Equipment, SocketWithUnknownSubtypeIsLeftOut) {
  EXPECT_EQ(EquipmentBook::lookup(FANG)->slots().size(), 1u);  // "red, blue" contains a space
}

// Builds pieces in the form in which the server sends them. The gem id 0 stands for an empty
// socket.
class ServerEquipment : public Equipment {
 protected:
  static constexpr int UID = 12, QUALITY = 45, NO_GEM = 0;

  // The list of gems is written even if it is empty, because the field has to be present.
  static ServerObject serverPiece(int id, const std::vector<int>& gems = {}) {
    return ServerObject()
        .setInteger(EsConstants::EQUIPMENT_ID, id)
        .setInteger(EsConstants::EQUIPMENT_UID, UID)
        .setInteger(EsConstants::EQUIPMENT_QUALITY, QUALITY)
        .setIntegers(EsConstants::EQUIPMENT_GEMS, gems);
  }
};

// The empty socket keeps its place, so Pebble stays at 1 instead of moving to 0.
TEST_F(ServerEquipment, IsReadWithItsGems) {
  const Ref<EquipmentData> blade =
      EquipmentData::fromEsObject(serverPiece(BLADE, {NO_GEM, PEBBLE}));

  ASSERT_TRUE(blade);
  EXPECT_EQ(blade->uid(), UID);
  EXPECT_EQ(blade->quality(), QUALITY);
  EXPECT_FALSE(blade->getGem(0));
  EXPECT_EQ(blade->getGem(1), GemBook::lookup(PEBBLE));
  EXPECT_FALSE(blade->getGem(2));
}

// An id that isn't in the book gives null, not an exception, so callers have to check the result.
TEST_F(ServerEquipment, IsNullIfUnknown) {
  EXPECT_FALSE(EquipmentData::fromEsObject(serverPiece(99)));
}

// A missing field throws instead of being read as a piece without gems.
TEST_F(ServerEquipment, MustBeComplete) {
  ServerObject object = serverPiece(BLADE);
  object.remove(EsConstants::EQUIPMENT_GEMS);

  EXPECT_ANY_THROW(EquipmentData::fromEsObject(object));
}

// Null entries in the list are skipped, and a uid that isn't there gives null.
TEST_F(ServerEquipment, IsFoundInListByUid) {
  const Ref<EquipmentData> blade = piece(BLADE, 1, {}, UID);
  constexpr int unknown = 99;

  EXPECT_EQ(EquipmentData::getEquipmentFromList({nullptr, blade}, UID), blade);
  EXPECT_FALSE(EquipmentData::getEquipmentFromList({nullptr, blade}, unknown));
}

}  // namespace
