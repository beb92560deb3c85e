#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "runtime/core/Numbers.h"

// The texts that players read, by category and key. Callers name both literally; only the keys of
// errors are the names of their codes.
class LangBook {
 public:
  // Reads art/texts/lang.xml.
  static void init();
  static void read(std::string_view xml);

  // The text with its placeholders, "{0}" to "{9}", filled in the order in which they stand in it,
  // whatever their digits; one that comes again uses up a value, but shows its first. Empty for a
  // key that there is not.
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
