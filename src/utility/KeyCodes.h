#pragma once

#include <string>
#include <string_view>

// Names of the key codes in keyboard events.
class KeyCodes {
 public:
  static int getKeyCode(std::string_view name);  // 0 if unknown
  static std::string getKeyName(int code);       // empty if unknown
};
