#pragma once

#include <functional>
#include <string>

// Reports a problem that doesn't concern the player, such as a missing text or picture. The game
// prints it, and the tools that play the game exit with an error.
void noteFlaw(const std::string& text);
void catchFlaws(std::function<void(const std::string& text)> catcher);
