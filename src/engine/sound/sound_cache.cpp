#include "engine/sound/sound_cache.h"

#include <cstring>
#include <filesystem>
#include <fstream>

#include "engine/files/folders.h"

namespace {
struct FileHeader {
  uint64_t hash, channels, count, checksum;
};

uint64_t ChecksumOf(const std::vector<int16_t>& data) {
  uint64_t checksum = data.size();
  for (size_t i = 0; i + 4 <= data.size(); i += 4) {
    uint64_t fourSamples;
    std::memcpy(&fourSamples, &data[i], sizeof fourSamples);
    checksum = (checksum ^ fourSamples) * 1099511628211u;
  }
  return checksum;
}

bool ReadHeader(std::ifstream& file, uint64_t hash, FileHeader& header) {
  return file.read(reinterpret_cast<char*>(&header), sizeof header) && header.hash == hash;
}
}  // namespace

std::optional<Samples> ReadSamples(const std::string& path, uint64_t hash) {
  std::ifstream file(path, std::ios::binary);
  FileHeader header;
  std::error_code error;
  if (!ReadHeader(file, hash, header) || header.channels < 1 || header.channels > 2) return {};
  const uint64_t size = std::filesystem::file_size(path, error);
  if (error || size < sizeof header || header.count != (size - sizeof header) / sizeof(int16_t)) return {};
  Samples samples{.channels = int(header.channels)};
  samples.data.resize(header.count);
  file.read(reinterpret_cast<char*>(samples.data.data()), std::streamsize(header.count * sizeof(int16_t)));
  if (!file || ChecksumOf(samples.data) != header.checksum) return {};
  return samples;
}

bool HasSamples(const std::string& path, uint64_t hash) {
  std::ifstream file(path, std::ios::binary);
  FileHeader header;
  return ReadHeader(file, hash, header);
}

void WriteSamples(const std::string& path, uint64_t hash, const Samples& samples) {
  const std::string temporaryPath = TemporaryFileName(path);
  const FileHeader header{hash, uint64_t(samples.channels), samples.data.size(), ChecksumOf(samples.data)};
  std::ofstream file(temporaryPath, std::ios::binary);
  file.write(reinterpret_cast<const char*>(&header), sizeof header);
  file.write(reinterpret_cast<const char*>(samples.data.data()),
             std::streamsize(samples.data.size() * sizeof(int16_t)));
  file.close();
  std::error_code error;
  if (file) std::filesystem::rename(temporaryPath, path, error);
  if (!file || error) std::filesystem::remove(temporaryPath, error);  // the disk may be full
}
