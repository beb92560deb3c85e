#include "utility/UntrustedText.h"

#include <algorithm>
#include <glib.h>

#include "runtime/display/Markup.h"

namespace {

// The maximum number of combining marks above, below or beside a letter. This is enough for any
// script.
constexpr int MAX_MARKS = 4;         // above and below
constexpr int MAX_MARKS_BESIDE = 6;  // beside

bool isBlank(gunichar c) {
  constexpr gunichar emptyLetters[] = {0x115F, 0x1160, 0x2800, 0x3164, 0xFFA0};
  return g_unichar_isspace(c) || std::ranges::count(emptyLetters, c) > 0;
}

// Joiners connect letters in some scripts, combine several emoji into one, or select their style.
bool isJoiner(gunichar c) {
  return c == 0x200C || c == 0x200D || c == 0x034F || (c >= 0xFE00 && c <= 0xFE0F) ||
         (c >= 0xE0020 && c <= 0xE01EF);
}

// True for all bytes of a character in UTF-8 except its first.
bool isContinuation(char byte) { return (byte & 0xC0) == 0x80; }

// True for invisible characters that aren't needed after `previous`.
bool isUselessFormat(gunichar c, gunichar previous) {
  if (!isJoiner(c)) return g_unichar_type(c) == G_UNICODE_FORMAT;
  // After a digit, a joiner can be part of an emoji, such as a keycap. After other ASCII
  // characters, its only use is to hide a word from the filter.
  const bool isAscii = previous < 0x80;
  return isAscii && !g_unichar_isdigit(previous);
}

// Counts the combining marks of the current letter.
class MarkCounter {
 public:
  // Adds the next character. Returns false if it is one mark too many.
  bool add(gunichar c) {
    const bool startsLetter = !g_unichar_ismark(c);
    if (startsLetter) {
      marks_ = marksBeside_ = 0;
      return true;
    }
    const bool isBeside = g_unichar_type(c) == G_UNICODE_SPACING_MARK;
    if (isBeside) {
      ++marksBeside_;
      return marksBeside_ <= MAX_MARKS_BESIDE;
    }
    ++marks_;
    return marks_ <= MAX_MARKS;
  }

 private:
  int marks_ = 0, marksBeside_ = 0;
};

// Appends a character in UTF-8.
void append(std::string& text, gunichar c) {
  char bytes[6];
  text.append(bytes, g_unichar_to_utf8(c, bytes));
}

bool isRightToLeft(gunichar c) {
  return (c >= 0x0590 && c < 0x0900) || (c >= 0xFB1D && c < 0xFE00) || (c >= 0xFE70 && c < 0xFEFF);
}

}  // namespace

namespace Util {

std::string plainLine(std::string_view untrusted, int maxLength) {
  const std::string text = parseMarkup(untrusted, {}).text;
  std::string line;
  int length = 0;       // in characters
  gunichar last = ' ';  // so that blanks at the beginning are skipped
  MarkCounter marks;
  for (const char* at = text.c_str(); *at && length < maxLength; at = g_utf8_next_char(at)) {
    const gunichar original = g_utf8_get_char(at);
    const gunichar c = isBlank(original) ? ' ' : original;
    const bool repeatsSpace = c == ' ' && last == ' ';
    if (repeatsSpace || isUselessFormat(c, last)) continue;
    const bool isOneMarkTooMany = !marks.add(c);
    if (isOneMarkTooMany) continue;

    append(line, c);
    last = c;
    ++length;
  }
  if (line.ends_with(' ')) line.pop_back();
  return line;
}

std::string shortName(std::string_view name) {
  constexpr int maxLength = 24;
  if (countCharacters(name) <= maxLength) return std::string(name);
  return firstCharacters(name, maxLength - 2) + "...";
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
  // left-to-right mark, first strong isolate, and the end of the isolate
  constexpr const char *BEGIN = "\u200E\u2068", *END = "\u2069";
  for (const char* at = plain.c_str(); *at; at = g_utf8_next_char(at)) {
    if (isRightToLeft(g_utf8_get_char(at))) return BEGIN + plain + END;
  }
  return plain;
}

int countCharacters(std::string_view text) {
  return static_cast<int>(text.size() - std::ranges::count_if(text, isContinuation));
}

std::string firstCharacters(std::string_view text, int count) {
  int characters = 0;
  std::size_t end = 0;  // in bytes
  for (; end < text.size(); ++end) {
    if (isContinuation(text[end])) continue;
    if (characters >= count) break;
    ++characters;
  }
  return std::string(text.substr(0, end));
}

}  // namespace Util
