#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "runtime/core/Numbers.h"

// The text shown to players, by category and key. Use string literals for both, so that a test can
// check that the text exists.
class LangBook {
 public:
  // Reads art/texts/lang.xml.
  static void init();
  static void read(std::string_view xml);

  // Returns the text for a key, with its placeholders filled in. Empty if there is no such text.
  template <class... A>
  static std::string lookupString(std::string_view category, std::string_view key,
                                  const A&... values) {
    return fill(category, key, {asText(values)...});
  }

 private:
  static std::string asText(std::string_view value) { return std::string(value); }
  static std::string asText(double value) { return decimal(value); }

  static std::string fill(std::string_view category, std::string_view key,
                          const std::vector<std::string>& values);
};
