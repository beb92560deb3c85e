#pragma once

#include <functional>
#include <string>

// What the program gets over without a word and its makers should know all the same: a text that is
// missing, a picture that can't be had. The game prints it, and the tools that play it fail.
void noteFlaw(const std::string& text);
void catchFlaws(std::function<void(const std::string& text)> catcher);
