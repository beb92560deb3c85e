#include "ui/starLevel/LevelStar.h"

#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/starLevel/StarLevelWindow.h"

namespace {

const AtStartup registration([] {
  Art::define<LevelStar>("LevelStar");
  MenuOpeners::get().levelStar = [] { return make<LevelStar>(); };
});

}  // namespace

LevelStar::LevelStar(bool clickable) : MenuTile(clickable) { Art::fill(*this, "LevelStar"); }

void LevelStar::onClick() {
  MenuTile::onClick();
  doClick();  // opens the star level window
}

void LevelStar::doClick() {
  const auto window = make<StarLevelWindow>();

  // The window covers the whole screen, so hide the back button until it closes.
  MenuScreen* menu = MenuScreen::current();
  if (menu && menu->backBtn().visible()) {
    menu->backBtn().setVisible(false);
    window->once(event::close, menu, [menu] { menu->backBtn().setVisible(true); });
  }
  window->once(event::close, this, [this] { dispatch(event::change); });
  DialogManager::showDialog(window);
}
