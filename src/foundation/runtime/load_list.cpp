#include "foundation/runtime/load_list.h"

#include <memory>

#include "foundation/runtime/singleton.h"

namespace {
struct LoadRun {
  std::vector<LoadOperation> list;
  std::function<void()> complete;
  std::function<void(float)> progress;
  size_t done = 0;
};

void Next(const std::shared_ptr<LoadRun>& run) {
  if (run->done == run->list.size()) return run->complete();
  run->list[run->done]([run] {
    if (run->progress) run->progress(float(run->done) / float(run->list.size()));
    ++run->done;
    Next(run);
  });
}
}  // namespace

void Function::ExecuteLoadList(std::vector<LoadOperation> loadList, std::function<void()> complete,
                               std::function<void(float)> progress) {
  Next(std::make_shared<LoadRun>(LoadRun{std::move(loadList), std::move(complete), std::move(progress)}));
}

void Function::LoadManagers(const std::vector<AnyManager*>& managers, std::function<void()> complete,
                            std::function<void(float)> progress) {
  std::vector<LoadOperation> list;
  for (AnyManager* manager : managers)
    list.push_back([manager](std::function<void()> done) { manager->Load(std::move(done)); });
  ExecuteLoadList(std::move(list), std::move(complete), std::move(progress));
}
