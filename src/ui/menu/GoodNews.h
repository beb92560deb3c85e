#pragma once

#include <functional>

#include "ui/game/GameSprite.h"

class MenuScreen;

// True if the player can be interrupted. False during a battle, a celebration or a conversation,
// while new items are being revealed, and while the player is typing or waiting for the server.
bool isFree(const MenuScreen& menu);
// Calls a function as soon as isFree() is true, unless the owner has been deleted by then.
void whenFree(const Object* owner, const std::function<void()>& call);
// Shows a celebration over the main screen once the player is free and any previous celebration has
// closed.
void announce(MenuScreen& menu, const std::function<Ref<GameSprite>()>& makeNews);
// Registers a function that postpones celebrations while it returns true. Call this at file scope.
bool holdNewsWhile(bool (*busy)());
