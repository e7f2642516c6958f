// Saves the computed samples of sounds in cache files, so that the game starts faster. `hash` is a hash of the recipe
// or tune from which the samples were computed. If the recipe or tune has changed, the cache file is outdated.
#pragma once

#include <optional>
#include <string>

#include "engine/sound/sound_mixer.h"

// Returns nothing if the file is missing, damaged or outdated.
std::optional<Samples> ReadSamples(const std::string& path, uint64_t hash);
bool HasSamples(const std::string& path, uint64_t hash);  // fast, because it reads only the hash
void WriteSamples(const std::string& path, uint64_t hash, const Samples& samples);
