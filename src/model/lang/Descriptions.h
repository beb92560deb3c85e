#pragma once

#include <string>

class PetData;

namespace Util {

// Expands the markup of a description into the markup of text fields:
//   ^text^              highlighted
//   *attack*N*attack*   N per cent of the pet's attack, or N itself without a pet; also *magic*
//   [link]              the name of an element
//   %name%              the player's name
// A mark without its end, or in capitals, stops the expansion.
std::string parseString(std::string text, const PetData* pet = nullptr);

}  // namespace Util
