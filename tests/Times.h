#pragma once

#include <string>
#include <string_view>

// Returns the text repeated this often.
inline std::string times(int count, std::string_view text) {
  std::string all;
  for (int i = 0; i < count; ++i) all += text;
  return all;
}
