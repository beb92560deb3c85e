#pragma once

#include <functional>
#include <string>

// The system's clipboard. Tests replace these functions with their own.
struct Clipboard {
  static std::function<std::string()> read;
  static std::function<void(const std::string&)> write;
};
