#include "engine/sound/sound_cache.h"

#include <cstring>
#include <filesystem>
#include <fstream>

#include "engine/files/folders.h"

namespace {
struct FileHeader {
  uint64_t key, channels, count, sum;
};

uint64_t SumOf(const std::vector<int16_t>& data) {
  uint64_t sum = data.size();
  for (size_t i = 0; i + 4 <= data.size(); i += 4) {
    uint64_t four;
    std::memcpy(&four, &data[i], sizeof four);
    sum = (sum ^ four) * 1099511628211u;
  }
  return sum;
}

bool ReadHeader(std::ifstream& file, uint64_t key, FileHeader& head) {
  return file.read(reinterpret_cast<char*>(&head), sizeof head) && head.key == key;
}
}  // namespace

std::optional<Samples> ReadSamples(const std::string& path, uint64_t key) {
  std::ifstream file(path, std::ios::binary);
  FileHeader head;
  std::error_code error;
  if (!ReadHeader(file, key, head) || head.channels < 1 || head.channels > 2) return {};
  const uint64_t size = std::filesystem::file_size(path, error);
  if (error || size < sizeof head || head.count != (size - sizeof head) / sizeof(int16_t)) return {};
  Samples samples{.channels = int(head.channels)};
  samples.data.resize(head.count);
  file.read(reinterpret_cast<char*>(samples.data.data()), std::streamsize(head.count * sizeof(int16_t)));
  if (!file || SumOf(samples.data) != head.sum) return {};
  return samples;
}

bool HasSamples(const std::string& path, uint64_t key) {
  std::ifstream file(path, std::ios::binary);
  FileHeader head;
  return ReadHeader(file, key, head);
}

void WriteSamples(const std::string& path, uint64_t key, const Samples& samples) {
  const std::string unfinished = UnfinishedName(path);
  const FileHeader head{key, uint64_t(samples.channels), samples.data.size(), SumOf(samples.data)};
  std::ofstream file(unfinished, std::ios::binary);
  file.write(reinterpret_cast<const char*>(&head), sizeof head);
  file.write(reinterpret_cast<const char*>(samples.data.data()),
             std::streamsize(samples.data.size() * sizeof(int16_t)));
  file.close();
  std::error_code error;
  if (file) std::filesystem::rename(unfinished, path, error);
  if (!file || error) std::filesystem::remove(unfinished, error);  // the disk may be full
}
