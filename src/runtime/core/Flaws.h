#pragma once

#include <functional>
#include <string>

// What the program gets over without a word and its makers should know all the same: a text that is
// missing, a picture that can't be had. Only the tools that play the game listen.
void noteFlaw(const std::string& text);
void catchFlaws(std::function<void(const std::string& text)> catcher);
