#include "engine/draw/painter_fill.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <utility>

// Compiles a function twice: for processors with AVX2, and for all others.
#ifdef __x86_64__
#define COMPILE_FOR_EACH_CPU [[gnu::target_clones("avx2", "default"), gnu::flatten]]
#else
#define COMPILE_FOR_EACH_CPU [[gnu::flatten]]
#endif

namespace {
// ---- eight pixels at once ----
// A channel has 8 bits, but needs 16 bits while it is multiplied. So each function first computes blue and red, then
// green and alpha.

using EightPixels = uint32_t __attribute__((vector_size(32)));
using SixteenChannels = uint16_t __attribute__((vector_size(32)));
using FourPixelPairs = uint64_t __attribute__((vector_size(32)));  // four times two neighbouring pixels
using EightInts = int32_t __attribute__((vector_size(32)));

constexpr uint32_t blueRedMask = 0x00ff00ff;
constexpr uint16_t fullWeight = 256;  // see Blend
constexpr EightInts pixelOffsets{0, 1, 2, 3, 4, 5, 6, 7};

template <class Vector, class From>
Vector BitCast(const From& from) {
  return std::bit_cast<Vector>(from);
}
EightPixels Load(const uint32_t* firstPixel) {
  EightPixels pixels;
  std::memcpy(&pixels, firstPixel, sizeof pixels);
  return pixels;
}
EightPixels CopyToEightPixels(uint32_t pixel) { return EightPixels{} + pixel; }
void Store(uint32_t* to, EightPixels pixels) { std::memcpy(to, &pixels, sizeof pixels); }

// Picks eight pixels. The indices 0 to 7 are pixels of `first`, the indices 8 to 15 are pixels of `second`.
EightPixels PickPixels(EightPixels first, EightPixels second, EightPixels indices) {
#ifdef __clang__  // Clang has no __builtin_shuffle. It only reads this file in editors, so speed doesn't matter.
  EightPixels picked;
  for (int i = 0; i < 8; ++i) picked[i] = indices[i] & 8 ? second[indices[i] & 7] : first[indices[i] & 7];
  return picked;
#else
  return __builtin_shuffle(first, second, indices);
#endif
}

// Copies the lower 16 bits of each value to its upper 16 bits.
EightPixels CopyToBothHalves(EightPixels ratio) { return ratio | ratio << 16; }

EightPixels MultiplyChannels(EightPixels pixels, EightPixels blueRedFactorsTimes256,
                             EightPixels greenAlphaFactorsTimes256) {
  const SixteenChannels blueRed =
      BitCast<SixteenChannels>(pixels & blueRedMask) * BitCast<SixteenChannels>(blueRedFactorsTimes256) + 128;
  const SixteenChannels greenAlpha =
      BitCast<SixteenChannels>(pixels >> 8 & blueRedMask) * BitCast<SixteenChannels>(greenAlphaFactorsTimes256) + 128;
  return (BitCast<EightPixels>(blueRed) >> 8 & blueRedMask) | (BitCast<EightPixels>(greenAlpha) & ~blueRedMask);
}

// Converts two channels from the range 0..255 to the range 0..256.
uint32_t ToColorFactors(uint32_t twoChannels) { return twoChannels + (twoChannels >> 7 & 0x00010001); }

// ---- sources of pixels: Next returns the next eight pixels of a row ----

// Supplies pixels that all have the same colour.
struct UniformSource {
  EightPixels color;
  EightPixels Next(int) const { return color; }
};

// Supplies pixels of the same colour, whose alpha changes evenly along the row.
struct AlphaGradientSource {
  uint32_t color;
  EightInts alpha;  // the alpha of the next eight pixels, times 65536
  int step;         // the difference between the alpha of two neighbouring pixels, times 65536
  EightPixels Next(int) {
    const EightInts wholeAlpha = alpha >> 16;
    alpha += 8 * step;
    const EightInts positive = wholeAlpha < 0 ? EightInts{} : wholeAlpha,
                    limited = positive > 255 ? EightInts{} + 255 : positive;
    const EightPixels ratio = CopyToBothHalves(BitCast<EightPixels>(limited) + (BitCast<EightPixels>(limited) >> 7));
    return MultiplyChannels(CopyToEightPixels(color), ratio, ratio);
  }
};

// Supplies the unchanged pixels of a picture.
struct CopiedSource {
  const uint32_t* source;
  EightPixels Next(int) {
    const EightPixels pixels = Load(source);
    source += 8;
    return pixels;
  }
};

// Returns the fractional part of each fixed-point position, scaled to the range 0..255.
SixteenChannels GetFraction(EightPixels positions) {
  return BitCast<SixteenChannels>(CopyToBothHalves(positions >> 8 & 255));
}

// Blends the eight pixels of `first` with those of `second`. `secondWeight` is the weight of `second`, from 0 to
// fullWeight.
EightPixels Blend(EightPixels first, EightPixels second, SixteenChannels secondWeight) {
  const SixteenChannels firstWeight = fullWeight - secondWeight;
  const SixteenChannels blueRed = BitCast<SixteenChannels>(first & blueRedMask) * firstWeight +
                                  BitCast<SixteenChannels>(second & blueRedMask) * secondWeight + 128;
  const SixteenChannels greenAlpha = BitCast<SixteenChannels>(first >> 8 & blueRedMask) * firstWeight +
                                     BitCast<SixteenChannels>(second >> 8 & blueRedMask) * secondWeight + 128;
  return (BitCast<EightPixels>(blueRed) >> 8 & blueRedMask) | (BitCast<EightPixels>(greenAlpha) & ~blueRedMask);
}

// Supplies the pixels of a scaled picture. ScaledRows has already scaled the width. To scale the height, ScaledSource
// blends two neighbouring rows.
struct ScaledSource {
  const uint32_t *upperRow, *lowerRow;
  SixteenChannels lowerRatio;
  EightPixels Next(int) {
    const EightPixels pixels = Blend(Load(upperRow), Load(lowerRow), lowerRatio);
    upperRow += 8, lowerRow += 8;
    return pixels;
  }
};

// Supplies the pixels of a rotated picture.
struct RotatedSource {
  const uint32_t* pixels;
  int width;
  // Position in the picture, and its change per pixel of the screen. All values are multiplied by 65536.
  int x, y, stepX, stepY;

  // Returns eight pixels, of which only the first `count` are needed. Never reads beyond the last needed pixel.
  EightPixels Next(int count) {
    const auto getFractions = [](int first, int step) {
      return GetFraction(uint32_t(first) + BitCast<EightPixels>(pixelOffsets) * uint32_t(step));
    };
    const SixteenChannels right = getFractions(x, stepX), down = getFractions(y, stepY);
    const uint32_t* upperLeft[8];  // the upper left of the 2 x 2 pixels that are blended
    for (int i = 0; i < 8; ++i) {
      upperLeft[i] = pixels + (y >> 16) * width + (x >> 16);
      if (count == 8 || i + 1 < count) x += stepX, y += stepY;
    }
    const auto blendColumns = [&](int offset) {
      const auto pair = [&](int i) {
        uint64_t two;
        std::memcpy(&two, upperLeft[i] + offset, sizeof two);
        return two;
      };
      const EightPixels first = BitCast<EightPixels>(FourPixelPairs{pair(0), pair(1), pair(4), pair(5)});
      const EightPixels second = BitCast<EightPixels>(FourPixelPairs{pair(2), pair(3), pair(6), pair(7)});
      return Blend(PickPixels(first, second, EightPixels{0, 2, 8, 10, 4, 6, 12, 14}),
                   PickPixels(first, second, EightPixels{1, 3, 9, 11, 5, 7, 13, 15}), right);
    };
    return Blend(blendColumns(0), blendColumns(width), down);
  }
};

// ---- mixing pixels with the pixels behind them ----

EightPixels BlendOver(EightPixels front, EightPixels behind) {
  const EightPixels alpha = front >> 24, ratio = CopyToBothHalves(256 - (alpha + (alpha >> 7)));
  return front + MultiplyChannels(behind, ratio, ratio);
}

EightPixels BlendAdditively(EightPixels front, EightPixels behind) {
  const SixteenChannels blueRed =
      BitCast<SixteenChannels>(front & blueRedMask) + BitCast<SixteenChannels>(behind & blueRedMask);
  const SixteenChannels greenAlpha =
      BitCast<SixteenChannels>(front >> 8 & blueRedMask) + BitCast<SixteenChannels>(behind >> 8 & blueRedMask);
  const auto limitTo255 = [](SixteenChannels sum) {
    return BitCast<EightPixels>(sum > 255 ? SixteenChannels{} + 255 : sum);
  };
  return limitTo255(blueRed) | limitTo255(greenAlpha) << 8;
}

struct Brush {
  // The colour by which the picture is multiplied (see MultiplyChannels).
  EightPixels blueRedTintFactors, greenAlphaTintFactors;
  bool isTinted, isAdditive;
};

template <class Source>
void DrawRow(uint32_t* pixels, int pixelCount, Source&& source, const Brush& brush) {
  const auto drawWith = [&](auto blend) {
    for (; pixelCount >= 8; pixelCount -= 8, pixels += 8) Store(pixels, blend(source.Next(8), Load(pixels)));
    if (pixelCount <= 0) return;
    // The pixels beyond the row's end stay transparent.
    const EightPixels insideRowMask = BitCast<EightPixels>(pixelOffsets < pixelCount);
    Store(pixels, blend(source.Next(pixelCount) & insideRowMask, Load(pixels)));
  };
  const auto applyTint = [&](EightPixels front) {
    return MultiplyChannels(front, brush.blueRedTintFactors, brush.greenAlphaTintFactors);
  };
  if (brush.isAdditive)
    drawWith([&](EightPixels front, EightPixels behind) { return BlendAdditively(applyTint(front), behind); });
  else if (brush.isTinted)
    drawWith([&](EightPixels front, EightPixels behind) { return BlendOver(applyTint(front), behind); });
  else
    drawWith([&](EightPixels front, EightPixels behind) { return BlendOver(front, behind); });
}

// ---- shapes ----

// Converts to a fixed-point number with 16 bits for the fraction.
int ToFixed(float value) { return int(std::clamp(value, -8192.f, 8192.f) * 65536); }

int Ceil(float value) {
  const int whole = int(value);
  return whole + (float(whole) < value);
}

// The columns that a shape covers in each row of an area. In row area.top + i, these are the columns from left[i] to
// right[i] - 1.
struct ShapeRows {
  int top = 0, bottom = 0;
  int left[FillArea::tileSize], right[FillArea::tileSize];

  ShapeRows(const FillArea& area, std::span<const SDL_Vertex> corners) {
    float low[FillArea::tileSize], high[FillArea::tileSize];
    top = area.bottom, bottom = area.top;
    for (int y = 0; y < area.bottom - area.top; ++y) low[y] = 1e9f, high[y] = -1e9f;
    const auto row = [&](float y) {  // A pixel whose centre is exactly on an edge belongs to the shape above.
      return Ceil(std::clamp(y - 0.498f, float(area.top) - 1, float(area.bottom) + 1));
    };
    for (size_t i = 0; i < corners.size(); ++i) {
      SDL_FPoint a = corners[i].position, b = corners[i + 1 < corners.size() ? i + 1 : 0].position;
      if (a.y > b.y) std::swap(a, b);  // Neighbouring shapes must compute the same edge.
      const int firstRow = std::max(row(a.y), area.top), endRow = std::min(row(b.y), area.bottom);
      if (firstRow >= endRow) continue;
      const float slope = (b.x - a.x) / (b.y - a.y);
      float x = a.x + (float(firstRow) + 0.5f - a.y) * slope;
      for (int y = firstRow - area.top; y < endRow - area.top; ++y, x += slope) {
        low[y] = std::min(low[y], x);
        high[y] = std::max(high[y], x);
      }
      top = std::min(top, firstRow), bottom = std::max(bottom, endRow);
    }
    const auto column = [&](float x) { return Ceil(std::clamp(x - 0.5f, float(area.left), float(area.right))); };
    for (int y = top - area.top; y < bottom - area.top; ++y) left[y] = column(low[y]), right[y] = column(high[y]);
  }
};

// A value that changes linearly from column to column and from row to row of the screen.
struct LinearFunction {
  float start, perColumn, perRow;
  float GetValueAt(int column, int row) const {
    return start + perColumn * (float(column) + 0.5f) + perRow * (float(row) + 0.5f);
  }
};

// Finds the LinearFunction that has the given values at the corners of a shape. There is no solution if all corners are
// on one line.
class LinearFunctionSolver {
 public:
  explicit LinearFunctionSolver(std::span<const SDL_Vertex> corners) {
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
  bool HasSolution() const { return thirdCorner_ > 0; }

  template <class Value>
  LinearFunction Solve(std::span<const SDL_Vertex> corners, Value getValue) const {
    const float first = getValue(corners[0]);
    const Vec2 differences{getValue(corners[secondCorner_]) - first, getValue(corners[thirdCorner_]) - first};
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

// Whether the shape contains the whole area. Returns false if all corners of the shape are at the same point.
bool DoesShapeContainArea(std::span<const SDL_Vertex> corners, const FillArea& area) {
  bool isLeftOfAllEdges = true, isRightOfAllEdges = true;
  for (size_t i = 0; i < corners.size(); ++i) {
    const SDL_FPoint edgeStart = corners[i].position, edgeEnd = corners[i + 1 < corners.size() ? i + 1 : 0].position;
    for (const float x : {float(area.left), float(area.right)})
      for (const float y : {float(area.top), float(area.bottom)}) {
        const float sideOfEdge =
            (edgeEnd.x - edgeStart.x) * (y - edgeStart.y) - (edgeEnd.y - edgeStart.y) * (x - edgeStart.x);
        isLeftOfAllEdges &= sideOfEdge <= 0, isRightOfAllEdges &= sideOfEdge >= 0;
      }
  }
  return isLeftOfAllEdges != isRightOfAllEdges;
}

// Shortens a range of columns on the screen: only the columns that are inside of the picture remain. Checks only one
// axis: `pictureCoordinate` is the x or y position in the picture, and `pictureLength` is the picture's width or
// height.
void KeepColumnsInsidePicture(int& firstColumn, int& endColumn, const LinearFunction& pictureCoordinate, int row,
                              float pictureLength) {
  if (firstColumn >= endColumn) return;
  const bool isConstant = std::abs(pictureCoordinate.perColumn) < 1e-5f;
  if (isConstant) {
    const float constantCoordinate = pictureCoordinate.GetValueAt(firstColumn, row);
    if (!(constantCoordinate >= 0 && constantCoordinate < pictureLength)) endColumn = firstColumn;
    return;
  }
  const float coordinateAtColumn0 = pictureCoordinate.GetValueAt(0, row);
  float rangeStart = -coordinateAtColumn0 / pictureCoordinate.perColumn,
        rangeEnd = (pictureLength - coordinateAtColumn0) / pictureCoordinate.perColumn;
  if (rangeStart > rangeEnd) std::swap(rangeStart, rangeEnd);
  firstColumn = Ceil(std::clamp(rangeStart, float(firstColumn), float(endColumn)));
  endColumn = Ceil(std::clamp(rangeEnd, float(firstColumn), float(endColumn)));
}

void FillWithOneColor(const FillArea& area, std::span<const SDL_Vertex> corners, const Brush& brush) {
  const ShapeRows rows(area, corners);
  const SDL_Color color = corners[0].color;
  const uint32_t packedColor = ToPackedColor(color);
  for (int y = rows.top; y < rows.bottom; ++y) {
    const int left = rows.left[y - area.top], right = rows.right[y - area.top];
    if (color.a == 255 && !brush.isAdditive)
      std::fill_n(area.PixelAt(left, y), std::max(0, right - left), packedColor);
    else
      DrawRow(area.PixelAt(left, y), right - left, UniformSource{CopyToEightPixels(packedColor)}, brush);
  }
}

// Fills a triangle whose corners have different alpha values.
void FillAlphaGradientTriangle(const FillArea& area, std::span<const SDL_Vertex> corners, const Brush& brush) {
  const LinearFunctionSolver solver(corners);
  if (!solver.HasSolution()) return;
  const ShapeRows rows(area, corners);
  const SDL_Color color = corners[0].color;
  const uint32_t opaqueColor = ToPackedColor({color.r, color.g, color.b, 255});
  const LinearFunction alpha = solver.Solve(corners, [](const SDL_Vertex& corner) { return float(corner.color.a); });
  const int alphaStep = ToFixed(std::clamp(alpha.perColumn, -256.f, 256.f));
  for (int y = rows.top; y < rows.bottom; ++y) {
    const int left = rows.left[y - area.top], right = rows.right[y - area.top];
    const int startAlpha = ToFixed(alpha.GetValueAt(left, y) + 0.5f);
    DrawRow(area.PixelAt(left, y), right - left,
            AlphaGradientSource{opaqueColor, startAlpha + pixelOffsets * alphaStep, alphaStep}, brush);
  }
}

// Scales the rows of a picture to another width. Caches the last two scaled rows.
class ScaledRows {
 public:
  static constexpr float maxStep = 2;

  // Each scaled row begins at the column `startColumn` of the picture. Each scaled pixel replaces `step` columns of the
  // picture. `step` must be less than maxStep.
  ScaledRows(const SourcePicture& picture, int scaledWidth, float startColumn, float step)
      : picture_(picture), scaledWidth_(scaledWidth), startColumn_(ToFixed(startColumn)), step_(ToFixed(step)) {}

  const uint32_t* Get(int row) {
    CachedRow& cachedRow = rows_[row & 1];
    if (std::exchange(cachedRow.row, row) != row) MakeRow(row, cachedRow.pixels);
    return cachedRow.pixels;
  }

 private:
  void MakeRow(int row, uint32_t* to) const {
    const uint32_t* from = &picture_.pixels[size_t(row) * size_t(picture_.width)];
    EightInts positions = startColumn_ + pixelOffsets * step_;
    for (int i = 0; i < scaledWidth_; i += 8, positions += 8 * step_) {
      // Eight scaled pixels need at most 16 pixels of the picture, because each scaled pixel replaces less than 2 of
      // them.
      const int first = std::max(0, std::min(positions[0], positions[7]) >> 16);
      const EightPixels first8 = Load(from + first), second8 = Load(from + first + 8);
      const EightPixels at = BitCast<EightPixels>((positions >> 16) - first);
      Store(to + i, Blend(PickPixels(first8, second8, at), PickPixels(first8, second8, at + 1),
                          GetFraction(BitCast<EightPixels>(positions))));
    }
  }

  struct CachedRow {
    int row = -1;
    alignas(32) uint32_t pixels[FillArea::pitch];
  };
  const SourcePicture& picture_;
  int scaledWidth_, startColumn_, step_;
  CachedRow rows_[2];
};

// Maps pixels of the screen to positions in a picture. (0, 0) is the centre of the picture's upper left pixel.
struct TextureMapping {
  LinearFunction x{}, y{};
  float maxX = 0, maxY = 0;
  bool isValid = false;

  TextureMapping(std::span<const SDL_Vertex> corners, const SourcePicture& picture) {
    const LinearFunctionSolver solver(corners);
    isValid = solver.HasSolution();
    if (!isValid) return;
    x = solver.Solve(corners, [&](const SDL_Vertex& c) { return c.tex_coord.x - picture.corner.x - 0.5f; });
    y = solver.Solve(corners, [&](const SDL_Vertex& c) { return c.tex_coord.y - picture.corner.y - 0.5f; });
    maxX = float(picture.width - 1) - 0.01f, maxY = float(picture.height - 1) - 0.01f;
  }
  bool IsRotated() const { return std::abs(y.perColumn) + std::abs(x.perRow) >= 1e-4f; }

  // Returns the part of the picture that is visible in `area`. `margin` is the number of pixels that are added to the
  // area on the right and at the bottom.
  Rect GetVisiblePart(const FillArea& area, int margin = 0) const {
    const float columns = float(area.right - 1 + margin - area.left), rows = float(area.bottom - 1 + margin - area.top);
    const Vec2 start{x.GetValueAt(area.left, area.top), y.GetValueAt(area.left, area.top)};
    const Vec2 right = Vec2{x.perColumn, y.perColumn} * columns, down = Vec2{x.perRow, y.perRow} * rows;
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

EightPixels Average(EightPixels one, EightPixels two) { return (one & two) + ((one ^ two) >> 1 & 0x7f7f7f7f); }

// Draws a rotated, strongly enlarged picture. To save time, calculates only every second pixel and row, and fills the
// gaps with averages.
void FillWithBlurredPicture(const FillArea& area, const SourcePicture& picture, const TextureMapping& mapping,
                            const Brush& brush) {
  const int width = area.right - area.left, count = width / 2 + 1;
  const int stepX = ToFixed(2 * mapping.x.perColumn), stepY = ToFixed(2 * mapping.y.perColumn);
  alignas(32) uint32_t rows[2][FillArea::pitch + 8], averagedRow[FillArea::pitch];
  const auto makeRow = [&](int row, uint32_t* to) {
    alignas(32) uint32_t found[FillArea::tileSize / 2 + 16];
    RotatedSource from{picture.pixels.data(),
                       picture.width,
                       ToFixed(mapping.x.GetValueAt(area.left, row)),
                       ToFixed(mapping.y.GetValueAt(area.left, row)),
                       stepX,
                       stepY};
    for (int i = 0; i < count; i += 8) Store(found + i, from.Next(std::min(8, count - i)));
    for (int i = 0; i < count; i += 4) {
      const EightPixels one = Load(found + i);
      Store(to + 2 * i, PickPixels(one, Average(one, Load(found + i + 1)), EightPixels{0, 8, 1, 9, 2, 10, 3, 11}));
    }
  };
  makeRow(area.top, rows[0]);
  for (int row = area.top; row < area.bottom; row += 2) {
    const uint32_t* current = rows[(row - area.top) / 2 % 2];
    uint32_t* next = rows[1 - (row - area.top) / 2 % 2];
    DrawRow(area.PixelAt(area.left, row), width, CopiedSource{current}, brush);
    if (row + 1 == area.bottom) return;
    makeRow(row + 2, next);
    for (int i = 0; i < width; i += 8) Store(averagedRow + i, Average(Load(current + i), Load(next + i)));
    DrawRow(area.PixelAt(area.left, row + 1), width, CopiedSource{averagedRow}, brush);
  }
}

void FillWithPicture(const FillArea& area, std::span<const SDL_Vertex> corners, const SourcePicture& picture,
                     const Brush& brush) {
  const TextureMapping mapping(corners, picture);
  if (!mapping.isValid) return;
  const auto& [x, y, maxX, maxY, isValid] = mapping;
  if (const auto color = FindUniformColor(area, corners, picture)) {
    for (int screenRow = area.top; screenRow < area.bottom && *color; ++screenRow)
      DrawRow(area.PixelAt(area.left, screenRow), area.right - area.left, UniformSource{CopyToEightPixels(*color)},
              brush);
    return;
  }
  const float step = std::max({std::abs(x.perColumn), std::abs(x.perRow), std::abs(y.perColumn), std::abs(y.perRow)});
  if (step < 0.25f && std::abs(y.perColumn) > 1e-4f && mapping.Contains(mapping.GetVisiblePart(area, 2)) &&
      DoesShapeContainArea(corners, area))
    return FillWithBlurredPicture(area, picture, mapping, brush);
  const ShapeRows rows(area, corners);

  if (!mapping.IsRotated() && std::abs(x.perColumn) < ScaledRows::maxStep) {
    int firstColumn = area.right, endColumn = area.left;
    for (int screenRow = rows.top; screenRow < rows.bottom; ++screenRow)
      firstColumn = std::min(firstColumn, rows.left[screenRow - area.top]),
      endColumn = std::max(endColumn, rows.right[screenRow - area.top]);
    KeepColumnsInsidePicture(firstColumn, endColumn, x, rows.top, maxX);
    if (firstColumn >= endColumn) return;
    const float pictureColumn = std::max(0.f, x.GetValueAt(firstColumn, rows.top));
    const bool isCopied =
        std::abs(x.perColumn - 1) < 1e-4f && std::abs(pictureColumn - std::round(pictureColumn)) < 0.01f;
    ScaledRows scaledRows(picture, endColumn - firstColumn, pictureColumn, x.perColumn);
    for (int screenRow = rows.top; screenRow < rows.bottom; ++screenRow) {
      const int from = std::max(firstColumn, rows.left[screenRow - area.top]),
                to = std::min(endColumn, rows.right[screenRow - area.top]);
      const float pictureY = y.GetValueAt(firstColumn, screenRow);
      if (from >= to || pictureY < 0 || pictureY >= maxY) continue;
      const int pictureRow = int(pictureY + 0.01f), lowerRowRatio = int((pictureY - float(pictureRow)) * 256);
      uint32_t* pixels = area.PixelAt(from, screenRow);
      if (isCopied && lowerRowRatio <= 2) {
        const uint32_t* copied = &picture.pixels[size_t(pictureRow) * size_t(picture.width) +
                                                 size_t(std::lround(pictureColumn)) + size_t(from - firstColumn)];
        if (picture.IsOpaque() && !brush.isTinted && !brush.isAdditive)
          std::copy_n(copied, to - from, pixels);
        else
          DrawRow(pixels, to - from, CopiedSource{copied}, brush);
      } else {
        const uint32_t *above = scaledRows.Get(pictureRow) + (from - firstColumn),
                       *below = scaledRows.Get(pictureRow + 1) + (from - firstColumn);
        DrawRow(pixels, to - from, ScaledSource{above, below, SixteenChannels{} + uint16_t(std::max(lowerRowRatio, 0))},
                brush);
      }
    }
    return;
  }

  const auto isInside = [&](int screenColumn, int screenRow) {
    const float u = mapping.x.GetValueAt(screenColumn, screenRow), v = mapping.y.GetValueAt(screenColumn, screenRow);
    return u >= 0 && u < mapping.maxX && v >= 0 && v < mapping.maxY;
  };
  for (int screenRow = rows.top; screenRow < rows.bottom; ++screenRow) {
    int from = rows.left[screenRow - area.top], to = rows.right[screenRow - area.top];
    KeepColumnsInsidePicture(from, to, x, screenRow, maxX);
    KeepColumnsInsidePicture(from, to, y, screenRow, maxY);
    // KeepColumnsInsidePicture isn't exact for very small pictures. So the pixels at both ends are checked again.
    while (from < to && !isInside(from, screenRow)) ++from;
    while (from < to && !isInside(to - 1, screenRow)) --to;
    if (from < to)
      DrawRow(area.PixelAt(from, screenRow), to - from,
              RotatedSource{picture.pixels.data(), picture.width, ToFixed(x.GetValueAt(from, screenRow)),
                            ToFixed(y.GetValueAt(from, screenRow)), ToFixed(x.perColumn), ToFixed(y.perColumn)},
              brush);
  }
}
}  // namespace

// ---- pictures ----

uint32_t ToPackedColor(SDL_Color color) {
  const auto part = [&](uint32_t value) { return (value * color.a + 127) / 255; };
  return part(color.b) | part(color.g) << 8 | part(color.r) << 16 | uint32_t(color.a) << 24;
}

SourcePicture::SourcePicture(const Pixels& from) {
  const auto row = [&](int y) { return &from.data[size_t(std::clamp(y, 0, from.height - 1)) * size_t(from.width)]; };
  int left = from.width, right = 0, top = from.height, bottom = 0;
  for (int y = 0; y < from.height; ++y) {
    const uint32_t* pixel = row(y);
    int firstVisible = 0, endVisible = from.width;
    while (firstVisible < endVisible && pixel[firstVisible] >> 24 == 0) ++firstVisible;
    while (firstVisible < endVisible && pixel[endVisible - 1] >> 24 == 0) --endVisible;
    if (firstVisible == endVisible) continue;
    left = std::min(left, firstVisible), right = std::max(right, endVisible);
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
      *to++ = alpha == 0 ? 0 : ToPackedColor(color);
    }
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      if (pixels[size_t(y * width + x)] >> 24 != 255)
        opaqueMargin = std::max(opaqueMargin, 1 + std::min({x, y, width - 1 - x, height - 1 - y}));
  if (std::min(width, height) >= 200) FindUniformBlocks();
}

// A block is uniform if all its pixels have the same colour, and the pixels directly to the right of the block and
// below it also have this colour.
void SourcePicture::FindUniformBlocks() {
  blockColumnCount = (width + blockSide - 1) / blockSide;
  const int blockRowCount = (height + blockSide - 1) / blockSide;
  areBlocksUniform.resize(size_t(blockColumnCount * blockRowCount));
  const auto isUniform = [&](int left, int top) {
    const uint32_t* firstPixel = &pixels[size_t(top * width + left)];
    const int columns = std::min(blockSide + 1, width - left), rows = std::min(blockSide + 1, height - top);
    for (int y = 0; y < rows; ++y)
      if (!std::all_of(firstPixel + y * width, firstPixel + y * width + columns,
                       [&](uint32_t pixel) { return pixel == *firstPixel; }))
        return false;
    return true;
  };
  for (int i = 0; i < int(areBlocksUniform.size()); ++i)
    areBlocksUniform[size_t(i)] = isUniform(i % blockColumnCount * blockSide, i / blockColumnCount * blockSide);
  if (std::ranges::find(areBlocksUniform, true) == areBlocksUniform.end()) areBlocksUniform.clear();
}

// ---- filling ----

void FillWhole(const FillArea& area, uint32_t color) {
  for (int y = area.top; y < area.bottom; ++y) std::fill_n(area.PixelAt(area.left, y), area.right - area.left, color);
}

COMPILE_FOR_EACH_CPU void FillShape(const FillArea& area, std::span<const SDL_Vertex> corners,
                                    const SourcePicture* picture, SDL_BlendMode blend) {
  const SDL_Color color = corners[0].color;
  constexpr uint32_t noTint = 0xffffffff;
  const uint32_t tint = picture ? ToPackedColor(color) : noTint;
  const bool isTinted = tint != noTint, isAdditive = blend == SDL_BLENDMODE_ADD;
  const Brush brush{CopyToEightPixels(ToColorFactors(tint & blueRedMask)),
                    CopyToEightPixels(ToColorFactors(tint >> 8 & blueRedMask)), isTinted, isAdditive};
  if (picture) return FillWithPicture(area, corners, *picture, brush);
  const auto hasSameAlpha = [&](const SDL_Vertex& corner) { return corner.color.a == color.a; };
  if (std::ranges::all_of(corners, hasSameAlpha)) return FillWithOneColor(area, corners, brush);
  for (size_t i = 2; i < corners.size(); ++i)
    FillAlphaGradientTriangle(area, std::array{corners[0], corners[i - 1], corners[i]}, brush);
}

COMPILE_FOR_EACH_CPU void BlendWithSavedPixels(const FillArea& area, std::span<const uint32_t> savedPixels,
                                               float savedPixelsRatio) {
  const SixteenChannels savedPixelsWeight = SixteenChannels{} + uint16_t(std::lround(savedPixelsRatio * fullWeight));
  for (size_t i = 0; i + 8 <= savedPixels.size(); i += 8)
    Store(area.pixels + i, Blend(Load(area.pixels + i), Load(&savedPixels[i]), savedPixelsWeight));
}

Rect FindOpaqueArea(std::span<const SDL_Vertex> corners, const SourcePicture* picture, SDL_BlendMode blend) {
  if (blend == SDL_BLENDMODE_ADD) return {};
  Rect box{{1e9f, 1e9f}, {-1e9f, -1e9f}};
  for (size_t i = 0; i < corners.size(); ++i) {
    const SDL_FPoint a = corners[i].position, b = corners[i + 1 < corners.size() ? i + 1 : 0].position;
    if (corners[i].color.a != 255 || (a.x != b.x && a.y != b.y)) return {};
    box = box.ExpandedTo({a.x, a.y});
  }
  if (!picture) return box;
  const TextureMapping mapping(corners, *picture);
  if (!mapping.isValid || mapping.IsRotated() || std::abs(mapping.x.perColumn) < 1e-5f ||
      std::abs(mapping.y.perRow) < 1e-5f)
    return {};
  const auto getOpaqueRange = [&](float start, float step, int size) {
    const float one = (float(picture->opaqueMargin) - start) / step;
    const float other = (float(size - 1 - picture->opaqueMargin) - 0.01f - start) / step;
    return std::pair(std::min(one, other), std::max(one, other));
  };
  if (2 * picture->opaqueMargin + 1 >= std::min(picture->width, picture->height)) return {};
  const auto [left, right] = getOpaqueRange(mapping.x.start, mapping.x.perColumn, picture->width);
  const auto [top, bottom] = getOpaqueRange(mapping.y.start, mapping.y.perRow, picture->height);
  return {{std::max(box.min.x, left), std::max(box.min.y, top)},
          {std::min(box.max.x, right), std::min(box.max.y, bottom)}};
}

std::optional<uint32_t> FindUniformColor(const FillArea& area, std::span<const SDL_Vertex> corners,
                                         const SourcePicture& picture) {
  const bool isRotated = corners[0].position.y != corners[1].position.y;
  if (picture.areBlocksUniform.empty() || !isRotated) return {};
  const TextureMapping mapping(corners, picture);
  if (!mapping.isValid) return 0;
  const Rect visiblePart = mapping.GetVisiblePart(area);
  const auto findPartIndex = [](float position, float end) {
    return int(std::clamp(position, 0.f, end)) / SourcePicture::blockSide;
  };
  constexpr float rounding = 0.1f;
  const int firstRow = findPartIndex(visiblePart.min.y - rounding, mapping.maxY);
  const int lastRow = findPartIndex(visiblePart.max.y + rounding, mapping.maxY);
  const int firstColumn = findPartIndex(visiblePart.min.x - rounding, mapping.maxX);
  const int lastColumn = findPartIndex(visiblePart.max.x + rounding, mapping.maxX);
  std::optional<uint32_t> color;
  for (int row = firstRow; row <= lastRow; ++row)
    for (int column = firstColumn; column <= lastColumn; ++column) {
      const uint32_t partColor = picture.pixels[size_t((row * picture.width + column) * SourcePicture::blockSide)];
      const bool isUniform = picture.areBlocksUniform[size_t(row * picture.blockColumnCount + column)];
      const bool hasOtherColor = color && *color != partColor;
      if (!isUniform || hasOtherColor) return {};
      color = partColor;
    }
  const bool isTransparent = *color == 0;
  if (isTransparent) return color;
  const bool fillsArea = mapping.Contains(visiblePart) && DoesShapeContainArea(corners, area);
  return fillsArea ? color : std::nullopt;
}
