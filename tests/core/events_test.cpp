#include <gtest/gtest.h>
#include <string>

#include "runtime/core/Dispatcher.h"
#include "runtime/core/Errors.h"

namespace {

constexpr Name ping{"ping"};

struct Listener : Object {
  Listener(std::string& log, char letter) : log(log), letter(letter) {}
  ~Listener() override { log += '~'; }
  void hear() { log += letter; }
  void hearEvent(Event& event) {
    log += event.type == ping ? letter : '?';
    ASSERT_EQ(event.current, event.target);
  }
  void fail() { throw std::runtime_error("failed"); }
  std::string& log;
  char letter;
};

struct ParentedDispatcher : Dispatcher {
  Dispatcher* eventParent() const override { return parent; }
  Dispatcher* parent = nullptr;
};

TEST(Events, ListenersRunOnceInOrderUntilOwnerIsDeleted) {
  std::string log;
  auto source = make<Dispatcher>();
  auto a = make<Listener>(log, 'a');
  auto b = make<Listener>(log, 'b');
  source->on(ping, a.get(), &Listener::hear);
  source->on(ping, b.get(), &Listener::hearEvent);
  source->on(ping, a.get(), &Listener::hear);  // adding it twice has no effect
  source->dispatch(ping);
  EXPECT_EQ(log, "ab");

  a = nullptr;
  source->dispatch(ping);
  EXPECT_EQ(log, "ab~b");
  b->endBonds();
  EXPECT_FALSE(source->has(ping));
  source->on(ping, b.get(), &Listener::hear);
  source->dispatch(ping);
  EXPECT_EQ(log, "ab~bb");
}

TEST(Events, ListenersAddedDuringDispatchWaitForNextOne) {
  std::string log;
  auto source = make<Dispatcher>();
  auto a = make<Listener>(log, 'a');
  auto late = make<Listener>(log, 'l');
  source->on(ping, nullptr, [&] {
    source->off(ping, a.get(), &Listener::hear);
    source->on(ping, late.get(), &Listener::hear);
  });
  source->on(ping, a.get(), &Listener::hear);
  source->dispatch(ping);
  EXPECT_EQ(log, "");
  source->dispatch(ping);
  EXPECT_EQ(log, "l");
}

TEST(Events, ObjectRemovedInItsHandlerLivesUntilDispatchReturns) {
  std::string log;
  auto source = make<Dispatcher>();
  auto own = make<Listener>(log, 'o');
  source->on(ping, own.get(), [&] {
    Listener& self = *own;
    own = nullptr;
    self.log += self.letter;  // the listener must still exist here
  });
  source->dispatch(ping);
  EXPECT_EQ(log, "o~");
}

TEST(Events, DestructorMayCreateReferenceToItsObject) {
  struct Parting : Object {
    explicit Parting(int& ended) : ended(ended) {}
    ~Parting() override {
      ++ended;
      EXPECT_FALSE(Weak<Parting>(this));
      const Ref<Parting> self(this);
    }
    int& ended;
  };
  int ended = 0;
  make<Parting>(ended);
  EXPECT_EQ(ended, 1);
}

TEST(Events, ObjectAwaitingDeletionCanBeReferenced) {
  struct Taker : Object {
    ~Taker() override { const Ref<Object> held(taken); }
    Object* taken = nullptr;
  };
  std::string log;
  auto first = make<Listener>(log, 'a');
  auto last = make<Taker>();
  last->taken = first;
  guarded([&] {
    first = nullptr;
    last = nullptr;
  });
  EXPECT_EQ(log, "~");
}

TEST(Events, RemovedListenerReleasesItsCaptures) {
  std::string log;
  auto source = make<Dispatcher>();
  auto owner = make<Listener>(log, 'a');
  source->on(ping, owner, [held = make<Listener>(log, 'h')] {});
  source->off(ping, owner);
  EXPECT_EQ(log, "~");
  // Adding a listener also removes listeners whose owner has been deleted.
  source->on(ping, owner, [held = make<Listener>(log, 'h')] {});
  owner = nullptr;
  EXPECT_EQ(log, "~~");
  source->on(ping, nullptr, [] {});
  EXPECT_EQ(log, "~~~");
}

TEST(Events, ErrorInListenerIsReportedAndOthersStillRun) {
  std::string log, reported;
  catchErrors([&](const std::exception& error) { reported += error.what(); });
  auto source = make<Dispatcher>();
  auto a = make<Listener>(log, 'a');
  source->on(ping, a.get(), &Listener::fail);
  source->on(ping, a.get(), &Listener::hear);
  source->dispatch(ping);
  catchErrors(nullptr);
  EXPECT_EQ(log, "a");
  EXPECT_EQ(reported, "failed");
}

TEST(Events, BubblingReachesParentsUntilStopped) {
  std::string log;
  auto top = make<ParentedDispatcher>(), middle = make<ParentedDispatcher>(),
       low = make<ParentedDispatcher>();
  low->parent = middle;
  middle->parent = top;
  top->on(ping, nullptr, [&](Event& event) { log += event.target == low ? 't' : '?'; });
  middle->once(ping, nullptr, [&](Event& event) {
    log += 'm';
    event.stop();
  });
  middle->on(ping, nullptr, [&] { log += 'n'; });  // stop() doesn't affect listeners of this object
  Event first(ping, true), second(ping, true);
  low->dispatch(first);
  EXPECT_EQ(log, "mn");
  low->dispatch(second);
  EXPECT_EQ(log, "mnnt");
}

}  // namespace
