/*
 * Reads the text of a shape and keeps it as a list of moves, lines, cubic curves and closings.
 * Parse handles three named shapes first and otherwise works through SVG commands one by one.
 * Circles, arcs and quadratic curves become cubic curves on the way in, so Transform, Bounds and
 * Text need to know just four letters. Parse adds to the outline while it reads: when it returns
 * false, the commands before the error are already in the path.
 */
#include "engine/draw/art_path.h"

#include <fmt/format.h>

#include <charconv>
#include <optional>

namespace {
// Reads the numbers of SVG path data. A sign or a second decimal point also begins a new number: "1-2" means 1 and -2,
// and "1.5.5" means 1.5 and 0.5.
struct NumberReader {
  std::string_view text;

  void SkipSpaces() {
    while (!text.empty() && (text[0] == ' ' || text[0] == ',' || text[0] == '\n')) text.remove_prefix(1);
  }
  std::optional<float> ReadNumber() {
    SkipSpaces();
    float value = 0;
    // from_chars accepts a minus sign but no plus sign, so a plus is stepped over here.
    const char* begin = text.data() + (text.starts_with('+') ? 1 : 0);
    // With `fixed`, an exponent is not read: "1e3" gives 1 and leaves "e3" in the text.
    const auto [end, error] = std::from_chars(begin, text.data() + text.size(), value, std::chars_format::fixed);
    if (error != std::errc()) return {};
    text.remove_prefix(end - text.data());
    return value;
  }
  // Reads "0" or "1". The next number may follow without a space.
  std::optional<float> ReadFlag() {
    SkipSpaces();
    if (text.empty() || (text[0] != '0' && text[0] != '1')) return {};
    const float flag = text[0] == '1';
    // Exactly one character is taken. In "01.5" the flag is 0 and the next number is 1.5, where
    // ReadNumber would take it all as one number.
    text.remove_prefix(1);
    return flag;
  }
  bool ReadNumbers(std::initializer_list<float*> values) {
    for (float* value : values) {
      const std::optional<float> next = ReadNumber();
      if (!next) return false;
      *value = *next;
    }
    return true;
  }
};

// A quarter circle is drawn as a cubic curve. The curve's handles have the length radius * handleLengthPerRadius.
constexpr float handleLengthPerRadius = 0.5522848f;
}  // namespace

// The ellipse is built around the origin in a path of its own, so that the rotation and the shift
// don't touch the commands that are already in this path.
void ArtPath::Ellipse(Vec2 center, Vec2 radii, float rotation) {
  const Vec2 handleLength = radii * handleLengthPerRadius;
  ArtPath ellipse;
  ellipse.Move({radii.x, 0});
  ellipse.Curve({radii.x, handleLength.y}, {handleLength.x, radii.y}, {0, radii.y});
  ellipse.Curve({-handleLength.x, radii.y}, {-radii.x, handleLength.y}, {-radii.x, 0});
  ellipse.Curve({-radii.x, -handleLength.y}, {-handleLength.x, -radii.y}, {0, -radii.y});
  ellipse.Curve({handleLength.x, -radii.y}, {radii.x, -handleLength.y}, {radii.x, 0});
  ellipse.Close();
  ellipse.Transform(Matrix::Compose(center, rotation, {1, 1}));
  Add(ellipse);
}

void ArtPath::Box(Vec2 min, Vec2 size, float cornerRadius) {
  const Vec2 max = min + size;
  // The radius is at most half of the shorter side, or opposite corners would overlap: a box of 10
  // x 4 with radius 5 gets radius 2. `handleOffset` is measured from the corner of the box, not
  // from the start of the curve.
  const float radius = std::min({cornerRadius, size.x / 2, size.y / 2}),
              handleOffset = radius * (1 - handleLengthPerRadius);
  if (radius <= 0) {
    Move(min), Line({max.x, min.y}), Line(max), Line({min.x, max.y}), Close();
    return;
  }
  Move({min.x + radius, min.y});
  Line({max.x - radius, min.y});
  Curve({max.x - handleOffset, min.y}, {max.x, min.y + handleOffset}, {max.x, min.y + radius});
  Line({max.x, max.y - radius});
  Curve({max.x, max.y - handleOffset}, {max.x - handleOffset, max.y}, {max.x - radius, max.y});
  Line({min.x + radius, max.y});
  Curve({min.x + handleOffset, max.y}, {min.x, max.y - handleOffset}, {min.x, max.y - radius});
  Line({min.x, min.y + radius});
  Curve({min.x, min.y + handleOffset}, {min.x + handleOffset, min.y}, {min.x + radius, min.y});
  Close();
}

// Adds an elliptical arc. The parameters are those of the SVG command A.
void ArtPath::Arc(Vec2 from, Vec2 radius, float rotation, bool large, bool sweep, Vec2 to) {
  Vec2 r{std::abs(radius.x), std::abs(radius.y)};
  if (r.x == 0 || r.y == 0 || from == to) return Line(to);
  // From here on the arc is seen in a frame whose origin is halfway between the end points and
  // whose axes are those of the ellipse.
  const Matrix rotate = Matrix::Compose({}, rotation, {1, 1}), back = rotate.Inverse();
  const Vec2 half = back.TransformVector((from - to) / 2);
  const float radiusRatio = half.x * half.x / (r.x * r.x) + half.y * half.y / (r.y * r.y);
  // Radii that are too small to reach both points grow until they just do: from (0, 0) to (10, 0)
  // with radius 3, the ratio is 25 / 9 and the radius becomes 5.
  if (radiusRatio > 1) r *= std::sqrt(radiusRatio);
  const float a = r.x * r.x * half.y * half.y + r.y * r.y * half.x * half.x;
  // Two ellipses pass through both points, and the sign picks the centre of one. After the radii
  // have grown, the root is of about 0, and max keeps a rounding error from making it negative.
  const float factor = std::sqrt(std::max(0.f, r.x * r.x * r.y * r.y / a - 1)) * (large == sweep ? -1 : 1);
  const Vec2 center{factor * r.x * half.y / r.y, -factor * r.y * half.x / r.x};
  const Vec2 start{(half.x - center.x) / r.x, (half.y - center.y) / r.y};
  const Vec2 end{(-half.x - center.x) / r.x, (-half.y - center.y) / r.y};
  const float first = std::atan2(start.y, start.x);
  float angle = std::atan2(end.y, end.x) - first;
  // The difference of two atan2 results can have the wrong direction. With `sweep`, -270 degrees
  // becomes 90.
  if (sweep && angle < 0) angle += 2 * pi;
  if (!sweep && angle > 0) angle -= 2 * pi;

  Matrix transform = rotate * Matrix::Compose(center, 0, r);
  transform.translation += (from + to) / 2;
  // One curve covers at most about a quarter turn. The small subtraction keeps a quarter that was
  // rounded up slightly from being split in two.
  const int arcCount = std::max(1, int(std::ceil(std::abs(angle) / (pi / 2) - 1e-3f)));
  // For a quarter turn this gives the same 0.5523 as handleLengthPerRadius. It is negative for a
  // negative angle, which turns the handles to the direction of travel.
  const float arcAngle = angle / float(arcCount), handle = 4 / 3.f * std::tan(arcAngle / 4);
  for (int i = 0; i < arcCount; ++i) {
    const float t = first + arcAngle * float(i), u = t + arcAngle;
    const Vec2 p{std::cos(t), std::sin(t)}, q{std::cos(u), std::sin(u)};
    // The last curve ends at `to` itself, so rounding leaves no gap before the next command.
    Curve(transform.TransformPoint(p + Vec2{-p.y, p.x} * handle),
          transform.TransformPoint(q - Vec2{-q.y, q.x} * handle), i + 1 == arcCount ? to : transform.TransformPoint(q));
  }
}

bool ArtPath::Parse(std::string_view text) {
  NumberReader reader{text};
  reader.SkipSpaces();
  const auto tryReadWord = [&](std::string_view word) {
    if (!reader.text.starts_with(word)) return false;
    reader.text.remove_prefix(word.size());
    return true;
  };
  Vec2 a, b, p;
  float angle = 0;
  // The words must be tested before the commands, because the "c" of "circle" is also a curve
  // command.
  if (tryReadWord("circle")) {
    if (!reader.ReadNumbers({&p.x, &p.y, &a.x})) return false;
    Ellipse(p, {a.x, a.x}, 0);
    return true;
  }
  if (tryReadWord("ellipse")) {
    if (!reader.ReadNumbers({&p.x, &p.y, &a.x, &a.y})) return false;
    Ellipse(p, a, reader.ReadNumber().value_or(0));
    return true;
  }
  if (tryReadWord("box")) {
    if (!reader.ReadNumbers({&p.x, &p.y, &a.x, &a.y})) return false;
    Box(p, a, reader.ReadNumber().value_or(0));
    return true;
  }

  // `lastHandle` is the last handle of the previous curve. The SVG commands S and T mirror this handle.
  Vec2 current, outlineStart, lastHandle;
  char command = 0, previousKind = 0;
  while (reader.SkipSpaces(), !reader.text.empty()) {
    if (std::isalpha(uint8_t(reader.text[0]))) {
      command = reader.text[0];
      reader.text.remove_prefix(1);
    } else if (previousKind == 0 || previousKind == 'Z') {
      // Numbers without a letter repeat the previous command, so there must be one. Z reads no
      // numbers: repeating it would never use up the text, and the loop would not end.
      return false;
    }
    const Vec2 origin = std::islower(uint8_t(command)) ? current : Vec2();
    const char kind = char(std::toupper(uint8_t(command)));
    switch (kind) {
      case 'M':
      case 'L':
        if (!reader.ReadNumbers({&p.x, &p.y})) return false;
        current = origin + p;
        // Further pairs after an M are lines: "M0 0 10 0" is a move and a line. `outlineStart`
        // stays at the first pair.
        if (kind == 'M' && previousKind != 'M')
          outlineStart = current, Move(current);
        else
          Line(current);
        break;
      case 'H':
      case 'V':
        if (!reader.ReadNumbers({&p.x})) return false;
        current = kind == 'H' ? Vec2{origin.x + p.x, current.y} : Vec2{current.x, origin.y + p.x};
        Line(current);
        break;
      case 'C':
      case 'S':
        // The mirrored handle counts only directly after C or S. With the current point (10, 10)
        // and the last handle (8, 4) it is (12, 16). C overwrites it with its own handle.
        a = previousKind == 'C' || previousKind == 'S' ? current * 2 - lastHandle : current;
        if (kind == 'C') {
          if (!reader.ReadNumbers({&a.x, &a.y})) return false;
          a += origin;
        }
        if (!reader.ReadNumbers({&b.x, &b.y, &p.x, &p.y})) return false;
        lastHandle = origin + b, current = origin + p;
        Curve(a, lastHandle, current);
        break;
      case 'Q':
      case 'T': {
        a = previousKind == 'Q' || previousKind == 'T' ? current * 2 - lastHandle : current;
        if (kind == 'Q') {
          if (!reader.ReadNumbers({&a.x, &a.y})) return false;
          a += origin;
        }
        if (!reader.ReadNumbers({&p.x, &p.y})) return false;
        const Vec2 from = current;
        lastHandle = a, current = origin + p;
        // A quadratic curve equals a cubic one whose handles lie two thirds of the way from each
        // end to the single handle: for ends at 0 and 18 and the handle at 9, they are 6 and 12.
        // `lastHandle` keeps the single handle, which T needs.
        Curve(Lerp(from, a, 2 / 3.f), Lerp(current, a, 2 / 3.f), current);
        break;
      }
      case 'A': {
        if (!reader.ReadNumbers({&a.x, &a.y, &angle})) return false;
        const auto large = reader.ReadFlag(), sweep = reader.ReadFlag();
        if (!large || !sweep || !reader.ReadNumbers({&p.x, &p.y})) return false;
        const Vec2 from = current;
        current = origin + p;
        Arc(from, a, angle, *large != 0, *sweep != 0, current);
        break;
      }
      case 'Z':
        // A relative command after Z counts from the start of the outline.
        current = outlineStart;
        Close();
        break;
      default: return false;
    }
    previousKind = kind;
  }
  return !commands_.empty() && commands_[0].letter == 'M';
}

// Moving the handles moves the whole curve with them. Unused points of a command are changed too,
// but nothing reads them.
void ArtPath::Transform(const Matrix& matrix) {
  for (Command& command : commands_)
    for (Vec2& point : command.points) point = matrix.TransformPoint(point);
}

Rect ArtPath::Bounds() const {
  // A path without points returns this inverted rectangle, whose min is greater than its max.
  Rect bounds{{1e9f, 1e9f}, {-1e9f, -1e9f}};
  Vec2 currentPoint;
  for (const Command& command : commands_) {
    if (command.letter == 'Z') continue;
    const Vec2* points = command.points;
    const bool isCurve = command.letter == 'C';
    constexpr float curveStep = 0.125f;
    // Handles can lie far outside the curve, so seven points on the curve are measured instead.
    // The result is approximate: a bulge between two of them can stick out a little.
    for (float t = curveStep; isCurve && t < 1; t += curveStep) {
      const float u = 1 - t;
      const Vec2 pointOnCurve = currentPoint * (u * u * u) + points[0] * (3 * u * u * t) + points[1] * (3 * u * t * t) +
                                points[2] * (t * t * t);
      bounds = bounds.ExpandedTo(pointOnCurve);
    }
    currentPoint = isCurve ? points[2] : points[0];
    bounds = bounds.ExpandedTo(currentPoint);
  }
  return bounds;
}

std::string ArtPath::Text() const {
  std::string pathData;
  for (const Command& command : commands_) {
    pathData += command.letter;
    const int pointCount = command.letter == 'Z' ? 0 : command.letter == 'C' ? 3 : 1;
    for (int i = 0; i < pointCount; ++i)
      fmt::format_to(std::back_inserter(pathData), "{}{:.5g} {:.5g}", i ? " " : "", command.points[i].x,
                     command.points[i].y);
  }
  return pathData;
}
