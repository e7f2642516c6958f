// Caches the samples of sounds on the disk, so that they aren't computed at each start. A file contains one sound and
// the hash of its recipe. ReadSamples returns nothing if the file is missing or damaged, or if it has another hash.
#pragma once

#include <optional>
#include <string>

#include "engine/sound/sound_mixer.h"

std::optional<Samples> ReadSamples(const std::string& path, uint64_t hash);
bool HasSamples(const std::string& path, uint64_t hash);  // reads only the header of the file
void WriteSamples(const std::string& path, uint64_t hash, const Samples& samples);
