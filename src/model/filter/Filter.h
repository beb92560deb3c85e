#pragma once

#include <string>
#include <string_view>
#include <vector>

struct FilterRef {
  std::string word, replacement;  // word in lower case, and one star for each of its characters
};

// The words that players can't use in texts, and the allowed words that contain one of them.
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
