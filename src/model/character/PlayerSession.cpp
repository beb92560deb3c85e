/*
 * Keeps clean-up functions in one shared list and, whenever a session ends, runs them in
 * registration order after ending the bonds.
 */
#include "model/character/PlayerSession.h"

#include <vector>

#include "runtime/core/Object.h"

namespace {

struct State : Object {
  std::vector<void (*)()> cleanUps;
};

State& state() {
  // Created on first use, because onEnd() may run during static initialization.
  static auto* state = new Ref<State>(make<State>());
  return **state;
}

}  // namespace

bool PlayerSession::onEnd(void (*cleanUp)()) {
  state().cleanUps.push_back(cleanUp);
  return true;
}

const Object* PlayerSession::owner() { return &state(); }

void PlayerSession::end() {
  state().endBonds();
  for (const auto cleanUp : state().cleanUps) cleanUp();
}
