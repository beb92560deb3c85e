#pragma once

#include <functional>
#include <string>

// The clipboard of the system. Tests put their own functions in place of these.
struct Clipboard {
  static std::function<std::string()> read;
  static std::function<void(const std::string&)> write;
};
