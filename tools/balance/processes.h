// Runs jobs in parallel, each in a process of its own, because a process can only have one player's data. By default
// there are as many processes as cores. The environment variable BALANCE_JOBS sets another number.
//
//   RunApart<BattleResult>(
//       14, [](size_t no) { return PlayBattle(no); },
//       [&](size_t no, BattleResult result) { results[no] = std::move(result); });
#pragma once

#include <functional>
#include <string>

#include "engine/base/data.h"

// Calls `onResult` in this process for each job that has ended, in any order. A job that crashes is reported in the
// log, and has no result.
void RunInProcesses(size_t count, const std::function<std::string(size_t no)>& job,
                    const std::function<void(size_t no, std::string result)>& onResult);

// The same for jobs whose result is a struct with FIELDS.
template <class Result>
void RunApart(size_t count, const std::function<Result(size_t no)>& job,
              const std::function<void(size_t no, Result result)>& onResult) {
  RunInProcesses(
      count, [&](size_t no) { return ToJson(job(no)); },
      [&](size_t no, std::string text) {
        Result result;
        const auto file = DataFile::Parse(std::move(text), "the result of a job", DataSource::Save);
        if (file->Root() && Read(result, *file->Root(), DataSource::Save)) onResult(no, std::move(result));
      });
}
