#include "runtime/core/Background.h"

#include <algorithm>
#include <asio/io_context.hpp>
#include <asio/post.hpp>
#include <asio/thread_pool.hpp>
#include <thread>

#include "runtime/core/Errors.h"
#include "runtime/core/Flaws.h"
#include "runtime/core/Loop.h"

namespace {

// Created and destroyed on the main thread, because a Bond isn't thread-safe.
struct Job {
  Bond owner;
  std::function<void()> work, done;
  std::string flaw{};
};

int jobs = 0;

asio::thread_pool& workers() {
  // Never destroyed, so the threads run until the program exits.
  static auto* pool =
      new asio::thread_pool(std::clamp(std::thread::hardware_concurrency(), 2u, 5u) - 1);
  return *pool;
}

// Returns the queue of finished jobs, which the main thread polls in every step of the loop.
asio::io_context& finished() {
  static auto* context = [] {
    auto* created = new asio::io_context;
    Loop::phases().on(event::input, nullptr, [created] {
      created->restart();
      created->poll();
    });
    return created;
  }();
  return *context;
}

}  // namespace

void Background::start(const Object* owner, std::function<void()> work,
                       std::function<void()> done) {
  ++jobs;
  auto job = std::make_unique<Job>(Job{Bond(owner), std::move(work), std::move(done)});
  asio::post(workers(), [&results = finished(), job = std::move(job)]() mutable {
    try {
      job->work();
    } catch (const std::exception& error) {  // `done` receives an empty result
      job->flaw = error.what();
    }
    asio::post(results, [job = std::move(job)] {
      --jobs;
      if (!job->flaw.empty()) noteFlaw(job->flaw);
      if (job->owner.alive()) guarded(job->done);
    });
  });
}

int Background::running() { return jobs; }
