// Saves the computed samples of sounds in cache files, so that the game starts faster. `soundDescriptionHash` is a hash
// of the recipe or tune from which the samples were computed. If the recipe or tune has changed, the cache file is
// outdated.
#pragma once

#include <optional>
#include <string>

#include "engine/sound/sound_mixer.h"

// Returns nothing if the file is missing, damaged or outdated.
std::optional<Samples> ReadSamples(const std::string& path, uint64_t soundDescriptionHash);
bool HasCachedSamples(const std::string& path, uint64_t soundDescriptionHash);  // fast, because it reads only the hash
void WriteSamples(const std::string& path, uint64_t soundDescriptionHash, const Samples& samples);
