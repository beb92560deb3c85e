#pragma once

#include <algorithm>
#include <span>
#include <string>
#include <string_view>

// Converts only the letters A to Z, which is enough for keys and links in data files.
inline char lowerCase(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }

inline std::string lowerCase(std::string_view text) {
  std::string lower(text);
  for (char& c : lower) c = lowerCase(c);
  return lower;
}

inline bool sameIgnoringCase(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return lowerCase(x) == lowerCase(y); });
}

// Returns the text without these characters at either end.
inline std::string_view trimmed(std::string_view text, std::string_view blanks = " \t\r\n") {
  const auto from = text.find_first_not_of(blanks);
  if (from == text.npos) return {};
  return text.substr(from, text.find_last_not_of(blanks) - from + 1);
}

// Returns the index of a word in a table, ignoring case, or -1 if the table doesn't contain it.
inline int indexOfWord(std::span<const std::string_view> words, std::string_view word) {
  for (std::size_t i = 0; i < words.size(); ++i)
    if (sameIgnoringCase(words[i], word)) return static_cast<int>(i);
  return -1;
}
