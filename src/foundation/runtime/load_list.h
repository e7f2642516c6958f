// Loading one thing after another, with a gauge that follows.
#pragma once

#include <functional>
#include <vector>

// Starts its work and calls the continuation once when it is done, at once or frames later.
using LoadOperation = std::function<void(std::function<void()> complete)>;
class AnyManager;

namespace Function {

// Runs the operations strictly in order, then `complete`. After the k-th of n it reports (k - 1) / n: whoever waits for
// the list fills the gauge.
void ExecuteLoadList(std::vector<LoadOperation> loadList, std::function<void()> complete,
                     std::function<void(float)> progress = {});
void LoadManagers(const std::vector<AnyManager*>& managers, std::function<void()> complete,
                  std::function<void(float)> progress);

}  // namespace Function
