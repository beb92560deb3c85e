#pragma once

#include <functional>

class Object;

// Chats are only shown to somebody who is old enough and has accepted the terms, as far as the
// server asks for it.
bool mayChat();

// For each way into a chat: asks for what is missing. `passed` runs when all is agreed to,
// unless the owner is gone by then.
void checkChat(const Object* owner, const std::function<void()>& passed);
