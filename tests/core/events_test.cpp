/*
 * Checks how a Dispatcher calls, keeps and forgets its listeners, and how objects behave while
 * they are being deleted. The fixture holds one source and a log. A Listener writes to the log
 * when it is called and when it is deleted, so one string shows calls and lifetimes in their
 * order. Later tests link dispatchers through eventParent(), and the last group works on objects
 * without events.
 */
#include <gtest/gtest.h>
#include <string>

#include "runtime/core/Dispatcher.h"
#include "runtime/core/Errors.h"

namespace {

constexpr Name ping{"ping"};

// Writes its name to a log whenever it receives an event.
struct Listener : Object {
  Listener(std::string& log, std::string name) : log(log), name(std::move(name)) {}
  ~Listener() override { log += name + " deleted. "; }

  void hear() { log += name + " called. "; }
  void fail() { throw std::runtime_error(name + " failed. "); }

  std::string& log;
  const std::string name;
};

class Events : public testing::Test {
 protected:
  Ref<Listener> listener(const std::string& name) { return make<Listener>(log_, name); }

  // Declared before source_, which is therefore deleted first: functions still stored there may
  // own Listeners, whose destructors write to this log.
  std::string log_;
  const Ref<Dispatcher> source_ = make<Dispatcher>();
};

TEST_F(Events, ReachListenersInOrderOfTheirRegistration) {
  const auto anna = listener("Anna"), ben = listener("Ben");
  source_->on(ping, anna.get(), &Listener::hear);
  source_->on(ping, ben.get(), &Listener::hear);

  source_->dispatch(ping);

  EXPECT_EQ(log_, "Anna called. Ben called. ");
}

TEST_F(Events, ReachMemberFunctionOnceEvenIfItWasAddedTwice) {
  const auto anna = listener("Anna");
  source_->on(ping, anna.get(), &Listener::hear);
  source_->on(ping, anna.get(), &Listener::hear);

  source_->dispatch(ping);

  EXPECT_EQ(log_, "Anna called. ");
}

TEST_F(Events, NameTheirTypeAndSource) {
  bool called = false;
  source_->on(ping, nullptr, [&](Event& event) {
    called = true;
    EXPECT_EQ(event.type, ping);
    EXPECT_EQ(event.target, source_.get());
    EXPECT_EQ(event.current, source_.get());
  });

  source_->dispatch(ping);

  EXPECT_TRUE(called);
}

TEST_F(Events, DoNotReachDeletedListener) {
  auto anna = listener("Anna");
  source_->on(ping, anna.get(), &Listener::hear);
  anna = nullptr;

  source_->dispatch(ping);

  EXPECT_EQ(log_, "Anna deleted. ");
}

// endBonds() removes everything that an object listens to.
TEST_F(Events, DoNotReachListenerAfterEndBonds) {
  const auto anna = listener("Anna");
  source_->on(ping, anna.get(), &Listener::hear);

  anna->endBonds();

  // The source has dropped its entry too, instead of merely skipping it.
  EXPECT_FALSE(source_->has(ping));
  source_->dispatch(ping);
  EXPECT_EQ(log_, "");
}

TEST_F(Events, ReachListenerThatIsAddedAfterEndBonds) {
  const auto anna = listener("Anna");
  anna->endBonds();
  source_->on(ping, anna.get(), &Listener::hear);

  source_->dispatch(ping);

  EXPECT_EQ(log_, "Anna called. ");
}

TEST_F(Events, IgnoreListenerRemovedByAnEarlierOne) {
  const auto anna = listener("Anna");
  // Runs first because it was added first, and removes Anna while the dispatch is under way. So
  // the source can't just walk through a copy of its list; it has to notice removals before each
  // call.
  source_->on(ping, nullptr, [&] { source_->off(ping, anna.get(), &Listener::hear); });
  source_->on(ping, anna.get(), &Listener::hear);

  source_->dispatch(ping);

  EXPECT_EQ(log_, "");
}

TEST_F(Events, ReachListenerAddedDuringDispatchOnlyNextTime) {
  const auto anna = listener("Anna");
  // Added with once(), so the second dispatch doesn't run it again and finds just Anna.
  source_->once(ping, nullptr, [&] { source_->on(ping, anna.get(), &Listener::hear); });

  source_->dispatch(ping);
  EXPECT_EQ(log_, "");

  source_->dispatch(ping);
  EXPECT_EQ(log_, "Anna called. ");
}

TEST_F(Events, KeepListenerAliveUntilItsHandlerReturns) {
  auto anna = listener("Anna");
  source_->on(ping, anna.get(), [&] {
    // Taken before anna is reset, since the pointer can't be followed afterwards. The object
    // itself lives on because the dispatch holds on to it, so its deletion is logged after the
    // call.
    Listener& self = *anna;
    anna = nullptr;  // the last reference
    self.hear();
  });

  source_->dispatch(ping);

  EXPECT_EQ(log_, "Anna called. Anna deleted. ");
}

TEST_F(Events, ReleaseCapturesOfRemovedListener) {
  const auto owner = listener("owner");
  // Nothing but the function owns the object named captured, so its deletion shows that off()
  // releases the function at once, without waiting for a dispatch.
  source_->on(ping, owner, [held = listener("captured")] {});

  source_->off(ping, owner);

  EXPECT_EQ(log_, "captured deleted. ");
}

// A source that never sends an event must not collect the functions of deleted listeners. Here, the
// captured object shows when the function is deleted.
TEST_F(Events, ForgetDeletedListenersWhenAnotherIsAdded) {
  auto anna = listener("Anna");
  source_->on(ping, anna, [captured = listener("captured object")] {});
  anna = nullptr;
  EXPECT_EQ(log_, "Anna deleted. ");

  // Anna's function is still stored in the source at this point; adding a listener clears it away.
  source_->on(ping, nullptr, [] {});

  EXPECT_EQ(log_, "Anna deleted. captured object deleted. ");
}

TEST_F(Events, ReachOtherListenersAfterError) {
  catchErrors([this](const std::exception& error) { log_ += error.what(); });
  const auto anna = listener("Anna"), ben = listener("Ben");
  source_->on(ping, anna.get(), &Listener::fail);
  source_->on(ping, ben.get(), &Listener::hear);

  source_->dispatch(ping);

  // The handler refers to this test, so it must not stay installed after it.
  catchErrors(nullptr);
  EXPECT_EQ(log_, "Anna failed. Ben called. ");
}

struct ChildDispatcher : Dispatcher {
  explicit ChildDispatcher(Dispatcher* parent) : parent(parent) {}
  Dispatcher* eventParent() const override { return parent; }
  Dispatcher* parent;
};

// A ping that also reaches the parents of its source.
struct BubblingEvent : Event {
  BubblingEvent() : Event(ping, true) {}
};

TEST_F(Events, BubbleToParents) {
  // The child points to middle and middle to source_, so the event climbs two steps. Its target
  // remains the child, where it started.
  const auto middle = make<ChildDispatcher>(source_), child = make<ChildDispatcher>(middle);
  Dispatcher* target = nullptr;
  source_->on(ping, nullptr, [&](Event& event) { target = event.target; });

  child->dispatch(BubblingEvent());

  EXPECT_EQ(target, child.get());
}

// The other listeners of the same object are still called.
TEST_F(Events, DoNotReachParentIfListenerStopsThem) {
  const auto child = make<ChildDispatcher>(source_);
  const auto anna = listener("Anna"), parent = listener("parent");
  source_->on(ping, parent.get(), &Listener::hear);
  child->on(ping, nullptr, [](Event& event) { event.stop(); });
  child->on(ping, anna.get(), &Listener::hear);

  child->dispatch(BubblingEvent());

  EXPECT_EQ(log_, "Anna called. ");
}

TEST_F(Events, ReachOneTimeListenerOnlyOnce) {
  const auto anna = listener("Anna");
  source_->once(ping, anna.get(), &Listener::hear);

  source_->dispatch(ping);
  source_->dispatch(ping);

  EXPECT_EQ(log_, "Anna called. ");
}

// Functions that a destructor calls may take a reference to the object. When that reference ends,
// the object must not be deleted again.
TEST(DeletedObject, MayCreateReferenceToItselfInDestructor) {
  struct SelfReferring : Object {
    explicit SelfReferring(int& deletions) : deletions(deletions) {}
    ~SelfReferring() override {
      ++deletions;
      // The count of references is already zero here. This one raises it to one and drops it
      // again, which must not start a second deletion, or deletions would exceed 1.
      const Ref<SelfReferring> self(this);
    }
    int& deletions;
  };
  int deletions = 0;

  make<SelfReferring>(deletions);

  EXPECT_EQ(deletions, 1);
}

TEST(DeletedObject, CannotBeReferencedWeaklyInDestructor) {
  struct SelfReferring : Object {
    // A weak reference made now would outlive the object, so it has to come out empty.
    ~SelfReferring() override { EXPECT_FALSE(Weak<SelfReferring>(this)); }
  };

  make<SelfReferring>();
}

// Inside guarded(), objects are deleted only at the end, the last one first.
TEST(DeletedObject, IsDeletedOnceEvenIfAnotherDestructorUsesIt) {
  struct Friend : Object {
    ~Friend() override { const Ref<Object> reference(anna); }
    Object* anna = nullptr;
  };
  std::string log;
  auto anna = make<Listener>(log, "Anna");
  auto friendOfAnna = make<Friend>();
  friendOfAnna->anna = anna;

  // Anna is released first but deleted last. The destructor of the friend therefore finds her
  // still in memory, takes a reference and drops it again. That must not put her up for deletion a
  // second time, or the log would name her twice.
  guarded([&] {
    anna = nullptr;
    friendOfAnna = nullptr;
  });

  EXPECT_EQ(log, "Anna deleted. ");
}

}  // namespace
