// Runs jobs in processes of their own, as many at once as there are cores: a player's data exist once in a process. The
// environment variable BALANCE_JOBS says otherwise.
//
//   RunApart<Life>(14, [](size_t no) { return Live(no); }, [](size_t no, Life life) { lives[no] = std::move(life); });
#pragma once

#include <functional>
#include <string>

#include "engine/base/data.h"

// `done` is told in any order. It doesn't hear of a job that has died, which is reported.
void RunApart(size_t count, const std::function<std::string(size_t no)>& job,
              const std::function<void(size_t no, std::string answer)>& done);

// The same for records with FIELDS.
template <class Answer>
void RunApart(size_t count, const std::function<Answer(size_t no)>& job,
              const std::function<void(size_t no, Answer answer)>& done) {
  RunApart(
      count, [&](size_t no) { return WriteText(job(no)); },
      [&](size_t no, std::string text) {
        Answer answer;
        const auto file = DataFile::Parse(std::move(text), "an answer", DataStyle::Save);
        if (file->Root() && Read(answer, *file->Root(), DataStyle::Save)) done(no, std::move(answer));
      });
}
