/*
 * Fills the top bar with tiles that follow the player's data and open a window when clicked. The
 * currency tiles share one class: a Kind tells it which events to listen to, how to read the
 * maximum and the countdown, and which shop to open. Each tile draws itself once in its
 * constructor, because the events only report later changes. The star tile wraps a button supplied
 * through MenuOpeners, which must be registered before the tile is created.
 */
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

// Enlarges the icon for a moment if the player has received something, and shrinks it otherwise.
void showChange(DisplayObject& icon, bool received) {
  // A second change within 0.6 seconds would otherwise leave two tweens working on the same scale.
  Tween::stop(&icon);
  icon.setScale(received ? 1.45 : 0.7);
  animate(&icon, 0.6, {.scaleX = 1, .scaleY = 1}, {.ease = ease::backOut});
}

}  // namespace

MenuCurrencyTile::MenuCurrencyTile(const Kind& kind) : kind_(kind) {
  Art::fill(*this, "MenuCurrencyTile");
  Util::showPicture(child<Sprite>("icon").child("placeholderIcon"),
                    CurrencyRef::getCurrencyIcon(kind.currency));
  player().on(kind.change, this, &MenuCurrencyTile::update);
  // The countdown has its own event, so a tick redraws only the time and leaves the amount and its
  // icon alone.
  if (kind.secondsChange)
    player().on(*kind.secondsChange, this, &MenuCurrencyTile::updateCountdown);
  update();
}

void MenuCurrencyTile::update() {
  const int amount = player().getItemQty(CurrencyBook::lookup(kind_.currency));
  // An empty shown_ differs from every number, so the first call draws the tile even if the amount
  // is 0.
  if (shown_ == amount) return;  // the maximum is constant

  // The first amount appears without animation. After that, going from 30 to 25 shrinks the icon,
  // and going from 25 to 30 enlarges it.
  if (shown_) showChange(child("icon"), amount > *shown_);
  shown_ = amount;

  const std::string caption = kind_.max ? outOf(amount, kind_.max()) : Util::numberFormat(amount);
  Util::setFittedText(child<TextField>("valueTxt"), caption);
  // A new amount can reach the maximum or drop below it, which hides or shows the countdown.
  updateCountdown();
}

void MenuCurrencyTile::updateCountdown() {
  Sprite& countdown = child<Sprite>("countdown");
  // With a maximum of 20, an amount of 19 shows the countdown, while 20 or 25 hides it. A Kind
  // that sets max must also set seconds, which is called below without a check.
  const bool refills = kind_.max && shown_ < kind_.max();
  countdown.setVisible(refills);
  if (!refills) return;

  Util::setFittedText(countdown.child<TextField>("timeTxt"), Util::timeFormat(kind_.seconds()));
}

void MenuCurrencyTile::onClick() {
  MenuTile::onClick();
  kind_.buy();
}

MenuCreditsTile::MenuCreditsTile()
    : MenuCurrencyTile({.currency = CurrencyRef::CURRENCY_CREDITS,
                        .change = event::change,
                        .buy = DialogManager::purchaseCredits}) {}

MenuGoldTile::MenuGoldTile()
    : MenuCurrencyTile({.currency = CurrencyRef::CURRENCY_GOLD,
                        .change = event::change,
                        .buy = DialogManager::purchaseResources}) {}

MenuEnergyTile::MenuEnergyTile()
    : MenuCurrencyTile({.currency = CurrencyRef::CURRENCY_ENERGY,
                        .change = CharacterEvent::ENERGY_CHANGE,
                        .buy = DialogManager::purchaseResources,
                        .max = [] { return VariableBook::energyMax(); },
                        .seconds = [] { return player().energySeconds(); },
                        .secondsChange = CharacterEvent::ENERGY_SECONDS_CHANGE}) {}

MenuTokensTile::MenuTokensTile()
    : MenuCurrencyTile({.currency = CurrencyRef::CURRENCY_TOKENS,
                        .change = CharacterEvent::TOKEN_CHANGE,
                        .buy = DialogManager::purchaseResources,
                        .max = [] { return VariableBook::tokenMax(); },
                        .seconds = [] { return player().tokenSeconds(); },
                        .secondsChange = CharacterEvent::TOKEN_SECONDS_CHANGE}) {}

MenuSpiritStoneTile::MenuSpiritStoneTile()
    : MenuCurrencyTile({.currency = CurrencyRef::CURRENCY_GUILD_RESOURCES,
                        .change = CharacterEvent::INVENTORY_CHANGE,
                        .buy = DialogManager::purchaseResources}) {}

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
  // The vip opener must be registered by now, since calling an empty std::function throws.
  DialogManager::showDialog(MenuOpeners::get().vip());
}

MenuStarLevelTile::MenuStarLevelTile() {
  Art::fill(*this, "MenuStarLevelTile");

  levelStar_ = MenuOpeners::get().levelStar();
  Util::showIn(child("starLevelPlaceholder"), levelStar_);
  // Don't let the click bubble up to this tile, which would pass it to the star again.
  levelStar_->on(event::click, this, [](Event& click) { click.stop(); });
  // The counts must be refreshed first, because checkGlow() only compares the stored numbers.
  levelStar_->on(event::change, this, [this] {
    onCharacterStarsChange();
    checkGlow();
  });

  // The main screen has only one of these tiles, so no other tile needs this callback.
  ZoneData::starsChanged = [tile = Weak<MenuStarLevelTile>(this)] {
    // The callback is static and can outlive the tile. The weak reference covers a destroyed tile,
    // and isRemoved() one that is removed but still referenced.
    if (tile && !tile->isRemoved()) tile->onCharacterStarsChange();
  };
  onCharacterStarsChange();
  checkGlow();
}

void MenuStarLevelTile::onCharacterStarsChange() {
  starsEarned_ = player().zones()->getStarCount();
  // A negative result means that there is no further level, which atHighestLevel() relies on.
  starsNeeded_ = StarLevelBook::getNextLevelStars(player().lastStarLevelClaimed());

  TextField& caption = child<TextField>("starsTxt");
  if (atHighestLevel()) {
    Util::setFittedText(caption, "MAX");
  } else {
    Util::setFittedText(caption, outOf(starsEarned_, starsNeeded_));
    player().dispatch(CharacterEvent::STAR_LEVEL_CHANGE);  // the pets' maximum level may have risen
  }
}

void MenuStarLevelTile::checkGlow() {
  // With 45 stars needed, 45 earned is enough and 44 is not. Without the first test, the negative
  // number at the highest level would make every count claimable.
  const bool claimable = !atHighestLevel() && starsEarned_ >= starsNeeded_;
  Util::setGlow(this, claimable);
  Util::setBadge(this, claimable);  // a glow alone is hard to see on the bright map
}

// The star can't receive the mouse itself, as MenuTile disables it for children, so the click is
// passed on here.
void MenuStarLevelTile::onClick() { Util::click(levelStar_); }
