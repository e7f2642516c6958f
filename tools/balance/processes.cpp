/*
 * Each job runs in a forked child that sends its result through a pipe and exits, while the parent
 * collects the bytes. RunInProcesses starts jobs while there is room, waits in poll until a pipe
 * has news, and hands over a result once its pipe has ended and the child's exit status is 0.
 */
#include "tools/balance/processes.h"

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
  std::string result;
};

// Text that isn't a number gives 0, and so may hardware_concurrency, so the result is raised to at
// least 1.
size_t GetMaxProcesses() {
  const char* setting = std::getenv("BALANCE_JOBS");
  const int maxProcesses = setting ? std::atoi(setting) : int(std::thread::hardware_concurrency());
  return size_t(std::max(1, maxProcesses));
}

[[noreturn]] void SendResult(const std::string& result, int pipe) {
  for (size_t sentBytes = 0; sentBytes < result.size();) {
    const ssize_t written = write(pipe, result.data() + sentBytes, result.size() - sentBytes);
    if (written <= 0) _exit(1);
    sentBytes += size_t(written);
  }
  _exit(0);  // doesn't run destructors, because they would affect what the parent process also uses
}

// Returns false if the system can't start another process.
bool StartJob(size_t no, const std::function<std::string(size_t)>& job, std::vector<Worker>& workers) {
  int pipeEnds[2];
  // What is still buffered would be copied into the child, which could then print it a second
  // time.
  std::fflush(nullptr);
  if (pipe(pipeEnds) != 0) return false;
  const pid_t process = fork();
  if (process == 0) {
    close(pipeEnds[0]);
    SendResult(job(no), pipeEnds[1]);
  }
  // As long as the parent held this end too, read would never report the end of the pipe.
  close(pipeEnds[1]);
  if (process < 0) return close(pipeEnds[0]), false;
  workers.push_back({no, process, pipeEnds[0], ""});
  return true;
}

// Reads the next part of the result. Returns false at its end.
bool ReadResult(Worker& worker) {
  char bytes[65536];
  const ssize_t size = read(worker.pipe, bytes, sizeof bytes);
  if (size > 0) worker.result.append(bytes, size_t(size));
  return size > 0;
}
}  // namespace

void RunInProcesses(size_t count, const std::function<std::string(size_t)>& job,
                    const std::function<void(size_t, std::string)>& onResult) {
  std::vector<Worker> workers;
  for (size_t nextJob = 0; nextJob < count || !workers.empty();) {
    while (nextJob < count && workers.size() < GetMaxProcesses() && StartJob(nextJob, job, workers)) ++nextJob;
    // If others are still running, a failed start is tried again after the next news from a pipe.
    if (workers.empty()) Fail("can't start a process");
    std::vector<pollfd> pipes;
    for (const Worker& worker : workers) pipes.push_back({worker.pipe, POLLIN, 0});
    poll(pipes.data(), pipes.size(), -1);
    // Goes backwards, because erasing a worker shifts those behind it, and the rest must still
    // match their entries in `pipes`.
    for (size_t i = workers.size(); i-- > 0;) {
      if (!pipes[i].revents || ReadResult(workers[i])) continue;
      Worker worker = std::move(workers[i]);
      workers.erase(workers.begin() + long(i));
      close(worker.pipe);
      int exitStatus = 0;
      waitpid(worker.process, &exitStatus, 0);
      if (exitStatus == 0)
        onResult(worker.no, std::move(worker.result));
      else
        LogError("Job {} has crashed", worker.no);
    }
  }
}
