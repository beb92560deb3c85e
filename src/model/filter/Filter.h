#pragma once

#include <string>
#include <string_view>
#include <vector>

struct FilterRef {
  std::string word, replacement;  // in small letters; a star for each character
};

// Words that players may not show each other, and longer ones that may hold them.
class FilterBook {
 public:
  static void init();

  static const std::vector<FilterRef>& words() { return words_; }
  static const std::vector<std::string>& allow() { return allow_; }
  static bool allowWord(std::string_view text);  // in small letters

 private:
  static inline std::vector<FilterRef> words_;
  static inline std::vector<std::string> allow_;
};

class Filter {
 public:
  static std::string filter(std::string text);  // with stars for blocked words
  static bool allow(const std::string& text);   // whether it holds none
};
