// Loads managers one after another, for the loading screens.
#pragma once

#include <functional>
#include <vector>

#include "engine/world/routine.h"

class BaseManager;

namespace Function {

// Calls `progress` after each manager, with the ratio of managers that were loaded before it. So `progress` never gets
// 1: the caller fills the gauge when the routine has ended.
Routine ExecuteLoadList(std::vector<BaseManager*> loadList, std::function<void(float)> progress);

}  // namespace Function
