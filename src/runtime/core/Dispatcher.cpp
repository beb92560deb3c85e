#include "runtime/core/Dispatcher.h"

#include <algorithm>

#include "runtime/core/Errors.h"

void Dispatcher::addListener(Name type, const Object* owner, Handler handler, Calls calls) {
  forgetEnded();
  for (const auto& listener : listeners_) {
    if (listener->removed || listener->type != type || !listener->owner.belongsTo(owner)) continue;
    // Don't register a member function twice, or it would run twice for each event.
    if (listener->handler.sameMethod(handler)) return;
  }

  listeners_.push_back(
      std::make_unique<Listener>(Listener{type, Bond(owner), std::move(handler), calls}));
}

void Dispatcher::removeListener(Name type, const Object* owner, const Handler* handler) {
  for (const auto& listener : listeners_) {
    if (listener->type != type || !listener->owner.belongsTo(owner)) continue;
    if (!handler || listener->handler.sameMethod(*handler)) listener->removed = true;
  }
  forgetEnded();
}

// Deletes removed listeners and those of destroyed owners. Also called when a listener is added, so
// that they can't accumulate in a dispatcher that never dispatches anything.
void Dispatcher::forgetEnded() {
  if (running_ > 0) return;  // runListeners() is using the list
  KeepAlive keep;            // the handlers may hold the last reference to an object
  std::erase_if(listeners_, [](const auto& listener) { return !listener->active(); });
}

bool Dispatcher::has(Name type) const {
  return std::ranges::any_of(listeners_, [&](const auto& listener) {
    return listener->type == type && listener->active();
  });
}

void Dispatcher::dispatch(Event& event) {
  KeepAlive keep;
  event.target = this;
  if (!event.bubbles) {
    runListeners(event);
    return;
  }

  // Find all parents first, because a listener may remove an object from its parent.
  std::vector<Dispatcher*> path;
  for (Dispatcher* at = this; at; at = at->eventParent()) path.push_back(at);
  for (Dispatcher* at : path) {
    at->runListeners(event);
    if (event.stopped_) break;
  }
}

void Dispatcher::runListeners(Event& event) {
  if (listeners_.empty()) return;
  event.current = this;
  ++running_;

  // Listeners that are added meanwhile don't receive this event.
  const std::size_t count = listeners_.size();
  for (std::size_t i = 0; i < count; ++i) {
    Listener& listener = *listeners_[i];
    if (listener.type != event.type || !listener.active()) continue;
    if (listener.calls == Calls::ONCE) listener.removed = true;
    guarded([&] { listener.handler(event); });
  }

  --running_;
  forgetEnded();
}
