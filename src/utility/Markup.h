#pragma once

#include <string>
#include <string_view>

// Functions for text typed by the player.
namespace Util {

// Removes all tags, and escapes characters that could form new ones.
std::string stripHTML(std::string_view text);
// Replaces several spaces in a row with one, and removes spaces at both ends.
std::string removeExtraWhiteSpace(std::string_view text);
std::string trimSpacing(std::string_view text);  // removes all spaces, even between words
bool emailIsValid(std::string_view text);
// Returns the first number in a string such as "$4.99", or 0.
double getPrice(std::string_view text);

}  // namespace Util
