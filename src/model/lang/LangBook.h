#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "runtime/core/Numbers.h"

// The texts that players read, by category and key. Use string literals for both, except for error
// messages, whose keys are the names of their codes.
class LangBook {
 public:
  // Reads art/texts/lang.xml.
  static void init();
  static void read(std::string_view xml);

  // Returns a text with its placeholders filled in, or an empty string if it doesn't exist. Values
  // are used in the order in which the placeholders appear, regardless of the digits in "{0}" to
  // "{9}". A repeated placeholder shows the same value again, and the next value is skipped.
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
