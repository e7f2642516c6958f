// Loads managers one after another, and reports progress for a gauge.
#pragma once

#include <functional>
#include <vector>

#include "engine/world/routine.h"

class AnyManager;

namespace Function {

// After the k-th of n managers, `progress` gets (k - 1) / n. The caller fills the gauge when the whole list has loaded.
Routine ExecuteLoadList(std::vector<AnyManager*> loadList, std::function<void(float)> progress);

}  // namespace Function
