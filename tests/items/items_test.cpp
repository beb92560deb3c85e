#include <gmock/gmock.h>

#include "../Load.h"
#include "es/EsConstants.h"
#include "model/app/AppInfo.h"
#include "model/equipment/EquipmentData.h"
#include "model/item/Amounts.h"
#include "model/item/ConsumableBook.h"
#include "model/item/CurrencyBook.h"
#include "model/item/GrabBagBook.h"
#include "model/item/Inventory.h"
#include "model/item/ItemBook.h"
#include "model/item/LootBook.h"
#include "model/item/ServiceBook.h"
#include "model/item/TimedModifierBook.h"
#include "model/rarity/RarityBook.h"
#include "runtime/display/Events.h"

using testing::ElementsAre;
using testing::Pair;

namespace {

class Items : public testing::Test {
 protected:
  Items() {
    load<RarityBook>("RarityBook.xml", "<x><raritys><rarity/><rarity link='rare'/></raritys></x>");
    load<GemBook>("GemBook.xml", "<x/>");
    load<EquipmentBook>("EquipmentBook.xml", R"(<x><items>
      <item id="1" name="Blade" maxQuality="99"/></items></x>)");
    load<CurrencyBook>("CurrencyBook.xml", R"(<x><currencies><currency id="1" name="Gold"/>
      <currency id="2" name="Gems" rarity="rare"/></currencies></x>)");
    load<ConsumableBook>("ConsumableBook.xml", R"(<x><consumables>
      <consumable id="1" name="Cake"/><consumable id="3" name="Gold"/></consumables></x>)");
    load<ServiceBook>("ServiceBook.xml", "<x><services><service id='1' name='s'/></services></x>");
  }

  static Ref<ItemData> item(int type, int id, int qty) {
    return make<ItemData>(ItemBook::lookup(id, type), qty);
  }
  static ServerObject reply(int type, int id, int qty) {
    return ServerObject()
        .setInteger(EsConstants::ITEM_ID, id)
        .setInteger(EsConstants::ITEM_TYPE, type)
        .setInteger(EsConstants::ITEM_QTY, qty);
  }
  static std::vector<std::pair<std::string, int>> quantities(const ItemList& items) {
    std::vector<std::pair<std::string, int>> all;
    for (const Ref<ItemData>& item : items) all.emplace_back(item->itemRef()->name(), item->qty());
    return all;
  }
};

TEST_F(Items, AmountsUseCorrectPlurals) {
  load<CurrencyBook>("CurrencyBook.xml", R"(<x><currencies><currency id="1" name="Gold"/>
      <currency id="2" name="Diamonds"/><currency id="3" name="Moonglass"/></currencies></x>)");
  load<ConsumableBook>("ConsumableBook.xml", R"(<x><consumables><consumable id="1" name="Cake"/>
      <consumable id="2" name="Ruby"/><consumable id="3" name="Key"/>
      <consumable id="4" name="Box of Claws"/><consumable id="5" name="Boots"/>
      <consumable id="6" name="Seed II"/><consumable id="7" name="Pâté"/>
      <consumable id="8" name="Queen of the Night Sky Badge"/></consumables></x>)");
  const auto said = [](int type, int id, int qty) {
    return sayAmount(*ItemBook::lookup(id, type), qty);
  };
  for (const auto& [id, qty, text] :
       std::initializer_list<std::tuple<int, int, const char*>>{{1, 1, "1 Gold"},
                                                                {1, 1500, "1,500 Gold"},
                                                                {2, 1, "1 Diamond"},
                                                                {2, 0, "Diamonds"},
                                                                {3, 1, "1 Moonglass"}})
    EXPECT_EQ(said(ItemRef::ITEM_TYPE_CURRENCY, id, qty), text);
  const char* several[] = {"3 Cakes", "3 Rubies",  "3 Keys",  "3 Boxes of Claws",
                           "3 Boots", "3 Seed II", "3 Pâtés", "3 Queen of the Night Sky Badges"};
  for (int id = 1; id <= 8; ++id)
    EXPECT_EQ(said(ItemRef::ITEM_TYPE_CONSUMABLE, id, 3), several[id - 1]);
  EXPECT_EQ(said(ItemRef::ITEM_TYPE_CONSUMABLE, 2, 1), "Ruby");
  AppInfo::readSettings("<x><petWordPlural>Haustiere</petWordPlural></x>");
  EXPECT_EQ(sayAmount("Truhe", 5), "5 Truhe");
  AppInfo::readSettings("<x/>");
}

TEST_F(Items, AreFoundByTypeAndId) {
  EXPECT_EQ(ItemBook::lookup(1, ItemRef::ITEM_TYPE_CURRENCY), CurrencyBook::lookup(1));
  EXPECT_EQ(ItemBook::lookup(1, ItemRef::ITEM_TYPE_EQUIPMENT), EquipmentBook::lookup(1));
  ASSERT_TRUE(ServiceBook::lookup(1));
  EXPECT_FALSE(ItemBook::lookup(1, ItemRef::ITEM_TYPE_SERVICE));
  EXPECT_FALSE(ItemBook::lookup(1, 0));
  EXPECT_FALSE(ItemBook::lookup(9, ItemRef::ITEM_TYPE_CURRENCY));

  EXPECT_EQ(ItemBook::getItems(ItemRef::ITEM_TYPE_CURRENCY).size(), 2u);
  EXPECT_TRUE(ItemBook::getItems(ItemRef::ITEM_TYPE_CONSUMABLE).empty());
  const auto all = ItemBook::getAllItems();
  EXPECT_THAT(std::ranges::count(all, ItemRef::ITEM_TYPE_CONSUMABLE, &ItemRef::itemType), 2);
  load<ConsumableBook>("ConsumableBook.xml", "<x/>");
  EXPECT_EQ(ItemBook::getAllItems().size(), all.size() - 2);
}

TEST_F(Items, TypesHaveKeysAndNames) {
  EXPECT_EQ(ItemRef::getItemType("PET"), ItemRef::ITEM_TYPE_PET);
  EXPECT_EQ(ItemRef::getItemType("boost"), ItemRef::ITEM_TYPE_ELEMENTAL_BOOST);
  EXPECT_EQ(ItemRef::getItemType(""), 0);
  EXPECT_EQ(ItemRef::getItemType("pets"), 0);
  EXPECT_EQ(ItemRef::getItemName(ItemRef::ITEM_TYPE_GEM), "Stone");
  EXPECT_EQ(ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_EQUIPMENT), "Equipment");
  for (int type : {0, 15, 16, 17, 18}) EXPECT_EQ(ItemRef::getItemName(type), "") << type;
}

TEST_F(Items, LootTablesSkipUnknownItems) {
  load<LootBook>("LootBook.xml", R"(<x>
    <table link="a"><loot>
      <item id="1" type="Currency"/><item id="1" type="equipment" qty="5" skin="3"/>
      <item id="8" type="currency"/><item id="1" type="service"/><item id="1"/>
      <item id="1" type="consumable" qty="4" skin="2"/></loot></table>
    <table link="b"/>
    <table link="a"/></x>)");
  const Record<LootRef> a = LootBook::getLootByName("a");
  ASSERT_TRUE(a);
  EXPECT_EQ(a->id(), 0);
  EXPECT_THAT(quantities(a->loot()),
              ElementsAre(Pair("Gold", 1), Pair("Blade", 1), Pair("Cake", 4)));
  const auto* blade = dynamic_cast<EquipmentData*>(a->loot()[1].get());
  ASSERT_TRUE(blade);
  EXPECT_EQ(blade->quality(), 79);
  EXPECT_EQ(blade->skin(), 0);
  EXPECT_EQ(a->loot()[2]->skin(), 2);

  EXPECT_FALSE(LootBook::getLootByName("A"));
  EXPECT_THAT(LootBook::parseString("b,c, a,a,a"), ElementsAre(LootBook::getLootByName("b"), a, a));

  // Items with the same name count as equal.
  EXPECT_TRUE(LootRef::isItemInVector(*ConsumableBook::lookup(3), a->loot()));
  EXPECT_FALSE(LootRef::isItemInVector(*CurrencyBook::lookup(2), a->loot()));

  XMLBook::clear();
  LootBook::init();
  EXPECT_FALSE(LootBook::getLootByName("a"));
}

TEST_F(Items, GrabBagsListWeightedContents) {
  load<GrabBagBook>("GrabBagBook.xml", R"(<x>
    <grabbag id="2" name="Small" roll="3"><items>
      <item id="2" type="currency" qty="7" perc="2.5" showInShop="no" topPrize="TRUE" offset="3,-4.5"
        scale="2"/>
      <item id="5" type="currency" perc="50"/><item id="1" type="currency" perc="5"/></items></grabbag>
    <grabbag id="1" name="Large"><items><item id="2" type="grabbag"/><item id="3" type="grabbag"/>
      </items></grabbag>
    <grabbag id="3" name="Late"/></x>)");
  const auto& contents = GrabBagBook::lookup(2)->items();
  ASSERT_EQ(contents.size(), 2u);
  EXPECT_EQ(ItemLoot::getListPercTotal(contents), 7.5);
  EXPECT_FALSE(contents[0].showInShop);
  EXPECT_TRUE(contents[0].topPrize);
  EXPECT_EQ(contents[0].offsetPoint, (Point{3, -4.5}));
  EXPECT_EQ(contents[0].rarity(), 1);
  EXPECT_TRUE(contents[1].showInShop);
  EXPECT_EQ(contents[1].scale, 1);
  // A grab bag can only contain bags that come before it in the file.
  ASSERT_EQ(GrabBagBook::lookup(1)->items().size(), 1u);
  EXPECT_EQ(GrabBagBook::lookup(1)->items()[0].itemID(), 2);
}

TEST_F(Items, AreReadFromServerObjects) {
  EXPECT_FALSE(ItemData::listFromEsObject({}));
  ServerObject object;
  ItemData::listToEsObject(object, {});
  EXPECT_TRUE(ItemData::listFromEsObject(object)->empty());

  object.setObjects(EsConstants::ITEM_LIST, {reply(3, 1, 50),
                                             {},
                                             reply(3, 99, 1),
                                             reply(5, 1, 2),
                                             reply(11, 1, 1)
                                                 .setInteger(EsConstants::EQUIPMENT_ID, 1)
                                                 .setInteger(EsConstants::EQUIPMENT_UID, 8)
                                                 .setInteger(EsConstants::EQUIPMENT_QUALITY, 3)
                                                 .setIntegers(EsConstants::EQUIPMENT_GEMS, {})});
  const ItemList items = *ItemData::listFromEsObject(object);
  EXPECT_THAT(quantities(items), ElementsAre(Pair("Gold", 50), Pair("Cake", 2), Pair("Blade", 1)));
  ASSERT_TRUE(dynamic_cast<EquipmentData*>(items[2].get()));
  EXPECT_EQ(static_cast<EquipmentData*>(items[2].get())->uid(), 8);
  EXPECT_TRUE(ItemData::containsItemType(items, ItemRef::ITEM_TYPE_CONSUMABLE));
  EXPECT_FALSE(ItemData::containsItemType(items, ItemRef::ITEM_TYPE_GEM));

  ServerObject back;
  ItemData::listToEsObject(back, {items[0]});
  EXPECT_EQ(back.getObjects(EsConstants::ITEM_LIST)[0].getInteger(EsConstants::ITEM_QTY), 50);

  ServerObject incomplete;
  incomplete.setInteger(EsConstants::ITEM_ID, 1);
  EXPECT_ANY_THROW(ItemData::fromEsObject(incomplete));
}

TEST_F(Items, CondensingMergesStacksIntoFirst) {
  const Ref<ItemData> gold = item(3, 1, 10), cake = item(5, 1, 1);
  int changes = 0;
  gold->on(event::change, nullptr, [&] { ++changes; });
  const ItemList condensed = ItemData::condenseItems({gold, cake, item(3, 1, 5)});
  EXPECT_THAT(condensed, ElementsAre(gold, cake));
  EXPECT_EQ(gold->qty(), 15);
  EXPECT_EQ(changes, 1);
}

TEST_F(Items, InventoryKeepsOneStackPerItem) {
  ServerObject object;
  object.setObjects(EsConstants::CHARACTER_INVENTORY_ITEMS,
                    {reply(5, 1, 0), reply(5, 99, 1), reply(5, 3, 2)});
  Inventory inventory = Inventory::fromEsObject(object);
  EXPECT_EQ(inventory.items().size(), 2u);
  EXPECT_EQ(inventory.getItem(1, 5)->qty(), 0);
  EXPECT_EQ(inventory.getFirstItemByType(5)->itemID(), 3);
  EXPECT_EQ(inventory.getItemsByType(5).size(), 1u);
  EXPECT_FALSE(inventory.insertItem(ItemBook::lookup(1, 5), 7));
  EXPECT_EQ(inventory.getItem(1, 5)->qty(), 0);
  EXPECT_EQ(inventory.insertItem(ItemBook::lookup(2, 3), 7)->qty(), 7);
  EXPECT_EQ(inventory.getItem(2, 3)->qty(), 7);
  EXPECT_FALSE(inventory.getFirstItemByType(ItemRef::ITEM_TYPE_GEM));
  EXPECT_ANY_THROW(Inventory::fromEsObject({}));
}

}  // namespace
