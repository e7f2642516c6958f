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

Crew::Crew() {
  for (int i = 1; i < std::min(Cores(), most); ++i) threads_.emplace_back([this] { Work(); });
}

Crew::~Crew() {
  {
    const std::lock_guard lock(mutex_);
    ends_ = true;
  }
  called_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

void Crew::Run(int count, const std::function<void(int)>& job) {
  if (count < 2 || threads_.empty()) {
    for (int i = 0; i < count; ++i) job(i);
    return;
  }
  {
    const std::lock_guard lock(mutex_);
    job_ = &job;
    count_ = count;
    next_ = 0;
    ++round_;
  }
  called_.notify_all();
  Help(job, count);
  // Who comes late finds nothing to do: only those who have begun are waited for.
  std::unique_lock lock(mutex_);
  count_ = 0;
  finished_.wait(lock, [&] { return working_ == 0; });
}

void Crew::Help(const std::function<void(int)>& job, int count) {
  for (int i; (i = next_++) < count;) job(i);
}

void Crew::Work() {
  std::unique_lock lock(mutex_);
  for (int done = 0;;) {
    called_.wait(lock, [&] { return ends_ || round_ != done; });
    if (ends_) return;
    done = round_;
    if (count_ == 0) continue;
    ++working_;
    const int count = count_;
    lock.unlock();
    Help(*job_, count);
    lock.lock();
    if (--working_ == 0) finished_.notify_one();
  }
}
