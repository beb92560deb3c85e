#pragma once

#include <string>
#include <string_view>

class PetData;

// The small markup of descriptions, and what players type.
namespace Util {

// Expands the markup of a description into the markup of text fields:
//   ^text^              highlighted
//   *attack*N*attack*   N per cent of the pet's attack, or N itself without a pet; also *magic*
//   [link]              the name of an element
//   %name%              the player's name
// A mark without its end, or in capitals, stops the expansion.
std::string parseString(std::string text, const PetData* pet = nullptr);

// Takes the tags out of a text and makes sure that none can form again.
std::string stripHTML(std::string_view text);
// One blank for each run of them, none at the ends.
std::string removeExtraWhiteSpace(std::string_view text);
std::string trimSpacing(std::string_view text);  // without any blank
bool emailIsValid(std::string_view text);
// The first number in a text such as "$4.99"; 0 when there is none.
double getPrice(std::string_view text);

}  // namespace Util
