// Loads managers one after another, for the loading screens.
#pragma once

#include <functional>
#include <vector>

#include "engine/world/routine.h"

class BaseManager;

namespace Function {

// Loads one manager after another. Calls `onProgress` after each manager, with the progress from 0 to 1. The progress
// never quite reaches 1, so the caller must fill the loading bar at the end.
Routine ExecuteLoadList(std::vector<BaseManager*> loadList, std::function<void(float progress)> onProgress);

}  // namespace Function
