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
  std::string flaw{};  // the error if the work has failed
};

int unfinishedJobs = 0;

asio::thread_pool& workers() {
  const unsigned cores = std::clamp(std::thread::hardware_concurrency(), 2u, 5u);
  const unsigned threads = cores - 1;  // one core is for the main thread
  // Never destroyed, so the threads run until the program exits.
  static auto* pool = new asio::thread_pool(threads);
  return *pool;
}

asio::io_context* createFinishedJobs() {
  auto* queue = new asio::io_context;
  Loop::phases().on(event::input, nullptr, [queue] {
    queue->restart();
    queue->poll();
  });
  return queue;
}

// Returns the queue of finished jobs, which the main thread polls in every step of the loop.
asio::io_context& finishedJobs() {
  // Never destroyed, because the workers use it until the program exits.
  static asio::io_context* const queue = createFinishedJobs();
  return *queue;
}

// Called on a worker thread.
void doWork(Job& job) {
  try {
    job.work();
  } catch (const std::exception& error) {
    job.flaw = error.what();
  }
}

// Called on the main thread after doWork(), even if it has failed.
void deliver(const Job& job) {
  --unfinishedJobs;
  if (!job.flaw.empty()) noteFlaw(job.flaw);
  if (job.owner.alive()) guarded(job.done);
}

}  // namespace

void Background::start(const Object* owner, std::function<void()> work,
                       std::function<void()> done) {
  ++unfinishedJobs;  // deliver() subtracts the job again
  auto job = std::make_unique<Job>(Job{Bond(owner), std::move(work), std::move(done)});

  // The job moves to a worker thread, and then back to the main thread.
  asio::post(workers(), [&finished = finishedJobs(), job = std::move(job)]() mutable {
    doWork(*job);
    asio::post(finished, [job = std::move(job)] { deliver(*job); });
  });
}

int Background::running() { return unfinishedJobs; }
