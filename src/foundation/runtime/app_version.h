// The version of this build, as players, servers and saves know it.
#pragma once

#include "engine/files/settings.h"

inline constexpr const char* appVersion = "1.0.0";

// The setting of those who make the game: their play counts nowhere, and waits for no advert.
inline bool IsDevelopmentBuild() { return Settings::Get().Value<bool>("developmentBuild"); }
