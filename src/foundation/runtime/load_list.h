// Loading one manager after another, with a gauge that follows.
#pragma once

#include <functional>
#include <vector>

#include "engine/world/routine.h"

class AnyManager;

namespace Function {

// After the k-th of n managers it reports (k - 1) / n: whoever waits for the list fills the gauge.
Routine ExecuteLoadList(std::vector<AnyManager*> loadList, std::function<void(float)> progress);

}  // namespace Function
