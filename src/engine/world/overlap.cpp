#include "engine/world/overlap.h"

#include <box2d/b2_distance.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>
#include <utility>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/world/world.h"

// ---- shapes ----

namespace {
// The form that the distance function takes: the convex hull of some points, with a radius around it.
struct ConvexShape {
  const Vec2* points;
  int count;
  float radius;
};

Vec2 NearestOnSegment(Vec2 from, Vec2 to, Vec2 point) {
  const Vec2 along = to - from;
  const float squared = along.SquaredLength();
  return squared > 0 ? from + along * std::clamp((point - from).Dot(along) / squared, 0.f, 1.f) : from;
}

// Between two line segments.
float Distance(const Vec2* a, const Vec2* b) {
  const Vec2 alongA = a[1] - a[0], alongB = b[1] - b[0];
  if (alongA.Cross(b[0] - a[0]) * alongA.Cross(b[1] - a[0]) < 0 &&
      alongB.Cross(a[0] - b[0]) * alongB.Cross(a[1] - b[0]) < 0)
    return 0;  // they cross
  const auto to = [](const Vec2* segment, Vec2 point) {
    return (point - NearestOnSegment(segment[0], segment[1], point)).SquaredLength();
  };
  return std::sqrt(std::min({to(a, b[0]), to(a, b[1]), to(b, a[0]), to(b, a[1])}));
}

bool IsInside(const ConvexShape& polygon, Vec2 point) {
  bool left = false, right = false;
  Vec2 from = polygon.points[polygon.count - 1];
  for (int i = 0; i < polygon.count && !(left && right); from = polygon.points[i++]) {
    const float side = (polygon.points[i] - from).Cross(point - from);
    (side > 0 ? left : right) = true;
  }
  return !(left && right);
}

b2DistanceProxy Proxy(const ConvexShape& core) {
  static_assert(sizeof(b2Vec2) == sizeof(Vec2));
  b2DistanceProxy proxy;
  proxy.Set(reinterpret_cast<const b2Vec2*>(core.points), core.count, 0);
  return proxy;
}

bool Touch(const ConvexShape& a, const ConvexShape& b) {
  if (a.count > b.count) return Touch(b, a);
  const float reach = a.radius + b.radius;
  // Fast paths for nearly all pairs.
  if (a.count == 1 && b.count <= 2) {
    const Vec2 nearest = NearestOnSegment(b.points[0], b.points[b.count - 1], a.points[0]);
    return (a.points[0] - nearest).SquaredLength() <= reach * reach;
  }
  if (a.count == 2 && b.count == 2) return Distance(a.points, b.points) <= reach;
  if (b.count > 2 && IsInside(b, a.points[0])) return true;

  b2DistanceInput input;
  input.proxyA = Proxy(a);
  input.proxyB = Proxy(b);
  input.transformA.SetIdentity();
  input.transformB.SetIdentity();
  input.useRadii = false;
  b2SimplexCache cache;
  cache.count = 0;
  b2DistanceOutput output;
  b2Distance(&output, &cache, &input);
  return output.distance <= reach;
}

bool AreNear(const Rect& a, const Rect& b) {
  return a.min.x <= b.max.x && b.min.x <= a.max.x && a.min.y <= b.max.y && b.min.y <= a.max.y;
}

// Calls `test` on the convex parts of a shape until one passes. Parts of a chain that are far from `near` are skipped.
template <class Test>
bool AnyPart(const WorldShape& shape, const Rect& near, Test test) {
  const Vec2* points = shape.points.data();
  const int count = int(shape.points.size());
  if (!shape.isChain || count < 2) return count > 0 && test(ConvexShape{points, count, shape.radius});
  for (int i = 0; i + 1 < count; ++i) {
    const auto [left, right] = std::minmax(points[i].x, points[i + 1].x);
    const auto [low, high] = std::minmax(points[i].y, points[i + 1].y);
    const Rect part{{left - shape.radius, low - shape.radius}, {right + shape.radius, high + shape.radius}};
    if (AreNear(part, near) && test(ConvexShape{points + i, 2, shape.radius})) return true;
  }
  return false;
}

bool IsConvex(const std::vector<Vec2>& points) {
  bool left = false, right = false;
  for (size_t i = 0, count = points.size(); i < count; ++i) {
    const Vec2 next = points[(i + 1) % count];
    const float turn = (next - points[i]).Normalized().Cross((points[(i + 2) % count] - next).Normalized());
    left |= turn > 1e-4f;
    right |= turn < -1e-4f;
  }
  return left != right;
}
}  // namespace

void WorldShape::Place(const Shape& shape, const Matrix& place) {
  Matrix matrix = place;
  if (shape.rotation != 0)
    matrix = place * Matrix::Compose(shape.offset, shape.rotation, {1, 1});
  else
    matrix.shift = place.Point(shape.offset);
  const Vec2 x{matrix.a, matrix.b}, y{matrix.c, matrix.d};
  const auto length = [](Vec2 axis) {  // fast path: most shapes aren't rotated
    return axis.x == 0 ? std::abs(axis.y) : axis.y == 0 ? std::abs(axis.x) : axis.Length();
  };
  const Vec2 scale{length(x), length(y)};

  points.clear();
  radius = 0;
  isChain = shape.kind == ShapeKind::Line;
  switch (shape.kind) {
    case ShapeKind::Circle:
      radius = shape.radius * std::max(scale.x, scale.y);
      points.push_back(matrix.shift);
      break;
    case ShapeKind::Capsule: {
      const bool lies = shape.size.x > shape.size.y;
      const Vec2 size = shape.size.Times(scale);
      radius = (lies ? size.y : size.x) / 2;
      const float half = (lies ? size.x : size.y) / 2 - radius;
      if (half > 0) {
        const Vec2 end = (lies ? x : y).Normalized() * half;
        points.push_back(matrix.shift + end);
        points.push_back(matrix.shift - end);
      } else {
        points.push_back(matrix.shift);
      }
      break;
    }
    case ShapeKind::Box: {
      const Vec2 right = x * (shape.size.x / 2), up = y * (shape.size.y / 2);
      for (const Vec2 corner : {right + up, up - right, -right - up, right - up})
        points.push_back(matrix.shift + corner);
      break;
    }
    case ShapeKind::Line: radius = shape.radius * std::max(scale.x, scale.y); [[fallthrough]];
    case ShapeKind::Polygon:
      for (const Vec2 point : shape.points) points.push_back(matrix.Point(point));
      break;
  }

  bounds.min = bounds.max = points.empty() ? matrix.shift : points[0];
  for (const Vec2 point : points) bounds = bounds.With(point);
  bounds.min -= {radius, radius};
  bounds.max += {radius, radius};
}

bool WorldShape::Touches(const WorldShape& other) const {
  return AreNear(bounds, other.bounds) && AnyPart(*this, other.bounds, [&](const ConvexShape& mine) {
           return AnyPart(other, bounds, [&](const ConvexShape& theirs) { return Touch(mine, theirs); });
         });
}

// ---- the world's overlaps ----

namespace {
// The table of layers. It is read once.
struct Layers {
  static constexpr int most = 32;
  std::vector<std::string> names;
  std::array<uint32_t, most>
      collisionMask{};  // bits of the layers that it collides with, only those above it in the file
  uint32_t met = 0;     // bits of the layers that a later one collides with

  Layers() {
    const std::string path = AssetPath("meeting.json");
    const std::unique_ptr<DataFile> file = DataFile::Load(path);
    if (!file || !file->Root()) return;
    for (const DataNode& row : *file->Root()) {
      if (names.size() == most) {
        row.ReportError("there are too many layers");
        break;
      }
      for (const DataNode& other : row) {
        const int index = Find(other.text);
        if (index < 0) {
          other.ReportError("there is no such layer above");
          continue;
        }
        collisionMask[names.size()] |= 1u << index;
        met |= 1u << index;
      }
      names.emplace_back(row.key);
    }
  }
  int Find(std::string_view name) const {
    const auto found = std::find(names.begin(), names.end(), name);
    return found == names.end() ? -1 : int(found - names.begin());
  }
  static const Layers& Get() {
    static const Layers layers;
    return layers;
  }
};

// Two colliders that overlap. `first` was shown earlier.
struct Pair {
  uint64_t lives;  // of both; overlaps are reported in this order
  Collider* first;
  Collider* second;
  bool firstHeard = false, secondHeard = false;  // it got `entered`, so it will get `exited`
  bool goesOn = false;
  bool operator<(const Pair& other) const { return lives < other.lives; }
};
}  // namespace

struct Overlaps::State {
  std::array<std::vector<Collider*>, Layers::most> shown;  // by layer
  std::vector<Body*> bodies;
  uint32_t lastLife = 0;
  uint64_t searches = 0;

  std::vector<Pair> pairs;                // all that were reported and go on
  std::vector<Pair> found, begun, ended;  // of this step
  std::vector<int> told;

  // The grid has no borders: its cells are hashed, so distant cells may share a list. Each layer has its own cells, so
  // that layers which don't collide cost nothing. Colliders that cover many cells are kept in `large` instead.
  struct Entry {
    Rect bounds;
    Collider* collider;
    int next;
  };
  static constexpr int cellCount = 4096, mostCells = 16;
  std::array<int, cellCount> cells;
  std::vector<Entry> entries;
  std::array<int, Layers::most> entriesOf;  // by layer
  std::array<std::vector<Collider*>, Layers::most> large;
  WorldShape query;

  struct Area {
    int left, bottom, right, top;
    explicit Area(const Rect& r)
        : left(Cell(r.min.x)), bottom(Cell(r.min.y)), right(Cell(r.max.x)), top(Cell(r.max.y)) {}
    static int Cell(float v) { return v > -most ? v < most ? int(v + most) : 2 * most : 0; }
    static constexpr int most = 1 << 16;
    bool IsLarge() const { return int64_t(right - left + 1) * (top - bottom + 1) > mostCells; }
  };
  template <class Visit>
  void EachCell(const Area& area, int layer, Visit visit) {
    for (int y = area.bottom; y <= area.top; ++y)
      for (int x = area.left; x <= area.right; ++x)
        visit(cells[(uint32_t(x) * 73856093u ^ uint32_t(y) * 19349663u ^ uint32_t(layer) * 83492791u) % cellCount]);
  }

  void Search();
  void Try(Collider& collider, Collider& other);
  void Compare();
  void TellEnded();
  void TellBegun();
  void Query(uint32_t layers, std::vector<Collider*>& result);
};

// Adds an item to an unordered list, or removes it.
template <class T>
void Overlaps::SetListed(std::vector<T*>& list, T& item, bool listed) {
  if (listed == (item.index_ >= 0)) return;
  if (listed) {
    item.index_ = int(list.size());
    list.push_back(&item);
  } else {
    list[item.index_] = list.back();
    list[item.index_]->index_ = item.index_;
    list.pop_back();
    item.index_ = -1;
  }
}

void Overlaps::State::Try(Collider& collider, Collider& other) {
  if (std::exchange(other.seenBy_, searches) == searches || !collider.placed_.Touches(other.placed_)) return;
  Collider *first = &collider, *second = &other;
  if (first->life_ > second->life_) std::swap(first, second);
  found.push_back({uint64_t(first->life_) << 32 | second->life_, first, second});
}

void Overlaps::State::Search() {
  const Layers& layers = Layers::Get();
  found.clear();
  cells.fill(-1);
  entries.clear();
  entriesOf.fill(0);
  for (auto& list : large) list.clear();
  for (size_t layer = 0; layer < layers.names.size(); ++layer) {
    const uint32_t meets = layers.collisionMask[layer];
    const bool isMet = layers.met >> layer & 1;
    if (!meets && !isMet) continue;
    for (Collider* collider : shown[layer]) {
      const Rect bounds = collider->GetWorldShape().bounds;
      const Area area(bounds);
      ++searches;
      for (uint32_t rest = meets; rest; rest &= rest - 1) {
        const int met = std::countr_zero(rest);
        for (Collider* other : area.IsLarge() ? shown[met] : large[met]) Try(*collider, *other);
        if (area.IsLarge() || entriesOf[met] == 0) continue;
        EachCell(area, met, [&](int entry) {
          for (; entry >= 0; entry = entries[entry].next)
            if (AreNear(bounds, entries[entry].bounds)) Try(*collider, *entries[entry].collider);
        });
      }
      if (!isMet) continue;
      if (area.IsLarge()) {
        large[layer].push_back(collider);
      } else {
        ++entriesOf[layer];
        EachCell(area, int(layer), [&](int& first) {
          entries.push_back({bounds, collider, first});
          first = int(entries.size()) - 1;
        });
      }
    }
  }
}

// Compares this step's pairs with those reported before: which began, go on or ended. A collider that was hidden and
// shown again has a new `life_`, so its old pairs end by themselves.
void Overlaps::State::Compare() {
  // A hash table of the reported pairs, by `lives`. Sorting both lists instead took five times as long.
  const int bits = std::bit_width(pairs.size()) + 1;
  told.assign(size_t(1) << bits, -1);
  const auto place = [&](const Pair& pair) -> int& {  // the entry of a pair, or the free one where it belongs
    size_t slot = pair.lives * 0x9E3779B97F4A7C15u >> (64 - bits);
    while (told[slot] >= 0 && pairs[told[slot]].lives != pair.lives) slot = (slot + 1) % told.size();
    return told[slot];
  };
  for (size_t i = 0; i < pairs.size(); ++i) {
    pairs[i].goesOn = false;
    place(pairs[i]) = int(i);
  }
  begun.clear();
  for (const Pair& pair : found) {
    const int index = place(pair);
    if (index >= 0)
      pairs[index].goesOn = true;
    else
      begun.push_back(pair);
  }
  ended.clear();
  std::erase_if(pairs, [this](const Pair& pair) {
    if (!pair.goesOn) ended.push_back(pair);
    return !pair.goesOn;
  });
  std::sort(ended.begin(), ended.end());
  std::sort(begun.begin(), begun.end());
}

// The callbacks may do anything, also hide, destroy, change and create colliders.
void Overlaps::State::TellEnded() {
  for (const Pair& pair : ended) {
    if (pair.firstHeard && !pair.first->IsGone()) pair.first->exited.Emit(*pair.second);
    if (pair.secondHeard && !pair.second->IsGone()) pair.second->exited.Emit(*pair.first);
  }
}

void Overlaps::State::TellBegun() {
  for (const Pair& pair : begun) {
    const auto isInPlay = [&] { return pair.lives == (uint64_t(pair.first->life_) << 32 | pair.second->life_); };
    if (!isInPlay()) continue;
    const size_t index = pairs.size();
    pairs.push_back(pair);
    pairs[index].firstHeard = true;
    pair.first->entered.Emit(*pair.second);
    if (!isInPlay()) continue;
    pairs[index].secondHeard = true;
    pair.second->entered.Emit(*pair.first);
  }
}

void Overlaps::State::Query(uint32_t layers, std::vector<Collider*>& result) {
  result.clear();
  for (; layers; layers &= layers - 1)
    for (Collider* collider : shown[std::countr_zero(layers)])
      if (query.Touches(collider->GetWorldShape())) result.push_back(collider);
}

Overlaps::Overlaps() : state_(std::make_unique<State>()) {}
Overlaps::~Overlaps() = default;

uint32_t Overlaps::Mask(std::string_view layer) {
  const int index = Layers::Get().Find(layer);
  if (index >= 0) return 1u << index;
  LogError("there is no layer \"{}\"", layer);
  return 0;
}

void Overlaps::InCircle(Vec2 center, float radius, uint32_t layers, std::vector<Collider*>& found) {
  Shape circle;
  circle.radius = radius;
  InShape(circle, Matrix::Compose(center, 0, {1, 1}), layers, found);
}

void Overlaps::InShape(const Shape& shape, const Matrix& place, uint32_t layers, std::vector<Collider*>& found) {
  state_->query.Place(shape, place);
  state_->Query(layers, found);
}

void Overlaps::Step(float seconds) {
  const Object* parent = nullptr;  // most bodies have the same parent, so its matrix is kept
  Matrix toParent;
  for (Body* body : state_->bodies) {
    if (body->isFrozen || body->velocity == Vec2() || !body->IsEnabled()) continue;
    Object& object = body->Owner();
    if (object.Parent() != parent) {
      parent = object.Parent();
      toParent = parent ? parent->WorldMatrix().Inverse() : Matrix();
    }
    object.SetPosition(object.Position() + toParent.Vector(body->velocity * seconds));
  }
  state_->Search();
  state_->Compare();
  state_->TellEnded();
  state_->TellBegun();
}

// ---- components ----

void Collider::OnCreated() { SetLayer(std::string(layer)); }

void Collider::SetLayer(std::string_view name) {
  SetInPlay(false);
  layer = name;
  layerIndex_ = Layers::Get().Find(name);
  if (layerIndex_ < 0 && !name.empty())
    LogError("the collider of \"{}\" is on an unknown layer: {}", Owner().Name(), name);
  Update();
}

void Collider::Update() { SetInPlay(IsRunning() && layerIndex_ >= 0); }

void Collider::SetInPlay(bool inPlay) {
  if (inPlay == (life_ != 0)) return;
  Overlaps::State& state = *GetWorld().GetOverlaps().state_;
  life_ = inPlay ? ++state.lastLife : 0;
  Overlaps::SetListed(state.shown[layerIndex_], *this, inPlay);
}

// The others must get `exited` while this collider can still be read.
void Collider::OnDestroyed() {
  Overlaps::State& state = *GetWorld().GetOverlaps().state_;
  const auto isMine = [this](const Pair& pair) { return pair.first == this || pair.second == this; };
  state.ended.clear();
  std::copy_if(state.pairs.begin(), state.pairs.end(), std::back_inserter(state.ended), isMine);
  std::erase_if(state.pairs, isMine);
  state.TellEnded();
}

Shape& Collider::EditShape() {
  placedAt_ = 0;
  return shape;
}

const WorldShape& Collider::GetWorldShape() const {
  const uint32_t moves = Owner().MoveCount();
  if (placedAt_ == moves) return placed_;
  if (placedAt_ == 0 && shape.kind == ShapeKind::Polygon && !IsConvex(shape.points))
    LogError("the polygon of \"{}\" is not convex: what touches is the hull of its points", Owner().Name());
  placedAt_ = moves;
  placed_.Place(shape, Owner().WorldMatrix());
  return placed_;
}

Vec2 Collider::ClosestPoint(Vec2 worldPoint) const {
  const WorldShape& placed = GetWorldShape();
  const size_t count = placed.points.size();
  if (count == 0) return worldPoint;
  Vec2 nearest, along;
  float least = std::numeric_limits<float>::infinity();
  const bool isOpen = placed.isChain || count <= 2;
  for (size_t i = 0; i < (isOpen ? std::max<size_t>(count - 1, 1) : count); ++i) {
    const Vec2 from = placed.points[i], to = placed.points[(i + 1) % count];
    const Vec2 point = NearestOnSegment(from, to, worldPoint);
    const float distance = (worldPoint - point).SquaredLength();
    if (distance < least) least = distance, nearest = point, along = to - from;
  }
  if (placed.radius == 0) return nearest;
  Vec2 outwards = (worldPoint - nearest).Normalized();
  if (outwards == Vec2()) {  // from the very middle: to the right, or upwards if the line is horizontal
    outwards = along == Vec2() ? Vec2{1, 0} : Vec2{along.y, -along.x}.Normalized();
    if (outwards.x < 0 || (outwards.x == 0 && outwards.y < 0)) outwards = -outwards;
  }
  return nearest + outwards * placed.radius;
}

std::vector<Collider*> Collider::Overlapping() const {
  std::vector<Collider*> others;
  for (const Pair& pair : GetWorld().GetOverlaps().state_->pairs) {
    if (pair.first == this) others.push_back(pair.second);
    if (pair.second == this) others.push_back(pair.first);
  }
  return others;
}

void Body::OnShown() { Overlaps::SetListed(GetWorld().GetOverlaps().state_->bodies, *this, true); }
void Body::OnHidden() { Overlaps::SetListed(GetWorld().GetOverlaps().state_->bodies, *this, false); }

COMPONENT(Collider)
COMPONENT(Body)
