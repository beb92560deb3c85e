#pragma once

#include <functional>

class Object;

// What other players write is only shown to somebody who is old enough and has accepted the terms,
// as far as the server asks for it.
bool mayChat();

// For each way to what others write: asks for what is missing. `passed` runs when all is agreed to,
// unless the owner is gone by then.
void checkChat(const Object* owner, const std::function<void()>& passed);
