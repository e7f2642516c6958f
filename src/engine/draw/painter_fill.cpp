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
// ---- eight pixels at once: every other channel has room to be multiplied by up to 256 ----

using Eight = uint32_t __attribute__((vector_size(32)));
using Lanes = uint16_t __attribute__((vector_size(32)));
using Pairs = uint64_t __attribute__((vector_size(32)));  // four times two pixels side by side
using Ratios = int32_t __attribute__((vector_size(32)));

constexpr uint32_t odd = 0x00ff00ff;
constexpr Ratios order{0, 1, 2, 3, 4, 5, 6, 7};

template <class Vector, class From>
Vector As(const From& from) {
  return std::bit_cast<Vector>(from);
}
Eight Load(const uint32_t* from) {
  Eight eight;
  std::memcpy(&eight, from, sizeof eight);
  return eight;
}
void Store(uint32_t* to, Eight eight) { std::memcpy(to, &eight, sizeof eight); }

// The pixels at eight places in a row of sixteen.
Eight Picked(Eight some, Eight others, Eight places) {
#ifdef __clang__  // lacks the quick way, but reads along in many editors
  Eight picked;
  for (int i = 0; i < 8; ++i) picked[i] = places[i] & 8 ? others[places[i] & 7] : some[places[i] & 7];
  return picked;
#else
  return __builtin_shuffle(some, others, places);
#endif
}

// Both halves of each pixel's room.
Eight Twice(Eight ratio) { return ratio | ratio << 16; }

// Channels times 0..256, one ratio for each channel's room.
Eight Times(Eight pixels, Eight low, Eight high) {
  const Lanes first = As<Lanes>(pixels & odd) * As<Lanes>(low) + 128;
  const Lanes second = As<Lanes>(pixels >> 8 & odd) * As<Lanes>(high) + 128;
  return (As<Eight>(first) >> 8 & odd) | (As<Eight>(second) & ~odd);
}

uint32_t Widened(uint32_t part) { return part + (part >> 7 & 0x00010001); }  // 255 becomes 256

// ---- where pixels come from ----

// The same colour everywhere.
struct Plain {
  Eight color;
  Eight Next(int) const { return color; }
};

// A colour that fades.
struct Fading {
  uint32_t color;
  Ratios alpha;  // of 2^16
  int step;
  Eight Next(int) {
    const Ratios now = alpha >> 16;
    alpha += 8 * step;
    const Ratios low = now < 0 ? Ratios{} : now, inside = low > 255 ? Ratios{} + 255 : low;
    const Eight ratio = Twice(As<Eight>(inside) + (As<Eight>(inside) >> 7));
    return Times(Eight{} + color, ratio, ratio);
  }
};

// A picture, pixel on pixel.
struct Copied {
  const uint32_t* from;
  Eight Next(int) {
    const Eight eight = Load(from);
    from += 8;
    return eight;
  }
};

Lanes Share(Eight places) { return As<Lanes>(Twice(places >> 8 & 255)); }

// Between two pixels, or two rows; the second has so much of 256.
Eight Between(Eight one, Eight two, Lanes share) {
  const Lanes rest = 256 - share;
  const Lanes low = As<Lanes>(one & odd) * rest + As<Lanes>(two & odd) * share + 128;
  const Lanes high = As<Lanes>(one >> 8 & odd) * rest + As<Lanes>(two >> 8 & odd) * share + 128;
  return (As<Eight>(low) >> 8 & odd) | (As<Eight>(high) & ~odd);
}

// A picture that is sized but not turned: between two of its rows, which have their new width already.
struct Sized {
  const uint32_t *row, *below;
  Lanes share;
  Eight Next(int) {
    const Eight eight = Between(Load(row), Load(below), share);
    row += 8, below += 8;
    return eight;
  }
};

// A picture that is turned.
struct RotatedSource {
  const uint32_t* pixels;
  int width;
  int x, y, stepX, stepY;  // of 2^16

  // Does not look beyond so many pixels, as there may be no more.
  Eight Next(int count) {
    const auto share = [](int first, int step) { return Share(uint32_t(first) + As<Eight>(order) * uint32_t(step)); };
    const Lanes right = share(x, stepX), down = share(y, stepY);
    const uint32_t* at[8];  // two pixels side by side, above two others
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
      const Eight some = As<Eight>(Pairs{pair(0), pair(1), pair(4), pair(5)});
      const Eight others = As<Eight>(Pairs{pair(2), pair(3), pair(6), pair(7)});
      return Between(Picked(some, others, Eight{0, 2, 8, 10, 4, 6, 12, 14}),
                     Picked(some, others, Eight{1, 3, 9, 11, 5, 7, 13, 15}), right);
    };
    return Between(row(0), row(width), down);
  }
};

// ---- how they come onto others ----

Eight Over(Eight front, Eight behind) {
  const Eight alpha = front >> 24, ratio = Twice(256 - (alpha + (alpha >> 7)));
  return front + Times(behind, ratio, ratio);
}

Eight Lit(Eight light, Eight behind) {
  const Lanes first = As<Lanes>(light & odd) + As<Lanes>(behind & odd);
  const Lanes second = As<Lanes>(light >> 8 & odd) + As<Lanes>(behind >> 8 & odd);
  const auto capped = [](Lanes sum) { return As<Eight>(sum > 255 ? Lanes{} + 255 : sum); };
  return capped(first) | capped(second) << 8;
}

struct Brush {
  Eight low, high;  // the colour that the picture is multiplied by
  bool isTinted, isLight;
};

template <class Source>
void Row(uint32_t* to, int count, Source&& source, const Brush& brush) {
  const auto put = [&](auto change) {
    for (; count >= 8; count -= 8, to += 8) Store(to, change(source.Next(8), Load(to)));
    if (count <= 0) return;
    const Eight inside = As<Eight>(order < count);  // what follows is seen through
    Store(to, change(source.Next(count) & inside, Load(to)));
  };
  const auto tinted = [&](Eight from) { return Times(from, brush.low, brush.high); };
  if (brush.isLight)
    put([&](Eight from, Eight behind) { return Lit(tinted(from), behind); });
  else if (brush.isTinted)
    put([&](Eight from, Eight behind) { return Over(tinted(from), behind); });
  else
    put([&](Eight from, Eight behind) { return Over(from, behind); });
}

// ---- shapes ----

int ToFixed(float value) { return int(std::clamp(value, -8192.f, 8192.f) * 65536); }

int Ceil(float value) {
  const int whole = int(value);
  return whole + (float(whole) < value);
}

// For each row that a shape has in the area, the pixels from one to before another.
struct Rows {
  int top = 0, bottom = 0;
  int from[FillArea::side], to[FillArea::side];

  Rows(const FillArea& area, std::span<const SDL_Vertex> corners) {
    float low[FillArea::side], high[FillArea::side];
    top = area.bottom, bottom = area.top;
    for (int y = 0; y < area.bottom - area.top; ++y) low[y] = 1e9f, high[y] = -1e9f;
    const auto row = [&](float y) {  // a middle on the very edge counts to what lies above
      return Ceil(std::clamp(y - 0.498f, float(area.top) - 1, float(area.bottom) + 1));
    };
    for (size_t i = 0; i < corners.size(); ++i) {
      SDL_FPoint a = corners[i].position, b = corners[i + 1 < corners.size() ? i + 1 : 0].position;
      if (a.y > b.y) std::swap(a, b);  // neighbours must find the same edge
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

// A value that changes evenly over the screen.
struct Slope {
  float start, x, y;
  float At(int column, int row) const { return start + x * (float(column) + 0.5f) + y * (float(row) + 0.5f); }
};

// Finds slopes from what values the corners have.
class Slopes {
 public:
  explicit Slopes(std::span<const SDL_Vertex> corners) {
    float largest = 0;
    for (size_t i = 2; i < corners.size(); ++i) {
      const Vec2 one = Way(corners[0], corners[i - 1]), two = Way(corners[0], corners[i]);
      if (std::abs(one.Cross(two)) <= std::abs(largest)) continue;
      largest = one.Cross(two), b_ = i - 1, c_ = i;
    }
    if (largest == 0) return;
    const Vec2 one = Way(corners[0], corners[b_]), two = Way(corners[0], corners[c_]);
    x_ = Vec2{two.y, -one.y} / largest;
    y_ = Vec2{-two.x, one.x} / largest;
    origin_ = {corners[0].position.x, corners[0].position.y};
  }
  explicit operator bool() const { return c_ > 0; }

  template <class Value>
  Slope Of(std::span<const SDL_Vertex> corners, Value value) const {
    const float first = value(corners[0]);
    const Vec2 more{value(corners[b_]) - first, value(corners[c_]) - first};
    const float x = more.Dot(x_), y = more.Dot(y_);
    return {first - x * origin_.x - y * origin_.y, x, y};
  }

 private:
  static Vec2 Way(const SDL_Vertex& from, const SDL_Vertex& to) {
    return {to.position.x - from.position.x, to.position.y - from.position.y};
  }
  size_t b_ = 0, c_ = 0;
  Vec2 x_, y_, origin_;
};

// Whether it holds the whole area; one that has shrunk to a point holds nothing.
bool Covers(std::span<const SDL_Vertex> corners, const FillArea& area) {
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

// Leaves only those pixels of a row for which a value lies between 0 and an end.
void Narrow(int& from, int& to, const Slope& slope, int row, float end) {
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

void FillPlain(const FillArea& area, std::span<const SDL_Vertex> corners, const Brush& brush) {
  const Rows rows(area, corners);
  const SDL_Color color = corners[0].color;
  const uint32_t filled = ToFillColor(color);
  for (int y = rows.top; y < rows.bottom; ++y) {
    const int from = rows.from[y - area.top], to = rows.to[y - area.top];
    if (color.a == 255 && !brush.isLight)
      std::fill_n(area.At(from, y), std::max(0, to - from), filled);
    else
      Row(area.At(from, y), to - from, Plain{Eight{} + filled}, brush);
  }
}

// A triangle, as the corners of larger shapes may fade unevenly.
void FillFading(const FillArea& area, std::span<const SDL_Vertex> corners, const Brush& brush) {
  const Slopes slopes(corners);
  if (!slopes) return;
  const Rows rows(area, corners);
  const SDL_Color color = corners[0].color;
  const uint32_t full = ToFillColor({color.r, color.g, color.b, 255});
  const Slope alpha = slopes.Of(corners, [](const SDL_Vertex& corner) { return float(corner.color.a); });
  const int step = ToFixed(std::clamp(alpha.x, -256.f, 256.f));
  for (int y = rows.top; y < rows.bottom; ++y) {
    const int from = rows.from[y - area.top], to = rows.to[y - area.top];
    const int start = ToFixed(alpha.At(from, y) + 0.5f);
    Row(area.At(from, y), to - from, Fading{full, start + order * step, step}, brush);
  }
}

// Rows of a picture at another width: each is made once for all rows of the screen that lie between it and the next.
class SizedRows {
 public:
  static constexpr float largestStep = 2;

  // From a place in the row, in steps of less than two pixels.
  SizedRows(const FillPicture& picture, int count, float x, float step)
      : picture_(picture), count_(count), x_(ToFixed(x)), step_(ToFixed(step)) {}

  const uint32_t* Get(int row) {
    CachedRow& kept = rows_[row & 1];
    if (std::exchange(kept.row, row) != row) Make(row, kept.pixels);
    return kept.pixels;
  }

 private:
  void Make(int row, uint32_t* to) const {
    const uint32_t* from = &picture_.pixels[size_t(row) * size_t(picture_.width)];
    Ratios places = x_ + order * step_;
    for (int i = 0; i < count_; i += 8, places += 8 * step_) {
      // All eight lie within sixteen pixels. The last ones may not be needed, and lie before the row.
      const int first = std::max(0, std::min(places[0], places[7]) >> 16);
      const Eight some = Load(from + first), others = Load(from + first + 8);
      const Eight at = As<Eight>((places >> 16) - first);
      Store(to + i, Between(Picked(some, others, at), Picked(some, others, at + 1), Share(As<Eight>(places))));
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

// Where a shape's picture lies on the screen, from the middle of its upper left pixel. Two pixels and two rows are
// looked at.
struct TextureMapping {
  Slope x{}, y{};
  float endX = 0, endY = 0;
  bool isValid = false;

  TextureMapping(std::span<const SDL_Vertex> corners, const FillPicture& picture) {
    const Slopes slopes(corners);
    isValid = bool(slopes);
    if (!isValid) return;
    x = slopes.Of(corners, [&](const SDL_Vertex& c) { return c.tex_coord.x - picture.corner.x - 0.5f; });
    y = slopes.Of(corners, [&](const SDL_Vertex& c) { return c.tex_coord.y - picture.corner.y - 0.5f; });
    endX = float(picture.width - 1) - 0.01f, endY = float(picture.height - 1) - 0.01f;
  }
  bool IsRotated() const { return std::abs(y.x) + std::abs(x.y) >= 1e-4f; }

  // What of the picture the pixels of an area show, and some beyond its right and lower edge.
  Rect Part(const FillArea& area, int beyond = 0) const {
    const float columns = float(area.right - 1 + beyond - area.left), rows = float(area.bottom - 1 + beyond - area.top);
    const Vec2 start{x.At(area.left, area.top), y.At(area.left, area.top)};
    const Vec2 right = Vec2{x.x, y.x} * columns, down = Vec2{x.y, y.y} * rows;
    const auto low = [](float a, float b) { return std::min(a, 0.f) + std::min(b, 0.f); };
    return {start + Vec2{low(right.x, down.x), low(right.y, down.y)},
            start - Vec2{low(-right.x, -down.x), low(-right.y, -down.y)}};
  }
  bool Holds(const Rect& part) const {
    constexpr float rounding = 0.1f;
    return part.min.x >= rounding && part.min.y >= rounding && part.max.x < endX - rounding &&
           part.max.y < endY - rounding;
  }
};

Eight Middle(Eight one, Eight two) { return (one & two) + ((one ^ two) >> 1 & 0x7f7f7f7f); }

// A picture that is turned and drawn far larger than it is has only soft edges: every second pixel of every second row
// is looked up, and those between are their middles.
void FillSoft(const FillArea& area, const FillPicture& picture, const TextureMapping& sight, const Brush& brush) {
  const int width = area.right - area.left, count = width / 2 + 1;
  const int stepX = ToFixed(2 * sight.x.x), stepY = ToFixed(2 * sight.y.x);
  alignas(32) uint32_t rows[2][FillArea::pitch + 8], middle[FillArea::pitch];
  const auto make = [&](int line, uint32_t* to) {
    alignas(32) uint32_t found[FillArea::side / 2 + 16];
    RotatedSource from{picture.pixels.data(),
                       picture.width,
                       ToFixed(sight.x.At(area.left, line)),
                       ToFixed(sight.y.At(area.left, line)),
                       stepX,
                       stepY};
    for (int i = 0; i < count; i += 8) Store(found + i, from.Next(std::min(8, count - i)));
    for (int i = 0; i < count; i += 4) {
      const Eight one = Load(found + i);
      Store(to + 2 * i, Picked(one, Middle(one, Load(found + i + 1)), Eight{0, 8, 1, 9, 2, 10, 3, 11}));
    }
  };
  make(area.top, rows[0]);
  for (int line = area.top; line < area.bottom; line += 2) {
    const uint32_t* now = rows[(line - area.top) / 2 % 2];
    uint32_t* next = rows[1 - (line - area.top) / 2 % 2];
    Row(area.At(area.left, line), width, Copied{now}, brush);
    if (line + 1 == area.bottom) return;
    make(line + 2, next);
    for (int i = 0; i < width; i += 8) Store(middle + i, Middle(Load(now + i), Load(next + i)));
    Row(area.At(area.left, line + 1), width, Copied{middle}, brush);
  }
}

void FillPictured(const FillArea& area, std::span<const SDL_Vertex> corners, const FillPicture& picture,
                  const Brush& brush) {
  const TextureMapping sight(corners, picture);
  if (!sight.isValid) return;
  const auto& [x, y, endX, endY, isSeen] = sight;
  if (const auto color = UniformColor(area, corners, picture)) {
    for (int line = area.top; line < area.bottom && *color; ++line)
      Row(area.At(area.left, line), area.right - area.left, Plain{Eight{} + *color}, brush);
    return;
  }
  const float step = std::max({std::abs(x.x), std::abs(x.y), std::abs(y.x), std::abs(y.y)});
  if (step < 0.25f && std::abs(y.x) > 1e-4f && sight.Holds(sight.Part(area, 2)) && Covers(corners, area))
    return FillSoft(area, picture, sight, brush);
  const Rows rows(area, corners);

  if (!sight.IsRotated() && std::abs(x.x) < SizedRows::largestStep) {
    int first = area.right, last = area.left;
    for (int line = rows.top; line < rows.bottom; ++line)
      first = std::min(first, rows.from[line - area.top]), last = std::max(last, rows.to[line - area.top]);
    Narrow(first, last, x, rows.top, endX);
    if (first >= last) return;
    const float column = std::max(0.f, x.At(first, rows.top));
    const bool isWhole = std::abs(x.x - 1) < 1e-4f && std::abs(column - std::round(column)) < 0.01f;
    SizedRows sized(picture, last - first, column, x.x);
    for (int line = rows.top; line < rows.bottom; ++line) {
      const int from = std::max(first, rows.from[line - area.top]), to = std::min(last, rows.to[line - area.top]);
      const float v = y.At(first, line);
      if (from >= to || v < 0 || v >= endY) continue;
      const int row = int(v + 0.01f), share = int((v - float(row)) * 256);
      uint32_t* pixels = area.At(from, line);
      if (isWhole && share <= 2) {
        const uint32_t* copied =
            &picture.pixels[size_t(row) * size_t(picture.width) + size_t(std::lround(column)) + size_t(from - first)];
        if (picture.IsOpaque() && !brush.isTinted && !brush.isLight)
          std::copy_n(copied, to - from, pixels);
        else
          Row(pixels, to - from, Copied{copied}, brush);
      } else {
        const uint32_t *above = sized.Get(row) + (from - first), *below = sized.Get(row + 1) + (from - first);
        Row(pixels, to - from, Sized{above, below, Lanes{} + uint16_t(std::max(share, 0))}, brush);
      }
    }
    return;
  }

  const auto isInside = [&](int column, int line) {
    const float u = sight.x.At(column, line), v = sight.y.At(column, line);
    return u >= 0 && u < sight.endX && v >= 0 && v < sight.endY;
  };
  for (int line = rows.top; line < rows.bottom; ++line) {
    int from = rows.from[line - area.top], to = rows.to[line - area.top];
    Narrow(from, to, x, line, endX);
    Narrow(from, to, y, line, endY);
    // Where a picture shrinks to a few pixels, rounding goes far.
    while (from < to && !isInside(from, line)) ++from;
    while (from < to && !isInside(to - 1, line)) --to;
    if (from < to)
      Row(area.At(from, line), to - from,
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
  pixels.resize(size_t(width) * size_t(height) + 16);  // so many are read at once
  uint32_t* to = pixels.data();
  for (int y = top - beyond; y < bottom + beyond; ++y)
    for (int x = left - beyond; x < right + beyond; ++x) {  // what lies beyond the picture looks like its edge
      const uint32_t pixel = row(y)[std::clamp(x, 0, from.width - 1)], alpha = pixel >> 24;
      const SDL_Color color{uint8_t(pixel), uint8_t(pixel >> 8), uint8_t(pixel >> 16), uint8_t(alpha)};
      *to++ = alpha == 0 ? 0 : ToFillColor(color);
    }
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      if (pixels[size_t(y * width + x)] >> 24 != 255)
        margin = std::max(margin, 1 + std::min({x, y, width - 1 - x, height - 1 - y}));
  if (std::min(width, height) >= 200) FindUniformParts();
}

// A part is even if also the next pixels to the right and below, which smoothing looks at, have its colour.
void FillPicture::FindUniformParts() {
  partColumns = (width + partSide - 1) / partSide;
  const int partRows = (height + partSide - 1) / partSide;
  uniformParts.resize(size_t(partColumns * partRows));
  const auto isEven = [&](int left, int top) {
    const uint32_t* first = &pixels[size_t(top * width + left)];
    const int columns = std::min(partSide + 1, width - left), rows = std::min(partSide + 1, height - top);
    for (int y = 0; y < rows; ++y)
      if (!std::all_of(first + y * width, first + y * width + columns, [&](uint32_t pixel) { return pixel == *first; }))
        return false;
    return true;
  };
  for (int i = 0; i < int(uniformParts.size()); ++i)
    uniformParts[size_t(i)] = isEven(i % partColumns * partSide, i / partColumns * partSide);
  if (std::ranges::find(uniformParts, true) == uniformParts.end()) uniformParts.clear();
}

// ---- the two entrances ----

void Fill(const FillArea& area, uint32_t color) {
  for (int y = area.top; y < area.bottom; ++y) std::fill_n(area.At(area.left, y), area.right - area.left, color);
}

FOR_EACH_PROCESSOR void Fill(const FillArea& area, std::span<const SDL_Vertex> corners, const FillPicture* picture,
                             SDL_BlendMode blend) {
  const SDL_Color color = corners[0].color;
  const uint32_t tint = picture ? ToFillColor(color) : 0xffffffff;
  const Brush brush{Eight{} + Widened(tint & odd), Eight{} + Widened(tint >> 8 & odd), tint != 0xffffffff,
                    blend == SDL_BLENDMODE_ADD};
  if (picture) return FillPictured(area, corners, *picture, brush);
  if (std::ranges::all_of(corners, [&](const SDL_Vertex& corner) { return corner.color.a == color.a; }))
    return FillPlain(area, corners, brush);
  for (size_t i = 2; i < corners.size(); ++i)
    FillFading(area, std::array{corners[0], corners[i - 1], corners[i]}, brush);
}

FOR_EACH_PROCESSOR void Return(const FillArea& area, std::span<const uint32_t> before, float share) {
  const Lanes part = Lanes{} + uint16_t(std::lround(share * 256));
  for (size_t i = 0; i + 8 <= before.size(); i += 8)
    Store(area.pixels + i, Between(Load(area.pixels + i), Load(&before[i]), part));
}

Rect HiddenBy(std::span<const SDL_Vertex> corners, const FillPicture* picture, SDL_BlendMode blend) {
  if (blend == SDL_BLENDMODE_ADD) return {};
  Rect box{{1e9f, 1e9f}, {-1e9f, -1e9f}};
  for (size_t i = 0; i < corners.size(); ++i) {
    const SDL_FPoint a = corners[i].position, b = corners[i + 1 < corners.size() ? i + 1 : 0].position;
    if (corners[i].color.a != 255 || (a.x != b.x && a.y != b.y)) return {};
    box = box.With({a.x, a.y});
  }
  if (!picture) return box;
  const TextureMapping sight(corners, *picture);
  if (!sight.isValid || sight.IsRotated() || std::abs(sight.x.x) < 1e-5f || std::abs(sight.y.y) < 1e-5f) return {};
  const auto inside = [&](float start, float step, int size) {
    const float one = (float(picture->margin) - start) / step;
    const float other = (float(size - 1 - picture->margin) - 0.01f - start) / step;
    return std::pair(std::min(one, other), std::max(one, other));
  };
  if (2 * picture->margin + 1 >= std::min(picture->width, picture->height)) return {};
  const auto [left, right] = inside(sight.x.start, sight.x.x, picture->width);
  const auto [top, bottom] = inside(sight.y.start, sight.y.y, picture->height);
  return {{std::max(box.min.x, left), std::max(box.min.y, top)},
          {std::min(box.max.x, right), std::min(box.max.y, bottom)}};
}

std::optional<uint32_t> UniformColor(const FillArea& area, std::span<const SDL_Vertex> corners,
                                     const FillPicture& picture) {
  if (picture.uniformParts.empty() || corners[0].position.y == corners[1].position.y) return {};  // others are fast
  const TextureMapping sight(corners, picture);
  if (!sight.isValid) return 0;
  const Rect seen = sight.Part(area);
  const auto part = [](float place, float end) { return int(std::clamp(place, 0.f, end)) / FillPicture::partSide; };
  std::optional<uint32_t> color;
  for (int row = part(seen.min.y - 0.1f, sight.endY); row <= part(seen.max.y + 0.1f, sight.endY); ++row)
    for (int column = part(seen.min.x - 0.1f, sight.endX); column <= part(seen.max.x + 0.1f, sight.endX); ++column) {
      const uint32_t own = picture.pixels[size_t((row * picture.width + column) * FillPicture::partSide)];
      if (!picture.uniformParts[size_t(row * picture.partColumns + column)] || own != color.value_or(own)) return {};
      color = own;
    }
  return *color == 0 || (sight.Holds(seen) && Covers(corners, area)) ? color : std::nullopt;
}
