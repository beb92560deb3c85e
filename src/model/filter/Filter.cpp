#include "model/filter/Filter.h"

#include <algorithm>
#include <glib.h>

#include "model/xml/XMLBook.h"
#include "runtime/core/Text.h"
#include "utility/UntrustedText.h"

// Converts text to lower case without changing its length. Letters whose lower-case form has a
// different length stay unchanged.
static std::string toLowerCase(const std::string& text) {
  std::string result = text;
  for (std::size_t at = 0; at < text.size(); ++at) {
    const gunichar letter = g_utf8_get_char_validated(&text[at], text.size() - at);
    if (!g_unichar_validate(letter)) continue;  // also skips bytes in the middle of a character

    char lower[6];
    const int length = g_unichar_to_utf8(g_unichar_tolower(letter), lower);
    const bool isSameLength = length == g_unichar_to_utf8(letter, nullptr);
    if (isSameLength) result.replace(at, length, lower, length);
  }
  return result;
}

void FilterBook::init() {
  words_.clear();
  allow_.clear();
  for (const pugi::xml_node& element : XMLBook::needXML("FilterBook.xml")) {
    std::string word = toLowerCase(element.child_value());
    // Spaces around a word are part of it, but line breaks and indentation aren't.
    if (word.find('\n') != word.npos) word = trimmed(word);
    if (word.empty()) continue;  // an empty word would match everywhere

    const std::string_view kind = element.name();
    if (kind == "allow")
      allow_.push_back(word);
    else if (kind == "word")
      words_.push_back({word, std::string(Util::countCharacters(word), '*')});
  }
}

bool FilterBook::allowWord(std::string_view text) { return std::ranges::count(allow_, text) > 0; }

namespace {

// These limits keep the filter fast for very long texts.
constexpr std::size_t MAX_LETTERS = 1000;  // letters before or after the start of a match
constexpr int MAX_MATCHES = 1000;          // matches to check for each blocked word

bool isLetter(char c) { return c >= 'a' && c <= 'z'; }

// Returns the number of letters up to the first other character. Stops at MAX_LETTERS.
template <class Iterator>
std::size_t countLetters(Iterator begin, Iterator end) {
  std::size_t count = 0;
  while (begin != end && isLetter(*begin) && count < MAX_LETTERS) {
    ++begin;
    ++count;
  }
  return count;
}

// Returns the whole word that contains the start of a match, or an empty string if it is too long.
std::string_view getWord(std::string_view text, std::size_t match) {
  // If the match starts with a space, for example, use the word that follows.
  const std::size_t start = isLetter(text[match]) ? match : match + 1;
  const std::string_view before = text.substr(0, start);
  const std::string_view after = text.substr(start);

  const std::size_t lettersBefore = countLetters(before.rbegin(), before.rend());
  const std::size_t lettersAfter = countLetters(after.begin(), after.end());
  const bool isTooLong = lettersBefore == MAX_LETTERS || lettersAfter == MAX_LETTERS;
  if (isTooLong) return "";
  return text.substr(start - lettersBefore, lettersBefore + lettersAfter);
}

// Searches for a blocked word. Skips matches that are part of an allowed word.
class WordSearch {
 public:
  explicit WordSearch(std::string_view word) : word_(word) {}

  // Returns the position of the next match at or after `from`, or npos. `text` must be in lower
  // case.
  std::size_t next(std::string_view text, std::size_t from) {
    while (checkedMatches_ < MAX_MATCHES) {
      ++checkedMatches_;
      const std::size_t match = text.find(word_, from);
      if (match == text.npos) return text.npos;

      const bool isAllowed = FilterBook::allowWord(getWord(text, match));
      if (!isAllowed) return match;
      from = match + word_.size();
    }
    return text.npos;
  }

 private:
  std::string_view word_;
  int checkedMatches_ = 0;
};

}  // namespace

std::string Filter::filter(std::string text) {
  // Search in a copy in lower case. Each letter has the same position in both.
  std::string lower = toLowerCase(text);
  for (const auto& [word, stars] : FilterBook::words()) {
    WordSearch search(word);
    std::size_t match = search.next(lower, 0);
    while (match != lower.npos) {
      text.replace(match, word.size(), stars);
      lower.replace(match, word.size(), stars);
      match = search.next(lower, match + stars.size());
    }
  }
  return text;
}

bool Filter::allow(const std::string& text) {
  const std::string lower = toLowerCase(text);
  for (const FilterRef& blocked : FilterBook::words()) {
    const bool isBlocked = WordSearch(blocked.word).next(lower, 0) != lower.npos;
    if (isBlocked) return false;
  }
  return true;
}
