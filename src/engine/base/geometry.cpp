/*
 * Computes bounds and inverses of transforms, parses and mixes colours, and converts vectors,
 * rectangles and colours to and from their form in files. The Vec2 and Rect codecs share one pair
 * of helpers for lists of numbers, while the Color codec reads its text through Color::Parse.
 */
#include "engine/base/geometry.h"

#include <fmt/format.h>

#include <charconv>

#include "engine/base/data.h"

Rect Matrix::TransformBounds(const Rect& rect) const {
  // Starts from a real corner, because a default Rect would pull the origin into the result.
  const Vec2 firstCorner = TransformPoint(rect.min);
  return Rect{firstCorner, firstCorner}
      .ExpandedTo(TransformPoint({rect.max.x, rect.min.y}))
      .ExpandedTo(TransformPoint(rect.max))
      .ExpandedTo(TransformPoint({rect.min.x, rect.max.y}));
}

Matrix Matrix::Inverse() const {
  const float determinant = Determinant();
  if (determinant == 0) return {0, 0, 0, 0, {}};
  Matrix inverse{d / determinant, -b / determinant, -c / determinant, a / determinant, {}};
  // Moving back happens after the inverse scale and rotation, so the old translation must pass
  // through them. With scale 2 and translation (6, 0), `a` is 2 / 4 = 0.5 and the new translation
  // is (-3, 0).
  inverse.translation = -inverse.TransformVector(translation);
  return inverse;
}

bool Color::Parse(std::string_view text, Color& color) {
  if ((text.size() != 7 && text.size() != 9) || text[0] != '#') return false;
  uint32_t rgba = 0;
  const auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), rgba, 16);
  // Parsing stops at the first character that isn't a hex digit, so "#12345g" ends early and is
  // rejected.
  if (error != std::errc() || end != text.data() + text.size()) return false;
  const bool hasAlpha = text.size() == 9;
  // "#ff8000" becomes 0xff8000ff, which is opaque.
  if (!hasAlpha) rgba = rgba << 8 | 255;
  color = {uint8_t(rgba >> 24), uint8_t(rgba >> 16), uint8_t(rgba >> 8), uint8_t(rgba)};
  return true;
}

Color Lerp(Color from, Color to, float ratio) {
  ratio = std::clamp(ratio, 0.f, 1.f);
  const auto mixChannel = [&](uint8_t fromChannel, uint8_t toChannel) {
    return uint8_t(std::lround(Lerp(float(fromChannel), float(toChannel), ratio)));
  };
  return {mixChannel(from.r, to.r), mixChannel(from.g, to.g), mixChannel(from.b, to.b), mixChannel(from.a, to.a)};
}

namespace {
template <size_t N>
bool ReadNumbers(std::array<float*, N> numbers, const DataNode& node, DataSource source) {
  // The exact count keeps `index` inside `numbers`. If a later element fails, the earlier ones are
  // already stored.
  if (!node.IsList() || node.CountChildren() != N) return false;
  size_t index = 0;
  for (const DataNode& number : node)
    if (!ReadData(numbers[index++], DataTypeOf<float>(), number, source)) return false;
  return true;
}
void WriteNumbers(std::initializer_list<float> numbers, DataWriter& writer) {
  writer.BeginList();
  for (const float number : numbers) writer.Float(number);
  writer.EndList();
}
}  // namespace

bool Codec<Vec2>::Read(Vec2& v, const DataNode& node, DataSource source) {
  return ReadNumbers<2>({&v.x, &v.y}, node, source);
}
void Codec<Vec2>::Write(const Vec2& v, DataWriter& writer) { WriteNumbers({v.x, v.y}, writer); }

bool Codec<Rect>::Read(Rect& r, const DataNode& node, DataSource source) {
  return ReadNumbers<4>({&r.min.x, &r.min.y, &r.max.x, &r.max.y}, node, source);
}
void Codec<Rect>::Write(const Rect& r, DataWriter& writer) {
  WriteNumbers({r.min.x, r.min.y, r.max.x, r.max.y}, writer);
}

bool Codec<Color>::Read(Color& color, const DataNode& node, DataSource) {
  return node.IsText() && Color::Parse(node.text, color);
}
void Codec<Color>::Write(const Color& c, DataWriter& writer) {
  // Padding to two digits (5 gives "05") keeps the text at the 9 characters that Parse accepts.
  writer.Text(fmt::format("#{:02x}{:02x}{:02x}{:02x}", c.r, c.g, c.b, c.a));
}
