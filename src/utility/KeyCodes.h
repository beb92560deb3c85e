#pragma once

#include <string>
#include <string_view>

// The numbers of the keys in keyboard events, by name.
class KeyCodes {
 public:
  static int getKeyCode(std::string_view name);  // 0 when no key has the name
  static std::string getKeyName(int code);       // empty when no key has the code
};
