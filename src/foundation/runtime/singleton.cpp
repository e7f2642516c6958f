/*
 * Reports missing or second managers, and logs the steps of loading. The default Load and
 * LoadComplete do nothing but log, so overriding them is optional.
 */
#include "foundation/runtime/singleton.h"

#include "engine/base/log.h"

void ReportMissingManager(std::string_view manager) { LogError("SceneSingleton Instance Init ERROR - {}", manager); }
void ReportSecondManager(std::string_view manager) { Log("Singleton Error : {}", manager); }

void BaseManager::LogStep(std::string_view step) const { Log("{} {}", Type().name, step); }

void BaseManager::Load() { LogStep("Load"); }
void BaseManager::LoadComplete() { LogStep("LoadComplete"); }
