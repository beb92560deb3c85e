#pragma once

#include <string>
#include <vector>

// The session controller.
class Project {
 public:
  // What was found wrong in the static data; staff players see it after the log-in.
  static inline std::vector<std::string> WARNINGS;
  static void warn(const std::string& text) { WARNINGS.push_back(text); }
};
