// A thread pool for jobs that must be done within a frame. The thread that calls RunAndWait also runs some of the jobs.
#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

class ThreadPool {
 public:
  ThreadPool();  // one thread per core, including the calling thread
  ~ThreadPool();
  ThreadPool(const ThreadPool&) = delete;

  // Calls runJob(0) to runJob(jobCount - 1), in any order and on several threads. Returns when all calls are done.
  void RunAndWait(int jobCount, const std::function<void(int)>& runJob);

 private:
  void RunWorkerThread();
  void RunJobs(const std::function<void(int)>& runJob, int jobCount);

  std::mutex mutex_;
  std::condition_variable jobsAdded_, allJobsFinished_;
  std::vector<std::thread> threads_;
  const std::function<void(int)>* runJob_ = nullptr;
  std::atomic<int> nextJobIndex_ = 0;
  int jobCount_ = 0, batchNumber_ = 0, busyThreadCount_ = 0;
  bool isStopping_ = false;
};
