/*
 * Lays out the result of a won battle as a banner, the team and a row of loot. The constructor
 * creates the pets first, because their tile divides the experience and the loot must list what is
 * left. The banner tells the pets when it has finished, while the loot tiles pop up on their own
 * delays. The buttons are blocked for a fixed time, after which a timer enables them.
 */
#include "ui/battle/victory/RevampedVictoryWindow.h"

#include "model/audio/AudioManager.h"
#include "model/battle/BattleType.h"
#include "model/character/CurrentPlayer.h"
#include "model/item/CurrencyBook.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"
#include "model/tutorial/TutorialRailManager.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Motion.h"
#include "ui/battle/victory/VictoryPetsTile.h"
#include "ui/battle/victory/VictoryTween.h"
#include "ui/item/Inspect.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

void listCurrency(ItemList& items, int currency, int amount) {
  const auto record = CurrencyBook::lookup(currency);
  // An unknown currency or an amount of zero or less adds nothing, so a battle without gold shows
  // no gold tile.
  if (record && amount > 0) items.push_back(make<ItemData>(record, amount));
}

Ref<Sprite> lootTile(const Ref<ItemData>& item) {
  const auto tile = Art::create("VictoryLootTile");
  tile->name = "loot";
  Util::showPicture(tile->child("placeholderItem"), item->itemRef()->thumbnail());
  Util::setFittedText(tile->child<TextField>("qtyTxt"), "x" + Util::numberFormat(item->qty()));
  inspectOnClick(*tile, item->itemRef());
  return tile;
}

}  // namespace

RevampedVictoryWindow::RevampedVictoryWindow(const BattleRewards& rewards, int battleType,
                                             int stars)
    : ResultWindow("RevampedVictoryWindow", SoundRef::BATTLE_VICTORY) {
  // The battle type alone decides this, not whether stars is -1.
  const bool hasStars = battleType == BattleType::TYPE_NODE;
  VictoryPetsTile& pets = showPets(rewards.exp, battleType);
  showBanner({.points = rewards.points, .stars = stars, .hasStars = hasStars}, pets);

  ItemList loot = rewards.items;
  // This needs the tile from showPets(), whose constructor has already subtracted the pets'
  // shares. If they take 70 of 100 experience, the loot lists 30.
  listCurrency(loot, CurrencyRef::CURRENCY_EXP, pets.expRemaining());
  listCurrency(loot, CurrencyRef::CURRENCY_GOLD, rewards.gold);
  showLoot(ItemData::condenseItems(loot));

  const double secondsForBanner = hasStars ? 2.5 : 1;
  blockButtonsFor(secondsForBanner);
  listenForBack([this] { close(); });
}

// Shows the team, and gives it the experience.
VictoryPetsTile& RevampedVictoryWindow::showPets(int exp, int battleType) {
  const auto team = player().getTeamForBattleType(battleType)->getPets(player());
  const auto pets = make<VictoryPetsTile>(team, exp, child("moreBtn"));
  pets->setClip(child("petsPanel").bounds());  // pets slide in from the panel's edge
  Util::usePlaceHolderPosition(&child("petsPanel"), pets);
  return *pets;
}

// Shows the banner. The pets appear after it.
void RevampedVictoryWindow::showBanner(const VictoryBanner& look, VictoryPetsTile& pets) {
  const auto banner = make<VictoryTween>(look);
  Util::usePlaceHolderPosition(&child("placeholderBanner"), banner);
  // The pets slide in only after both this event and the outcome of the experience request, in
  // whichever order they come.
  banner->once(event::complete, &pets, &VictoryPetsTile::tweenComplete);
}

// Makes the buttons ignore clicks for some time. During the tutorial, they still look enabled.
void RevampedVictoryWindow::blockButtonsFor(double seconds) {
  canComplete_ = false;
  if (player().railManager()->tutorialComplete()) {
    for (const char* button : {"homeBtn", "nextBtn"}) Util::disableButton(&child(button));
  }
  Loop::later(seconds, this, [this] { unblockButtons(); });
}

void RevampedVictoryWindow::unblockButtons() {
  for (const char* button : {"homeBtn", "nextBtn"}) Util::enableButton(&child(button));
  // The player may already have closed the window with the back key, which is never blocked.
  const bool isClosing = disabled();
  // During closing, canComplete_ keeps the false from blockButtonsFor(), although the buttons have
  // just been enabled.
  if (!isClosing) canComplete_ = true;
}

void RevampedVictoryWindow::showLoot(const ItemList& items) {
  child("noLootTxt").setVisible(items.empty());
  auto& panel = child<Sprite>("itemsPanel");
  const Rect row = panel.bounds();
  // One more gap than there are tiles leaves a margin at both ends, and avoids dividing by zero
  // for an empty list. Three tiles in a row 400 wide get a step of 100 and sit at 100, 200 and 300
  // from its left edge.
  const double step = row.width / (items.size() + 1);
  for (int i = 0; i < std::ssize(items); ++i) {
    Sprite& tile = panel.add(lootTile(items[i]));
    tile.setPosition(row.x + (i + 1) * step, row.center().y);

    // The tiles pop up one after another, and shrink if there isn't enough room.
    const double scale = std::min(1.0, step / tile.width());
    // The width had to be read before this, while the tile still had its full size. With a step of
    // 100, a tile 125 wide grows to 0.8, and one 80 wide to 1.
    tile.setScale(0);
    animate(&tile, 0.35, {.scaleX = scale, .scaleY = scale},
            {.delay = 0.5 + 0.12 * i, .ease = ease::backOut});
  }
}
