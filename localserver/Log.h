#pragma once

#include <algorithm>
#include <cstdio>
#include <functional>
#include <set>
#include <string_view>

namespace localserver {

// Writes a line to standard error. Repeated lines are skipped, and the number and length of lines
// are limited, so that clients can't fill the disk with errors.
inline void logLine(std::string_view text) {
  constexpr std::size_t maxLength = 2000;
  static int left = 5000;
  static std::set<std::size_t> written;
  if (left == 0) return;
  const bool isNew = written.insert(std::hash<std::string_view>()(text)).second;
  if (!isNew) return;

  const int length = static_cast<int>(std::min(text.size(), maxLength));
  std::fprintf(stderr, "%.*s\n", length, text.data());
  --left;
  if (left == 0)
    std::fputs("The log is full. Further messages are lost until the next start.\n", stderr);
}

}  // namespace localserver
