#pragma once

#include <functional>

#include "ui/game/GameSprite.h"

class MenuScreen;

// Whether the player has eyes for it: not in a battle, a reveal or a conversation, and not while
// they type or wait for the server.
bool isFree(const MenuScreen& menu);
// Calls as soon as that is so, while the owner lives.
void whenFree(const Object* owner, const std::function<void()>& call);
// Shows good news over the main screen when its turn has come, and not in a pile with other good
// news.
void announce(MenuScreen& menu, const std::function<Ref<GameSprite>()>& makeNews);
// Enters, at file scope, what else of a family good news has to wait for.
bool holdNewsWhile(bool (*busy)());
