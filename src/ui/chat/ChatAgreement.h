#pragma once

#include <functional>

class Object;

// Asks for the player's age and shows the chat's terms, as far as this device has not answered yet.
// `passed` runs when both are agreed to, unless the owner is gone by then.
void checkChat(const Object* owner, const std::function<void()>& passed);
