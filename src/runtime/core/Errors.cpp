#include "runtime/core/Errors.h"

#include <cstdio>

namespace {

std::function<void(const std::exception&)>& catcher() {
  static auto* function = new std::function<void(const std::exception&)>;
  return *function;
}

bool reporting = false;  // true while the catcher is running

}  // namespace

void catchErrors(std::function<void(const std::exception&)> function) {
  catcher() = std::move(function);
}

void reportError(const std::exception& error) noexcept {
  // An error in the catcher isn't passed to the catcher again.
  if (reporting || !catcher()) {
    std::fprintf(stderr, "error: %s\n", error.what());
    return;
  }

  reporting = true;
  try {
    catcher()(error);
  } catch (...) {
    std::fprintf(stderr, "error while reporting: %s\n", error.what());
  }
  reporting = false;
}
