#include "utility/UntrustedText.h"

#include <algorithm>
#include <glib.h>

#include "runtime/display/Markup.h"

namespace {

// The maximum number of combining marks above, below or beside a letter. This is enough for any
// script.
constexpr int maxMarks = 4, maxMarksBeside = 6;

bool isBlank(gunichar c) {
  constexpr gunichar emptyLetters[] = {0x115F, 0x1160, 0x2800, 0x3164, 0xFFA0};
  return g_unichar_isspace(c) || std::ranges::count(emptyLetters, c) > 0;
}

// Joiners connect letters in some scripts, combine several emoji into one, or select their style.
bool isJoiner(gunichar c) {
  return c == 0x200C || c == 0x200D || c == 0x034F || (c >= 0xFE00 && c <= 0xFE0F) ||
         (c >= 0xE0020 && c <= 0xE01EF);
}

bool isContinuation(char byte) { return (byte & 0xC0) == 0x80; }

}  // namespace

namespace Util {

std::string plainLine(std::string_view untrusted, int maxLength) {
  const std::string text = parseMarkup(untrusted, {}).text;
  std::string line;
  gunichar last = ' ';
  int marks = 0, marksBeside = 0;
  for (const char* at = text.c_str(); *at && maxLength > 0; at = g_utf8_next_char(at)) {
    gunichar c = g_utf8_get_char(at);
    if (isBlank(c)) c = ' ';
    if (c == ' ' && last == ' ') continue;
    // Skip joiners after Latin letters. They have no use there except to hide a word from the
    // filter.
    if (isJoiner(c) ? last < 0x80 && !g_unichar_isdigit(last)
                    : g_unichar_type(c) == G_UNICODE_FORMAT)
      continue;
    const bool beside = g_unichar_type(c) == G_UNICODE_SPACING_MARK;
    if (!g_unichar_ismark(c))
      marks = marksBeside = 0;
    else if (beside ? ++marksBeside > maxMarksBeside : ++marks > maxMarks)
      continue;
    char bytes[6];
    line.append(bytes, g_unichar_to_utf8(c, bytes));
    last = c;
    --maxLength;
  }
  if (line.ends_with(' ')) line.pop_back();
  return line;
}

std::string shortName(std::string_view name) {
  constexpr int maxLength = 24;
  return countCharacters(name) > maxLength ? firstCharacters(name, maxLength - 2) + "..."
                                           : std::string(name);
}

std::string escapeHTML(std::string_view plain) {
  std::string markup;
  for (const char c : plain) {
    if (c == '<')
      markup += "&lt;";
    else if (c == '>')
      markup += "&gt;";
    else if (c == '&')
      markup += "&amp;";
    else
      markup += c;
  }
  return markup;
}

std::string isolateDirection(std::string plain) {
  const auto runsLeft = [](gunichar c) {
    return (c >= 0x0590 && c < 0x0900) || (c >= 0xFB1D && c < 0xFE00) ||
           (c >= 0xFE70 && c < 0xFEFF);
  };
  for (const char* at = plain.c_str(); *at; at = g_utf8_next_char(at))
    if (runsLeft(g_utf8_get_char(at))) return "\u200E\u2068" + plain + "\u2069";
  return plain;
}

int countCharacters(std::string_view text) {
  return static_cast<int>(text.size() - std::ranges::count_if(text, isContinuation));
}

std::string firstCharacters(std::string_view text, int count) {
  const auto end =
      std::ranges::find_if(text, [&](char byte) { return !isContinuation(byte) && count-- <= 0; });
  return {text.begin(), end};
}

}  // namespace Util
