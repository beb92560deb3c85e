#pragma once

#include <string>

class PetData;

namespace Util {

// What a text lies on: a dark panel, or paper and speech bubbles.
enum class Ground { dark, light };

// Expands the markup of a description into the markup of text fields:
//   ^text^              highlighted
//   *attack*N*attack*   N per cent of the pet's attack, or N itself without a pet; also *magic*
//   [link]              the name of an element
//   %name%              the player's name
// A mark without its end, or in capitals, stops the expansion. The colours are those that can be
// read on the ground.
std::string parseString(std::string text, const PetData* pet = nullptr,
                        Ground ground = Ground::dark);

}  // namespace Util
