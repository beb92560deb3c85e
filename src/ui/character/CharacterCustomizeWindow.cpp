#include "ui/character/CharacterCustomizeWindow.h"

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "model/app/AppInfo.h"
#include "model/character/CurrentPlayer.h"
#include "model/filter/Filter.h"
#include "model/lang/LangBook.h"
#include "runtime/core/AtStartup.h"
#include "runtime/device/Device.h"
#include "runtime/display/Stage.h"
#include "ui/character/RevampedCharacterWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/utility/Captions.h"

const AtStartup registration([] {
  MenuOpeners::get().nameWindow = [] { return make<RevampedCharacterCustomizeWindow>(); };
});

CharacterCustomizeWindow::CharacterCustomizeWindow()
    : AccountForm("CharacterCustomizeWindow", "saveBtn", {"nameTxt"}) {
  restrict("nameTxt", Util::NAME_RESTRICTIONS);
  field("nameTxt").setMaxLength(RevampedCharacterWindow::INPUT_MAX_CHARS);
  if (const Portal* portal = AppInfo::kongregate()) field("nameTxt").setText(portal->getUsername());
}

void CharacterCustomizeWindow::submit() {
  // The tutorial closes this window once the server has accepted a name. If the window is still
  // open, the tutorial is stuck, so end the session. The tutorial continues after a new login.
  if (nameAccepted_) {
    ServerPlugin::timeOut();
    return;
  }

  const std::string name = value("nameTxt");
  Droskans::STAGE()->setFocus(AppInfo::isMobile() ? nullptr : &field("nameTxt"));
  if (name.empty()) return DialogManager::showError(LangBook::lookupString("error", "enter_name"));
  if (!Filter::allow(name))
    return DialogManager::showError(LangBook::lookupString("error", "invalid_name"));

  const bool isPending = DialogManager::isLoading();
  if (!isPending) sendName(name);
}

void CharacterCustomizeWindow::sendName(const std::string& name) {
  // The player has the new name even if this window closes before the reply arrives.
  const auto storeName = [window = Weak<CharacterCustomizeWindow>(this)](DALCEvent& reply) {
    if (window) window->nameAccepted_ = true;
    player().setName(reply.esob.getString(EsConstants::CHARACTER_NAME));
  };
  const auto continueTutorial = [this] { dispatch(event::select); };
  ask(CharacterDALC::doCustomize(name), this, continueTutorial, {.apply = storeName});
}

RevampedCharacterCustomizeWindow::RevampedCharacterCustomizeWindow()
    : BasicWindow({.title = "Name", .canClickOutsideToClose = false, .tweenOut = false}) {
  closeBtn().setVisible(false);
  setContent(make<CharacterCustomizeWindow>());
  addLoginBackground(*this);
}
