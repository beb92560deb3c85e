#include "ui/menu/MenuTile.h"

#include "runtime/art/Art.h"
#include "ui/assets/ImageLoader.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Layout.h"

static TextField& valueField(MenuTile& tile) {
  Art::fill(tile, "MenuTile");
  return tile.child<TextField>("valueTxt");
}

MenuTile::MenuTile(const std::string& icon, std::function<std::string()> value)
    : value_(std::move(value)), valueTxt_(valueField(*this)) {
  DisplayObject& place = child("placeholderIcon");
  const auto picture = make<ImageLoader>(icon, place.width(), place.height());
  Util::usePlaceHolder(&place, picture, false);
  mouseChildren = false;
  update();
}

void MenuTile::update() {
  valueTxt_.setText(value_());
  Util::resizeText(valueTxt_, 0);
}
