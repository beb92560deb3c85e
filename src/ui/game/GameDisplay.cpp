#include "ui/game/GameDisplay.h"

#include "ui/game/Shade.h"
#include "ui/utility/Layout.h"

// Destroys the children from top to bottom. Destroying one may also remove others.
static void destroyContents(const Sprite& sprite) {
  for (int i = sprite.count() - 1; i >= 0; --i) {
    const bool exists = i < sprite.count();
    if (exists) Util::destroyObjects(sprite.at(i));
  }
}

void GameDisplay::listenForBack(std::function<void()> handler) {
  if (!back_) back_ = std::move(handler);
}

bool GameDisplay::doBack() {
  if (!back_) return false;
  const auto handler = back_;  // the call may clear back_
  handler();
  return true;
}

Sprite& GameDisplay::addBG(const Backdrop& backdrop) {
  constexpr const char* name = "GameSpriteBG";
  auto* shade = dynamic_cast<Shade*>(sprite().find(name));
  if (!shade) {
    shade = &sprite().add(make<Shade>());
    shade->name = name;
  }
  sprite().setIndex(shade, 0);
  shade->show(backdrop);
  return *shade;
}

Clip* GameDisplay::getChildMC(const Clip* clip, std::string_view name) {
  for (int i = 0; clip && i < clip->count(); ++i) {
    auto* child = dynamic_cast<Clip*>(clip->at(i));
    if (!child) continue;
    if (child->name == name) return child;
    if (Clip* found = getChildMC(child, name)) return found;
  }
  return nullptr;
}

void GameDisplay::remove() {
  const KeepAlive keep;  // the caller may be a listener of an object that is removed here
  const Ref<Sprite> self(&sprite());  // without a reference, its listeners would no longer run
  sprite().detach();
  destroyContents(sprite());
  isRemoved_ = true;
  sprite().dispatch(event::close);
  sprite().endBonds();
}

void GameDisplay::disable() { Util::disableInput(&sprite()); }
void GameDisplay::enable() { Util::enableInput(&sprite()); }
