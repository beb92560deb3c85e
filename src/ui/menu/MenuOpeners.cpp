#include "ui/menu/MenuOpeners.h"

#include "model/lang/LangBook.h"
#include "ui/dialog/DialogManager.h"

MenuOpeners& MenuOpeners::get() {
  static auto* openers = new MenuOpeners;
  return *openers;
}

void MenuOpeners::open(const std::function<View()>& opener) {
  opener ? DialogManager::showDialog(opener()) : showComingSoon();
}

void MenuOpeners::showComingSoon() {
  DialogManager::showMessage("Coming Soon!", LangBook::lookupString("menu", "coming_soon"));
}
