/*
 * Starts each manager's Load only after the one before it reports IsLoaded.
 */
#include "foundation/runtime/load_list.h"

#include "foundation/runtime/singleton.h"

Routine Function::ExecuteLoadList(std::vector<BaseManager*> loadList, std::function<void(float progress)> onProgress) {
  for (size_t i = 0; i < loadList.size(); ++i) {
    BaseManager& manager = *loadList[i];
    manager.Load();
    co_await Until([&manager] { return manager.IsLoaded(); });
    // Four managers give 0, 0.25, 0.5 and 0.75.
    if (onProgress) onProgress(float(i) / float(loadList.size()));
  }
}
