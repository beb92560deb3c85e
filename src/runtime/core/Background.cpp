#include "runtime/core/Background.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <pthread.h>
#include <thread>
#include <vector>

#include "runtime/core/Budget.h"
#include "runtime/core/Errors.h"
#include "runtime/core/Loop.h"

namespace {

struct Job {
  Bond owner;
  std::function<void()> work, done;
  std::size_t bytes;
};

// The loop's thread owns the jobs; the others only see them while they work on them.
class Workers {
 public:
  static Workers& get() {
    static auto* workers = new Workers;  // the threads run until the program ends
    return *workers;
  }

  void add(std::unique_ptr<Job> job) {
    fresh_.push_back(job.get());
    bytes += job->bytes;
    jobs.push_back(std::move(job));
    if (!held) begin();
  }

  void begin() {
    if (fresh_.empty()) return;
    {
      const std::lock_guard lock(mutex_);
      waiting_.insert(waiting_.end(), fresh_.begin(), fresh_.end());
    }
    fresh_.clear();
    wake_.notify_all();
  }

  std::vector<std::unique_ptr<Job>> jobs;
  int held = 0;
  std::size_t bytes = 0;  // of all jobs

 private:
  Workers() {
    const unsigned cores = std::thread::hardware_concurrency();
    for (unsigned i = std::clamp(cores, 2u, 5u); i > 1; --i)
      std::thread([this] { work(); }).detach();
    Loop::turn().on(event::input, nullptr, [this] { handOver(); });
  }

  void work() {
    // A worker that is woken would otherwise take a busy machine's core from the frame that woke
    // it.
    const sched_param plain{};
    pthread_setschedparam(pthread_self(), SCHED_BATCH, &plain);
    std::unique_lock lock(mutex_);
    while (true) {
      // What has no room yet lets others pass, which the screen may wait for.
      const auto ready = [this] {
        return std::ranges::find_if(waiting_,
                                    [this](const Job* job) { return hasRoom(job->bytes); });
      };
      wake_.wait(lock, [&] { return ready() != waiting_.end(); });
      const auto next = ready();
      Job* job = *next;
      waiting_.erase(next);
      taken_ += job->bytes;
      lock.unlock();
      try {
        job->work();
      } catch (...) {  // the empty result tells it
      }
      lock.lock();
      finished_.push_back(job);
    }
  }

  // What would never fit in runs alone.
  bool hasRoom(std::size_t bytes) const {
    return !bytes || !taken_ || taken_ + bytes <= Budget::atOnce;
  }

  void handOver() {
    if (jobs.empty()) return;
    std::vector<Job*> finished;
    {
      const std::lock_guard lock(mutex_);
      finished.swap(finished_);
    }
    for (Job* job : finished) {
      const auto at = std::ranges::find(jobs, job, &std::unique_ptr<Job>::get);
      const std::unique_ptr<Job> ended = std::move(*at);
      jobs.erase(at);
      if (ended->owner.alive()) guarded(ended->done);
      if (ended->bytes) free(ended->bytes);
    }
  }

  void free(std::size_t size) {
    bytes -= size;
    {
      const std::lock_guard lock(mutex_);
      taken_ -= size;
    }
    wake_.notify_all();
  }

  std::vector<Job*> fresh_;  // not begun yet
  std::mutex mutex_;
  std::condition_variable wake_;
  std::deque<Job*> waiting_;
  std::vector<Job*> finished_;
  std::size_t taken_ = 0;  // bytes of those that have begun
};

}  // namespace

void Background::start(const Object* owner, std::function<void()> work, std::function<void()> done,
                       std::size_t bytes) {
  Workers::get().add(
      std::make_unique<Job>(Job{Bond(owner), std::move(work), std::move(done), bytes}));
}

Background::Hold::Hold() { ++Workers::get().held; }

Background::Hold::~Hold() {
  if (--Workers::get().held == 0) Workers::get().begin();
}

bool Background::full() { return Workers::get().bytes >= Budget::atOnce; }

int Background::running() { return static_cast<int>(Workers::get().jobs.size()); }
