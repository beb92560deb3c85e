#pragma once

#include <functional>

class Object;

// True if the player may see chats. The server may require that they confirm their age and accept
// the terms.
bool mayChat();

// Asks the player to confirm their age and accept the terms, if they haven't yet, and then calls
// `passed`. Call this before opening any chat. `passed` isn't called if the owner has been deleted.
void checkChat(const Object* owner, const std::function<void()>& passed);
