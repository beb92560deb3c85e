#pragma once

#include <string>
#include <string_view>

// Functions for names and messages from other players.
namespace Util {

// Returns the visible text on a single line, with at most `maxLength` characters. Removes tags,
// decodes entities and reduces whitespace to single spaces. Leaves out characters that are
// invisible, change the direction of writing or pile up above a letter.
std::string plainLine(std::string_view untrusted, int maxLength);
inline std::string plainName(std::string_view untrusted) { return plainLine(untrusted, 45); }
// Shortens a long name and adds "...", for places where it shares a line with other text.
std::string shortName(std::string_view name);

// Converts plain text to markup that displays it unchanged.
std::string escapeHTML(std::string_view plain);

// Isolates text that is written from right to left. Otherwise it could change the order of the rest
// of the line, and its punctuation would be on the wrong side.
std::string isolateDirection(std::string plain);

int countCharacters(std::string_view text);
std::string firstCharacters(std::string_view text, int count);

}  // namespace Util
