// The version of this build, as players, servers and saves know it.
#pragma once

inline constexpr const char* appVersion = "1.0.0";
