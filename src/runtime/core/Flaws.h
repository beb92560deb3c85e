#pragma once

#include <functional>
#include <string>

// Reports a problem without interrupting the player, such as a missing text or picture. The game
// prints it, and automatic tests fail.
void noteFlaw(const std::string& text);
void catchFlaws(std::function<void(const std::string& text)> catcher);
