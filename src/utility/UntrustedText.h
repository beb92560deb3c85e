#pragma once

#include <string>
#include <string_view>

// Functions for names and messages from other players.
namespace Util {

// Returns the visible text on a single line, with at most `maxLength` characters. Removes tags and
// characters that are invisible or disturb the layout.
std::string plainLine(std::string_view untrusted, int maxLength);
inline std::string plainName(std::string_view untrusted) { return plainLine(untrusted, 45); }
// Shortens a long name and adds "...".
std::string shortName(std::string_view name);

// Converts plain text to markup that displays it unchanged.
std::string escapeHTML(std::string_view plain);

// Isolates right-to-left text, so that it doesn't change the order of the rest of the line.
std::string isolateDirection(std::string plain);

int countCharacters(std::string_view text);
std::string firstCharacters(std::string_view text, int count);

}  // namespace Util
