#pragma once

#include <string>
#include <string_view>
#include <vector>

struct FilterRef {
  // `word` is in lower case. `replacement` has one star for each character.
  std::string word, replacement;
};

// The blocked words, and the allowed words that contain a blocked one.
class FilterBook {
 public:
  static void init();

  static const std::vector<FilterRef>& words() { return words_; }
  static const std::vector<std::string>& allow() { return allow_; }
  static bool allowWord(std::string_view text);  // `text` must be in lower case

 private:
  static inline std::vector<FilterRef> words_;
  static inline std::vector<std::string> allow_;
};

class Filter {
 public:
  static std::string filter(std::string text);  // replaces blocked words with stars
  static bool allow(const std::string& text);   // true if there are no blocked words
};
