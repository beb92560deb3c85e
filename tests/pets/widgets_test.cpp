/*
 * Checks the widgets that show pets and items: stars, portraits, tiles, lists and windows. Tests
 * on Widgets mostly build one part and read its state directly. Star tests turn the picture into
 * text, so that a single comparison covers row breaks, filling and visibility. Tests on Veteran
 * and DraggablePortrait show a part or dialog in the running game and then click, drag or scroll
 * as a player would.
 */
#include "events/item/ItemEvent.h"
#include "model/item/ItemSortKey.h"
#include "tests/SharedGame.h"
#include "tests/pets/Veteran.h"
#include "ui/item/ItemListWindow.h"
#include "ui/item/ItemLootWindow.h"
#include "ui/item/ItemTile.h"
#include "ui/pet/PetPortrait.h"
#include "ui/rarity/RarityStars.h"

namespace {

constexpr int WORN_PIECE = 117;  // uid of a piece with a quality of 75 %

// Returns * for each filled star, o for an empty one and _ for a hidden one, with / between rows.
std::string marks(const Sprite& row) {
  std::string text;
  for (int i = 0; i < row.count(); ++i) {
    // The cast to a reference throws std::bad_cast if the row holds anything but stars.
    const auto& star = dynamic_cast<RarityStar&>(*row.at(i));
    const bool startsRow = i > 0 && star.y() != row.at(i - 1)->y();
    if (startsRow) text += '/';

    if (!star.visible())
      text += '_';
    else
      text += star.filled() ? '*' : 'o';
  }
  return text;
}

// Reads all children of the first star's parent, so the stars must share one parent. The check for
// an empty list keeps [0] valid.
std::string marks(const RarityStars& stars) {
  return stars.stars().empty() ? "" : marks(*stars.stars()[0]->parent());
}

// Creates single parts of screens.
class Widgets : public SharedGame {
 protected:
  // The lookup takes the ID before the type, the reverse of the order here.
  static std::string starsOf(int type, int id, const RarityStarsOptions& options) {
    return marks(*make<RarityStars>(*ItemBook::lookup(id, type), options));
  }
  // The portrait must have stars, because the pointer is dereferenced unchecked. It is null for a
  // pet without an owner.
  static int filledStarsOn(const PetPortrait& portrait) {
    return int(std::ranges::count(marks(*portrait.petPortraitBase().stars()), '*'));
  }
  // Averages the outer edges of a row: edges at -50 and 50 give 0.
  static double middleOf(const RarityStar& left, const RarityStar& right) {
    return (left.bounds(nullptr).x + right.bounds(nullptr).right()) / 2;
  }
  static bool hasUseButton(const Ref<ItemData>& item, const ItemWindowOptions& options) {
    return make<ItemLootWindow>(item, options)->find("useBtn");
  }
  static std::string valueOn(const Ref<ItemData>& item) {
    const auto tile = make<ItemTile>(item);
    tile->loadAssets();
    return tile->child<TextField>("valueTxt").text();
  }
};

TEST_F(Widgets, StarsShowRarityAndFusionsOfPet) {
  constexpr int type = ItemRef::ITEM_TYPE_PET;

  EXPECT_EQ(starsOf(type, GLIMMOTH, {.starsPerRow = 4, .fusion = 0}), "*ooo/oo");
  // Fernfox has three stars of its own, and two fusions make five of six.
  EXPECT_EQ(starsOf(type, FERNFOX, {.starsPerRow = 4, .fusion = 2}), "****/*o");
  // Too high a fusion stops at six filled stars. Two per row gives rows of 2, 1, 2 and 1 here, not
  // three full ones.
  EXPECT_EQ(starsOf(type, FERNFOX, {.starsPerRow = 2, .fusion = 99}), "**/*/**/*");
  // Six stars leave the last two of eight places hidden, not empty.
  EXPECT_EQ(starsOf(type, FERNFOX, {.starsPerRow = 8, .fusion = 0}), "***ooo__");
}

TEST_F(Widgets, StarsShowOnlyRarityOfEquipment) {
  // The fusion is passed on purpose: it must neither fill a star nor show an empty one.
  EXPECT_EQ(starsOf(ItemRef::ITEM_TYPE_EQUIPMENT, 1, {.starsPerRow = 5, .fusion = 3}), "*____");
}

TEST_F(Widgets, MaterialsHaveNoStars) {
  EXPECT_EQ(starsOf(ItemRef::ITEM_TYPE_MATERIAL, 1, {.starsPerRow = 5}), "");
}

// Fernfox has six stars.
TEST_F(Widgets, RowsOfStarsAreCentred) {
  // Four per row leaves two stars for the second row, which is in the middle only if it is centred
  // separately from the first.
  const auto stars =
      make<RarityStars>(*PetBook::lookup(FERNFOX), RarityStarsOptions{.starsPerRow = 4});
  const std::vector<RarityStar*>& star = stars->stars();

  EXPECT_NEAR(middleOf(*star[0], *star[3]), 0, 1);  // first row
  EXPECT_NEAR(middleOf(*star[4], *star[5]), 0, 1);  // second row
  EXPECT_NEAR(stars->bounds().center().y, 0, 1);
}

TEST_F(Widgets, CountedStarsContinueInSecondRow) {
  // The arguments are the numbers of filled and empty stars. A row takes five, so seven break into
  // 5 and 2.
  EXPECT_EQ(marks(*RarityStars::createStarsToCount(2, 3)), "***oo");
  EXPECT_EQ(marks(*RarityStars::createStarsToCount(7, 0)), "*****/**");
  EXPECT_EQ(marks(*RarityStars::createStarsToCount(0, 0)), "");
}

// Each fusion of a pet fills one more star.
TEST_F(Widgets, OnlyLargePortraitFollowsItsPet) {
  // The fusion below changes the pet, so a copy keeps it away from the player's own.
  const Ref<PetData> petWithOneStar = pet(GLIMMOTH)->copy();
  const auto large = make<PetPortrait>(petWithOneStar);
  const auto small = make<PetPortraitSmall>(petWithOneStar);

  petWithOneStar->setFusion(1);

  EXPECT_EQ(filledStarsOn(*large), 1 + 1);
  EXPECT_EQ(filledStarsOn(*small), 1);
}

TEST_F(Widgets, LargePortraitCanIgnoreUpdates) {
  const Ref<PetData> petWithOneStar = pet(GLIMMOTH)->copy();
  const auto portrait =
      make<PetPortrait>(petWithOneStar, PetPortraitOptions{.followUpdates = false});

  petWithOneStar->setFusion(1);  // adds a star

  EXPECT_EQ(filledStarsOn(*portrait), 1);
}

TEST_F(Widgets, PetWithoutOwnerHasNoStars) {
  const auto unowned = make<PetData>(PetBook::lookup(GLIMMOTH));

  EXPECT_FALSE(make<PetPortrait>(unowned)->petPortraitBase().stars());
}

TEST_F(Widgets, CooldownTimerDoesNotUnlockPortraitWithoutCooldown) {
  const auto portrait = make<PetPortrait>(pet(GLIMMOTH));
  const auto timer = make<Dispatcher>();
  portrait->addCooldownTimer(*timer, "second");

  // Locked without a cooldown, so the tick must not be taken for the end of one.
  portrait->lock();
  timer->dispatch("second");

  EXPECT_TRUE(portrait->locked());
}

TEST_F(Widgets, TileShowsQuantityOfItem) {
  EXPECT_EQ(valueOn(item(ItemRef::ITEM_TYPE_CURRENCY, 1, 12345)), "12,345");
  EXPECT_EQ(valueOn(item(ItemRef::ITEM_TYPE_PET, GLIMMOTH, 3)), "3");
  EXPECT_EQ(valueOn(item(ItemRef::ITEM_TYPE_MATERIAL, 1, 1)), "");  // a single item
}

TEST_F(Widgets, TileShowsLevelOnlyOfOwnPet) {
  const auto petOfNobody = make<PetData>(PetBook::lookup(GLIMMOTH));

  EXPECT_EQ(valueOn(pet(GLIMMOTH)), "LVL " + std::to_string(pet(GLIMMOTH)->level()));
  EXPECT_EQ(valueOn(petOfNobody), "");
}

TEST_F(Widgets, EmptyTileShowsNoValue) { EXPECT_EQ(valueOn(nullptr), ""); }

TEST_F(Widgets, TileShowsWhenEquipmentReachesBestQuality) {
  // A copy, because the quality is raised below and the player's piece must stay at 75 %.
  const Ref<EquipmentData> piece = player().getEquipment(WORN_PIECE)->copy();
  const auto tile = make<ItemTileSmall>(piece);
  tile->loadAssets();
  EXPECT_EQ(tile->child<TextField>("valueTxt").text(), "75%");
  EXPECT_FALSE(tile->child("leftCornerFrame").visible());

  // The tile isn't rebuilt or reloaded after this, so the new text and frame show that it follows
  // its item.
  piece->setQuality(piece->equipmentRef()->maxQuality());

  EXPECT_EQ(tile->child<TextField>("valueTxt").text(), "100%");
  EXPECT_TRUE(tile->child("leftCornerFrame").visible());
}

TEST_F(Widgets, TileKnowsWhetherEquipmentIsWorn) {
  EXPECT_TRUE(make<ItemTileSmall>(player().getEquipment(WORN_PIECE))->isEquipped());
}

TEST_F(Widgets, EquipmentIsSortedByQualityOrTotalStat) {
  const Ref<EquipmentData> piece = player().getEquipment(WORN_PIECE);

  // Sorting uses the percentage, the same scale as the text on a tile.
  EXPECT_EQ(itemSortValue(*piece, ItemSortKey::quality), piece->qualityPerc());
  EXPECT_EQ(itemSortValue(*piece, ItemSortKey::attack), piece->getStatTotal(PetStats::STAT_ATTACK));
}

TEST_F(Widgets, OnlyBoostCanBeUsedIfAllowed) {
  const Ref<ItemData> boost = item(ItemRef::ITEM_TYPE_TIMED_MODIFIER, 1);
  const Ref<ItemData> material = item(ItemRef::ITEM_TYPE_MATERIAL, 1);

  // The button needs both the permission and an item that can be used; the next two lines each
  // take one away.
  EXPECT_TRUE(hasUseButton(boost, {.allowUse = true}));
  EXPECT_FALSE(hasUseButton(boost, {.allowUse = false}));
  EXPECT_FALSE(hasUseButton(material, {.allowUse = true}));
}

TEST_F(Widgets, ItemListGrowsWithItsItemsUpToLimit) {
  const auto heightFor = [](int count) {
    return make<RevampedItemListPanel>(ItemList(count, pet(GLIMMOTH)))->height();
  };

  // One item gives 65 + 10 = 75 and four give 270. Five would need 335, but the panel stops at its
  // maximum.
  constexpr int row = 65, margins = 10;
  EXPECT_EQ(heightFor(1), row + margins);
  EXPECT_EQ(heightFor(4), 4 * row + margins);
  EXPECT_EQ(heightFor(5), RevampedItemListPanel::PANEL_MAX_HEIGHT);
}

TEST_F(Veteran, RestingPetCanBeClicked) {
  PetPortrait& portrait = show(make<PetPortrait>(pet(GLIMMOTH)));
  int clicks = 0;
  portrait.on(event::click, &portrait, [&] { ++clicks; });

  // A cooldown locks the portrait, yet clicks must still reach its listeners.
  portrait.setCooldown(60);
  game.click("Glimmoth");

  EXPECT_EQ(clicks, 1);
}

TEST_F(Widgets, PortraitIsLockedUntilCooldownEnds) {
  const auto portrait = make<PetPortrait>(pet(GLIMMOTH));
  const auto timer = make<Dispatcher>();
  portrait->addCooldownTimer(*timer, "second");
  // Each tick takes one off: the first leaves 1 and the lock, the second reaches 0 and unlocks.
  portrait->setCooldown(2);

  timer->dispatch("second");
  EXPECT_TRUE(portrait->locked());

  timer->dispatch("second");
  EXPECT_FALSE(portrait->locked());
}

// A portrait in the middle of the screen, which can be dragged.
class DraggablePortrait : public Veteran {
 protected:
  static constexpr Point MIDDLE{400, 240}, ELSEWHERE{600, 300};

  // Members are initialised before this body runs, so the portrait is already on the screen and
  // the list exists when the listeners capture it.
  DraggablePortrait() {
    portrait.on(ItemEvent::ITEM_DRAG_START, &portrait, [this] { events.emplace_back("start"); });
    portrait.on(ItemEvent::ITEM_DRAG_STOP, &portrait, [this] { events.emplace_back("stop"); });
  }

  PetPortraitBase& portrait =
      show(make<PetPortrait>(pet(GLIMMOTH), PetPortraitOptions{.draggable = true}))
          .petPortraitBase();
  std::vector<std::string> events;
};

TEST_F(DraggablePortrait, ReportsWhereItIsDropped) {
  game.drag(MIDDLE, ELSEWHERE);

  EXPECT_THAT(events, testing::ElementsAre("start", "stop"));
  EXPECT_EQ(portrait.dragPoint(), ELSEWHERE);
}

TEST_F(DraggablePortrait, DoesNotMistakeClickForDrag) {
  game.click(MIDDLE);

  EXPECT_THAT(events, testing::IsEmpty());
}

TEST_F(Veteran, TileOpensItsItemOnlyIfViewable) {
  ItemTile& tile = show(make<ItemTile>(item(ItemRef::ITEM_TYPE_SHARD, ORCHIDRA, 7)));
  tile.loadAssets();

  // This click has to come before setViewable(), to show that a tile opens nothing by default.
  game.click("ItemTile");
  EXPECT_FALSE(game.has("RevampedItemLootWindow"));

  tile.setViewable();
  game.click("ItemTile");
  game.expect("RevampedItemLootWindow/valueTxt", "7");
}

TEST_F(Veteran, ShardOfMissingPetLeadsToPreview) {
  // The player doesn't own Orchidra, so the same button leads to another window than for Glimmoth
  // below.
  DialogManager::showItemData(item(ItemRef::ITEM_TYPE_SHARD, ORCHIDRA));

  game.click("viewHeroBtn");

  game.expect("PetInfoWindow", "Orchidra");
}

TEST_F(Veteran, ShardOfOwnPetLeadsToProfile) {
  DialogManager::showItemData(item(ItemRef::ITEM_TYPE_SHARD, GLIMMOTH));

  game.click("viewHeroBtn");

  game.expect("PetWindow", "Glimmoth");
}

TEST_F(Veteran, UsingBoostClosesItsWindow) {
  const Ref<ItemData> boost = item(ItemRef::ITEM_TYPE_TIMED_MODIFIER, 1);
  // Read before the boost is used, since the last check compares against it.
  const int held = player().getItemQty(boost->itemRef());
  DialogManager::showItemData(boost, {.allowUse = true});

  game.click("useBtn");
  // The boost is used up only after this confirmation.
  game.click("\"Yes\"");

  game.gone("RevampedItemLootWindow");
  EXPECT_EQ(player().getItemQty(boost->itemRef()), held - 1);
}

TEST_F(Veteran, LongItemListScrolls) {
  // Eight rows in front push the gold out of the visible part, so the list must scroll before the
  // click.
  ItemList items(8, item(ItemRef::ITEM_TYPE_MATERIAL, 1));
  items.push_back(item(ItemRef::ITEM_TYPE_CURRENCY, 1, 2500));
  DialogManager::showDialog(make<RevampedItemListWindow>("Loot", items));

  game.scroll("RevampedItemListPanel", "ItemListTile\"2,500 Gold\"");
  game.click("ItemListTile\"2,500 Gold\"");

  game.expect("RevampedItemLootWindow", "Gold");
}

}  // namespace
