#include "foundation/runtime/singleton.h"

#include "engine/base/log.h"

void ReportMissingManager(std::string_view manager) { LogError("SceneSingleton Instance Init ERROR - {}", manager); }
void ReportSecondManager(std::string_view manager) { Log("Singleton Error : {}", manager); }

void AnyManager::LogStep(std::string_view step) const { Log("{} {}", Type().name, step); }

void AnyManager::Load() { LogStep("Load"); }
void AnyManager::LoadComplete() { LogStep("LoadComplete"); }
