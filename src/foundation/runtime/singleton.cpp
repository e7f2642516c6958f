#include "foundation/runtime/singleton.h"

#include "engine/base/log.h"

void LogManagerStep(std::string_view manager, std::string_view step) { Log("{} {}", manager, step); }
void ReportMissingManager(std::string_view manager) { LogError("SceneSingleton Instance Init ERROR - {}", manager); }
void ReportSecondManager(std::string_view manager) { Log("Singleton Error : {}", manager); }
