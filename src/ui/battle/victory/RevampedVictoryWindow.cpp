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
  const bool node = battleType == BattleType::TYPE_NODE;
  const auto pets = make<VictoryPetsTile>(
      player().getTeamForBattleType(battleType)->getPets(player()), rewards.exp, child("moreBtn"));
  pets->setClip(child("petsPanel").bounds());  // pets slide in from the panel's edge
  Util::usePlaceHolderPosition(&child("petsPanel"), pets);
  const auto banner = make<VictoryTween>(rewards.points, stars, node);
  Util::usePlaceHolderPosition(&child("placeholderBanner"), banner);
  banner->once(event::complete, pets.get(), &VictoryPetsTile::tweenComplete);

  ItemList loot = rewards.items;
  listCurrency(loot, CurrencyRef::CURRENCY_EXP, pets->expRemaining());
  listCurrency(loot, CurrencyRef::CURRENCY_GOLD, rewards.gold);
  showLoot(ItemData::condenseItems(loot));

  const auto enableButtons = [this](bool on) {
    for (const char* button : {"homeBtn", "nextBtn"}) Util::enableButton(&child(button), on);
  };
  if (player().railManager()->tutorialComplete()) enableButtons(false);
  canComplete_ = false;
  Loop::later(node ? 2.5 : 1, this, [=, this] {
    canComplete_ = !disabled();
    enableButtons(true);
  });
  listenForBack([this] { close(); });
}

void RevampedVictoryWindow::showLoot(const ItemList& items) {
  child("noLootTxt").setVisible(items.empty());
  auto& panel = child<Sprite>("itemsPanel");
  const Rect row = panel.bounds();
  const double step = row.width / (items.size() + 1);
  for (int i = 0; i < std::ssize(items); ++i) {
    Sprite& tile = panel.add(lootTile(items[i]));
    const double scale = std::min(1.0, step / tile.width());
    tile.setPosition(row.x + (i + 1) * step, row.center().y);
    tile.setScale(0);
    animate(&tile, 0.35, {.scaleX = scale, .scaleY = scale},
            {.delay = 0.5 + 0.12 * i, .ease = ease::backOut});
  }
}
