#include "ui/menu/MenuScreen.h"

#include "Droskans.h"
#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "model/assets/AssetURL.h"
#include "model/audio/AudioManager.h"
#include "model/character/Character.h"
#include "model/item/CurrencyBook.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "runtime/display/Stage.h"
#include "runtime/display/StateButton.h"
#include "ui/assets/ImageLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuTile.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "utility/Format.h"

namespace {

std::string outOf(int amount, int max) {
  return Util::numberFormat(amount) + " / " + Util::numberFormat(max);
}

Ref<MenuTile> currencyTile(int currency, std::function<std::string()> value) {
  const auto record = CurrencyBook::lookup(currency);
  return make<MenuTile>(record ? record->icon() : "", std::move(value));
}

}  // namespace

MenuScreen::MenuScreen()
    : background_(add(make<Sprite>())),
      badge_(add(Art::create("PlayerBadge"))),
      logout_(add(Art::create("StandardBlueButton"))) {
  Character& player = *Character::current();
  tiles_ = {
      currencyTile(CurrencyRef::CURRENCY_CREDITS,
                   [&] { return Util::numberFormat(player.credits()); }),
      currencyTile(CurrencyRef::CURRENCY_GOLD, [&] { return Util::numberFormat(player.gold()); }),
      currencyTile(CurrencyRef::CURRENCY_ENERGY,
                   [&] { return outOf(player.energy(), VariableBook::energyMax()); }),
      currencyTile(CurrencyRef::CURRENCY_TOKENS,
                   [&] { return outOf(player.tokens(), VariableBook::tokenMax()); }),
  };
  for (const auto& tile : tiles_) add(tile);
  auto& logout = static_cast<StateButton&>(logout_);
  Util::setButtonText(logout, "Logout");
  logout.on(event::click, this, [this] {
    AudioManager::playClick();
    doLogout();
  });

  for (Name news : {event::change, CharacterEvent::ENERGY_CHANGE, CharacterEvent::TOKEN_CHANGE,
                    CharacterEvent::NAME_CHANGE, CharacterEvent::LEVEL_CHANGE})
    player.on(news, this, &MenuScreen::update);
  Droskans::STAGE()->on(event::resize, this, &MenuScreen::place);
  update();
  place();
  AudioManager::playMusic("theme");
}

void MenuScreen::place() {
  const Rect bounds = Droskans::BOUNDS();
  background_.removeChildren();
  background_.add(make<ImageLoader>(std::string(AssetURL::BATTLE_IMAGE) + "forest.jpg",
                                    1100 * Droskans::SCREEN_SCALE(),
                                    700 * Droskans::SCREEN_SCALE()));
  background_.setPosition(bounds.center());
  badge_.setPosition(10, 8);
  double right = bounds.width - 10;
  for (const auto& tile : tiles_) {
    tile->setPosition(right - 62, 28);
    right -= 138;
  }
  logout_.setPosition(80, bounds.height - 34);
}

void MenuScreen::update() {
  const Character& player = *Character::current();
  badge_.child<TextField>("levelTxt").setText(std::to_string(player.level()));
  badge_.child<TextField>("nameTxt").setText(player.name());
  for (const auto& tile : tiles_) tile->update();
}

void MenuScreen::doLogout() {
  if (disabled()) return;
  disable();
  DialogManager::clearDialogs();
  ask(CharacterDALC::doLogout(), this,
      [this] {
        Droskans::SAVE_STATE().setEmail("");
        Droskans::SAVE_STATE().setPassword("");
        remove();
      },
      {.failed = [this] {
        Droskans::PROJECT()->relog = false;
        enable();
      }});
}

bool MenuScreen::doBack() {
  Droskans::exitGame();
  return true;
}
