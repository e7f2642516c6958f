#include "engine/draw/thread_pool.h"

#include <sched.h>

#include <algorithm>

namespace {
constexpr int maxThreads = 8;

int CountAvailableCores() {  // The program may be limited to some of the cores.
  cpu_set_t cores;
  return sched_getaffinity(0, sizeof cores, &cores) == 0 ? CPU_COUNT(&cores) : 1;
}
}  // namespace

ThreadPool::ThreadPool() {
  for (int i = 1; i < std::min(CountAvailableCores(), maxThreads); ++i) threads_.emplace_back([this] { RunThread(); });
}

ThreadPool::~ThreadPool() {
  {
    const std::lock_guard lock(mutex_);
    isStopping_ = true;
  }
  jobsAdded_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

void ThreadPool::Run(int count, const std::function<void(int)>& job) {
  const bool canUseOtherThreads = count >= 2 && !threads_.empty();
  if (!canUseOtherThreads) {
    for (int i = 0; i < count; ++i) job(i);
    return;
  }
  {
    const std::lock_guard lock(mutex_);
    job_ = &job;
    jobCount_ = count;
    nextJob_ = 0;
    ++batch_;
  }
  jobsAdded_.notify_all();
  RunJobs(job, count);
  // Waits for the threads that are still working.
  std::unique_lock lock(mutex_);
  jobCount_ = 0;
  finished_.wait(lock, [&] { return busyThreads_ == 0; });
}

void ThreadPool::RunJobs(const std::function<void(int)>& job, int count) {
  for (int i; (i = nextJob_++) < count;) job(i);
}

void ThreadPool::RunThread() {
  std::unique_lock lock(mutex_);
  for (int lastBatch = 0;;) {
    jobsAdded_.wait(lock, [&] { return isStopping_ || batch_ != lastBatch; });
    if (isStopping_) return;
    lastBatch = batch_;
    if (jobCount_ == 0) continue;
    ++busyThreads_;
    const int count = jobCount_;
    lock.unlock();
    RunJobs(*job_, count);
    lock.lock();
    if (--busyThreads_ == 0) finished_.notify_one();
  }
}
