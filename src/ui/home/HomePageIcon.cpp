#include "ui/home/HomePageIcon.h"

#include "Droskans.h"
#include "dalcs/DataAccess.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/chat/ChatNotificationManager.h"
#include "model/lang/LangBook.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/RevampedDialogWindow.h"
#include "ui/game/GameContainer.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

namespace {

const char* symbolOf(std::string_view kind) {
  if (kind == HomePageIcon::chat) return "ChatBtn";
  if (kind == HomePageIcon::mail) return "MailBtn";
  if (kind == HomePageIcon::more) return "MoreBtn";
  if (kind == HomePageIcon::drosks) return "DrosksBtn";
  throw std::invalid_argument("Please provide a file name for the home page icon.");
}

Ref<RevampedDialogWindow> confirm(const std::string& text) {
  const auto question = make<RevampedDialogWindow>(
      RevampedDialogWindow::TYPE_YES_NO, LangBook::lookupString("general", "confirm"), text);
  DialogManager::showDialog(question, nullptr, false, GameContainer::LAYER_CHAT);
  return question;
}

}  // namespace

HomePageIcon::HomePageIcon(std::string kind) : description_(std::move(kind)) {
  Art::fill(*this, symbolOf(description_));
  if (description_ == chat)
    makeIndicatorVisible(ChatNotificationManager::hasDirectMessageNotification());
  if (description_ == drosks) watchRoster();
}

void HomePageIcon::watchRoster() {
  const auto check = [this] { makeIndicatorVisible(MenuOpeners::get().rosterHasNews()); };
  player().on(CharacterEvent::INVENTORY_CHANGE, this, check);
  check();
}

void HomePageIcon::makeIndicatorVisible(bool on) {
  if (std::exchange(indicator_, on) == on) return;
  Util::setGlow(&child("picture"), on);
  Util::setBadge(this, on);
}

void HomePageIcon::onClick() {
  if (iconWindowAlreadyOnScreen()) return;
  AudioManager::playClick();
  const MenuOpeners& openers = MenuOpeners::get();
  if (description_ == chat)
    openers.chat ? checkChat() : MenuOpeners::showComingSoon();
  else if (description_ == mail)
    MenuOpeners::open(openers.mail);
  else if (description_ == more)
    MenuOpeners::open(openers.more);
  else
    MenuOpeners::open(openers.roster);
}

// The player's age, then the terms, then the window. An empty text leaves its gate open.
void HomePageIcon::checkChat() {
  const SaveState& saved = Droskans::SAVE_STATE();
  if (!saved.ageVerified() && !VariableBook::chatAgeConfirm().empty()) return askAge();
  if (saved.chatTosVerified() || VariableBook::chatTermsOfService().empty()) return showChat();
  const Ref<GameSprite> terms = MenuOpeners::get().chatAgreement();
  terms->once(event::close, this, [this] {
    if (Droskans::SAVE_STATE().chatTosVerified()) checkChat();
  });
  DialogManager::showDialog(terms, nullptr, false, GameContainer::LAYER_CHAT);
}

void HomePageIcon::askAge() {
  const auto question = confirm(VariableBook::chatAgeConfirm());
  question->on(DialogEvent::DIALOG_YES, this, [this] {
    Droskans::SAVE_STATE().setAgeVerified(true);
    checkChat();
  });
  question->on(DialogEvent::DIALOG_NO, this, [this] {
    if (VariableBook::chatAgeDoubleConfirm().empty()) return;
    confirm(VariableBook::chatAgeDoubleConfirm())->on(DialogEvent::DIALOG_YES, this, [this] {
      Util::removeObject(std::exchange(window_, nullptr));
      Droskans::SAVE_STATE().setTooYoungToChat(true);
      parent()->setVisible(false);
    });
  });
}

void HomePageIcon::showChat() {
  if (window_ && !window_->isRemoved()) {
    window_->setPosition(Droskans::CENTER());
    Util::tweenIn(window_, {.dy = -Util::TWEEN_POSITION_OFFSET});
  } else {
    window_ = MenuOpeners::get().chat();
    dispatch(WINDOW_MADE);
  }
  DialogManager::showDialog(window_);
}

void HomePageIcon::tellWindow(Name type, const ServerObject& message) const {
  DALCEvent news(type, message);
  if (window_) window_->dispatch(news);
}

void HomePageIcon::remove() {
  Util::removeObject(std::exchange(window_, nullptr));
  GameSprite::remove();
}

RevampedHomePageIcon::RevampedHomePageIcon(const std::string& kind)
    : RevampedSimpleButtonWithSkin(make<HomePageIcon>(kind)) {
  name = kind;
  on(event::click, &homePageIcon(), &HomePageIcon::onClick);
}
