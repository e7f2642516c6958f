// Samples on disk, so that a start needn't make every sound again. A file holds one sound and the key of its recipe.
// What is missing, damaged or made from another recipe reads as nothing.
#pragma once

#include <optional>
#include <string>

#include "engine/sound/sound_mixer.h"

std::optional<Samples> ReadSamples(const std::string& path, uint64_t key);
bool HasSamples(const std::string& path, uint64_t key);  // looks no further than the key
void WriteSamples(const std::string& path, uint64_t key, const Samples& samples);
