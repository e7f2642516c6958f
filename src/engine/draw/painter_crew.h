// A thread pool for work that must be done within a frame. The calling thread works, too.
#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

class ThreadPool {
 public:
  ThreadPool();  // one thread per core, with the calling one
  ~ThreadPool();
  ThreadPool(const ThreadPool&) = delete;

  // Runs the jobs 0 to count - 1, in any order. Returns when all are done.
  void Run(int count, const std::function<void(int)>& job);

 private:
  void Work();
  void RunJobs(const std::function<void(int)>& job, int count);

  std::mutex mutex_;
  std::condition_variable jobsAdded_, finished_;
  std::vector<std::thread> threads_;
  const std::function<void(int)>* job_ = nullptr;
  std::atomic<int> next_ = 0;
  int count_ = 0, batch_ = 0, working_ = 0;
  bool ends_ = false;
};
