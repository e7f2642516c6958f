// On newer systems, the library SDL2 is only a layer above SDL3, which behaves differently in some cases.
#pragma once

#include <SDL2/SDL_version.h>

inline bool IsSdl3InUse() {
  constexpr int firstPatchAboveSdl3 = 50;  // the layer has versions such as 2.32.50, SDL2 itself has smaller ones
  SDL_version version;
  SDL_GetVersion(&version);
  return version.patch >= firstPatchAboveSdl3;
}
