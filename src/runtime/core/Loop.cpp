#include "runtime/core/Loop.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <queue>
#include <time.h>

#include "runtime/core/Errors.h"

namespace {

double systemClock() {
  using namespace std::chrono;
  return duration<double, std::milli>(system_clock::now().time_since_epoch()).count();
}

// Returns a time in milliseconds that also advances while the machine is asleep.
double realTime() {
  timespec time;
  clock_gettime(CLOCK_BOOTTIME, &time);
  return time.tv_sec * 1e3 + time.tv_nsec / 1e6;
}

// All times are in milliseconds.
struct Ticks {
  double now = 0;  // since the program started
  double wallAtStart = std::floor(systemClock());
  double framesPerSecond = 30;
  double nextFrame = 1000.0 / 30;
};

Ticks& ticks() {
  static Ticks ticks;
  return ticks;
}

}  // namespace

class TimerQueue {
 public:
  static TimerQueue& get() {
    static auto* queue = new TimerQueue;
    return *queue;
  }

  // `due` is NaN if the timer never runs.
  void add(Timer* timer, double due) {
    if (std::isnan(due)) return timer->stop();
    entries_.push({due, ++sequence_, timer->run_, Ref<Timer>(timer)});
  }

  // Returns infinity if there is no timer.
  double nextDue() {
    while (!entries_.empty() && entries_.top().isOutdated()) entries_.pop();
    return entries_.empty() ? HUGE_VAL : entries_.top().due;
  }

  void runFirst() {
    const Ref<Timer> timer = entries_.top().timer;
    entries_.pop();

    // Prepare the next call first, because this one may stop or restart the timer.
    ++timer->fired_;
    const bool repeatsForever = timer->times_ == 0;
    if (repeatsForever || timer->fired_ < timer->times_)
      add(timer.get(), Loop::now() + std::max(timer->period_, 1.0));
    else
      timer->running_ = false;

    guarded([&] { timer->call_(); });
  }

 private:
  struct Entry {
    double due;
    unsigned long sequence;  // keeps the order of timers that are due at the same time
    unsigned run;            // the timer's `run_` when the entry was added
    Ref<Timer> timer;

    bool isOutdated() const {
      const bool restarted = run != timer->run_;
      return !timer->running_ || restarted || !timer->owner_.alive();
    }

    // Reversed, because a priority_queue has its largest entry on top.
    bool operator<(const Entry& other) const {
      return due != other.due ? due > other.due : sequence > other.sequence;
    }
  };

  std::priority_queue<Entry> entries_;
  unsigned long sequence_ = 0;
};

double Loop::now() { return ticks().now; }
double Loop::wallClock() { return ticks().wallAtStart + ticks().now; }
void Loop::setWallClock(double milliseconds) { ticks().wallAtStart = milliseconds - ticks().now; }
double Loop::frameRate() { return ticks().framesPerSecond; }

void Loop::setFrameRate(double framesPerSecond) {
  ticks().framesPerSecond = std::clamp(framesPerSecond, 1.0, 120.0);
  ticks().nextFrame = ticks().now + 1000 / ticks().framesPerSecond;
}

Dispatcher& Loop::phases() {
  static auto* dispatcher = new Dispatcher;
  return *dispatcher;
}

static void runFrame() {
  Loop::phases().dispatch(event::beforeFrame);
  Loop::phases().dispatch(event::tweens);
  Loop::phases().dispatch(event::clips);
  Loop::phases().dispatch(event::frame);
  Loop::phases().dispatch(event::layout);
  Loop::phases().dispatch(event::render);
}

// Advances the clock to this time, but never turns it back.
static void advanceTo(double time) { ticks().now = std::max(ticks().now, time); }

// Returns when the next timer or frame is due.
static double nextEvent() { return std::min(TimerQueue::get().nextDue(), ticks().nextFrame); }

// Runs the timer or frame that is due next. At the same time, timers come before frames.
static void runNext() {
  if (TimerQueue::get().nextDue() <= ticks().nextFrame) {
    TimerQueue::get().runFirst();
  } else {
    ticks().nextFrame = ticks().now + 1000 / ticks().framesPerSecond;
    runFrame();
  }
}

void Loop::step(double milliseconds) {
  const double end = ticks().now + std::fmax(milliseconds, 0);  // fmax turns NaN into 0
  phases().dispatch(event::input);

  constexpr double roundingError = 1e-6;  // in the times of the frames
  while (nextEvent() <= end + roundingError) {
    advanceTo(nextEvent());  // may be overdue after skip()
    runNext();
  }
  advanceTo(end);
}

void Loop::skip(double milliseconds) {
  ticks().now += std::fmax(milliseconds, 0);
  ticks().nextFrame = std::max(ticks().nextFrame, ticks().now);
}

double Loop::idle() { return std::max(0.0, nextEvent() - ticks().now); }

void Loop::delayFrames(double milliseconds) { ticks().nextFrame += milliseconds; }

void Loop::later(double seconds, const Object* owner, std::function<void()> call) {
  Timer::once(seconds * 1000, owner, std::move(call));
}

void Loop::nextFrame(const Object* owner, std::function<void()> call) {
  phases().once(event::beforeFrame, owner, std::move(call));
}

RealTime::RealTime() : before_(realTime()) {}

double RealTime::idle() const {
  const double passed = realTime() - before_;
  return std::max(0.0, Loop::idle() - passed);
}

bool RealTime::catchUp() {
  const double now = realTime();
  const double passed = now - before_;
  before_ = now;

  // Skip the frames missed during a long pause, for example while the machine was asleep. The limit
  // is above one second, because some desktops refresh a covered window only once a second.
  const bool paused = passed > 2000;
  if (paused)
    Loop::skip(passed);
  else
    Loop::step(passed);
  return !paused;
}

Ref<Timer> Timer::every(double milliseconds, const Object* owner, std::function<void()> call,
                        int times) {
  auto timer = make<Timer>(milliseconds, owner, std::move(call), times);
  timer->restart();
  return timer;
}

void Timer::stop() { running_ = false; }

void Timer::restart() {
  ++run_;
  fired_ = 0;
  running_ = true;
  TimerQueue::get().add(this, Loop::now() + std::max(period_, 0.0));
}
