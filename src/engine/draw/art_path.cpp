#include "engine/draw/art_path.h"

#include <fmt/format.h>

#include <charconv>
#include <optional>

namespace {
// Numbers as SVG writes them: blanks and commas between them may be missing before a sign or a second point.
struct Numbers {
  std::string_view text;

  void SkipSpaces() {
    while (!text.empty() && (text[0] == ' ' || text[0] == ',' || text[0] == '\n')) text.remove_prefix(1);
  }
  std::optional<float> Next() {
    SkipSpaces();
    float value = 0;
    const char* begin = text.data() + (text.starts_with('+') ? 1 : 0);
    const auto [end, error] = std::from_chars(begin, text.data() + text.size(), value, std::chars_format::fixed);
    if (error != std::errc()) return {};
    text.remove_prefix(end - text.data());
    return value;
  }
  // The two flags of an arc may stand without a blank behind them.
  std::optional<float> Flag() {
    SkipSpaces();
    if (text.empty() || (text[0] != '0' && text[0] != '1')) return {};
    const float flag = text[0] == '1';
    text.remove_prefix(1);
    return flag;
  }
  bool Read(std::initializer_list<float*> values) {
    for (float* value : values) {
      const std::optional<float> next = Next();
      if (!next) return false;
      *value = *next;
    }
    return true;
  }
};

constexpr float roundness = 0.5522848f;  // how far the handles of a quarter circle reach
}  // namespace

void ArtPath::Ellipse(Vec2 center, Vec2 r, float turn) {
  const Vec2 k = r * roundness;
  ArtPath path;
  path.Move({r.x, 0});
  path.Curve({r.x, k.y}, {k.x, r.y}, {0, r.y});
  path.Curve({-k.x, r.y}, {-r.x, k.y}, {-r.x, 0});
  path.Curve({-r.x, -k.y}, {-k.x, -r.y}, {0, -r.y});
  path.Curve({k.x, -r.y}, {r.x, -k.y}, {r.x, 0});
  path.Close();
  path.Place(Matrix::Compose(center, turn, {1, 1}));
  Add(path);
}

void ArtPath::Box(Vec2 min, Vec2 size, float radius) {
  const Vec2 max = min + size;
  const float r = std::min({radius, size.x / 2, size.y / 2}), k = r * (1 - roundness);
  if (r <= 0) {
    Move(min), Line({max.x, min.y}), Line(max), Line({min.x, max.y}), Close();
    return;
  }
  Move({min.x + r, min.y});
  Line({max.x - r, min.y});
  Curve({max.x - k, min.y}, {max.x, min.y + k}, {max.x, min.y + r});
  Line({max.x, max.y - r});
  Curve({max.x, max.y - k}, {max.x - k, max.y}, {max.x - r, max.y});
  Line({min.x + r, max.y});
  Curve({min.x + k, max.y}, {min.x, max.y - k}, {min.x, max.y - r});
  Line({min.x, min.y + r});
  Curve({min.x, min.y + k}, {min.x + k, min.y}, {min.x + r, min.y});
  Close();
}

// Finds the ellipse through both ends as the SVG standard describes it, and goes along it in quarters or less.
void ArtPath::Arc(Vec2 from, Vec2 radius, float turn, bool large, bool sweep, Vec2 to) {
  Vec2 r{std::abs(radius.x), std::abs(radius.y)};
  if (r.x == 0 || r.y == 0 || from == to) return Line(to);
  const Matrix rotate = Matrix::Compose({}, turn, {1, 1}), back = rotate.Inverse();
  const Vec2 half = back.Vector((from - to) / 2);
  const float reach = half.x * half.x / (r.x * r.x) + half.y * half.y / (r.y * r.y);
  if (reach > 1) r *= std::sqrt(reach);
  const float a = r.x * r.x * half.y * half.y + r.y * r.y * half.x * half.x;
  const float factor = std::sqrt(std::max(0.f, r.x * r.x * r.y * r.y / a - 1)) * (large == sweep ? -1 : 1);
  const Vec2 middle{factor * r.x * half.y / r.y, -factor * r.y * half.x / r.x};
  const Vec2 start{(half.x - middle.x) / r.x, (half.y - middle.y) / r.y};
  const Vec2 end{(-half.x - middle.x) / r.x, (-half.y - middle.y) / r.y};
  const float first = std::atan2(start.y, start.x);
  float angle = std::atan2(end.y, end.x) - first;
  if (sweep && angle < 0) angle += 2 * pi;
  if (!sweep && angle > 0) angle -= 2 * pi;

  Matrix place = rotate * Matrix::Compose(middle, 0, r);
  place.shift += (from + to) / 2;
  const int pieces = std::max(1, int(std::ceil(std::abs(angle) / (pi / 2) - 1e-3f)));
  const float piece = angle / float(pieces), handle = 4 / 3.f * std::tan(piece / 4);
  for (int i = 0; i < pieces; ++i) {
    const float t = first + piece * float(i), u = t + piece;
    const Vec2 p{std::cos(t), std::sin(t)}, q{std::cos(u), std::sin(u)};
    Curve(place.Point(p + Vec2{-p.y, p.x} * handle), place.Point(q - Vec2{-q.y, q.x} * handle),
          i + 1 == pieces ? to : place.Point(q));
  }
}

bool ArtPath::Parse(std::string_view text) {
  Numbers in{text};
  in.SkipSpaces();
  const auto takeWord = [&](std::string_view word) {
    if (!in.text.starts_with(word)) return false;
    in.text.remove_prefix(word.size());
    return true;
  };
  Vec2 a, b, p;
  float turn = 0;
  if (takeWord("circle")) {
    if (!in.Read({&p.x, &p.y, &a.x})) return false;
    Ellipse(p, {a.x, a.x}, 0);
    return true;
  }
  if (takeWord("ellipse")) {
    if (!in.Read({&p.x, &p.y, &a.x, &a.y})) return false;
    Ellipse(p, a, in.Next().value_or(0));
    return true;
  }
  if (takeWord("box")) {
    if (!in.Read({&p.x, &p.y, &a.x, &a.y})) return false;
    Box(p, a, in.Next().value_or(0));
    return true;
  }

  Vec2 here, start, handle;  // of the last curve, for smooth ones
  char command = 0, last = 0;
  while (in.SkipSpaces(), !in.text.empty()) {
    if (std::isalpha(uint8_t(in.text[0]))) {
      command = in.text[0];
      in.text.remove_prefix(1);
    } else if (last == 0 || last == 'Z') {
      return false;
    }
    const Vec2 origin = std::islower(uint8_t(command)) ? here : Vec2();
    const char kind = char(std::toupper(uint8_t(command)));
    switch (kind) {
      case 'M':
      case 'L':
        if (!in.Read({&p.x, &p.y})) return false;
        here = origin + p;
        if (kind == 'M' && last != 'M')
          start = here, Move(here);
        else
          Line(here);
        break;
      case 'H':
      case 'V':
        if (!in.Read({&p.x})) return false;
        here = kind == 'H' ? Vec2{origin.x + p.x, here.y} : Vec2{here.x, origin.y + p.x};
        Line(here);
        break;
      case 'C':
      case 'S':
        a = last == 'C' || last == 'S' ? here * 2 - handle : here;
        if (kind == 'C') {
          if (!in.Read({&a.x, &a.y})) return false;
          a += origin;
        }
        if (!in.Read({&b.x, &b.y, &p.x, &p.y})) return false;
        handle = origin + b, here = origin + p;
        Curve(a, handle, here);
        break;
      case 'Q':
      case 'T': {
        a = last == 'Q' || last == 'T' ? here * 2 - handle : here;
        if (kind == 'Q') {
          if (!in.Read({&a.x, &a.y})) return false;
          a += origin;
        }
        if (!in.Read({&p.x, &p.y})) return false;
        const Vec2 from = here;
        handle = a, here = origin + p;
        Curve(Lerp(from, a, 2 / 3.f), Lerp(here, a, 2 / 3.f), here);
        break;
      }
      case 'A': {
        if (!in.Read({&a.x, &a.y, &turn})) return false;
        const auto large = in.Flag(), sweep = in.Flag();
        if (!large || !sweep || !in.Read({&p.x, &p.y})) return false;
        const Vec2 from = here;
        here = origin + p;
        Arc(from, a, turn, *large != 0, *sweep != 0, here);
        break;
      }
      case 'Z':
        here = start;
        Close();
        break;
      default: return false;
    }
    last = kind;
  }
  return !steps_.empty() && steps_[0].command == 'M';
}

void ArtPath::Place(const Matrix& matrix) {
  for (Step& step : steps_)
    for (Vec2& point : step.points) point = matrix.Point(point);
}

Rect ArtPath::Bounds() const {
  Rect box{{1e9f, 1e9f}, {-1e9f, -1e9f}};
  Vec2 here;
  for (const Step& step : steps_) {
    if (step.command == 'Z') continue;
    const Vec2* p = step.points;
    if (step.command == 'C') {
      for (float t = 0.125f; t < 1; t += 0.125f) {
        const float u = 1 - t;
        box = box.With(here * (u * u * u) + p[0] * (3 * u * u * t) + p[1] * (3 * u * t * t) + p[2] * (t * t * t));
      }
      here = p[2];
    } else {
      here = p[0];
    }
    box = box.With(here);
  }
  return box;
}

std::string ArtPath::Text() const {
  std::string text;
  for (const Step& step : steps_) {
    text += step.command;
    const int count = step.command == 'Z' ? 0 : step.command == 'C' ? 3 : 1;
    for (int i = 0; i < count; ++i)
      fmt::format_to(std::back_inserter(text), "{}{:.5g} {:.5g}", i ? " " : "", step.points[i].x, step.points[i].y);
  }
  return text;
}
