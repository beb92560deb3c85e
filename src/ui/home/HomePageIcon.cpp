/*
 * Connects each kind of icon with its artwork and with the window it opens. The kind is fixed at
 * construction and decides both. The roster icon also listens to the player's inventory and shows
 * a badge while a pet can be improved. RevampedHomePageIcon wraps such an icon in a button and
 * forwards its clicks.
 */
#include "ui/home/HomePageIcon.h"

#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/pet/PetRoster.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/utility/Effects.h"

namespace {

// Compares the exact text, including upper and lower case. An unknown kind throws, so no icon can
// exist without artwork.
const char* symbolOf(std::string_view kind) {
  if (kind == HomePageIcon::chat) return "ChatBtn";
  if (kind == HomePageIcon::mail) return "MailBtn";
  if (kind == HomePageIcon::more) return "MoreBtn";
  if (kind == HomePageIcon::drosks) return "DrosksBtn";
  throw std::invalid_argument("Please provide a file name for the home page icon.");
}

}  // namespace

HomePageIcon::HomePageIcon(std::string kind) : description_(std::move(kind)) {
  // Reads the member because `kind` has already been moved from.
  Art::fill(*this, symbolOf(description_));
  if (description_ == drosks) watchRoster();
}

void HomePageIcon::watchRoster() {
  const auto update = [this] { makeIndicatorVisible(PetRoster::canImproveAny(player())); };
  player().on(CharacterEvent::INVENTORY_CHANGE, this, update);
  // Sets the first state at once, without waiting for an inventory change.
  update();
}

// Does nothing if the state stays the same, so frequent inventory changes don't rebuild the
// effects.
void HomePageIcon::makeIndicatorVisible(bool on) {
  if (indicator_ == on) return;

  indicator_ = on;
  Util::setGlow(&child("picture"), on);
  Util::setBadge(this, on);
}

// The last branch can only be the roster, because symbolOf() has rejected all other kinds.
void HomePageIcon::onClick() {
  AudioManager::playClick();
  const MenuOpeners& openers = MenuOpeners::get();
  if (description_ == chat)
    openers.openChat();
  else if (description_ == mail)
    DialogManager::showDialog(openers.mail());
  else if (description_ == more)
    DialogManager::showDialog(openers.more());
  else
    DialogManager::showDialog(openers.roster());
}

// The skin must be a HomePageIcon, because homePageIcon() casts it without a check.
RevampedHomePageIcon::RevampedHomePageIcon(const std::string& kind)
    : RevampedSimpleButtonWithSkin(make<HomePageIcon>(kind)) {
  name = kind;
  on(event::click, &homePageIcon(), &HomePageIcon::onClick);
}
