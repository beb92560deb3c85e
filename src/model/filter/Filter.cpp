#include "model/filter/Filter.h"

#include <algorithm>
#include <glib.h>

#include "model/xml/XMLBook.h"
#include "runtime/core/Text.h"
#include "utility/UntrustedText.h"

// Converts text to lower case without changing its length. Letters whose lower-case form has a
// different length stay unchanged.
static std::string toLowerCase(std::string text) {
  for (std::size_t at = 0; at < text.size(); ++at) {
    const gunichar letter = g_utf8_get_char_validated(&text[at], text.size() - at);
    if (!g_unichar_validate(letter)) continue;  // also skips bytes in the middle of a character
    char lower[6];
    const int length = g_unichar_to_utf8(g_unichar_tolower(letter), lower);
    if (length == g_unichar_to_utf8(letter, nullptr)) text.replace(at, length, lower, length);
  }
  return text;
}

void FilterBook::init() {
  words_.clear();
  allow_.clear();
  for (const pugi::xml_node& element : XMLBook::needXML("FilterBook.xml")) {
    std::string word = toLowerCase(element.child_value());
    // Spaces around a word are part of it, but line breaks and indentation aren't.
    if (word.find('\n') != word.npos) word = trimmed(word);
    if (word.empty()) continue;  // an empty word would match everywhere
    if (element.name() == std::string_view("allow")) allow_.push_back(word);
    if (element.name() != std::string_view("word")) continue;
    words_.push_back({word, std::string(Util::countCharacters(word), '*')});
  }
}

bool FilterBook::allowWord(std::string_view text) { return std::ranges::count(allow_, text) > 0; }

namespace {

constexpr std::size_t MAX_LETTERS = 1000;  // maximum number of letters before or after a match
constexpr int MAX_MATCHES = 1000;          // maximum number of matches to check for each word

bool isLetter(char c) { return c >= 'a' && c <= 'z'; }

// Returns the whole word around a position, or an empty string if it is too long.
std::string_view getWord(std::string_view text, std::size_t at) {
  std::size_t begin = at, end = at + 1;
  if (isLetter(text[at]))
    while (begin > 0 && isLetter(text[begin - 1]) && at - begin < MAX_LETTERS) --begin;
  else
    ++begin;
  while (end < text.size() && isLetter(text[end]) && end - at < MAX_LETTERS) ++end;
  const bool tooLong = at + 1 - begin > MAX_LETTERS || end - at >= MAX_LETTERS;
  return tooLong ? "" : text.substr(begin, end - begin);
}

// Returns the position of the next match that isn't part of an allowed word, or npos. Both strings
// must be in lower case. Gives up when `matchesLeft` reaches 0.
std::size_t findBlocked(std::string_view text, std::string_view word, std::size_t from,
                        int& matchesLeft) {
  while (matchesLeft > 0) {
    --matchesLeft;
    const std::size_t at = text.find(word, from);
    if (at == text.npos) return text.npos;

    const bool allowed = FilterBook::allowWord(getWord(text, at));
    if (!allowed) return at;
    from = at + word.size();
  }
  return text.npos;
}

}  // namespace

std::string Filter::filter(std::string text) {
  std::string lower = toLowerCase(text);
  for (const auto& [word, stars] : FilterBook::words()) {
    int matchesLeft = MAX_MATCHES;
    std::size_t at = findBlocked(lower, word, 0, matchesLeft);
    while (at != lower.npos) {
      lower.replace(at, word.size(), stars);
      text.replace(at, word.size(), stars);
      at = findBlocked(lower, word, at + stars.size(), matchesLeft);
    }
  }
  return text;
}

bool Filter::allow(const std::string& text) {
  const std::string lower = toLowerCase(text);
  for (const FilterRef& blocked : FilterBook::words()) {
    int matchesLeft = MAX_MATCHES;
    if (findBlocked(lower, blocked.word, 0, matchesLeft) != lower.npos) return false;
  }
  return true;
}
