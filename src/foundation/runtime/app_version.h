// The version of this build. Players see it, and it is sent to servers and stored in saves.
#pragma once

#include "foundation/runtime/game_settings.h"

inline constexpr const char* appVersion = "1.1.0";

inline bool IsDevelopmentBuild() { return Settings::Get().Value(GameSettings::developmentBuild); }
