#pragma once

#include <string>
#include <string_view>

// Names and lines that other players have written. Nothing in them is to be trusted.
namespace Util {

// What a reader sees of it, on one line and in at most so many characters: tags are dropped and
// entities decoded, any run of blanks and line breaks is one blank, and what is invisible, turns
// the direction of writing or piles up above a letter is left out.
std::string plainLine(std::string_view foreign, int most);
inline std::string plainName(std::string_view foreign) { return plainLine(foreign, 45); }
// For a place that it shares: of a long plain name only the start, with "...".
std::string shortName(std::string_view name);

// Markup that shows a plain text as it is.
std::string escapeHTML(std::string_view plain);

// Keeps a text that is written from the right to the left in one piece within a line of ours, with
// its closing punctuation at its own end.
std::string ownDirection(std::string plain);

int countCharacters(std::string_view text);
std::string firstCharacters(std::string_view text, int count);

}  // namespace Util
