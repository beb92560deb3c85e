/*
 * Makes a tile act as one button, so its children never receive the mouse.
 */
#include "ui/menu/MenuTile.h"

#include "model/audio/AudioManager.h"

MenuTile::MenuTile(bool clickable) {
  mouseChildren = false;
  mouseEnabled = handCursor = clickable;
  if (clickable) on(event::click, this, &MenuTile::onClick);
}

void MenuTile::onClick() { AudioManager::playClick(); }
