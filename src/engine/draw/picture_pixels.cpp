#include "engine/draw/picture_pixels.h"

#include <SDL2/SDL_image.h>
#include <fmt/format.h>
#include <openssl/sha.h>
#include <zlib.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "engine/base/log.h"
#include "engine/draw/text_font.h"
#include "engine/files/folders.h"

Pixels ConvertToPixelsAndFree(SDL_Surface* surface) {
  if (!surface) return {1, 1, {0}};
  Pixels pixels{surface->w, surface->h, std::vector<uint32_t>(size_t(surface->w) * size_t(surface->h))};
  SDL_ConvertPixels(surface->w, surface->h, surface->format->format, surface->pixels, surface->pitch,
                    SDL_PIXELFORMAT_RGBA32, pixels.data.data(), surface->w * 4);
  SDL_FreeSurface(surface);
  return pixels;
}

namespace {
// Must be increased when a change of the code makes pictures look different. Otherwise the game shows the old cached
// pixels.
constexpr int formatVersion = 3;
constexpr std::string_view emojiTag = "<image ";  // each emoji in vector art begins with this text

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

bool ReadCachedPixels(const std::string& path, Pixels& pixels) {
  std::ifstream file(path, std::ios::binary);
  FileHeader header;
  if (!file.read(reinterpret_cast<char*>(&header), sizeof header)) return false;
  std::error_code error;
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
  const std::string temporaryPath = GetTemporaryPathFor(path);
  std::ofstream file(temporaryPath, std::ios::binary);
  file.write(reinterpret_cast<const char*>(&header), sizeof header);
  file.write(reinterpret_cast<const char*>(compressed.data()), std::streamsize(compressedBytes));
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
    if (totalBytes < maxBytes) return;
    std::filesystem::remove(file.path, fileError);
    totalBytes -= file.bytes;
  }
}

// ---- from art to pixels ----

Pixels RasteriseSvg(const std::string& name, const std::string& svg, int width) {
  SDL_RWops* source = SDL_RWFromConstMem(svg.data(), int(svg.size()));
  SDL_Surface* surface = IMG_LoadSizedSVG_RW(source, width, 0);
  SDL_RWclose(source);
  if (!surface) LogError("{} can't be drawn: {}", name, SDL_GetError());
  return ConvertToPixelsAndFree(surface);
}

uint32_t BlendOver(uint32_t front, uint32_t behind) {
  const uint32_t frontAlpha = front >> 24, behindAlpha = (behind >> 24) * (255 - frontAlpha) / 255,
                 alpha = frontAlpha + behindAlpha;
  if (behindAlpha == 0 || alpha == 0) return frontAlpha > 0 ? front : behind;
  uint32_t blended = alpha << 24;
  for (int shift = 0; shift < 24; shift += 8)
    blended |= ((front >> shift & 255) * frontAlpha + (behind >> shift & 255) * behindAlpha) / alpha << shift;
  return blended;
}

// Adds a dark outline around a glyph. `radius` is the width of the outline, in pixels.
Pixels AddOutline(const Pixels& glyph, float radius) {
  const int r = int(std::ceil(radius));
  constexpr uint32_t ink = 0x3b | 0x2a << 8 | 0x20 << 16;
  struct DiscPixel {
    int x, y, weight;
  };
  std::vector<DiscPixel> disc;
  for (int y = -r; y <= r; ++y)
    for (int x = -r; x <= r; ++x)
      if (const float cover = std::min(1.f, radius + 0.3f - std::hypot(float(x), float(y))); cover > 0)
        disc.push_back({x, y, int(cover * 256)});
  Pixels outlined{glyph.width + 2 * r, glyph.height + 2 * r, {}};
  outlined.data.resize(size_t(outlined.width) * size_t(outlined.height));
  for (int y = 0; y < outlined.height; ++y)
    for (int x = 0; x < outlined.width; ++x) {
      uint32_t& pixel = outlined.data[size_t(y) * size_t(outlined.width) + size_t(x)];
      const int front = glyph.AlphaAt(x - r, y - r);
      if (front > 0) pixel = glyph.data[size_t(y - r) * size_t(glyph.width) + size_t(x - r)];
      if (front == 255) continue;
      int behind = 0;
      for (const DiscPixel& discPixel : disc) {
        const int alpha = std::max(0, glyph.AlphaAt(x - r + discPixel.x, y - r + discPixel.y) * 3 - 2 * 255);
        behind = std::max(behind, alpha * discPixel.weight);
      }
      pixel = BlendOver(pixel, ink | uint32_t(behind / 256) << 24);
    }
  return outlined;
}

// Makes a picture smaller. Each new pixel is the average of the old pixels in the same area.
Pixels ScaleDown(const Pixels& from, int width, int height) {
  Pixels scaled{width, height, {}};
  scaled.data.reserve(size_t(width) * size_t(height));
  const float stepX = float(from.width) / float(width), stepY = float(from.height) / float(height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const float left = float(x) * stepX, right = left + stepX, top = float(y) * stepY, bottom = top + stepY;
      float sum[4] = {}, totalArea = 0;
      for (int v = int(top); v < std::min(from.height, int(std::ceil(bottom))); ++v)
        for (int u = int(left); u < std::min(from.width, int(std::ceil(right))); ++u) {
          const float area = (std::min(right, float(u + 1)) - std::max(left, float(u))) *
                             (std::min(bottom, float(v + 1)) - std::max(top, float(v)));
          const uint32_t pixel = from.data[size_t(v) * size_t(from.width) + size_t(u)];
          const float alpha = float(pixel >> 24) * area;
          for (int i = 0; i < 3; ++i) sum[i] += float(pixel >> (8 * i) & 255) * alpha;
          sum[3] += alpha;
          totalArea += area;
        }
      uint32_t pixel = uint32_t(std::lround(sum[3] / totalArea)) << 24;
      for (int i = 0; i < 3 && sum[3] > 0; ++i) pixel |= uint32_t(std::lround(sum[i] / sum[3])) << (8 * i);
      scaled.data.push_back(pixel);
    }
  return scaled;
}

// Draws an emoji with its outline. `toTarget` maps a square of side 1 around (0, 0) to the emoji's place in `target`.
void DrawEmoji(Pixels& target, const Pixels& glyph, const Matrix& toTarget, float outline) {
  const float side = emoji::size.y - 2 * emoji::outline;
  const Vec2 half{float(glyph.width) / side / 2, float(glyph.height) / side / 2};
  const Rect box = toTarget.TransformBounds({-half, half});
  const int left = int(std::floor(box.min.x)), top = int(std::floor(box.min.y));
  Pixels transformed{int(std::ceil(box.max.x)) - left, int(std::ceil(box.max.y)) - top, {}};
  transformed.data.reserve(size_t(transformed.width) * size_t(transformed.height));
  const Matrix toGlyph = toTarget.Inverse();
  const int steps = std::max(1, int(std::ceil(side * Vec2{toGlyph.a, toGlyph.b}.Length())));
  for (int y = 0; y < transformed.height; ++y)
    for (int x = 0; x < transformed.width; ++x) {
      float sum[4] = {};
      for (int i = 0; i < steps * steps; ++i) {
        const Vec2 inner{(float(i % steps) + 0.5f) / float(steps), (float(i / steps) + 0.5f) / float(steps)};
        const Vec2 p =
            (toGlyph.TransformPoint(Vec2{float(left + x), float(top + y)} + inner) + half) * side - Vec2{0.5f, 0.5f};
        const int u = int(std::floor(p.x)), v = int(std::floor(p.y));
        for (int j = 0; j < 4; ++j) {
          const int column = u + j % 2, row = v + j / 2;
          const float alpha = float(glyph.AlphaAt(column, row)) * (1 - std::abs(p.x - float(column))) *
                              (1 - std::abs(p.y - float(row)));
          if (alpha <= 0) continue;
          const uint32_t pixel = glyph.data[size_t(row) * size_t(glyph.width) + size_t(column)];
          for (int k = 0; k < 3; ++k) sum[k] += float(pixel >> (8 * k) & 255) * alpha;
          sum[3] += alpha;
        }
      }
      uint32_t pixel = uint32_t(std::lround(sum[3] / float(steps * steps))) << 24;
      for (int k = 0; k < 3 && sum[3] > 0; ++k) pixel |= uint32_t(std::lround(sum[k] / sum[3])) << (8 * k);
      transformed.data.push_back(pixel);
    }
  const Pixels outlined = AddOutline(transformed, outline);
  const int margin = (outlined.width - transformed.width) / 2;
  for (int y = 0; y < outlined.height; ++y)
    for (int x = 0; x < outlined.width; ++x) {
      const int column = left - margin + x, row = top - margin + y;
      if (column < 0 || row < 0 || column >= target.width || row >= target.height) continue;
      uint32_t& pixel = target.data[size_t(row) * size_t(target.width) + size_t(column)];
      pixel = BlendOver(outlined.data[size_t(y) * size_t(outlined.width) + size_t(x)], pixel);
    }
}

// Makes slightly transparent edges opaque. Otherwise gaps would be visible between neighbouring backgrounds.
void MakeEdgesOpaque(Pixels& pixels) {
  const int width = pixels.width, height = pixels.height;
  if (width < 3 || height < 3) return;
  const auto getAlpha = [&](int index) { return pixels.data[size_t(index)] >> 24; };
  const auto makeEdgeOpaque = [&](int edgeStart, int innerLineStart, int step, int length) {
    for (int i = 1; i < length - 1; ++i)
      if (getAlpha(innerLineStart + i * step) != 255 || getAlpha(edgeStart + i * step) == 0) return;
    for (int i = 0; i < length; ++i)
      if (getAlpha(edgeStart + i * step) > 0) pixels.data[size_t(edgeStart + i * step)] |= 0xff000000;
  };
  constexpr int toNextColumn = 1;
  const int toNextRow = width;
  const int upperLeft = 0, lowerLeft = (height - 1) * width, upperRight = width - 1;
  makeEdgeOpaque(upperLeft, upperLeft + toNextRow, toNextColumn, width);
  makeEdgeOpaque(lowerLeft, lowerLeft - toNextRow, toNextColumn, width);
  makeEdgeOpaque(upperLeft, upperLeft + toNextColumn, toNextRow, height);
  makeEdgeOpaque(upperRight, upperRight - toNextColumn, toNextRow, height);
}

// Draws vector art. The SVG library can't draw emoji, so DrawEmoji draws them.
Pixels Rasterise(const std::string& name, const ArtSource& art, float scale) {
  const int width = std::max(1, int(std::lround(art.size.x * scale)));
  constexpr std::string_view svgEnd = "</g></svg>";
  size_t emojiStart = art.svg.find(emojiTag);
  if (emojiStart == std::string::npos) return RasteriseSvg(name, art.svg, width);

  const std::string svgStart = art.svg.substr(0, art.svg.find('>', art.svg.find("<g ")) + 1);
  Pixels pixels = RasteriseSvg(name, svgStart + std::string(svgEnd), width);
  const float pixelsPerUnit = float(pixels.width) / art.size.x;
  for (size_t start = svgStart.size(); start < art.svg.size() - svgEnd.size();) {
    const size_t end = std::min(emojiStart, art.svg.size() - svgEnd.size());
    if (end > start) {
      const Pixels shapes =
          RasteriseSvg(name, svgStart + art.svg.substr(start, end - start) + std::string(svgEnd), width);
      for (size_t i = 0; i < std::min(pixels.data.size(), shapes.data.size()); ++i)
        pixels.data[i] = BlendOver(shapes.data[i], pixels.data[i]);
    }
    if (emojiStart == std::string::npos) break;
    char glyph[64];
    Matrix m;
    float outline = 0;
    if (std::sscanf(art.svg.c_str() + emojiStart,
                    R"svg(<image href="%63[^"]" transform="matrix(%f %f %f %f %f %f)" stroke-width="%f")svg", glyph,
                    &m.a, &m.b, &m.c, &m.d, &m.translation.x, &m.translation.y, &outline) == 8)
      DrawEmoji(pixels, RenderEmoji(glyph), Matrix{pixelsPerUnit, 0, 0, pixelsPerUnit, {}} * m,
                outline * pixelsPerUnit);
    start = art.svg.find('>', emojiStart) + 1;
    emojiStart = art.svg.find(emojiTag, start);
  }
  return pixels;
}
}  // namespace

Pixels MakePixels(const std::string& name, const ArtSource& art, float scale, bool isWhiteSilhouette) {
  const bool isEmoji = art.svg.empty();
  std::string cacheKey =
      fmt::format("{} {} {} {} {}", formatVersion, isEmoji ? name : art.svg, art.size.x, scale, isWhiteSilhouette);
  if (isEmoji || art.svg.find(emojiTag) != art.svg.npos)
    cacheKey += EmojiFontId();  // another font gives other pictures
  const std::string cachePath = GetPictureCachePath(cacheKey);
  Pixels pixels;
  if (ReadCachedPixels(cachePath, pixels)) return pixels;
  if (isEmoji) {
    pixels = AddOutline(RenderEmoji(name.substr(name.find('/') + 1)), emoji::outline);
    if (scale < 1)
      pixels = ScaleDown(pixels, std::max(1, int(std::lround(float(pixels.width) * scale))),
                         std::max(1, int(std::lround(float(pixels.height) * scale))));
  } else {
    pixels = Rasterise(name, art, scale);
    MakeEdgesOpaque(pixels);
  }
  if (isWhiteSilhouette)
    for (uint32_t& pixel : pixels.data) pixel |= 0xffffff;
  WriteCachedPixels(cachePath, pixels);
  return pixels;
}

std::jthread StartPictureCacheCleanup() { return std::jthread(DeleteOldPictures, GetCachePath("pictures")); }

bool IsOpaque(const Pixels& pixels) {
  return std::all_of(pixels.data.begin(), pixels.data.end(), [](uint32_t pixel) { return pixel >> 24 == 255; });
}

PixelMaker::PixelMaker() {
  const int count = std::clamp(int(std::thread::hardware_concurrency()) - 1, 1, 4);
  for (int i = 0; i < count; ++i) threads_.emplace_back([this] { RunJobs(); });
}

PixelMaker::~PixelMaker() {
  {
    const std::lock_guard lock(mutex_);
    isStopping_ = true;
  }
  jobAdded_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

void PixelMaker::AddJob(int requestId, std::function<Pixels()> makePixels) {
  ++pendingJobCount_;
  {
    const std::lock_guard lock(mutex_);
    jobs_.push_back({requestId, std::move(makePixels), {}});
  }
  jobAdded_.notify_one();
}

bool PixelMaker::FetchResult(int& requestId, Pixels& pixels, double maxSeconds) {
  if (pendingJobCount_ == 0) return false;
  std::unique_lock lock(mutex_);
  if (maxSeconds > 0)
    jobFinished_.wait_for(lock, std::chrono::duration<double>(maxSeconds), [&] { return !finishedJobs_.empty(); });
  if (finishedJobs_.empty()) return false;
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
    if (isStopping_) return;
    Job job = std::move(jobs_.front());
    jobs_.pop_front();
    lock.unlock();
    job.pixels = job.makePixels();
    lock.lock();
    finishedJobs_.push_back(std::move(job));
    jobFinished_.notify_one();
  }
}
