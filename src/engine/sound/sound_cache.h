// Keeps samples on disk, so that sounds needn't be made again at each start. A file has one sound and the key of its
// recipe. If the file is missing, damaged or made from another recipe, reading gives nothing.
#pragma once

#include <optional>
#include <string>

#include "engine/sound/sound_mixer.h"

std::optional<Samples> ReadSamples(const std::string& path, uint64_t key);
bool HasSamples(const std::string& path, uint64_t key);  // only reads the key
void WriteSamples(const std::string& path, uint64_t key, const Samples& samples);
