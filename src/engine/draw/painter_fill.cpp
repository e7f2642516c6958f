#include "engine/draw/painter_fill.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <utility>

#ifdef __x86_64__
#define FOR_EACH_PROCESSOR [[gnu::target_clones("avx2", "default"), gnu::flatten]]
#else
#define FOR_EACH_PROCESSOR [[gnu::flatten]]
#endif

namespace {
// ---- eight pixels at once ----
// The four channels of a pixel are handled in two steps of two channels. So each channel has 16 bits, which are enough
// to multiply it by up to 256.

using Pixels8 = uint32_t __attribute__((vector_size(32)));
using Channels16 = uint16_t __attribute__((vector_size(32)));
using PixelPairs4 = uint64_t __attribute__((vector_size(32)));  // four times two neighbouring pixels
using Ints8 = int32_t __attribute__((vector_size(32)));

constexpr uint32_t evenBytes = 0x00ff00ff;
constexpr Ints8 zeroToSeven{0, 1, 2, 3, 4, 5, 6, 7};

template <class Vector, class From>
Vector As(const From& from) {
  return std::bit_cast<Vector>(from);
}
Pixels8 Load(const uint32_t* from) {
  Pixels8 pixels;
  std::memcpy(&pixels, from, sizeof pixels);
  return pixels;
}
void Store(uint32_t* to, Pixels8 pixels) { std::memcpy(to, &pixels, sizeof pixels); }

// Returns the pixels at eight indices (0 to 15) in two groups of eight.
Pixels8 Shuffle(Pixels8 first, Pixels8 second, Pixels8 indices) {
#ifdef __clang__  // Clang has no __builtin_shuffle. It only reads this file in editors, so speed doesn't matter.
  Pixels8 shuffled;
  for (int i = 0; i < 8; ++i) shuffled[i] = indices[i] & 8 ? second[indices[i] & 7] : first[indices[i] & 7];
  return shuffled;
#else
  return __builtin_shuffle(first, second, indices);
#endif
}

// Copies each ratio to the upper and the lower half of its 32 bits, for two channels.
Pixels8 CopyToBothHalves(Pixels8 ratio) { return ratio | ratio << 16; }

// Multiplies channels by ratios from 0 to 256. Each half of `low` and `high` is the ratio of one channel.
Pixels8 Multiply(Pixels8 pixels, Pixels8 low, Pixels8 high) {
  const Channels16 first = As<Channels16>(pixels & evenBytes) * As<Channels16>(low) + 128;
  const Channels16 second = As<Channels16>(pixels >> 8 & evenBytes) * As<Channels16>(high) + 128;
  return (As<Pixels8>(first) >> 8 & evenBytes) | (As<Pixels8>(second) & ~evenBytes);
}

uint32_t To256(uint32_t part) { return part + (part >> 7 & 0x00010001); }  // 255 becomes 256

// ---- sources: they return the next eight pixels of a row ----

// The same colour for all pixels.
struct UniformSource {
  Pixels8 color;
  Pixels8 Next(int) const { return color; }
};

// A colour whose alpha changes evenly along the row.
struct FadingSource {
  uint32_t color;
  Ints8 alpha;  // 65536 times the alpha
  int step;
  Pixels8 Next(int) {
    const Ints8 wholeAlpha = alpha >> 16;
    alpha += 8 * step;
    const Ints8 positive = wholeAlpha < 0 ? Ints8{} : wholeAlpha, limited = positive > 255 ? Ints8{} + 255 : positive;
    const Pixels8 ratio = CopyToBothHalves(As<Pixels8>(limited) + (As<Pixels8>(limited) >> 7));
    return Multiply(Pixels8{} + color, ratio, ratio);
  }
};

// The pixels of a picture that is drawn at its own size.
struct CopiedSource {
  const uint32_t* source;
  Pixels8 Next(int) {
    const Pixels8 pixels = Load(source);
    source += 8;
    return pixels;
  }
};

Channels16 GetFraction(Pixels8 positions) { return As<Channels16>(CopyToBothHalves(positions >> 8 & 255)); }

// Blends eight pixels with eight others. `ratio` is the weight of the others, from 0 to 256.
Pixels8 Blend(Pixels8 one, Pixels8 two, Channels16 ratio) {
  const Channels16 otherRatio = 256 - ratio;
  const Channels16 low = As<Channels16>(one & evenBytes) * otherRatio + As<Channels16>(two & evenBytes) * ratio + 128;
  const Channels16 high =
      As<Channels16>(one >> 8 & evenBytes) * otherRatio + As<Channels16>(two >> 8 & evenBytes) * ratio + 128;
  return (As<Pixels8>(low) >> 8 & evenBytes) | (As<Pixels8>(high) & ~evenBytes);
}

// A picture that is scaled but not rotated. Blends two of its rows, which already have the scaled width.
struct ScaledSource {
  const uint32_t *row, *below;
  Channels16 ratio;
  Pixels8 Next(int) {
    const Pixels8 pixels = Blend(Load(row), Load(below), ratio);
    row += 8, below += 8;
    return pixels;
  }
};

// A rotated picture.
struct RotatedSource {
  const uint32_t* pixels;
  int width;
  // 65536 times the position in the picture, and its change from one pixel of the screen to the next
  int x, y, stepX, stepY;

  // Reads only `count` pixels of the picture, because there may be no more.
  Pixels8 Next(int count) {
    const auto getFractions = [](int first, int step) {
      return GetFraction(uint32_t(first) + As<Pixels8>(zeroToSeven) * uint32_t(step));
    };
    const Channels16 right = getFractions(x, stepX), down = getFractions(y, stepY);
    const uint32_t* at[8];  // the upper left of the 2 x 2 pixels that are blended
    for (int i = 0; i < 8; ++i) {
      at[i] = pixels + (y >> 16) * width + (x >> 16);
      if (count == 8 || i + 1 < count) x += stepX, y += stepY;
    }
    const auto row = [&](int below) {
      const auto pair = [&](int i) {
        uint64_t two;
        std::memcpy(&two, at[i] + below, sizeof two);
        return two;
      };
      const Pixels8 first = As<Pixels8>(PixelPairs4{pair(0), pair(1), pair(4), pair(5)});
      const Pixels8 second = As<Pixels8>(PixelPairs4{pair(2), pair(3), pair(6), pair(7)});
      return Blend(Shuffle(first, second, Pixels8{0, 2, 8, 10, 4, 6, 12, 14}),
                   Shuffle(first, second, Pixels8{1, 3, 9, 11, 5, 7, 13, 15}), right);
    };
    return Blend(row(0), row(width), down);
  }
};

// ---- mixing pixels with those behind them ----

Pixels8 BlendOver(Pixels8 front, Pixels8 behind) {
  const Pixels8 alpha = front >> 24, ratio = CopyToBothHalves(256 - (alpha + (alpha >> 7)));
  return front + Multiply(behind, ratio, ratio);
}

Pixels8 AddLight(Pixels8 light, Pixels8 behind) {
  const Channels16 first = As<Channels16>(light & evenBytes) + As<Channels16>(behind & evenBytes);
  const Channels16 second = As<Channels16>(light >> 8 & evenBytes) + As<Channels16>(behind >> 8 & evenBytes);
  const auto capped = [](Channels16 sum) { return As<Pixels8>(sum > 255 ? Channels16{} + 255 : sum); };
  return capped(first) | capped(second) << 8;
}

struct Brush {
  Pixels8 low, high;  // the colour by which the picture is multiplied, in the format of Multiply
  bool isTinted, isAdditive;
};

template <class Source>
void DrawRow(uint32_t* to, int count, Source&& source, const Brush& brush) {
  const auto put = [&](auto change) {
    for (; count >= 8; count -= 8, to += 8) Store(to, change(source.Next(8), Load(to)));
    if (count <= 0) return;
    const Pixels8 inside = As<Pixels8>(zeroToSeven < count);  // the remaining pixels stay transparent
    Store(to, change(source.Next(count) & inside, Load(to)));
  };
  const auto tinted = [&](Pixels8 from) { return Multiply(from, brush.low, brush.high); };
  if (brush.isAdditive)
    put([&](Pixels8 from, Pixels8 behind) { return AddLight(tinted(from), behind); });
  else if (brush.isTinted)
    put([&](Pixels8 from, Pixels8 behind) { return BlendOver(tinted(from), behind); });
  else
    put([&](Pixels8 from, Pixels8 behind) { return BlendOver(from, behind); });
}

// ---- shapes ----

int ToFixed(float value) { return int(std::clamp(value, -8192.f, 8192.f) * 65536); }

int Ceil(float value) {
  const int whole = int(value);
  return whole + (float(whole) < value);
}

// The pixels of a shape in each row of the area: from[i] <= x < to[i], for the row area.top + i.
struct ShapeRows {
  int top = 0, bottom = 0;
  int from[FillArea::side], to[FillArea::side];

  ShapeRows(const FillArea& area, std::span<const SDL_Vertex> corners) {
    float low[FillArea::side], high[FillArea::side];
    top = area.bottom, bottom = area.top;
    for (int y = 0; y < area.bottom - area.top; ++y) low[y] = 1e9f, high[y] = -1e9f;
    const auto row = [&](float y) {  // A pixel whose centre is exactly on an edge belongs to the shape above.
      return Ceil(std::clamp(y - 0.498f, float(area.top) - 1, float(area.bottom) + 1));
    };
    for (size_t i = 0; i < corners.size(); ++i) {
      SDL_FPoint a = corners[i].position, b = corners[i + 1 < corners.size() ? i + 1 : 0].position;
      if (a.y > b.y) std::swap(a, b);  // Neighbouring shapes must compute the same edge.
      const int first = std::max(row(a.y), area.top), last = std::min(row(b.y), area.bottom);
      if (first >= last) continue;
      const float slope = (b.x - a.x) / (b.y - a.y);
      float x = a.x + (float(first) + 0.5f - a.y) * slope;
      for (int y = first - area.top; y < last - area.top; ++y, x += slope) {
        low[y] = std::min(low[y], x);
        high[y] = std::max(high[y], x);
      }
      top = std::min(top, first), bottom = std::max(bottom, last);
    }
    const auto column = [&](float x) { return Ceil(std::clamp(x - 0.5f, float(area.left), float(area.right))); };
    for (int y = top - area.top; y < bottom - area.top; ++y) from[y] = column(low[y]), to[y] = column(high[y]);
  }
};

// A value that changes linearly over the screen.
struct LinearValue {
  float start, x, y;
  float At(int column, int row) const { return start + x * (float(column) + 0.5f) + y * (float(row) + 0.5f); }
};

// Finds linear values from the values at a shape's corners.
class LinearValueSolver {
 public:
  explicit LinearValueSolver(std::span<const SDL_Vertex> corners) {
    float largest = 0;
    for (size_t i = 2; i < corners.size(); ++i) {
      const Vec2 one = Offset(corners[0], corners[i - 1]), two = Offset(corners[0], corners[i]);
      if (std::abs(one.Cross(two)) <= std::abs(largest)) continue;
      largest = one.Cross(two), secondCorner_ = i - 1, thirdCorner_ = i;
    }
    if (largest == 0) return;
    const Vec2 one = Offset(corners[0], corners[secondCorner_]), two = Offset(corners[0], corners[thirdCorner_]);
    changePerColumn_ = Vec2{two.y, -one.y} / largest;
    changePerRow_ = Vec2{-two.x, one.x} / largest;
    origin_ = {corners[0].position.x, corners[0].position.y};
  }
  explicit operator bool() const { return thirdCorner_ > 0; }

  template <class Value>
  LinearValue Of(std::span<const SDL_Vertex> corners, Value value) const {
    const float first = value(corners[0]);
    const Vec2 differences{value(corners[secondCorner_]) - first, value(corners[thirdCorner_]) - first};
    const float x = differences.Dot(changePerColumn_), y = differences.Dot(changePerRow_);
    return {first - x * origin_.x - y * origin_.y, x, y};
  }

 private:
  static Vec2 Offset(const SDL_Vertex& from, const SDL_Vertex& to) {
    return {to.position.x - from.position.x, to.position.y - from.position.y};
  }
  size_t secondCorner_ = 0, thirdCorner_ = 0;
  Vec2 changePerColumn_, changePerRow_, origin_;
};

// Whether the shape contains the whole area. False for a shape that has shrunk to a point.
bool ContainsArea(std::span<const SDL_Vertex> corners, const FillArea& area) {
  bool isLeft = true, isRight = true;
  for (size_t i = 0; i < corners.size(); ++i) {
    const SDL_FPoint a = corners[i].position, b = corners[i + 1 < corners.size() ? i + 1 : 0].position;
    for (const float x : {float(area.left), float(area.right)})
      for (const float y : {float(area.top), float(area.bottom)}) {
        const float side = (b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x);
        isLeft &= side <= 0, isRight &= side >= 0;
      }
  }
  return isLeft != isRight;
}

// Limits a row to those pixels for which a value is between 0 and `end`.
void ClipRow(int& from, int& to, const LinearValue& slope, int row, float end) {
  if (from >= to) return;
  const float start = slope.At(0, row);
  if (std::abs(slope.x) < 1e-5f) {
    const float value = slope.At(from, row);
    if (!(value >= 0 && value < end)) to = from;
    return;
  }
  float first = -start / slope.x, last = (end - start) / slope.x;
  if (first > last) std::swap(first, last);
  from = Ceil(std::clamp(first, float(from), float(to)));
  to = Ceil(std::clamp(last, float(from), float(to)));
}

void FillUniform(const FillArea& area, std::span<const SDL_Vertex> corners, const Brush& brush) {
  const ShapeRows rows(area, corners);
  const SDL_Color color = corners[0].color;
  const uint32_t filled = ToFillColor(color);
  for (int y = rows.top; y < rows.bottom; ++y) {
    const int from = rows.from[y - area.top], to = rows.to[y - area.top];
    if (color.a == 255 && !brush.isAdditive)
      std::fill_n(area.At(from, y), std::max(0, to - from), filled);
    else
      DrawRow(area.At(from, y), to - from, UniformSource{Pixels8{} + filled}, brush);
  }
}

// Fills a triangle whose corners have different alpha. Larger shapes are divided into triangles, because their alpha
// may not change linearly.
void FillFading(const FillArea& area, std::span<const SDL_Vertex> corners, const Brush& brush) {
  const LinearValueSolver solver(corners);
  if (!solver) return;
  const ShapeRows rows(area, corners);
  const SDL_Color color = corners[0].color;
  const uint32_t full = ToFillColor({color.r, color.g, color.b, 255});
  const LinearValue alpha = solver.Of(corners, [](const SDL_Vertex& corner) { return float(corner.color.a); });
  const int step = ToFixed(std::clamp(alpha.x, -256.f, 256.f));
  for (int y = rows.top; y < rows.bottom; ++y) {
    const int from = rows.from[y - area.top], to = rows.to[y - area.top];
    const int start = ToFixed(alpha.At(from, y) + 0.5f);
    DrawRow(area.At(from, y), to - from, FadingSource{full, start + zeroToSeven * step, step}, brush);
  }
}

// Rows of a picture, scaled to another width. Each row is scaled once, and then used for all rows of the screen that
// need it.
class ScaledRows {
 public:
  static constexpr float maxStep = 2;

  // `x` is the position in the picture's rows at which the scaled rows begin. `step`, the distance from one scaled
  // pixel to the next, must be less than maxStep.
  ScaledRows(const FillPicture& picture, int count, float x, float step)
      : picture_(picture), count_(count), x_(ToFixed(x)), step_(ToFixed(step)) {}

  const uint32_t* Get(int row) {
    CachedRow& cachedRow = rows_[row & 1];
    if (std::exchange(cachedRow.row, row) != row) MakeRow(row, cachedRow.pixels);
    return cachedRow.pixels;
  }

 private:
  void MakeRow(int row, uint32_t* to) const {
    const uint32_t* from = &picture_.pixels[size_t(row) * size_t(picture_.width)];
    Ints8 positions = x_ + zeroToSeven * step_;
    for (int i = 0; i < count_; i += 8, positions += 8 * step_) {
      // The step is less than 2, so these eight pixels are within 16 pixels of the picture. The last ones may not be
      // needed, and may then be before the row's start.
      const int first = std::max(0, std::min(positions[0], positions[7]) >> 16);
      const Pixels8 first8 = Load(from + first), second8 = Load(from + first + 8);
      const Pixels8 at = As<Pixels8>((positions >> 16) - first);
      Store(to + i,
            Blend(Shuffle(first8, second8, at), Shuffle(first8, second8, at + 1), GetFraction(As<Pixels8>(positions))));
    }
  }

  struct CachedRow {
    int row = -1;
    alignas(32) uint32_t pixels[FillArea::pitch];
  };
  const FillPicture& picture_;
  int count_, x_, step_;
  CachedRow rows_[2];
};

// Maps positions on the screen to positions in a shape's picture, in pixels from the centre of its upper left pixel.
// Filtering reads 2 x 2 pixels from there.
struct TextureMapping {
  LinearValue x{}, y{};
  float maxX = 0, maxY = 0;
  bool isValid = false;

  TextureMapping(std::span<const SDL_Vertex> corners, const FillPicture& picture) {
    const LinearValueSolver solver(corners);
    isValid = bool(solver);
    if (!isValid) return;
    x = solver.Of(corners, [&](const SDL_Vertex& c) { return c.tex_coord.x - picture.corner.x - 0.5f; });
    y = solver.Of(corners, [&](const SDL_Vertex& c) { return c.tex_coord.y - picture.corner.y - 0.5f; });
    maxX = float(picture.width - 1) - 0.01f, maxY = float(picture.height - 1) - 0.01f;
  }
  bool IsRotated() const { return std::abs(y.x) + std::abs(x.y) >= 1e-4f; }

  // The part of the picture that is visible in an area. The area is extended by `beyond` pixels to the right and below.
  Rect GetVisiblePart(const FillArea& area, int beyond = 0) const {
    const float columns = float(area.right - 1 + beyond - area.left), rows = float(area.bottom - 1 + beyond - area.top);
    const Vec2 start{x.At(area.left, area.top), y.At(area.left, area.top)};
    const Vec2 right = Vec2{x.x, y.x} * columns, down = Vec2{x.y, y.y} * rows;
    const auto low = [](float a, float b) { return std::min(a, 0.f) + std::min(b, 0.f); };
    return {start + Vec2{low(right.x, down.x), low(right.y, down.y)},
            start - Vec2{low(-right.x, -down.x), low(-right.y, -down.y)}};
  }
  bool Contains(const Rect& part) const {
    constexpr float rounding = 0.1f;
    return part.min.x >= rounding && part.min.y >= rounding && part.max.x < maxX - rounding &&
           part.max.y < maxY - rounding;
  }
};

Pixels8 Average(Pixels8 one, Pixels8 two) { return (one & two) + ((one ^ two) >> 1 & 0x7f7f7f7f); }

// Draws a rotated picture that is strongly enlarged, and therefore blurred. Only every second pixel of every second row
// is filtered. The pixels between them are averages of their neighbours.
void FillSoft(const FillArea& area, const FillPicture& picture, const TextureMapping& mapping, const Brush& brush) {
  const int width = area.right - area.left, count = width / 2 + 1;
  const int stepX = ToFixed(2 * mapping.x.x), stepY = ToFixed(2 * mapping.y.x);
  alignas(32) uint32_t rows[2][FillArea::pitch + 8], averagedRow[FillArea::pitch];
  const auto makeRow = [&](int row, uint32_t* to) {
    alignas(32) uint32_t found[FillArea::side / 2 + 16];
    RotatedSource from{picture.pixels.data(),
                       picture.width,
                       ToFixed(mapping.x.At(area.left, row)),
                       ToFixed(mapping.y.At(area.left, row)),
                       stepX,
                       stepY};
    for (int i = 0; i < count; i += 8) Store(found + i, from.Next(std::min(8, count - i)));
    for (int i = 0; i < count; i += 4) {
      const Pixels8 one = Load(found + i);
      Store(to + 2 * i, Shuffle(one, Average(one, Load(found + i + 1)), Pixels8{0, 8, 1, 9, 2, 10, 3, 11}));
    }
  };
  makeRow(area.top, rows[0]);
  for (int row = area.top; row < area.bottom; row += 2) {
    const uint32_t* current = rows[(row - area.top) / 2 % 2];
    uint32_t* next = rows[1 - (row - area.top) / 2 % 2];
    DrawRow(area.At(area.left, row), width, CopiedSource{current}, brush);
    if (row + 1 == area.bottom) return;
    makeRow(row + 2, next);
    for (int i = 0; i < width; i += 8) Store(averagedRow + i, Average(Load(current + i), Load(next + i)));
    DrawRow(area.At(area.left, row + 1), width, CopiedSource{averagedRow}, brush);
  }
}

void FillPictured(const FillArea& area, std::span<const SDL_Vertex> corners, const FillPicture& picture,
                  const Brush& brush) {
  const TextureMapping mapping(corners, picture);
  if (!mapping.isValid) return;
  const auto& [x, y, maxX, maxY, isValid] = mapping;
  if (const auto color = FindUniformColor(area, corners, picture)) {
    for (int line = area.top; line < area.bottom && *color; ++line)
      DrawRow(area.At(area.left, line), area.right - area.left, UniformSource{Pixels8{} + *color}, brush);
    return;
  }
  const float step = std::max({std::abs(x.x), std::abs(x.y), std::abs(y.x), std::abs(y.y)});
  if (step < 0.25f && std::abs(y.x) > 1e-4f && mapping.Contains(mapping.GetVisiblePart(area, 2)) &&
      ContainsArea(corners, area))
    return FillSoft(area, picture, mapping, brush);
  const ShapeRows rows(area, corners);

  if (!mapping.IsRotated() && std::abs(x.x) < ScaledRows::maxStep) {
    int first = area.right, last = area.left;
    for (int line = rows.top; line < rows.bottom; ++line)
      first = std::min(first, rows.from[line - area.top]), last = std::max(last, rows.to[line - area.top]);
    ClipRow(first, last, x, rows.top, maxX);
    if (first >= last) return;
    const float column = std::max(0.f, x.At(first, rows.top));
    const bool isCopied = std::abs(x.x - 1) < 1e-4f && std::abs(column - std::round(column)) < 0.01f;
    ScaledRows scaledRows(picture, last - first, column, x.x);
    for (int line = rows.top; line < rows.bottom; ++line) {
      const int from = std::max(first, rows.from[line - area.top]), to = std::min(last, rows.to[line - area.top]);
      const float v = y.At(first, line);
      if (from >= to || v < 0 || v >= maxY) continue;
      const int row = int(v + 0.01f), ratio = int((v - float(row)) * 256);
      uint32_t* pixels = area.At(from, line);
      if (isCopied && ratio <= 2) {
        const uint32_t* copied =
            &picture.pixels[size_t(row) * size_t(picture.width) + size_t(std::lround(column)) + size_t(from - first)];
        if (picture.IsOpaque() && !brush.isTinted && !brush.isAdditive)
          std::copy_n(copied, to - from, pixels);
        else
          DrawRow(pixels, to - from, CopiedSource{copied}, brush);
      } else {
        const uint32_t *above = scaledRows.Get(row) + (from - first), *below = scaledRows.Get(row + 1) + (from - first);
        DrawRow(pixels, to - from, ScaledSource{above, below, Channels16{} + uint16_t(std::max(ratio, 0))}, brush);
      }
    }
    return;
  }

  const auto isInside = [&](int column, int line) {
    const float u = mapping.x.At(column, line), v = mapping.y.At(column, line);
    return u >= 0 && u < mapping.maxX && v >= 0 && v < mapping.maxY;
  };
  for (int line = rows.top; line < rows.bottom; ++line) {
    int from = rows.from[line - area.top], to = rows.to[line - area.top];
    ClipRow(from, to, x, line, maxX);
    ClipRow(from, to, y, line, maxY);
    // If a picture is drawn only a few pixels large, rounding errors are large.
    while (from < to && !isInside(from, line)) ++from;
    while (from < to && !isInside(to - 1, line)) --to;
    if (from < to)
      DrawRow(area.At(from, line), to - from,
              RotatedSource{picture.pixels.data(), picture.width, ToFixed(x.At(from, line)), ToFixed(y.At(from, line)),
                            ToFixed(x.x), ToFixed(y.x)},
              brush);
  }
}
}  // namespace

// ---- pictures ----

uint32_t ToFillColor(SDL_Color color) {
  const auto part = [&](uint32_t value) { return (value * color.a + 127) / 255; };
  return part(color.b) | part(color.g) << 8 | part(color.r) << 16 | uint32_t(color.a) << 24;
}

FillPicture::FillPicture(const Pixels& from) {
  const auto row = [&](int y) { return &from.data[size_t(std::clamp(y, 0, from.height - 1)) * size_t(from.width)]; };
  int left = from.width, right = 0, top = from.height, bottom = 0;
  for (int y = 0; y < from.height; ++y) {
    const uint32_t* pixel = row(y);
    int first = 0, last = from.width;
    while (first < last && pixel[first] >> 24 == 0) ++first;
    while (first < last && pixel[last - 1] >> 24 == 0) --last;
    if (first == last) continue;
    left = std::min(left, first), right = std::max(right, last);
    top = std::min(top, y), bottom = y + 1;
  }
  if (left >= right) left = top = 0, right = bottom = 1;
  constexpr int beyond = 2;
  corner = {float(left - beyond), float(top - beyond)};
  width = right - left + 2 * beyond;
  height = bottom - top + 2 * beyond;
  pixels.resize(size_t(width) * size_t(height) + 16);  // rows are read in blocks of up to 16 pixels
  uint32_t* to = pixels.data();
  for (int y = top - beyond; y < bottom + beyond; ++y)
    for (int x = left - beyond; x < right + beyond; ++x) {  // Pixels beyond the picture's edge are copies of its edge.
      const uint32_t pixel = row(y)[std::clamp(x, 0, from.width - 1)], alpha = pixel >> 24;
      const SDL_Color color{uint8_t(pixel), uint8_t(pixel >> 8), uint8_t(pixel >> 16), uint8_t(alpha)};
      *to++ = alpha == 0 ? 0 : ToFillColor(color);
    }
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      if (pixels[size_t(y * width + x)] >> 24 != 255)
        opaqueMargin = std::max(opaqueMargin, 1 + std::min({x, y, width - 1 - x, height - 1 - y}));
  if (std::min(width, height) >= 200) FindUniformParts();
}

// A part is uniform if the next pixels to the right and below, which filtering also reads, have its colour, too.
void FillPicture::FindUniformParts() {
  partColumns = (width + partSide - 1) / partSide;
  const int partRows = (height + partSide - 1) / partSide;
  uniformParts.resize(size_t(partColumns * partRows));
  const auto isUniform = [&](int left, int top) {
    const uint32_t* first = &pixels[size_t(top * width + left)];
    const int columns = std::min(partSide + 1, width - left), rows = std::min(partSide + 1, height - top);
    for (int y = 0; y < rows; ++y)
      if (!std::all_of(first + y * width, first + y * width + columns, [&](uint32_t pixel) { return pixel == *first; }))
        return false;
    return true;
  };
  for (int i = 0; i < int(uniformParts.size()); ++i)
    uniformParts[size_t(i)] = isUniform(i % partColumns * partSide, i / partColumns * partSide);
  if (std::ranges::find(uniformParts, true) == uniformParts.end()) uniformParts.clear();
}

// ---- filling ----

void FillWhole(const FillArea& area, uint32_t color) {
  for (int y = area.top; y < area.bottom; ++y) std::fill_n(area.At(area.left, y), area.right - area.left, color);
}

FOR_EACH_PROCESSOR void FillShape(const FillArea& area, std::span<const SDL_Vertex> corners, const FillPicture* picture,
                                  SDL_BlendMode blend) {
  const SDL_Color color = corners[0].color;
  const uint32_t tint = picture ? ToFillColor(color) : 0xffffffff;
  const Brush brush{Pixels8{} + To256(tint & evenBytes), Pixels8{} + To256(tint >> 8 & evenBytes), tint != 0xffffffff,
                    blend == SDL_BLENDMODE_ADD};
  if (picture) return FillPictured(area, corners, *picture, brush);
  if (std::ranges::all_of(corners, [&](const SDL_Vertex& corner) { return corner.color.a == color.a; }))
    return FillUniform(area, corners, brush);
  for (size_t i = 2; i < corners.size(); ++i)
    FillFading(area, std::array{corners[0], corners[i - 1], corners[i]}, brush);
}

FOR_EACH_PROCESSOR void BlendEarlierPixels(const FillArea& area, std::span<const uint32_t> earlierPixels, float ratio) {
  const Channels16 ratios = Channels16{} + uint16_t(std::lround(ratio * 256));
  for (size_t i = 0; i + 8 <= earlierPixels.size(); i += 8)
    Store(area.pixels + i, Blend(Load(area.pixels + i), Load(&earlierPixels[i]), ratios));
}

Rect FindOpaqueArea(std::span<const SDL_Vertex> corners, const FillPicture* picture, SDL_BlendMode blend) {
  if (blend == SDL_BLENDMODE_ADD) return {};
  Rect box{{1e9f, 1e9f}, {-1e9f, -1e9f}};
  for (size_t i = 0; i < corners.size(); ++i) {
    const SDL_FPoint a = corners[i].position, b = corners[i + 1 < corners.size() ? i + 1 : 0].position;
    if (corners[i].color.a != 255 || (a.x != b.x && a.y != b.y)) return {};
    box = box.ExpandedTo({a.x, a.y});
  }
  if (!picture) return box;
  const TextureMapping mapping(corners, *picture);
  if (!mapping.isValid || mapping.IsRotated() || std::abs(mapping.x.x) < 1e-5f || std::abs(mapping.y.y) < 1e-5f)
    return {};
  const auto getOpaqueRange = [&](float start, float step, int size) {
    const float one = (float(picture->opaqueMargin) - start) / step;
    const float other = (float(size - 1 - picture->opaqueMargin) - 0.01f - start) / step;
    return std::pair(std::min(one, other), std::max(one, other));
  };
  if (2 * picture->opaqueMargin + 1 >= std::min(picture->width, picture->height)) return {};
  const auto [left, right] = getOpaqueRange(mapping.x.start, mapping.x.x, picture->width);
  const auto [top, bottom] = getOpaqueRange(mapping.y.start, mapping.y.y, picture->height);
  return {{std::max(box.min.x, left), std::max(box.min.y, top)},
          {std::min(box.max.x, right), std::min(box.max.y, bottom)}};
}

std::optional<uint32_t> FindUniformColor(const FillArea& area, std::span<const SDL_Vertex> corners,
                                         const FillPicture& picture) {
  // Shapes that aren't rotated are drawn fast anyway.
  if (picture.uniformParts.empty() || corners[0].position.y == corners[1].position.y) return {};
  const TextureMapping mapping(corners, picture);
  if (!mapping.isValid) return 0;
  const Rect visiblePart = mapping.GetVisiblePart(area);
  const auto findPartIndex = [](float position, float end) {
    return int(std::clamp(position, 0.f, end)) / FillPicture::partSide;
  };
  std::optional<uint32_t> color;
  for (int row = findPartIndex(visiblePart.min.y - 0.1f, mapping.maxY);
       row <= findPartIndex(visiblePart.max.y + 0.1f, mapping.maxY); ++row)
    for (int column = findPartIndex(visiblePart.min.x - 0.1f, mapping.maxX);
         column <= findPartIndex(visiblePart.max.x + 0.1f, mapping.maxX); ++column) {
      const uint32_t partColor = picture.pixels[size_t((row * picture.width + column) * FillPicture::partSide)];
      if (!picture.uniformParts[size_t(row * picture.partColumns + column)] || partColor != color.value_or(partColor))
        return {};
      color = partColor;
    }
  return *color == 0 || (mapping.Contains(visiblePart) && ContainsArea(corners, area)) ? color : std::nullopt;
}
