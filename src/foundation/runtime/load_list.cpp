#include "foundation/runtime/load_list.h"

#include "foundation/runtime/singleton.h"

Routine Function::ExecuteLoadList(std::vector<BaseManager*> loadList, std::function<void(float)> progress) {
  for (size_t i = 0; i < loadList.size(); ++i) {
    BaseManager& manager = *loadList[i];
    manager.Load();
    co_await Until([&manager] { return manager.IsLoaded(); });
    if (progress) progress(float(i) / float(loadList.size()));
  }
}
