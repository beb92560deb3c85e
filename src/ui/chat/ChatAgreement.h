#pragma once

#include <functional>

class Object;

// True if the player may use the chat. The server can require players to confirm their age and
// accept the terms first.
bool mayChat();

// Asks the player to confirm their age and accept the terms, if necessary, and then calls `passed`.
// Call this before opening any chat. `passed` isn't called if the owner has been deleted.
void checkChat(const Object* owner, const std::function<void()>& passed);
