#include <gmock/gmock.h>
#include <sstream>

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/EquipmentDALC.h"
#include "es/EsConstants.h"
#include "localserver/Server.h"
#include "localserver/Wire.h"
#include "model/error/ErrorCode.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ItemReplies.h"
#include "model/item/MaterialBook.h"
#include "model/item/ShardBook.h"
#include "model/pet/PetUpgrades.h"
#include "model/utility/SaveState.h"
#include "tests/PlayTest.h"
#include "ui/character/CharacterInventoryWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/equipment/EquipmentSelectWindow.h"
#include "ui/equipment/EquipmentUpgradeWindow.h"
#include "ui/gem/GemWindow.h"
#include "ui/item/ItemListWindow.h"
#include "ui/item/ItemLootWindow.h"
#include "ui/item/SortDropdown.h"
#include "ui/shop/sharddust/ShardDustWindow.h"
#include "ui/utility/Layout.h"

namespace {

using testing::ElementsAre;

// IDs of the veteran's equipment and pets.
constexpr int SPARE_SWORD = 127, WORN_CHARM = 107, WEARER = 37, BARE_PET = 1;

struct ItemWindows : PlayTest {
  ItemWindows() { game.login("veteran"); }
  void TearDown() override { game.check(); }

  static Ref<EquipmentData> piece(int uid) { return player().getEquipment(uid); }
  static void inspect(int uid) { DialogManager::showItemData(piece(uid), {.allowUse = true}); }
  static int held(const Record<ItemRef>& item) { return player().getItemQty(item); }
  static void goBack() { dynamic_cast<GameDisplay&>(*DialogManager::getLastDialog()).doBack(); }
  void logInAgain() {
    game.restart();
    game.login("veteran");
  }
  void search(const std::string& text) {
    game.click("searchTxt");
    game.type(text);
  }
  void choose(int pet, int slot, EquipmentSelectWindow::Subtypes subtypes = {}) {
    const auto window = make<RevampedEquipmentSelectWindow>(
        make<EquipmentSelectWindow>(slot, subtypes, player().getPet(pet)));
    for (Name type : {event::select, event::clear})
      window->on(type, nullptr, [this, type] { heard.emplace_back(type.text()); });
    DialogManager::showDialog(window);
  }
  // Sends a request, and returns the server's error code or 0 if it succeeds.
  int refusalOf(const Request& request) {
    int code = -1;
    ask(request, nullptr, [&] { code = 0; },
        {.showError = false, .failed = [&](DALCEvent& reply) { code = reply.error(); }});
    game.wait(500);
    return code;
  }

  std::vector<std::string> heard;
};

TEST_F(ItemWindows, DetailsDependOnCaller) {
  inspect(WORN_CHARM);
  game.expect("qualityTxt", "Quality: 96%");
  game.expect("equippedTxt", player().getPet(WEARER)->name());
  game.expect("bonusesBtn");
  DialogManager::clearDialogs();

  inspect(101);  // already at full quality
  game.expectGreyed("upgradeBtn");
  DialogManager::clearDialogs();

  DialogManager::showItemData(piece(SPARE_SWORD));
  game.expect("socket2");
  EXPECT_FALSE(game.has("upgradeBtn") || game.has("bonusesBtn") || game.has("\"Quality\""));
  DialogManager::clearDialogs();

  DialogManager::showItem(EquipmentBook::lookup(3));
  game.expect("qualityTxt", "Quality: 80%");
  game.expectGreyed("socket0");
  game.click("\"Claim\"");
  game.gone("RevampedEquipmentWindow");
}

TEST_F(ItemWindows, ChooserListsAvailablePieces) {
  choose(BARE_PET, EquipmentRef::TYPE_WEAPON, {{EquipmentBook::getSubtype("staff")}});
  game.expect("powerLvlTxt", "--");
  game.expectGreyed("equipBtn");
  EXPECT_FALSE(game.has("ItemTile#5"));  // staffs that other pets wear are not listed
  search("TIDE");
  game.click("ItemTile");
  game.expect("titleTxt", "Weapon: Tidebell Staff");
  game.click("equipBtn");
  game.click("yesBtn");
  game.gone("RevampedEquipmentSelectWindow");
  EXPECT_THAT(heard, ElementsAre("select"));
}

TEST_F(ItemWindows, RemovingPieceNeedsFullPrice) {
  choose(WEARER, EquipmentRef::TYPE_NECK);
  game.click("ItemTile#1");
  game.click("replaceBtn\"Replace\"");
  goBack();  // closes the dialog without opening another
  game.gone("RevampedDialogWindow");
  play({"click replaceBtn", "click RevampedDialogWindow/closeBtn", "gone RevampedDialogWindow"});
  player().setGold(2999);
  game.click("replaceBtn");
  game.click("noBtn\"Remove\"");
  game.click("yesBtn");
  EXPECT_TRUE(heard.empty());
  goBack();
  player().setGold(3000);
  game.click("replaceBtn\"Remove\"");
  game.click("yesBtn");
  EXPECT_THAT(heard, ElementsAre("clear"));
}

TEST_F(ItemWindows, UpgradeStopsAtBestQualityAndCostsFullPrice) {
  const int gold = player().gold(), power = player().getPet(WEARER)->powerlevel();
  DialogManager::showDialog(make<RevampedEquipmentUpgradeWindow>(piece(WORN_CHARM)));
  search("charm");
  game.click("ItemTile#1");  // a charm of quality 5 adds 2%
  game.expect("qualityBonusTxt", "+2%");
  game.click("ItemTile#2");  // a charm of quality 58 adds 17%
  game.expect("qualityNextTxt", "100%");
  game.expect("costTxt", "1900");
  game.click("ItemTile#3");
  game.expect("\"any better\"");
  goBack();
  game.click("ItemTileSmall#1");
  game.expect("costTxt", "1700");

  game.click("upgradeBtn");
  game.aim("yesBtn");
  Util::click(&game.find("yesBtn"));
  // Close the window before the answer arrives.
  DialogManager::getDialogByClass<RevampedEquipmentUpgradeWindow>()->remove();
  game.wait(500);
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(piece(WORN_CHARM)->quality(), 100);
    EXPECT_EQ(player().gold(), gold - 1700);
    EXPECT_TRUE(piece(156) && !piece(148));
    EXPECT_GT(player().getPet(WEARER)->powerlevel(), power);
    if (round == 0) logInAgain();
  }
}

TEST_F(ItemWindows, AddingGemCostsGoldAndStrengthensWearer) {
  const int gold = player().gold(), opals = held(GemBook::lookup(16));
  const double before = player().getPet(WEARER)->powerlevel();
  inspect(WORN_CHARM);
  game.click("socket2");
  EXPECT_FALSE(game.has("ItemTile#7"));  // only emeralds and opals fit
  search("small opal ");
  game.click("ItemTile");
  game.click("equipBtn");
  game.click("yesBtn");
  game.gone("GemSelectWindow");
  game.gone("socket2/plus");
  const double power = player().getPet(WEARER)->powerlevel();
  EXPECT_GT(power, before);
  for (int round = 0; round < 2; ++round) {
    EXPECT_THAT(piece(WORN_CHARM)->getGemIDs(), ElementsAre(15, 18, 16));
    EXPECT_EQ(player().gold(), gold - 100);
    EXPECT_EQ(held(GemBook::lookup(16)), opals - 1);
    EXPECT_EQ(player().getPet(WEARER)->powerlevel(), power);
    if (round == 0) logInAgain();
  }
}

TEST_F(ItemWindows, RewardListOpensOwnedItems) {
  DialogManager::showDialog(make<RevampedItemListWindow>(
      "Rewards", ItemList{piece(SPARE_SWORD)->copy(), player().getPet(BARE_PET)->copy()}));
  play({"click ItemListTile#1", "expect socket0/plus"});
  piece(SPARE_SWORD)->setGems({GemBook::lookup(3)});
  play({"gone socket0/plus", "click RevampedEquipmentWindow/closeBtn", "click ItemListTile#2",
        "click infoTab", "click expBtn"});
}

TEST_F(ItemWindows, NoGoldIsSpentOnSameOrRejectedGem) {
  const int gold = player().gold();
  inspect(WORN_CHARM);
  play({"click socket0", "greyed equipBtn", "click GemSelectWindow/ItemTile",
        "server refuse 151 2 23", "click equipBtn", "click yesBtn", "expect RevampedDialogWindow"});
  EXPECT_EQ(player().gold(), gold);
  EXPECT_THAT(piece(WORN_CHARM)->getGemIDs(), ElementsAre(15, 18));
}

TEST_F(ItemWindows, GrindingPaysPromisedDustOnce) {
  const auto dust = [] { return held(CurrencyBook::lookup(CurrencyRef::CURRENCY_FUSION_DUST)); };
  const int promised = dust() + player().futureShardDust();
  ASSERT_GT(promised, dust());
  DialogManager::showDialog(make<ShardDustWindow>());
  const Point button = game.aim("crunchBtn");
  game.click(button);
  game.click(button);
  game.expect("amountToGainTxt", "0");
  game.gone("ItemThumbnail");
  EXPECT_EQ(dust(), promised);
  logInAgain();
  EXPECT_EQ(dust(), promised);
  EXPECT_EQ(player().futureShardDust(), 0);
}

TEST_F(ItemWindows, ExtremeCountsInReplyDoNotOverflow) {
  using namespace EsConstants;
  const Record<ItemRef> material = MaterialBook::lookup(3);
  ASSERT_GT(held(material), 0);
  applyShardGrind(player(), localserver::toServerObject({{CHARACTER_FUSION_DUST, INT_MIN},
                                                         {FUSION_DUST_PETS_GRINDED, {WEARER}}}));
  const localserver::Json left = {
      {ITEM_ID, material->id()}, {ITEM_TYPE, material->itemType()}, {ITEM_QTY, INT_MIN}};
  PetUpgrades::applyTraining(
      player(), localserver::toServerObject(
                    {{PET_UID, 0}, {CHARACTER_GOLD, 5}, {CHARACTER_INVENTORY_ITEMS, {left}}}));
  EXPECT_LE(held(material), 0);
}

TEST_F(ItemWindows, ServerRejectsInvalidUpgradesAndGems) {
  const auto upgrade = [&](int target, const std::vector<int>& sacrifices) {
    return refusalOf(EquipmentDALC::doUpgradeQuality(*piece(target), sacrifices));
  };
  EXPECT_EQ(upgrade(101, {149}), ErrorCode::EQUIPMENT_MAX_QUALITY);
  for (const std::vector<int>& sacrifices :
       {std::vector{149, 149}, {149, SPARE_SWORD}, {149, WORN_CHARM}, {149, 9999}})
    EXPECT_EQ(upgrade(SPARE_SWORD, sacrifices), ErrorCode::INVALID_EQUIPMENT);
  EXPECT_EQ(upgrade(SPARE_SWORD, {149}), 0);  // the rejected attempts didn't consume piece 149

  const auto set = [&](int slot, int gem, int paid) {
    CharacterDALC::doRemoveGold(paid);
    return refusalOf(
        EquipmentDALC::doSetGemSlot(slot, *piece(SPARE_SWORD), GemBook::lookup(gem).get()));
  };
  EXPECT_EQ(set(3, 1, 100), ErrorCode::INVALID_GEM_SLOT);
  EXPECT_EQ(set(1, 1, 100), ErrorCode::INVALID_GEM_SLOT);  // a ruby in an emerald's socket
  EXPECT_EQ(set(0, 3, 100), ErrorCode::NOT_ENOUGH_GOLD);
  EXPECT_EQ(set(0, 1, 100), 0);
}

TEST_F(ItemWindows, SortOrderAndFilterAreRemembered) {
  const auto sorted = [](int position) {
    Droskans::SAVE_STATE().setGem_select_window_sort_preferences(position);
    const auto order = make<SortDropdown>(std::vector<SortDropdown::Order>{},
                                          &SaveState::gem_select_window_sort_preferences,
                                          &SaveState::setGem_select_window_sort_preferences);
    ItemList gems;
    for (int id : {1, 13, 9, 2}) gems.push_back(make<ItemData>(GemBook::lookup(id)));
    std::vector<int> ids;
    for (const Ref<ItemData>& gem : order->sorted(gems)) ids.push_back(gem->itemID());
    return ids;
  };
  EXPECT_THAT(sorted(1), ElementsAre(2, 1, 13, 9));  // by attack, then by descending id
  EXPECT_THAT(sorted(3), ElementsAre(13, 9, 2, 1));  // by health
  EXPECT_THAT(sorted(7), ElementsAre(9, 2, 13, 1));  // an unknown order sorts by rarity

  DialogManager::showDialog(make<RevampedCharacterInventoryWindow>());
  game.click("dropdown");
  game.click("\"Training\"");
  logInAgain();
  DialogManager::showDialog(make<RevampedCharacterInventoryWindow>());
  game.expect("dropdown", "Training");
  EXPECT_TRUE(game.has("ItemTileSmall#14") && !game.has("ItemTileSmall#15"));
}

TEST_F(ItemWindows, UpdateKeepsScrollPositionOfInventory) {
  DialogManager::showDialog(make<RevampedCharacterInventoryWindow>());
  play({"wheel ItemTileSmall#8 -6", "wait 1000"});
  const std::string before = game.tree("ItemTileSmall#1");
  player().dispatch(CharacterEvent::INVENTORY_CHANGE);
  game.wait(1000);
  EXPECT_EQ(game.tree("ItemTileSmall#1"), before);
}

TEST_F(ItemWindows, LongNamesAndHugeNumbersFit) {
  constexpr int huge = 987654321;
  for (const char* file : {"EquipmentBook.xml", "GemBook.xml", "MaterialBook.xml"}) {
    pugi::xml_document book;
    book.append_copy(game.server().data.root(file));
    const auto set = [&](const char* attributes, const char* value) {
      for (const pugi::xpath_node& each : book.select_nodes(attributes))
        each.attribute().set_value(value);
    };
    set("//*[@id]/@name", "Woebegone Wanderer's Mammoth Warhammer");
    set("//*[@id]/@desc",
        "It was carried over every mountain of the isles, twice, by somebody who was looking for "
        "something else, and it has ^never^ stopped telling the story to whoever picks it up.");
    set("//*[@id]/@attackGain", "187654321");
    std::ostringstream text;
    book.save(text);
    game.server().data.spoil(file, text.str());
  }
  logInAgain();
  const Record<ItemRef> seed = MaterialBook::lookup(1);
  for (const Record<ItemRef>& item :
       std::vector<Record<ItemRef>>{seed, GemBook::lookup(3), ShardBook::lookup(WEARER),
                                    CurrencyBook::lookup(CurrencyRef::CURRENCY_FUSION_DUST)})
    player().setItemQty(item, huge);

  const auto look = [&] {
    game.wait(700);
    EXPECT_THAT(game.flaws(), testing::IsEmpty());
  };
  const ItemList items{make<ItemData>(seed, huge), piece(SPARE_SWORD), player().getPet(WEARER),
                       make<ItemData>(GemBook::lookup(3), 2),
                       make<ItemData>(ShardBook::lookup(WEARER), 7)};
  for (const Ref<BasicWindow>& window : std::vector<Ref<BasicWindow>>{
           make<RevampedItemListWindow>("Rewards", items),
           make<RevampedItemListWindow>("Rewards", ItemList()),
           make<RevampedItemSelectWindow>(items), make<RevampedItemLootWindow>(items[0]),
           make<RevampedItemLootWindow>(items[4]), make<RevampedGemWindow>(GemBook::lookup(3)),
           make<ShardDustWindow>()}) {
    DialogManager::showDialog(window);
    look();
    window->remove();
  }
  inspect(SPARE_SWORD);
  look();
  game.click("socket0");
  game.click("ItemTile#2");
  look();
  game.click("equipBtn");
  look();
  DialogManager::clearDialogs();
  DialogManager::showDialog(make<RevampedEquipmentUpgradeWindow>(piece(SPARE_SWORD)));
  game.click("ItemTile#9");
  look();
  DialogManager::clearDialogs();
  choose(WEARER, EquipmentRef::TYPE_WEAPON);
  game.click("ItemTile#3");
  look();
}

}  // namespace
