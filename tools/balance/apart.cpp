/*
 * Runs each job in a forked child, which writes its answer into a pipe and exits, while the parent
 * collects the answers and hands them on. RunApart keeps the workers topped up with Begin, sleeps
 * in poll until a pipe has news, and lets Hear append what has arrived. The end of a pipe leads to
 * waitpid, and the exit state decides between `done` and an error. `done` runs in the parent, one
 * call at a time.
 */
#include "tools/balance/apart.h"

#include <poll.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <thread>
#include <vector>

#include "engine/base/log.h"
#include "tools/shared/arguments.h"

namespace {
struct Worker {
  size_t no;
  pid_t process;
  int pipe;
  std::string answer;
};

size_t Most() {
  const char* wish = std::getenv("BALANCE_JOBS");
  const int most = wish ? std::atoi(wish) : int(std::thread::hardware_concurrency());
  return size_t(std::max(1, most));
}

[[noreturn]] void Work(const std::string& answer, int pipe) {
  for (size_t at = 0; at < answer.size();) {
    const ssize_t written = write(pipe, answer.data() + at, answer.size() - at);
    if (written <= 0) _exit(1);
    at += size_t(written);
  }
  _exit(0);  // what the parent had begun is the parent's to end
}

// False if the system has no room for another one.
bool Begin(size_t no, const std::function<std::string(size_t)>& job, std::vector<Worker>& workers) {
  int ends[2];
  // Unwritten output would be copied into the child by the fork and could appear twice.
  std::fflush(nullptr);
  if (pipe(ends) != 0) return false;
  const pid_t process = fork();
  if (process == 0) {
    close(ends[0]);
    Work(job(no), ends[1]);
  }
  // The parent's copy of the writing end has to go, or the pipe would never report its end.
  close(ends[1]);
  if (process < 0) return close(ends[0]), false;
  workers.push_back({no, process, ends[0], ""});
  return true;
}

// False when its answer has ended.
bool Hear(Worker& worker) {
  char bytes[65536];
  const ssize_t size = read(worker.pipe, bytes, sizeof bytes);
  if (size > 0) worker.answer.append(bytes, size_t(size));
  return size > 0;
}
}  // namespace

void RunApart(size_t count, const std::function<std::string(size_t)>& job,
              const std::function<void(size_t, std::string)>& done) {
  std::vector<Worker> workers;
  for (size_t next = 0; next < count || !workers.empty();) {
    while (next < count && workers.size() < Most() && Begin(next, job, workers)) ++next;
    if (workers.empty()) Fail("no process can be started");
    std::vector<pollfd> pipes;
    for (const Worker& worker : workers) pipes.push_back({worker.pipe, POLLIN, 0});
    poll(pipes.data(), pipes.size(), -1);
    // Goes backwards, so that erasing a worker leaves the lower indices in step with `pipes`.
    for (size_t i = workers.size(); i-- > 0;) {
      if (!pipes[i].revents || Hear(workers[i])) continue;
      Worker worker = std::move(workers[i]);
      workers.erase(workers.begin() + long(i));
      close(worker.pipe);
      int state = 0;
      waitpid(worker.process, &state, 0);
      if (state == 0)
        done(worker.no, std::move(worker.answer));
      else
        LogError("Job {} has died", worker.no);
    }
  }
}
