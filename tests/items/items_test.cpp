/*
 * Checks how the books of item records, the texts for amounts, loot tables, grab bags, item lists
 * from the server and the inventory behave, using tiny XML books written inline. The fixture Items
 * loads the common books in its constructor, and derived fixtures or tests then load a book whose
 * entries are resolved against them, so the common ones have to come first. The books are shared
 * state behind static lookups, and loading a book again replaces its records. Items in server
 * format are built as ServerObject values and read back through ItemData or Inventory.
 */
#include <gmock/gmock.h>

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
#include "tests/Load.h"

using testing::ElementsAre;
using testing::Pair;

namespace {

constexpr int CURRENCY = ItemRef::ITEM_TYPE_CURRENCY, CONSUMABLE = ItemRef::ITEM_TYPE_CONSUMABLE,
              EQUIPMENT = ItemRef::ITEM_TYPE_EQUIPMENT;
constexpr int UNKNOWN = 99;  // id of an item that doesn't exist

// Id 1 exists as currency, equipment, consumable and service, so an id means nothing without its
// type. Names overlap as well: currency 1 and consumable 3 are both called "Gold".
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

  // Takes the type before the id, whereas ItemBook::lookup takes the id first. Both are plain
  // integers, so mixing them up would still compile.
  static Ref<ItemData> item(int type, int id, int qty) {
    return make<ItemData>(ItemBook::lookup(id, type), qty);
  }
  // Returns an item in the format of the server.
  static ServerObject serverItem(int type, int id, int qty) {
    // The setters can be chained, so a test can append further fields to the result, as
    // IncludeDataOfEquipment does.
    return ServerObject()
        .setInteger(EsConstants::ITEM_ID, id)
        .setInteger(EsConstants::ITEM_TYPE, type)
        .setInteger(EsConstants::ITEM_QTY, qty);
  }
  // Reduces a list to names and quantities in list order, so that one ElementsAre checks content,
  // order and length together.
  static std::vector<std::pair<std::string, int>> quantities(const ItemList& items) {
    std::vector<std::pair<std::string, int>> all;
    for (const Ref<ItemData>& item : items) all.emplace_back(item->itemRef()->name(), item->qty());
    return all;
  }
};

class Amounts : public Items {
 protected:
  static std::string sayCurrency(const std::string& name, int qty) {
    // Replaces the currencies of the base fixture by a single one, so that id 1 has the given
    // name. The joined text is a temporary that lasts until load returns.
    load<CurrencyBook>(
        "CurrencyBook.xml",
        ("<x><currencies><currency id='1' name='" + name + "'/></currencies></x>").c_str());
    return sayAmount(*CurrencyBook::lookup(1), qty);
  }
};

// Names of currencies count as plurals, so a quantity of 1 needs a singular: "Diamonds" loses its
// s, but "Moonglass" must keep its own.
TEST_F(Amounts, OfCurrencyUseItsNameAsPlural) {
  EXPECT_EQ(sayCurrency("Gold", 1), "1 Gold");
  EXPECT_EQ(sayCurrency("Gold", 1500), "1,500 Gold");
  EXPECT_EQ(sayCurrency("Diamonds", 1), "1 Diamond");
  EXPECT_EQ(sayCurrency("Moonglass", 1), "1 Moonglass");
}

// The two overloads leave out the number at different quantities: a currency does so at 0, a plain
// name already at 1. Compare "1 Gold" above with "Ruby" here.
TEST_F(Amounts, WithoutQuantityAreOnlyNames) {
  EXPECT_EQ(sayCurrency("Diamonds", 0), "Diamonds");
  EXPECT_EQ(sayAmount("Ruby", 1), "Ruby");
}

// The plural can't be formed by looking at the last word alone: "Box of Claws" changes the word
// before "of", while "Queen of the Night Sky Badge" changes its end. "Pâté" ends in a character of
// several bytes in UTF-8, which must stay whole.
TEST_F(Amounts, FormPluralsOfItems) {
  EXPECT_EQ(sayAmount("Cake", 3), "3 Cakes");
  EXPECT_EQ(sayAmount("Pâté", 3), "3 Pâtés");
  EXPECT_EQ(sayAmount("Ruby", 3), "3 Rubies");
  EXPECT_EQ(sayAmount("Key", 3), "3 Keys");
  EXPECT_EQ(sayAmount("Box of Claws", 3), "3 Boxes of Claws");
  EXPECT_EQ(sayAmount("Queen of the Night Sky Badge", 3), "3 Queen of the Night Sky Badges");
}

TEST_F(Amounts, KeepNamesThatAreAlreadyPluralsOrNumbered) {
  EXPECT_EQ(sayAmount("Boots", 3), "3 Boots");
  EXPECT_EQ(sayAmount("Seed II", 3), "3 Seed II");
}

TEST_F(Amounts, KeepNamesInOtherLanguages) {
  AppInfo::readSettings("<x><petWordPlural>Haustiere</petWordPlural></x>");

  EXPECT_EQ(sayAmount("Truhe", 5), "5 Truhe");

  // The settings outlive this test, so they are read again without the word. A failed EXPECT_EQ
  // doesn't end a test, so this line is reached in that case too.
  AppInfo::readSettings("<x/>");
}

TEST_F(Items, AreFoundByTypeAndId) {
  constexpr int noType = 0;

  EXPECT_EQ(ItemBook::lookup(1, CURRENCY), CurrencyBook::lookup(1));
  EXPECT_EQ(ItemBook::lookup(1, EQUIPMENT), EquipmentBook::lookup(1));
  // An unknown id and an unknown type both give an empty record instead of an exception.
  EXPECT_FALSE(ItemBook::lookup(UNKNOWN, CURRENCY));
  EXPECT_FALSE(ItemBook::lookup(1, noType));
}

TEST_F(Items, DoNotIncludeServices) {
  // Without this check, the test would also pass if the service had not been loaded at all.
  ASSERT_TRUE(ServiceBook::lookup(1));

  EXPECT_FALSE(ItemBook::lookup(1, ItemRef::ITEM_TYPE_SERVICE));
}

TEST_F(Items, ListByTypeLeavesOutConsumables) {
  EXPECT_EQ(ItemBook::getItems(CURRENCY).size(), 2u);
  // Two consumables are loaded, yet the list by type is empty. The complete list in the next test
  // does contain them.
  EXPECT_TRUE(ItemBook::getItems(CONSUMABLE).empty());
}

TEST_F(Items, CompleteListIsAlwaysUpToDate) {
  // Holds its own vector, so its size still tells the old state after the book has been replaced.
  const std::vector<Record<ItemRef>> all = ItemBook::getAllItems();
  EXPECT_EQ(std::ranges::count(all, CONSUMABLE, &ItemRef::itemType), 2);

  load<ConsumableBook>("ConsumableBook.xml", "<x/>");

  EXPECT_EQ(ItemBook::getAllItems().size(), all.size() - 2);
}

// The whole key has to match apart from its case, so "pets" finds nothing. A key may differ from
// the name of its constant, as "boost" shows. The result for an unknown key is 0.
TEST_F(Items, TypesAreFoundByKeyInAnyCase) {
  constexpr int unknown = 0;

  EXPECT_EQ(ItemRef::getItemType("PET"), ItemRef::ITEM_TYPE_PET);
  EXPECT_EQ(ItemRef::getItemType("boost"), ItemRef::ITEM_TYPE_ELEMENTAL_BOOST);
  EXPECT_EQ(ItemRef::getItemType("pets"), unknown);
  EXPECT_EQ(ItemRef::getItemType(""), unknown);
}

TEST_F(Items, TypesHaveNamesForPlayers) {
  EXPECT_EQ(ItemRef::getItemName(ItemRef::ITEM_TYPE_GEM), "Stone");
  EXPECT_EQ(ItemRef::getItemNamePlural(EQUIPMENT), "Equipment");
  // Types without a name give an empty text. The type is added to the message because one line
  // checks five of them.
  for (int type : {0, 15, 16, 17, 18}) EXPECT_EQ(ItemRef::getItemName(type), "") << type;
}

class LootTables : public Items {
 protected:
  LootTables() {
    // Table "a" keeps three of its six entries: currency 8 doesn't exist, a service isn't an item,
    // and one entry has no type. The types are written in different cases, which makes no
    // difference. The link "a" is used twice.
    load<LootBook>("LootBook.xml", R"(<x>
      <table link="a"><loot>
        <item id="1" type="Currency"/><item id="1" type="equipment" qty="5" skin="3"/>
        <item id="8" type="currency"/><item id="1" type="service"/><item id="1"/>
        <item id="1" type="consumable" qty="4" skin="2"/></loot></table>
      <table link="b"/>
      <table link="a"/></x>)");
  }
};

TEST_F(LootTables, SkipUnknownItems) {
  const Record<LootRef> table = LootBook::getLootByName("a");

  ASSERT_TRUE(table);
  // Blade has a quantity of 1 although its entry says 5, because equipment becomes a single
  // sample. Cake keeps its 4, and a missing qty means 1.
  EXPECT_THAT(quantities(table->loot()),
              ElementsAre(Pair("Gold", 1), Pair("Blade", 1), Pair("Cake", 4)));
  EXPECT_EQ(table->loot()[2]->skin(), 2);
}

TEST_F(LootTables, ContainSampleOfEquipment) {
  const Ref<ItemData> item = LootBook::getLootByName("a")->loot()[1];
  const auto* blade = dynamic_cast<EquipmentData*>(item.get());

  ASSERT_TRUE(blade);
  // 99 * 0.8 is 79.2, which the conversion cuts to 79.
  EXPECT_EQ(blade->quality(), int(99 * 0.8));
  // The entry asks for skin 3, but a sample of equipment ignores it, unlike the consumable in the
  // same table.
  EXPECT_EQ(blade->skin(), 0);
}

TEST_F(LootTables, AreFoundByNameOfFirst) {
  const Record<LootRef> a = LootBook::getLootByName("a"), b = LootBook::getLootByName("b");

  EXPECT_EQ(a->id(), 0);
  EXPECT_FALSE(LootBook::getLootByName("A"));
  // The text is split at commas without trimming. Of its five parts, "c" and " a" find no table
  // and are left out, while the repeated "a" is kept twice.
  EXPECT_THAT(LootBook::parseString("b,c, a,a,a"), ElementsAre(b, a, a));  // " a" is unknown
}

// Consumable 3 isn't in the table. It matches only because the comparison goes by name and
// currency 1 has the same one.
TEST_F(LootTables, TreatItemsWithSameNameAsEqual) {
  const ItemList loot = LootBook::getLootByName("a")->loot();

  EXPECT_TRUE(LootRef::isItemInVector(*ConsumableBook::lookup(3), loot));  // also called "Gold"
  EXPECT_FALSE(LootRef::isItemInVector(*CurrencyBook::lookup(2), loot));
}

TEST_F(LootTables, MayBeMissing) {
  XMLBook::clear();

  // The constructor has already loaded table "a". After this call without any XML, nothing of it
  // may be left, and the missing book must not cause an exception.
  LootBook::init();

  EXPECT_FALSE(LootBook::getLootByName("a"));
}

class GrabBags : public Items {
 protected:
  // Reads a bag with these items.
  static std::vector<ItemLoot> readBag(const std::string& items) {
    load<GrabBagBook>(
        "GrabBagBook.xml",
        ("<x><grabbag id='1' name='Bag'><items>" + items + "</items></grabbag></x>").c_str());
    // Returned by value, so the result stays usable when a later call replaces the book.
    return GrabBagBook::lookup(1)->items();
  }
};

TEST_F(GrabBags, IgnoreWeightOfUnknownItems) {
  const std::vector<ItemLoot> contents = readBag(R"(<item type="currency" id="1" perc="5"/>
      <item type="currency" id="99" perc="50"/>)");

  // The unknown currency is dropped together with its weight of 50, so the total is 5 and not 55.
  EXPECT_EQ(ItemLoot::getListPercTotal(contents), 5);
}

TEST_F(GrabBags, KnowRarityOfTheirItems) {
  constexpr const char* gems = "<item type='currency' id='2'/>";

  // Currency 2 names its rarity by the link "rare", and the item reports the id behind that link.
  // at() throws if the item was skipped, which fails the test.
  EXPECT_EQ(readBag(gems).at(0).rarity(), RarityBook::lookup("rare")->id());
}

TEST_F(GrabBags, CanChangeHowShopShowsItem) {
  // Copies the item, because the vector returned by readBag is gone after this statement.
  const ItemLoot item = readBag(R"(<item id="2" type="currency" showInShop="no" topPrize="TRUE"
      offset="3,-4.5" scale="2"/>)")
                            .at(0);

  EXPECT_FALSE(item.showInShop);
  EXPECT_TRUE(item.topPrize);
  // The outer parentheses keep the macro from taking the comma inside the braces as the end of an
  // argument.
  EXPECT_EQ(item.offsetPoint, (Point{3, -4.5}));
  EXPECT_EQ(item.scale, 2);
}

TEST_F(GrabBags, ShowItemsInUsualSizeByDefault) {
  const ItemLoot item = readBag("<item id='1' type='currency'/>").at(0);

  EXPECT_TRUE(item.showInShop);
  EXPECT_EQ(item.scale, 1);
}

// Bags are read in the order of the file, and each looks up its contents at once.
TEST_F(GrabBags, CannotContainBagThatIsReadLater) {
  load<GrabBagBook>("GrabBagBook.xml", R"(<x>
    <grabbag id="1" name="Earlier"/>
    <grabbag id="2" name="Large"><items>
      <item type="grabbag" id="1"/>
      <item type="grabbag" id="3"/></items></grabbag>
    <grabbag id="3" name="Later"/></x>)");

  const std::vector<ItemLoot>& contents = GrabBagBook::lookup(2)->items();

  // Must be an ASSERT, because the next line would read past the end of an empty list. Bag 3 is
  // the one that is left out.
  ASSERT_EQ(contents.size(), 1u);
  EXPECT_EQ(contents[0].itemID(), 1);
}

class ServerItems : public Items {
 protected:
  static ItemList read(const std::vector<ServerObject>& items) {
    // The result can be dereferenced without a check, because the list is set here even if it has
    // no entries.
    return *ItemData::listFromEsObject(ServerObject().setObjects(EsConstants::ITEM_LIST, items));
  }
};

TEST_F(ServerItems, AreSkippedIfEmptyOrUnknown) {
  const ItemList items = read({serverItem(CURRENCY, 1, 50), ServerObject(),
                               serverItem(CURRENCY, UNKNOWN, 1), serverItem(CONSUMABLE, 1, 2)});

  EXPECT_THAT(quantities(items), ElementsAre(Pair("Gold", 50), Pair("Cake", 2)));
  EXPECT_TRUE(ItemData::containsItemType(items, CONSUMABLE));
  EXPECT_FALSE(ItemData::containsItemType(items, ItemRef::ITEM_TYPE_GEM));
}

TEST_F(ServerItems, IncludeDataOfEquipment) {
  const ItemList items = read({serverItem(EQUIPMENT, 1, 1)
                                   .setInteger(EsConstants::EQUIPMENT_ID, 1)
                                   .setInteger(EsConstants::EQUIPMENT_UID, 8)
                                   .setInteger(EsConstants::EQUIPMENT_QUALITY, 3)
                                   .setIntegers(EsConstants::EQUIPMENT_GEMS, {})});

  // at() throws if the piece was skipped, and the cast gives null if it was read as a plain item.
  const auto* blade = dynamic_cast<EquipmentData*>(items.at(0).get());

  ASSERT_TRUE(blade);
  EXPECT_EQ(blade->uid(), 8);
  EXPECT_EQ(blade->quality(), 3);
}

TEST_F(ServerItems, DifferBetweenEmptyAndMissingList) {
  // An empty list is still written under its key and is read as a list without items. Only an
  // object that lacks the key gives no list.
  ServerObject emptyList;
  ItemData::listToEsObject(emptyList, {});

  EXPECT_TRUE(ItemData::listFromEsObject(emptyList)->empty());
  EXPECT_FALSE(ItemData::listFromEsObject({}));
}

TEST_F(ServerItems, CanBeWrittenAgain) {
  ServerObject object;

  ItemData::listToEsObject(object, {item(CURRENCY, 1, 50)});

  EXPECT_THAT(quantities(*ItemData::listFromEsObject(object)), ElementsAre(Pair("Gold", 50)));
}

TEST_F(ServerItems, MustHaveTypeAndQuantity) {
  // An object without any field is skipped in a list, but one that has an id and lacks the rest is
  // an error.
  EXPECT_ANY_THROW(ItemData::fromEsObject(ServerObject().setInteger(EsConstants::ITEM_ID, 1)));
}

TEST_F(Items, CondensingAddsEqualItemsToFirstStack) {
  const Ref<ItemData> gold = item(CURRENCY, 1, 10), cake = item(CONSUMABLE, 1, 1);
  int changes = 0;
  gold->on(event::change, nullptr, [&] { ++changes; });

  // The second stack of gold is merged into the first object itself, which grows from 10 to 15.
  // Whoever holds that object sees the new quantity and gets one change event.
  const ItemList condensed = ItemData::condenseItems({gold, cake, item(CURRENCY, 1, 5)});

  EXPECT_THAT(condensed, ElementsAre(gold, cake));
  EXPECT_EQ(gold->qty(), 10 + 5);
  EXPECT_EQ(changes, 1);
}

// The server lists no cakes, two consumables called "Gold", and an unknown item.
class InventoryOfPlayer : public Items {
 protected:
  static constexpr int CAKE = 1, GOLD_CAKE = 3;

  // Members are initialized after the constructor of Items has run, so the books are loaded when
  // the ids are looked up.
  Inventory inventory = Inventory::fromEsObject(ServerObject().setObjects(
      EsConstants::CHARACTER_INVENTORY_ITEMS,
      {serverItem(CONSUMABLE, CAKE, 0), serverItem(CONSUMABLE, UNKNOWN, 1),
       serverItem(CONSUMABLE, GOLD_CAKE, 2)}));
};

TEST_F(InventoryOfPlayer, SkipsUnknownItems) {
  // A stack of 0 stays in the inventory. Only the id that no book knows is dropped.
  EXPECT_THAT(quantities(inventory.items()), ElementsAre(Pair("Cake", 0), Pair("Gold", 2)));
}

TEST_F(InventoryOfPlayer, IgnoresEmptyStacksWhenSearchedByType) {
  EXPECT_EQ(inventory.getItem(CAKE, CONSUMABLE)->qty(), 0);

  EXPECT_EQ(inventory.getFirstItemByType(CONSUMABLE)->itemID(), GOLD_CAKE);
  EXPECT_EQ(inventory.getItemsByType(CONSUMABLE).size(), 1u);
  EXPECT_FALSE(inventory.getFirstItemByType(ItemRef::ITEM_TYPE_GEM));
}

TEST_F(InventoryOfPlayer, KeepsOneStackPerItem) {
  // A stack of 0 counts as present, so inserting the item again is refused: the result is empty
  // and the quantity stays as it was.
  EXPECT_FALSE(inventory.insertItem(ItemBook::lookup(CAKE, CONSUMABLE), 7));
  EXPECT_EQ(inventory.getItem(CAKE, CONSUMABLE)->qty(), 0);

  const Ref<ItemData> stack = inventory.insertItem(ItemBook::lookup(2, CURRENCY), 7);
  EXPECT_EQ(stack->qty(), 7);
  EXPECT_EQ(inventory.getItem(2, CURRENCY), stack);
}

// A missing inventory is an error here, whereas ItemData::listFromEsObject just returns no list.
TEST_F(InventoryOfPlayer, IsRequiredAtLogin) { EXPECT_ANY_THROW(Inventory::fromEsObject({})); }

}  // namespace
