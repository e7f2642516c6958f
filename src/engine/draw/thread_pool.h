// A thread pool for jobs that must be done within a frame. The thread that calls Run also runs some of the jobs.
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

  // Calls job(0) to job(count - 1), in any order and on several threads. Returns when all calls are done.
  void Run(int count, const std::function<void(int)>& job);

 private:
  void RunThread();
  void RunJobs(const std::function<void(int)>& job, int count);

  std::mutex mutex_;
  std::condition_variable jobsAdded_, finished_;
  std::vector<std::thread> threads_;
  const std::function<void(int)>* job_ = nullptr;
  std::atomic<int> nextJob_ = 0;
  int jobCount_ = 0, batch_ = 0, busyThreads_ = 0;
  bool isStopping_ = false;
};
