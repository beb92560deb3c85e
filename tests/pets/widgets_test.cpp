#include "events/item/ItemEvent.h"
#include "model/item/ItemSortKey.h"
#include "tests/pets/Veteran.h"
#include "ui/item/ItemListWindow.h"
#include "ui/item/ItemLootWindow.h"
#include "ui/item/ItemTile.h"
#include "ui/pet/PetPortrait.h"
#include "ui/rarity/RarityStars.h"

namespace {

using Widgets = Veteran;

// Returns * for each filled star, o for an empty one and _ for a hidden one, with / between rows.
std::string marks(const Sprite& row) {
  std::string text;
  for (int i = 0; i < row.count(); ++i) {
    const auto& star = dynamic_cast<RarityStar&>(*row.at(i));
    if (i > 0 && star.y() != row.at(i - 1)->y()) text += '/';
    text += !star.visible() ? '_' : star.filled() ? '*' : 'o';
  }
  return text;
}

std::string marks(const RarityStars* stars) {
  return stars && !stars->stars().empty() ? marks(*stars->stars()[0]->parent()) : "";
}

TEST_F(Widgets, StarsShowRarityAndFusion) {
  const struct {
    int type, id, perRow, fusion;
    const char* marks;
  } cases[] = {{ItemRef::ITEM_TYPE_PET, GLIMMOTH, 4, 0, "*ooo/oo"},
               {ItemRef::ITEM_TYPE_PET, FERNFOX, 4, 2, "****/*o"},
               {ItemRef::ITEM_TYPE_PET, FERNFOX, 2, 99, "**/*/**/*"},
               {ItemRef::ITEM_TYPE_PET, FERNFOX, 8, 0, "***ooo__"},
               {ItemRef::ITEM_TYPE_EQUIPMENT, 1, 5, 3, "*____"},
               {ItemRef::ITEM_TYPE_MATERIAL, 1, 5, 0, ""}};
  for (const auto& each : cases) {
    const auto stars =
        make<RarityStars>(*ItemBook::lookup(each.id, each.type),
                          RarityStarsOptions{.starsPerRow = each.perRow, .fusion = each.fusion});
    EXPECT_EQ(marks(stars.get()), each.marks);
  }
  const auto stars =
      make<RarityStars>(*PetBook::lookup(FERNFOX), RarityStarsOptions{.starsPerRow = 4});
  EXPECT_EQ(stars->stars()[4]->position(), (Point{32, 23}));
  EXPECT_NEAR(stars->bounds().center().x, 0, 1);
  EXPECT_NEAR(stars->bounds().center().y, 0, 1);

  EXPECT_EQ(marks(*RarityStars::createStarsToCount(2, 3)), "***oo");
  EXPECT_EQ(marks(*RarityStars::createStarsToCount(7, 0)), "*****/**");
  EXPECT_TRUE(RarityStars::createStarsToCount(0, 0)->empty());
}

TEST_F(Widgets, OnlyLargePortraitUpdatesWithItsPet) {
  const auto large = make<PetPortrait>(pet(GLIMMOTH)),
             still = make<PetPortrait>(pet(GLIMMOTH), PetPortraitOptions{.followUpdates = false});
  const auto small = make<PetPortraitSmall>(pet(GLIMMOTH));
  pet(GLIMMOTH)->setFusion(2);
  EXPECT_EQ(marks(large->petPortraitBase().stars()), "***o/oo");
  EXPECT_EQ(marks(still->petPortraitBase().stars()), "*ooo/oo");
  EXPECT_EQ(marks(small->petPortraitBase().stars()), "*ooo/oo");
  EXPECT_FALSE(
      make<PetPortrait>(make<PetData>(PetBook::lookup(GLIMMOTH)))->petPortraitBase().stars());
}

TEST_F(Widgets, CooldownUnlocksPortraitOnce) {
  PetPortrait& portrait = show(make<PetPortrait>(pet(GLIMMOTH)));
  int clicks = 0;
  portrait.on(event::click, &portrait, [&] { ++clicks; });
  const auto timer = make<Dispatcher>();
  portrait.addCooldownTimer(*timer, "tick");
  portrait.setCooldown(2);
  game.click("Glimmoth");
  EXPECT_EQ(clicks, 1);
  timer->dispatch("tick");
  EXPECT_TRUE(portrait.locked());
  timer->dispatch("tick");
  EXPECT_FALSE(portrait.locked());
  portrait.lock();
  timer->dispatch("tick");
  EXPECT_TRUE(portrait.locked());
}

TEST_F(Widgets, PortraitReportsDragsButNotClicks) {
  PetPortraitBase& portrait =
      show(make<PetPortrait>(pet(GLIMMOTH), PetPortraitOptions{.draggable = true}))
          .petPortraitBase();
  std::string heard;
  portrait.on(ItemEvent::ITEM_DRAG_START, &portrait, [&] { heard += "start "; });
  portrait.on(ItemEvent::ITEM_DRAG_STOP, &portrait, [&] { heard += "stop"; });
  game.click(Point{400, 240});
  EXPECT_EQ(heard, "");
  game.drag(Point{400, 240}, Point{600, 300});
  EXPECT_EQ(heard, "start stop");
  EXPECT_EQ(portrait.dragPoint(), (Point{600, 300}));
}

TEST_F(Widgets, TileShowsQuantityLevelOrQuality) {
  const Ref<EquipmentData> piece = player().getEquipment(117);
  const std::pair<Ref<ItemData>, const char*> cases[] = {
      {nullptr, ""},
      {item(ItemRef::ITEM_TYPE_MATERIAL, 1), ""},
      {item(ItemRef::ITEM_TYPE_CURRENCY, 1, 12345), "12,345"},
      {item(ItemRef::ITEM_TYPE_PET, GLIMMOTH, 3), "3"},
      {pet(GLIMMOTH), "LVL 8"},
      {make<PetData>(PetBook::lookup(GLIMMOTH)), ""},
      {piece, "75%"}};
  for (const auto& [record, text] : cases) {
    const auto tile = make<ItemTile>(record);
    tile->loadAssets();
    EXPECT_EQ(tile->child<TextField>("valueTxt").text(), text);
  }

  const auto tile = make<ItemTileSmall>(piece);
  tile->loadAssets();
  EXPECT_TRUE(tile->isEquipped());
  EXPECT_FALSE(tile->child("leftCornerFrame").visible());
  piece->setQuality(piece->equipmentRef()->maxQuality());
  EXPECT_EQ(tile->child<TextField>("valueTxt").text(), "100%");
  EXPECT_TRUE(tile->child("leftCornerFrame").visible());
  EXPECT_EQ(itemSortValue(*piece, ItemSortKey::quality), 1);
  EXPECT_EQ(itemSortValue(*piece, ItemSortKey::attack), piece->getStatTotal(PetStats::STAT_ATTACK));
}

TEST_F(Widgets, TileOpensItemOnlyIfViewable) {
  ItemTile& tile = show(make<ItemTile>(item(ItemRef::ITEM_TYPE_SHARD, ORCHIDRA, 7)));
  tile.loadAssets();
  game.click("ItemTile");
  EXPECT_FALSE(game.has("RevampedItemLootWindow"));
  tile.setViewable();
  game.click("ItemTile");
  game.expect("RevampedItemLootWindow/valueTxt", "7");
  game.click("viewHeroBtn");
  game.expect("PetInfoWindow", "Orchidra");

  DialogManager::showItemData(item(ItemRef::ITEM_TYPE_SHARD, GLIMMOTH));
  game.click("viewHeroBtn");
  game.expect("PetWindow", "Glimmoth");
}

TEST_F(Widgets, OnlyBoostsHaveUseButtonThatClosesWindow) {
  const auto boost = item(ItemRef::ITEM_TYPE_TIMED_MODIFIER, 1);
  EXPECT_FALSE(make<ItemLootWindow>(boost)->find("useBtn"));
  EXPECT_FALSE(make<ItemLootWindow>(item(ItemRef::ITEM_TYPE_MATERIAL, 1),
                                    ItemWindowOptions{.allowUse = true})
                   ->find("useBtn"));
  DialogManager::showItemData(boost, {.allowUse = true});
  game.click("useBtn");
  game.click("\"Yes\"");
  game.gone("RevampedItemLootWindow");
  EXPECT_EQ(player().getItemQty(boost->itemRef()), 1);
}

TEST_F(Widgets, ListGrowsWithItemsThenScrolls) {
  for (const auto& [count, height] : {std::pair(1, 75), {4, 270}, {5, 300}})
    EXPECT_EQ(make<RevampedItemListPanel>(ItemList(count, pet(GLIMMOTH)))->height(), height);

  ItemList items(8, item(ItemRef::ITEM_TYPE_MATERIAL, 1));
  items.push_back(item(ItemRef::ITEM_TYPE_CURRENCY, 1, 2500));
  DialogManager::showDialog(make<RevampedItemListWindow>("Loot", items));
  game.scroll("RevampedItemListPanel", "ItemListTile\"2,500 Gold\"");
  game.click("ItemListTile\"2,500 Gold\"");
  game.expect("RevampedItemLootWindow", "Gold");
}

}  // namespace
