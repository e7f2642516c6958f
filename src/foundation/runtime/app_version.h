// The version of this build. Players see it, and it is sent to servers and stored in saves.
//
// Each release needs a new version, because games download the asset pack of their own version. A pack that was made
// for an earlier release would replace the newer tables of this one.
#pragma once

#include "foundation/runtime/game_settings.h"

inline constexpr const char* appVersion = "1.1.1";

inline bool IsDevelopmentBuild() { return Settings::Get().Value(GameSettings::developmentBuild); }
