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

Pixels TakePixels(SDL_Surface* surface) {
  if (!surface) return {1, 1, {0}};
  Pixels pixels{surface->w, surface->h, std::vector<uint32_t>(size_t(surface->w) * size_t(surface->h))};
  SDL_ConvertPixels(surface->w, surface->h, surface->format->format, surface->pixels, surface->pitch,
                    SDL_PIXELFORMAT_RGBA32, pixels.data.data(), surface->w * 4);
  SDL_FreeSurface(surface);
  return pixels;
}

namespace {
constexpr int version = 3;                        // of how pixels are made: a new one leaves what was kept before
constexpr std::string_view emojiTag = "<image ";  // how vector art names an emoji

// ---- the cache ----

struct FileHeader {
  uint32_t width, height, packed, sum;
};

std::string CachePath(std::string_view key) {
  uint8_t hash[SHA_DIGEST_LENGTH];
  SHA1(reinterpret_cast<const uint8_t*>(key.data()), key.size(), hash);
  const std::string folder = CacheFolder("pictures");
  MakeFolder(folder);
  std::string path = folder + "/";
  for (const uint8_t byte : hash) path += fmt::format("{:02x}", byte);
  return path;
}

bool ReadCached(const std::string& path, Pixels& pixels) {
  std::ifstream file(path, std::ios::binary);
  FileHeader head;
  if (!file.read(reinterpret_cast<char*>(&head), sizeof head)) return false;
  std::error_code error;
  if (std::filesystem::file_size(path, error) != sizeof head + head.packed || error) return false;
  if (uint64_t(head.width) * head.height > 1 << 28) return false;
  std::vector<Bytef> packed(head.packed);
  file.read(reinterpret_cast<char*>(packed.data()), std::streamsize(packed.size()));
  if (!file || adler32(1, packed.data(), uInt(packed.size())) != head.sum) return false;
  pixels = {int(head.width), int(head.height), std::vector<uint32_t>(size_t(head.width) * head.height)};
  uLongf size = uLongf(pixels.data.size() * 4);
  return uncompress(reinterpret_cast<Bytef*>(pixels.data.data()), &size, packed.data(), uLong(packed.size())) == Z_OK &&
         size == pixels.data.size() * 4;
}

void WriteCached(const std::string& path, const Pixels& pixels) {
  const uLong size = uLong(pixels.data.size() * 4);
  uLongf packedSize = compressBound(size);
  std::vector<Bytef> packed(packedSize);
  if (compress2(packed.data(), &packedSize, reinterpret_cast<const Bytef*>(pixels.data.data()), size, 1) != Z_OK)
    return;
  const FileHeader head{uint32_t(pixels.width), uint32_t(pixels.height), uint32_t(packedSize),
                        uint32_t(adler32(1, packed.data(), uInt(packedSize)))};
  const std::string unfinished = UnfinishedName(path);
  std::ofstream file(unfinished, std::ios::binary);
  file.write(reinterpret_cast<const char*>(&head), sizeof head);
  file.write(reinterpret_cast<const char*>(packed.data()), std::streamsize(packedSize));
  file.close();
  std::error_code error;
  if (file) std::filesystem::rename(unfinished, path, error);
  if (!file || error) std::filesystem::remove(unfinished, error);
}

// ---- from art to pixels ----

Pixels RasteriseShapes(const std::string& name, const std::string& svg, int width) {
  SDL_RWops* source = SDL_RWFromConstMem(svg.data(), int(svg.size()));
  SDL_Surface* surface = IMG_LoadSizedSVG_RW(source, width, 0);
  SDL_RWclose(source);
  if (!surface) LogError("{} can't be drawn: {}", name, SDL_GetError());
  return TakePixels(surface);
}

uint32_t Over(uint32_t front, uint32_t behind) {
  const uint32_t cover = front >> 24, below = (behind >> 24) * (255 - cover) / 255, alpha = cover + below;
  if (below == 0 || alpha == 0) return cover > 0 ? front : behind;
  uint32_t mixed = alpha << 24;
  for (int shift = 0; shift < 24; shift += 8)
    mixed |= ((front >> shift & 255) * cover + (behind >> shift & 255) * below) / alpha << shift;
  return mixed;
}

// The glyph over its own silhouette in ink, which is widened evenly: a pixel is covered as far as the disc around it
// touches the glyph. Steam and glows, which one sees through, have no outline. What is made is larger by the radius,
// rounded up, on each side.
Pixels Outlined(const Pixels& glyph, float radius) {
  const int r = int(std::ceil(radius));
  constexpr uint32_t ink = 0x3b | 0x2a << 8 | 0x20 << 16;
  struct Tap {
    int x, y, weight;
  };
  std::vector<Tap> disc;
  for (int y = -r; y <= r; ++y)
    for (int x = -r; x <= r; ++x)
      if (const float cover = std::min(1.f, radius + 0.3f - std::hypot(float(x), float(y))); cover > 0)
        disc.push_back({x, y, int(cover * 256)});
  Pixels made{glyph.width + 2 * r, glyph.height + 2 * r, {}};
  made.data.resize(size_t(made.width) * size_t(made.height));
  for (int y = 0; y < made.height; ++y)
    for (int x = 0; x < made.width; ++x) {
      uint32_t& pixel = made.data[size_t(y) * size_t(made.width) + size_t(x)];
      const int front = glyph.AlphaAt(x - r, y - r);
      if (front > 0) pixel = glyph.data[size_t(y - r) * size_t(glyph.width) + size_t(x - r)];
      if (front == 255) continue;
      int behind = 0;
      for (const Tap& tap : disc) {
        const int alpha = std::max(0, glyph.AlphaAt(x - r + tap.x, y - r + tap.y) * 3 - 2 * 255);
        behind = std::max(behind, alpha * tap.weight);
      }
      pixel = Over(pixel, ink | uint32_t(behind / 256) << 24);
    }
  return made;
}

// Smaller by averaging what falls into each new pixel.
Pixels Shrunk(const Pixels& from, int width, int height) {
  Pixels made{width, height, {}};
  made.data.reserve(size_t(width) * size_t(height));
  const float stepX = float(from.width) / float(width), stepY = float(from.height) / float(height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const float left = float(x) * stepX, right = left + stepX, top = float(y) * stepY, bottom = top + stepY;
      float sum[4] = {}, area = 0;
      for (int v = int(top); v < std::min(from.height, int(std::ceil(bottom))); ++v)
        for (int u = int(left); u < std::min(from.width, int(std::ceil(right))); ++u) {
          const float share = (std::min(right, float(u + 1)) - std::max(left, float(u))) *
                              (std::min(bottom, float(v + 1)) - std::max(top, float(v)));
          const uint32_t pixel = from.data[size_t(v) * size_t(from.width) + size_t(u)];
          const float alpha = float(pixel >> 24) * share;
          for (int i = 0; i < 3; ++i) sum[i] += float(pixel >> (8 * i) & 255) * alpha;
          sum[3] += alpha;
          area += share;
        }
      uint32_t pixel = uint32_t(std::lround(sum[3] / area)) << 24;
      for (int i = 0; i < 3 && sum[3] > 0; ++i) pixel |= uint32_t(std::lround(sum[i] / sum[3])) << (8 * i);
      made.data.push_back(pixel);
    }
  return made;
}

// Puts a glyph, with its outline, on pixels; `place` brings a square of side 1 around (0, 0) there.
void Stamp(Pixels& onto, const Pixels& glyph, const Matrix& place, float outline) {
  const float side = emoji::size.y - 2 * emoji::outline;
  const Vec2 half{float(glyph.width) / side / 2, float(glyph.height) / side / 2};
  const Rect box = place.Around({-half, half});
  const int left = int(std::floor(box.min.x)), top = int(std::floor(box.min.y));
  Pixels placed{int(std::ceil(box.max.x)) - left, int(std::ceil(box.max.y)) - top, {}};
  placed.data.reserve(size_t(placed.width) * size_t(placed.height));
  const Matrix back = place.Inverse();
  const int steps = std::max(1, int(std::ceil(side * Vec2{back.a, back.b}.Length())));
  for (int y = 0; y < placed.height; ++y)
    for (int x = 0; x < placed.width; ++x) {
      float sum[4] = {};
      for (int i = 0; i < steps * steps; ++i) {
        const Vec2 inner{(float(i % steps) + 0.5f) / float(steps), (float(i / steps) + 0.5f) / float(steps)};
        const Vec2 p = (back.Point(Vec2{float(left + x), float(top + y)} + inner) + half) * side - Vec2{0.5f, 0.5f};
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
      placed.data.push_back(pixel);
    }
  const Pixels made = Outlined(placed, outline);
  const int margin = (made.width - placed.width) / 2;
  for (int y = 0; y < made.height; ++y)
    for (int x = 0; x < made.width; ++x) {
      const int column = left - margin + x, row = top - margin + y;
      if (column < 0 || row < 0 || column >= onto.width || row >= onto.height) continue;
      uint32_t& pixel = onto.data[size_t(row) * size_t(onto.width) + size_t(column)];
      pixel = Over(made.data[size_t(y) * size_t(made.width) + size_t(x)], pixel);
    }
}

// Where art fills a picture, its outermost pixels often come out thin, as the size is rounded to whole pixels. One
// would see through them where grounds meet, and nothing that lies behind could be left out.
void CloseEdges(Pixels& pixels) {
  const int width = pixels.width, height = pixels.height;
  if (width < 3 || height < 3) return;
  const auto close = [&](int edge, int inner, int step, int count) {
    for (int i = 1; i < count - 1; ++i)
      if (pixels.data[size_t(inner + i * step)] >> 24 != 255 || pixels.data[size_t(edge + i * step)] >> 24 == 0) return;
    for (int i = 0; i < count; ++i)
      if (uint32_t& pixel = pixels.data[size_t(edge + i * step)]; pixel >> 24) pixel |= 0xff000000;
  };
  close(0, width, 1, width);
  close((height - 1) * width, (height - 2) * width, 1, width);
  close(0, 1, width, height);
  close(width - 1, width - 2, width, height);
}

// The library for vector art draws no images: emoji, which art writes as <image>, are put between its shapes here.
Pixels Rasterise(const std::string& name, const ArtSource& art, float scale) {
  const int width = std::max(1, int(std::lround(art.size.x * scale)));
  constexpr std::string_view tail = "</g></svg>";
  size_t image = art.svg.find(emojiTag);
  if (image == std::string::npos) return RasteriseShapes(name, art.svg, width);

  const std::string head = art.svg.substr(0, art.svg.find('>', art.svg.find("<g ")) + 1);
  Pixels pixels = RasteriseShapes(name, head + std::string(tail), width);
  const float perUnit = float(pixels.width) / art.size.x;
  for (size_t start = head.size(); start < art.svg.size() - tail.size();) {
    const size_t end = std::min(image, art.svg.size() - tail.size());
    if (end > start) {
      const Pixels shapes = RasteriseShapes(name, head + art.svg.substr(start, end - start) + std::string(tail), width);
      for (size_t i = 0; i < std::min(pixels.data.size(), shapes.data.size()); ++i)
        pixels.data[i] = Over(shapes.data[i], pixels.data[i]);
    }
    if (image == std::string::npos) break;
    char glyph[64];
    Matrix m;
    float outline = 0;
    if (std::sscanf(art.svg.c_str() + image,
                    R"svg(<image href="%63[^"]" transform="matrix(%f %f %f %f %f %f)" stroke-width="%f")svg", glyph,
                    &m.a, &m.b, &m.c, &m.d, &m.shift.x, &m.shift.y, &outline) == 8)
      Stamp(pixels, RenderEmoji(glyph), Matrix{perUnit, 0, 0, perUnit, {}} * m, outline * perUnit);
    start = art.svg.find('>', image) + 1;
    image = art.svg.find(emojiTag, start);
  }
  return pixels;
}
}  // namespace

Pixels MakePixels(const std::string& name, const ArtSource& art, float scale, bool white) {
  const bool isEmoji = art.svg.empty();
  std::string key = fmt::format("{} {} {} {} {}", version, isEmoji ? name : art.svg, art.size.x, scale, white);
  if (isEmoji || art.svg.find(emojiTag) != art.svg.npos) key += EmojiFont();  // another font makes other pictures
  const std::string path = CachePath(key);
  Pixels pixels;
  if (ReadCached(path, pixels)) return pixels;
  if (isEmoji) {
    pixels = Outlined(RenderEmoji(name.substr(name.find('/') + 1)), emoji::outline);
    if (scale < 1)
      pixels = Shrunk(pixels, std::max(1, int(std::lround(float(pixels.width) * scale))),
                      std::max(1, int(std::lround(float(pixels.height) * scale))));
  } else {
    pixels = Rasterise(name, art, scale);
    CloseEdges(pixels);
  }
  if (white)
    for (uint32_t& pixel : pixels.data) pixel |= 0xffffff;
  WriteCached(path, pixels);
  return pixels;
}

bool IsOpaque(const Pixels& pixels) {
  return std::all_of(pixels.data.begin(), pixels.data.end(), [](uint32_t pixel) { return pixel >> 24 == 255; });
}

PixelMaker::PixelMaker() {
  const int count = std::clamp(int(std::thread::hardware_concurrency()) - 1, 1, 4);
  for (int i = 0; i < count; ++i) threads_.emplace_back([this] { Work(); });
}

PixelMaker::~PixelMaker() {
  {
    const std::lock_guard lock(mutex_);
    ends_ = true;
  }
  asked_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

void PixelMaker::AddJob(int ticket, std::function<Pixels()> make) {
  ++open_;
  {
    const std::lock_guard lock(mutex_);
    jobs_.push_back({ticket, std::move(make), {}});
  }
  asked_.notify_one();
}

bool PixelMaker::Fetch(int& ticket, Pixels& pixels, double seconds) {
  if (open_ == 0) return false;
  std::unique_lock lock(mutex_);
  if (seconds > 0) finished_.wait_for(lock, std::chrono::duration<double>(seconds), [&] { return !done_.empty(); });
  if (done_.empty()) return false;
  ticket = done_.front().requestId;
  pixels = std::move(done_.front().made);
  done_.pop_front();
  --open_;
  return true;
}

void PixelMaker::Work() {
  std::unique_lock lock(mutex_);
  while (true) {
    asked_.wait(lock, [&] { return ends_ || !jobs_.empty(); });
    if (ends_) return;
    Job job = std::move(jobs_.front());
    jobs_.pop_front();
    lock.unlock();
    job.made = job.make();
    lock.lock();
    done_.push_back(std::move(job));
    finished_.notify_one();
  }
}
