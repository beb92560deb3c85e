/*
 * Makes names from run-time text.
 */
#include "runtime/core/Name.h"

#include <unordered_set>

Name Name::of(std::string_view text) {
  static auto* texts = new std::unordered_set<std::string>;
  // Rehashing doesn't move the strings, so the pointer stays valid.
  return {texts->emplace(text).first->c_str(), hash(text)};
}
