/*
 * Stores computed samples as a fixed header followed by raw 16-bit values, in the machine's own
 * byte order. The hash in the header ties a file to one sound description, and the checksum is
 * compared after the data has been read. Writing goes through a temporary file, so a reader finds
 * a complete file at the path or none of the new data.
 */
#include "engine/sound/sound_cache.h"

#include <cstring>
#include <filesystem>
#include <fstream>

#include "engine/files/folders.h"

namespace {
struct FileHeader {
  uint64_t hash, channels, sampleCount, checksum;
};

uint64_t GetChecksum(const std::vector<int16_t>& samples) {
  uint64_t checksum = samples.size();
  for (size_t i = 0; i + 4 <= samples.size(); i += 4) {
    uint64_t fourSamples;
    std::memcpy(&fourSamples, &samples[i], sizeof fourSamples);
    checksum = (checksum ^ fourSamples) * 1099511628211u;
  }
  return checksum;
}

// Returns false if the file is too short, or if the hash in the file isn't `expectedHash`.
bool ReadMatchingHeader(std::ifstream& file, uint64_t expectedHash, FileHeader& header) {
  return file.read(reinterpret_cast<char*>(&header), sizeof header) && header.hash == expectedHash;
}
}  // namespace

std::optional<Samples> ReadSamples(const std::string& path, uint64_t soundDescriptionHash) {
  std::ifstream file(path, std::ios::binary);
  FileHeader header;
  std::error_code error;
  if (!ReadMatchingHeader(file, soundDescriptionHash, header) || header.channels < 1 || header.channels > 2) return {};
  const uint64_t fileSize = std::filesystem::file_size(path, error);
  if (error || fileSize < sizeof header) return {};
  // Comparing the count with the real file size before the resize keeps a damaged header from
  // requesting a huge buffer. With the 32-byte header, a file of 40 bytes must announce 4 samples.
  const bool isComplete = header.sampleCount == (fileSize - sizeof header) / sizeof(int16_t);
  if (!isComplete) return {};
  Samples samples{.channels = int(header.channels)};
  samples.data.resize(header.sampleCount);
  file.read(reinterpret_cast<char*>(samples.data.data()), std::streamsize(header.sampleCount * sizeof(int16_t)));
  if (!file || GetChecksum(samples.data) != header.checksum) return {};
  return samples;
}

// True promises only a matching header: ReadSamples can still reject the same file for its size or
// checksum.
bool HasCachedSamples(const std::string& path, uint64_t soundDescriptionHash) {
  std::ifstream file(path, std::ios::binary);
  FileHeader header;
  return ReadMatchingHeader(file, soundDescriptionHash, header);
}

void WriteSamples(const std::string& path, uint64_t soundDescriptionHash, const Samples& samples) {
  const std::string temporaryPath = GetTemporaryPathFor(path);
  const FileHeader header{.hash = soundDescriptionHash,
                          .channels = uint64_t(samples.channels),
                          .sampleCount = samples.data.size(),
                          .checksum = GetChecksum(samples.data)};
  std::ofstream file(temporaryPath, std::ios::binary);
  file.write(reinterpret_cast<const char*>(&header), sizeof header);
  file.write(reinterpret_cast<const char*>(samples.data.data()),
             std::streamsize(samples.data.size() * sizeof(int16_t)));
  file.close();
  std::error_code error;
  // After close, the stream's state covers opening, writing and flushing, so a partly written file
  // never replaces the one at `path`.
  if (file) std::filesystem::rename(temporaryPath, path, error);
  const bool hasFailed = !file || error;
  if (hasFailed) std::filesystem::remove(temporaryPath, error);
}
