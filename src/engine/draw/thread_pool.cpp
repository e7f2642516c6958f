/*
 * Runs a batch of jobs on the calling thread and on waiting workers. RunAndWait publishes the
 * batch under mutex_ and raises batchNumber_ to wake the workers; then the threads take indices
 * from the shared nextJobIndex_ until none is left. The fields describe a single batch, so
 * RunAndWait must not be called by two threads at once, nor from within a job.
 */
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
  // The calling thread counts as one, so 4 cores give 3 workers and 1 core gives none.
  for (int i = 1; i < std::min(CountAvailableCores(), maxThreads); ++i)
    threads_.emplace_back([this] { RunWorkerThread(); });
}

ThreadPool::~ThreadPool() {
  {
    const std::lock_guard lock(mutex_);
    isStopping_ = true;
  }
  jobsAdded_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

void ThreadPool::RunAndWait(int jobCount, const std::function<void(int)>& runJob) {
  const bool canUseOtherThreads = jobCount >= 2 && !threads_.empty();
  if (!canUseOtherThreads) {
    for (int i = 0; i < jobCount; ++i) runJob(i);
    return;
  }
  {
    const std::lock_guard lock(mutex_);
    runJob_ = &runJob;
    jobCount_ = jobCount;
    nextJobIndex_ = 0;
    ++batchNumber_;
  }
  jobsAdded_.notify_all();
  RunJobs(runJob, jobCount);
  // Waits for the threads that are still working.
  std::unique_lock lock(mutex_);
  // A worker that wakes after this sees no jobs and leaves runJob_ alone, whose function may be
  // gone once this method returns.
  jobCount_ = 0;
  allJobsFinished_.wait(lock, [&] { return busyThreadCount_ == 0; });
}

void ThreadPool::RunJobs(const std::function<void(int)>& runJob, int jobCount) {
  for (int i; (i = nextJobIndex_++) < jobCount;) runJob(i);
}

void ThreadPool::RunWorkerThread() {
  std::unique_lock lock(mutex_);
  for (int lastBatchNumber = 0;;) {
    jobsAdded_.wait(lock, [&] { return isStopping_ || batchNumber_ != lastBatchNumber; });
    if (isStopping_) return;
    lastBatchNumber = batchNumber_;
    if (jobCount_ == 0) continue;
    ++busyThreadCount_;
    const int jobCount = jobCount_;
    lock.unlock();
    RunJobs(*runJob_, jobCount);
    lock.lock();
    if (--busyThreadCount_ == 0) allJobsFinished_.notify_one();
  }
}
