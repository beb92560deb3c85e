#include "model/character/PlayerSession.h"

#include <vector>

#include "runtime/core/Object.h"

namespace {

struct Stay : Object {
  std::vector<void (*)()> forgetters;
};

Stay& stay() {
  static auto* stay = new Ref<Stay>(make<Stay>());
  return **stay;
}

}  // namespace

bool PlayerSession::onEnd(void (*forget)()) {
  stay().forgetters.push_back(forget);
  return true;
}

const Object* PlayerSession::owner() { return &stay(); }

void PlayerSession::end() {
  stay().endBonds();
  for (const auto forget : stay().forgetters) forget();
}
