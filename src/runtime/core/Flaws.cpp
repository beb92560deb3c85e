/*
 * Forwards texts to one replaceable handler, dropping them while none is set.
 */
#include "runtime/core/Flaws.h"

static std::function<void(const std::string&)>& catcher() {
  // Never destroyed, so it outlives static destructors.
  static auto* function = new std::function<void(const std::string&)>;
  return *function;
}

void noteFlaw(const std::string& text) {
  if (catcher()) catcher()(text);
}

void catchFlaws(std::function<void(const std::string&)> function) {
  catcher() = std::move(function);
}
