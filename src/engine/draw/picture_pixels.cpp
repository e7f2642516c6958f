/*
 * Turns vector art into pixels, on the calling thread or on workers. MakePixels first looks for a
 * cached file; on a miss it rasterises the art, repairs its edges, whitens it if asked to, and
 * writes the result for the next time. The cleanup deletes the files with the oldest write times,
 * which each successful read renews. PixelMaker runs any such work as jobs: they wait in one
 * queue, a worker computes them without holding the mutex, and the results wait in a second queue
 * until FetchResult takes them.
 */
#include "engine/draw/picture_pixels.h"

#include <SDL2/SDL_image.h>
#include <fmt/format.h>
#include <openssl/sha.h>
#include <zlib.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "engine/base/log.h"
#include "engine/files/folders.h"

Pixels ConvertToPixelsAndFree(SDL_Surface* surface) {
  if (!surface) return {1, 1, {0}};
  Pixels pixels{surface->w, surface->h, std::vector<uint32_t>(size_t(surface->w) * size_t(surface->h))};
  // The target has no padding between rows, so its pitch is exactly four bytes per pixel of width.
  SDL_ConvertPixels(surface->w, surface->h, surface->format->format, surface->pixels, surface->pitch,
                    SDL_PIXELFORMAT_RGBA32, pixels.data.data(), surface->w * 4);
  SDL_FreeSurface(surface);
  return pixels;
}

namespace {
// Must be increased when a change of the code makes pictures look different. Otherwise the game shows the old cached
// pixels.
constexpr int formatVersion = 3;

// ---- the cache ----

struct FileHeader {
  uint32_t width, height, compressedBytes, checksum;
};

std::string GetPictureCachePath(std::string_view cacheKey) {
  uint8_t hash[SHA_DIGEST_LENGTH];
  SHA1(reinterpret_cast<const uint8_t*>(cacheKey.data()), cacheKey.size(), hash);
  const std::string folder = GetCachePath("pictures");
  MakeFolder(folder);
  std::string path = folder + "/";
  for (const uint8_t byte : hash) path += fmt::format("{:02x}", byte);
  return path;
}

// Returns false for a file that is absent, cut off or damaged, and the caller then draws the
// picture again. `pixels` may already be overwritten in that case, so its content counts only
// after true.
bool ReadCachedPixels(const std::string& path, Pixels& pixels) {
  std::ifstream file(path, std::ios::binary);
  FileHeader header;
  if (!file.read(reinterpret_cast<char*>(&header), sizeof header)) return false;
  std::error_code error;
  // Checked before the header's sizes are used to reserve memory. If file_size fails, it returns
  // the largest possible number, which doesn't match either.
  if (std::filesystem::file_size(path, error) != sizeof header + header.compressedBytes || error) return false;
  constexpr uint64_t maxPixelCount = 1 << 28;
  if (uint64_t(header.width) * header.height > maxPixelCount) return false;
  std::vector<Bytef> compressed(header.compressedBytes);
  file.read(reinterpret_cast<char*>(compressed.data()), std::streamsize(compressed.size()));
  if (!file || adler32(1, compressed.data(), uInt(compressed.size())) != header.checksum) return false;
  pixels = {int(header.width), int(header.height), std::vector<uint32_t>(size_t(header.width) * header.height)};
  uLongf pixelBytes = uLongf(pixels.data.size() * 4);
  const int result = uncompress(reinterpret_cast<Bytef*>(pixels.data.data()), &pixelBytes, compressed.data(),
                                uLong(compressed.size()));
  // uncompress changes pixelBytes to the number of bytes it wrote, so data that is too short for
  // the picture's size is noticed here.
  if (result != Z_OK || pixelBytes != pixels.data.size() * 4) return false;
  // The time of the file tells DeleteOldPictures when the picture was last used.
  std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now(), error);
  return true;
}

void WriteCachedPixels(const std::string& path, const Pixels& pixels) {
  const uLong pixelBytes = uLong(pixels.data.size() * 4);
  uLongf compressedBytes = compressBound(pixelBytes);
  std::vector<Bytef> compressed(compressedBytes);
  constexpr int fastCompression = 1;
  if (compress2(compressed.data(), &compressedBytes, reinterpret_cast<const Bytef*>(pixels.data.data()), pixelBytes,
                fastCompression) != Z_OK)
    return;
  const FileHeader header{uint32_t(pixels.width), uint32_t(pixels.height), uint32_t(compressedBytes),
                          uint32_t(adler32(1, compressed.data(), uInt(compressedBytes)))};
  // Written under another name and then renamed, so that a reader doesn't find a half-written
  // picture under the final path.
  const std::string temporaryPath = GetTemporaryPathFor(path);
  std::ofstream file(temporaryPath, std::ios::binary);
  file.write(reinterpret_cast<const char*>(&header), sizeof header);
  file.write(reinterpret_cast<const char*>(compressed.data()), std::streamsize(compressedBytes));
  // Closing writes out what is still buffered, so the check of `file` below also notices a full
  // disk.
  file.close();
  std::error_code error;
  if (file) std::filesystem::rename(temporaryPath, path, error);
  if (!file || error) std::filesystem::remove(temporaryPath, error);
}

// Other copies of the game may use the cache at the same time. If a picture is missing, they draw it again.
void DeleteOldPictures(const std::string& folder) {
  constexpr uintmax_t maxBytes = 200 << 20;
  struct CachedFile {
    std::filesystem::file_time_type lastUse;
    uintmax_t bytes;
    std::filesystem::path path;
  };
  std::vector<CachedFile> files;
  uintmax_t totalBytes = 0;
  std::error_code folderError, fileError;
  for (std::filesystem::directory_iterator entry(folder, folderError), end; !folderError && entry != end;
       entry.increment(folderError)) {
    const uintmax_t bytes = entry->file_size(fileError);
    if (fileError) continue;  // for example, because another copy of the game has deleted the file
    files.push_back({entry->last_write_time(fileError), bytes, entry->path()});
    totalBytes += bytes;
  }
  std::ranges::sort(files, {}, &CachedFile::lastUse);
  for (const CachedFile& file : files) {
    // Files come oldest first. With 30, 40 and 150 MiB, the total of 220 is over the limit of 200;
    // removing the first leaves 190, and the loop stops.
    if (totalBytes < maxBytes) return;
    std::filesystem::remove(file.path, fileError);
    totalBytes -= file.bytes;
  }
}

// ---- from art to pixels ----

Pixels Rasterise(const std::string& name, const ArtSource& art, float scale) {
  // A width of 60 units at scale 1.5 gives 90 pixels; tiny art still gets one. The height of 0
  // passed below lets SDL_image derive it from the proportions of the art.
  const int width = std::max(1, int(std::lround(art.size.x * scale)));
  SDL_RWops* source = SDL_RWFromConstMem(art.svg.data(), int(art.svg.size()));
  SDL_Surface* surface = IMG_LoadSizedSVG_RW(source, width, 0);
  // The loader leaves the stream open, so it is closed here. The stream only points into art.svg,
  // which must live until then.
  SDL_RWclose(source);
  if (!surface) LogError("{} can't be drawn: {}", name, SDL_GetError());
  return ConvertToPixelsAndFree(surface);
}

// Makes slightly transparent edges opaque. Otherwise gaps would be visible between neighbouring backgrounds.
void MakeEdgesOpaque(Pixels& pixels) {
  const int width = pixels.width, height = pixels.height;
  if (width < 3 || height < 3) return;
  const auto getAlpha = [&](int index) { return pixels.data[size_t(index)] >> 24; };
  // Changes an edge only if, leaving out the corners, the line next to it is fully opaque and no
  // edge pixel is fully transparent. A shape with widely rounded corners therefore stays as it is.
  // Corner pixels become opaque only if they aren't empty.
  const auto makeEdgeOpaque = [&](int edgeStart, int innerLineStart, int step, int length) {
    for (int i = 1; i < length - 1; ++i)
      if (getAlpha(innerLineStart + i * step) != 255 || getAlpha(edgeStart + i * step) == 0) return;
    for (int i = 0; i < length; ++i)
      if (getAlpha(edgeStart + i * step) > 0) pixels.data[size_t(edgeStart + i * step)] |= 0xff000000;
  };
  constexpr int toNextColumn = 1;
  const int toNextRow = width;
  // Indices into the rows of pixels. In a picture 4 wide and 3 high, lowerLeft is 8 and upperRight
  // is 3, and the right edge is 3, 7, 11 with 2, 6, 10 beside it.
  const int upperLeft = 0, lowerLeft = (height - 1) * width, upperRight = width - 1;
  makeEdgeOpaque(upperLeft, upperLeft + toNextRow, toNextColumn, width);
  makeEdgeOpaque(lowerLeft, lowerLeft - toNextRow, toNextColumn, width);
  makeEdgeOpaque(upperLeft, upperLeft + toNextColumn, toNextRow, height);
  makeEdgeOpaque(upperRight, upperRight - toNextColumn, toNextRow, height);
}
}  // namespace

Pixels MakePixels(const std::string& name, const ArtSource& art, float scale, bool isWhiteSilhouette) {
  // The key holds the art itself, so edited art gets a new file. The name is left out, as it
  // serves only for the log.
  const std::string cachePath =
      GetPictureCachePath(fmt::format("{} {} {} {} {}", formatVersion, art.svg, art.size.x, scale, isWhiteSilhouette));
  Pixels pixels;
  if (ReadCachedPixels(cachePath, pixels)) return pixels;
  pixels = Rasterise(name, art, scale);
  MakeEdgesOpaque(pixels);
  if (isWhiteSilhouette)
    for (uint32_t& pixel : pixels.data) pixel |= 0xffffff;
  WriteCachedPixels(cachePath, pixels);
  return pixels;
}

std::jthread StartPictureCacheCleanup() { return std::jthread(DeleteOldPictures, GetCachePath("pictures")); }

// Also true for a picture without any pixels.
bool IsOpaque(const Pixels& pixels) {
  return std::all_of(pixels.data.begin(), pixels.data.end(), [](uint32_t pixel) { return pixel >> 24 == 255; });
}

PixelMaker::PixelMaker() {
  // Leaves one processor thread for the caller: 3 give two workers, and 8 give the maximum of
  // four. hardware_concurrency may return 0 if the number is unknown, which still gives one
  // worker.
  const int count = std::clamp(int(std::thread::hardware_concurrency()) - 1, 1, 4);
  for (int i = 0; i < count; ++i) threads_.emplace_back([this] { RunJobs(); });
}

// Waits for the jobs that are being computed, but drops those still queued and the results not yet
// fetched. Whatever a job refers to must live until this has returned.
PixelMaker::~PixelMaker() {
  {
    // Without the lock, a worker could check isStopping_, miss the notification and then sleep
    // forever, and join would never return.
    const std::lock_guard lock(mutex_);
    isStopping_ = true;
  }
  jobAdded_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

void PixelMaker::AddJob(int requestId, std::function<Pixels()> makePixels) {
  // Needs no lock, because workers don't touch this count.
  ++pendingJobCount_;
  {
    const std::lock_guard lock(mutex_);
    jobs_.push_back({requestId, std::move(makePixels), {}});
  }
  jobAdded_.notify_one();
}

bool PixelMaker::FetchResult(int& requestId, Pixels& pixels, double maxSeconds) {
  // With no job pending no result can come, so waiting would only lose time.
  if (pendingJobCount_ == 0) return false;
  std::unique_lock lock(mutex_);
  if (maxSeconds > 0)
    jobFinished_.wait_for(lock, std::chrono::duration<double>(maxSeconds), [&] { return !finishedJobs_.empty(); });
  if (finishedJobs_.empty()) return false;
  // Results come in the order in which they were finished, not added, so the caller needs the id
  // to match them.
  requestId = finishedJobs_.front().requestId;
  pixels = std::move(finishedJobs_.front().pixels);
  finishedJobs_.pop_front();
  --pendingJobCount_;
  return true;
}

void PixelMaker::RunJobs() {
  std::unique_lock lock(mutex_);
  while (true) {
    jobAdded_.wait(lock, [&] { return isStopping_ || !jobs_.empty(); });
    // Comes before taking a job, so stopping wins over a queue that isn't empty.
    if (isStopping_) return;
    Job job = std::move(jobs_.front());
    jobs_.pop_front();
    // Lets other workers and the caller use the queues during the slow part. makePixels must not
    // throw, since an exception that leaves a thread ends the program.
    lock.unlock();
    job.pixels = job.makePixels();
    lock.lock();
    finishedJobs_.push_back(std::move(job));
    jobFinished_.notify_one();
  }
}
