// Caches the samples of sounds on the disk, so that the game starts faster. `hash` is the hash of a sound's
// description. A file with another hash is outdated.
#pragma once

#include <optional>
#include <string>

#include "engine/sound/sound_mixer.h"

// Returns nothing if the file is missing or damaged, or if its hash isn't `hash`.
std::optional<Samples> ReadSamples(const std::string& path, uint64_t hash);
bool HasSamples(const std::string& path, uint64_t hash);  // fast, because it reads only the hash
void WriteSamples(const std::string& path, uint64_t hash, const Samples& samples);
