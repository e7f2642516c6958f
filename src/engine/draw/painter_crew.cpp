/*
 * Shares out numbered jobs between worker threads and the caller of Run. Run publishes one batch
 * under the mutex, and all threads draw job numbers from `next_`. There is room for one batch
 * only, so calls of Run must not overlap or nest.
 */
#include "engine/draw/painter_crew.h"

#include <sched.h>

#include <algorithm>

namespace {
constexpr int most = 8;

int Cores() {  // that this program may use
  cpu_set_t cores;
  return sched_getaffinity(0, sizeof cores, &cores) == 0 ? CPU_COUNT(&cores) : 1;
}
}  // namespace

ThreadPool::ThreadPool() {
  // Starts at 1 because the caller works too: 4 cores give 3 threads, 16 give 7.
  for (int i = 1; i < std::min(Cores(), most); ++i) threads_.emplace_back([this] { Work(); });
}

ThreadPool::~ThreadPool() {
  {
    const std::lock_guard lock(mutex_);
    ends_ = true;
  }
  jobsAdded_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

void ThreadPool::Run(int count, const std::function<void(int)>& job) {
  if (count < 2 || threads_.empty()) {
    for (int i = 0; i < count; ++i) job(i);
    return;
  }
  {
    const std::lock_guard lock(mutex_);
    job_ = &job;
    count_ = count;
    next_ = 0;
    ++batch_;
  }
  jobsAdded_.notify_all();
  RunJobs(job, count);
  // Who comes late finds nothing to do: only those who have begun are waited for.
  std::unique_lock lock(mutex_);
  // Closes the batch, so that a worker waking later never touches `job`, which may be gone by
  // then.
  count_ = 0;
  finished_.wait(lock, [&] { return working_ == 0; });
}

void ThreadPool::RunJobs(const std::function<void(int)>& job, int count) {
  // With 3 jobs, a thread that draws 3 or more stops.
  for (int i; (i = next_++) < count;) job(i);
}

void ThreadPool::Work() {
  std::unique_lock lock(mutex_);
  for (int done = 0;;) {
    jobsAdded_.wait(lock, [&] { return ends_ || batch_ != done; });
    if (ends_) return;
    done = batch_;
    if (count_ == 0) continue;
    // Counted under the lock that guarded the check of `count_`, so Run can't return in between.
    ++working_;
    const int count = count_;
    lock.unlock();
    RunJobs(*job_, count);
    lock.lock();
    if (--working_ == 0) finished_.notify_one();
  }
}
