#include "ui/menu/TopBarTiles.h"

#include "model/character/CurrentPlayer.h"
#include "model/item/CurrencyBook.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/variable/VariableBook.h"
#include "model/zone/Zones.h"
#include "runtime/art/Art.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

std::string outOf(int amount, int max) {
  return Util::numberFormat(amount) + " / " + Util::numberFormat(max);
}

}  // namespace

MenuCurrencyTile::MenuCurrencyTile(const Kind& kind) : kind_(kind) {
  Art::fill(*this, "MenuCurrencyTile");
  Util::showPicture(child<Sprite>("icon").child("placeholderIcon"),
                    CurrencyRef::getCurrencyIcon(kind.currency));
  player().on(kind.change, this, &MenuCurrencyTile::update);
  if (kind.secondsChange)
    player().on(*kind.secondsChange, this, &MenuCurrencyTile::updateCountdown);
  update();
}

void MenuCurrencyTile::update() {
  const int amount = player().getItemQty(CurrencyBook::lookup(kind_.currency));
  if (shown_ == amount) return;
  if (shown_) {
    DisplayObject& icon = child("icon");
    Tween::stop(&icon);
    icon.setScale(amount > *shown_ ? 1.45 : 0.7);
    animate(&icon, 0.6, {.scaleX = 1, .scaleY = 1}, {.ease = ease::backOut});
  }
  shown_ = amount;
  Util::setFittedText(child<TextField>("valueTxt"),
                      kind_.max ? outOf(amount, kind_.max()) : Util::numberFormat(amount));
  updateCountdown();
}

void MenuCurrencyTile::updateCountdown() {
  Sprite& countdown = child<Sprite>("countdown");
  countdown.setVisible(kind_.max && shown_ < kind_.max());
  if (countdown.visible())
    Util::setFittedText(countdown.child<TextField>("timeTxt"),
                        Util::timeFormat((player().*kind_.seconds)()));
}

void MenuCurrencyTile::onClick() {
  MenuTile::onClick();
  kind_.buy();
}

MenuCreditsTile::MenuCreditsTile()
    : MenuCurrencyTile(
          {CurrencyRef::CURRENCY_CREDITS, event::change, DialogManager::purchaseCredits}) {}

MenuGoldTile::MenuGoldTile()
    : MenuCurrencyTile(
          {CurrencyRef::CURRENCY_GOLD, event::change, DialogManager::purchaseResources}) {}

MenuEnergyTile::MenuEnergyTile()
    : MenuCurrencyTile({CurrencyRef::CURRENCY_ENERGY, CharacterEvent::ENERGY_CHANGE,
                        DialogManager::purchaseResources, [] { return VariableBook::energyMax(); },
                        &Character::energySeconds, CharacterEvent::ENERGY_SECONDS_CHANGE}) {}

MenuTokensTile::MenuTokensTile()
    : MenuCurrencyTile({CurrencyRef::CURRENCY_TOKENS, CharacterEvent::TOKEN_CHANGE,
                        DialogManager::purchaseResources, [] { return VariableBook::tokenMax(); },
                        &Character::tokenSeconds, CharacterEvent::TOKEN_SECONDS_CHANGE}) {}

MenuSpiritStoneTile::MenuSpiritStoneTile()
    : MenuCurrencyTile({CurrencyRef::CURRENCY_GUILD_RESOURCES, CharacterEvent::INVENTORY_CHANGE,
                        DialogManager::purchaseResources}) {}

MenuVIPTile::MenuVIPTile() {
  Art::fill(*this, "MenuVIPTile");
  player().on(CharacterEvent::VIP_LEVEL, this, &MenuVIPTile::onVIPUpdate);
  onVIPUpdate();
}

void MenuVIPTile::onVIPUpdate() {
  Util::setFittedText(child<TextField>("levelTxt"), std::to_string(player().vipLevel()));
}

void MenuVIPTile::onClick() {
  MenuTile::onClick();
  DialogManager::showDialog(MenuOpeners::get().vip());
}

MenuStarLevelTile::MenuStarLevelTile() {
  Art::fill(*this, "MenuStarLevelTile");
  levelStar_ = MenuOpeners::get().levelStar();
  Util::showIn(child("starLevelPlaceholder"), levelStar_);
  // Don't let the click bubble up to this tile, which would pass it to the star again.
  levelStar_->on(event::click, this, [](Event& click) { click.stop(); });
  levelStar_->on(event::change, this, [this] {
    onCharacterStarsChange();
    checkGlow();
  });
  ZoneData::starsChanged = [tile = Weak<MenuStarLevelTile>(this)] {
    if (tile && !tile->isRemoved()) tile->onCharacterStarsChange();
  };
  onCharacterStarsChange();
  checkGlow();
}

void MenuStarLevelTile::onCharacterStarsChange() {
  starsEarned_ = player().zones()->getStarCount();
  max_ = StarLevelBook::getNextLevelStars(player().lastStarLevelClaimed());
  Util::setFittedText(child<TextField>("starsTxt"), max_ < 0 ? "MAX" : outOf(starsEarned_, max_));
  if (max_ >= 0) player().dispatch(CharacterEvent::STAR_LEVEL_CHANGE);
}

// Adds a badge, because a glow alone is hard to see on the bright map.
void MenuStarLevelTile::checkGlow() {
  const bool claimable = max_ >= 0 && starsEarned_ >= max_;
  Util::setGlow(this, claimable);
  Util::setBadge(this, claimable);
}

void MenuStarLevelTile::onClick() { Util::click(levelStar_); }
