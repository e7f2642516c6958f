#include "foundation/runtime/singleton.h"

#include "engine/base/log.h"

void ReportMissingManager(std::string_view manager) { LogError("SceneSingleton Instance Init ERROR - {}", manager); }
void ReportSecondManager(std::string_view manager) { Log("Singleton Error : {}", manager); }

void AnyManager::LogStep(std::string_view step) const { Log("{} {}", Type().name, step); }

void AnyManager::Load(std::function<void()> complete) {
  LogStep("Load");
  if (complete) complete();
}

void AnyManager::LoadComplete(std::function<void()> complete) {
  LogStep("LoadComplete");
  if (complete) complete();
}
