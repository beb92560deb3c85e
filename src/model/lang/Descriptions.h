#pragma once

#include <string>

class PetData;

namespace Util {

// The background on which text is shown.
enum class Ground { dark, light };

// Converts the markup in a description to the markup of text fields:
//   ^text^              highlighted text
//   *attack*N*attack*   N per cent of the pet's attack, or N if `pet` is null; also *magic*
//   [link]              name of a pet type
//   %name%              name of the player
// Stops at tags that aren't closed or are in capital letters. `ground` determines the colours.
std::string parseString(std::string text, const PetData* pet = nullptr,
                        Ground ground = Ground::dark);

}  // namespace Util
