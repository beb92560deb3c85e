#include "runtime/core/Errors.h"

#include <cstdio>

namespace {
std::function<void(const std::exception&)>& catcher() {
  static auto* function = new std::function<void(const std::exception&)>;
  return *function;
}
bool reporting = false;
}  // namespace

void catchErrors(std::function<void(const std::exception&)> function) {
  catcher() = std::move(function);
}

void reportError(const std::exception& error) noexcept {
  if (!reporting && catcher()) {
    reporting = true;
    try {
      catcher()(error);
    } catch (...) {
      std::fprintf(stderr, "error while reporting: %s\n", error.what());
    }
    reporting = false;
  } else {
    std::fprintf(stderr, "error: %s\n", error.what());
  }
}
