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
// The input of the distance function: the convex hull of some points, with a radius around it.
struct ConvexShape {
  const Vec2* points;
  int count;
  float radius;
};

Vec2 FindNearestOnSegment(Vec2 from, Vec2 to, Vec2 point) {
  const Vec2 direction = to - from;
  const float squared = direction.SquaredLength();
  return squared > 0 ? from + direction * std::clamp((point - from).Dot(direction) / squared, 0.f, 1.f) : from;
}

float DistanceBetweenSegments(const Vec2* a, const Vec2* b) {
  const Vec2 alongA = a[1] - a[0], alongB = b[1] - b[0];
  if (alongA.Cross(b[0] - a[0]) * alongA.Cross(b[1] - a[0]) < 0 &&
      alongB.Cross(a[0] - b[0]) * alongB.Cross(a[1] - b[0]) < 0)
    return 0;  // the segments cross
  const auto to = [](const Vec2* segment, Vec2 point) {
    return (point - FindNearestOnSegment(segment[0], segment[1], point)).SquaredLength();
  };
  return std::sqrt(std::min({to(a, b[0]), to(a, b[1]), to(b, a[0]), to(b, a[1])}));
}

bool IsInside(const ConvexShape& polygon, Vec2 point) {
  bool hasLeft = false, hasRight = false;
  Vec2 from = polygon.points[polygon.count - 1];
  for (int i = 0; i < polygon.count && !(hasLeft && hasRight); from = polygon.points[i++]) {
    const float side = (polygon.points[i] - from).Cross(point - from);
    (side > 0 ? hasLeft : hasRight) = true;
  }
  return !(hasLeft && hasRight);
}

b2DistanceProxy MakeDistanceProxy(const ConvexShape& shape) {
  static_assert(sizeof(b2Vec2) == sizeof(Vec2));
  b2DistanceProxy proxy;
  proxy.Set(reinterpret_cast<const b2Vec2*>(shape.points), shape.count, 0);
  return proxy;
}

bool AreTouching(const ConvexShape& a, const ConvexShape& b) {
  if (a.count > b.count) return AreTouching(b, a);
  const float maxDistance = a.radius + b.radius;
  // Simple formulas for nearly all pairs, because they are faster.
  if (a.count == 1 && b.count <= 2) {
    const Vec2 nearest = FindNearestOnSegment(b.points[0], b.points[b.count - 1], a.points[0]);
    return (a.points[0] - nearest).SquaredLength() <= maxDistance * maxDistance;
  }
  if (a.count == 2 && b.count == 2) return DistanceBetweenSegments(a.points, b.points) <= maxDistance;
  if (b.count > 2 && IsInside(b, a.points[0])) return true;

  b2DistanceInput input;
  input.proxyA = MakeDistanceProxy(a);
  input.proxyB = MakeDistanceProxy(b);
  input.transformA.SetIdentity();
  input.transformB.SetIdentity();
  input.useRadii = false;
  b2SimplexCache cache;
  cache.count = 0;
  b2DistanceOutput output;
  b2Distance(&output, &cache, &input);
  return output.distance <= maxDistance;
}

bool AreNear(const Rect& a, const Rect& b) {
  return a.min.x <= b.max.x && b.min.x <= a.max.x && a.min.y <= b.max.y && b.min.y <= a.max.y;
}

// Whether `test` is true for any convex part of the shape. Skips segments of a line that don't touch `near`.
template <class Test>
bool AnyPart(const WorldShape& shape, const Rect& near, Test test) {
  const Vec2* points = shape.points.data();
  const int count = int(shape.points.size());
  if (!shape.isChain || count < 2) return count > 0 && test(ConvexShape{points, count, shape.radius});
  for (int i = 0; i + 1 < count; ++i) {
    const auto [minX, maxX] = std::minmax(points[i].x, points[i + 1].x);
    const auto [minY, maxY] = std::minmax(points[i].y, points[i + 1].y);
    const Rect part{{minX - shape.radius, minY - shape.radius}, {maxX + shape.radius, maxY + shape.radius}};
    if (AreNear(part, near) && test(ConvexShape{points + i, 2, shape.radius})) return true;
  }
  return false;
}

bool IsConvex(const std::vector<Vec2>& points) {
  bool hasLeft = false, hasRight = false;
  for (size_t i = 0, count = points.size(); i < count; ++i) {
    const Vec2 next = points[(i + 1) % count];
    const float turn = (next - points[i]).Normalized().Cross((points[(i + 2) % count] - next).Normalized());
    hasLeft |= turn > 1e-4f;
    hasRight |= turn < -1e-4f;
  }
  return hasLeft != hasRight;
}
}  // namespace

void WorldShape::SetShape(const Shape& shape, const Matrix& transform) {
  Matrix matrix = transform;
  if (shape.rotation != 0)
    matrix = transform * Matrix::Compose(shape.offset, shape.rotation, {1, 1});
  else
    matrix.translation = transform.TransformPoint(shape.offset);
  const Vec2 x{matrix.a, matrix.b}, y{matrix.c, matrix.d};
  const auto length = [](Vec2 axis) {  // simple cases first, because most shapes aren't rotated
    return axis.x == 0 ? std::abs(axis.y) : axis.y == 0 ? std::abs(axis.x) : axis.Length();
  };
  const Vec2 scale{length(x), length(y)};

  points.clear();
  radius = 0;
  isChain = shape.kind == ShapeKind::Line;
  switch (shape.kind) {
    case ShapeKind::Circle:
      radius = shape.radius * std::max(scale.x, scale.y);
      points.push_back(matrix.translation);
      break;
    case ShapeKind::Capsule: {
      const bool isHorizontal = shape.size.x > shape.size.y;
      const Vec2 size = shape.size.Times(scale);
      radius = (isHorizontal ? size.y : size.x) / 2;
      const float halfLength = (isHorizontal ? size.x : size.y) / 2 - radius;
      if (halfLength > 0) {
        const Vec2 end = (isHorizontal ? x : y).Normalized() * halfLength;
        points.push_back(matrix.translation + end);
        points.push_back(matrix.translation - end);
      } else {
        points.push_back(matrix.translation);
      }
      break;
    }
    case ShapeKind::Box: {
      const Vec2 right = x * (shape.size.x / 2), up = y * (shape.size.y / 2);
      for (const Vec2 corner : {right + up, up - right, -right - up, right - up})
        points.push_back(matrix.translation + corner);
      break;
    }
    case ShapeKind::Line: radius = shape.radius * std::max(scale.x, scale.y); [[fallthrough]];
    case ShapeKind::Polygon:
      for (const Vec2 point : shape.points) points.push_back(matrix.TransformPoint(point));
      break;
  }

  bounds.min = bounds.max = points.empty() ? matrix.translation : points[0];
  for (const Vec2 point : points) bounds = bounds.ExpandedTo(point);
  bounds.min -= {radius, radius};
  bounds.max += {radius, radius};
}

bool WorldShape::Touches(const WorldShape& other) const {
  return AreNear(bounds, other.bounds) && AnyPart(*this, other.bounds, [&](const ConvexShape& part) {
           return AnyPart(other, bounds, [&](const ConvexShape& otherPart) { return AreTouching(part, otherPart); });
         });
}

// ---- finding overlaps ----

namespace {
// The collision layers, which are loaded once from assets/collision-layers.json.
struct Layers {
  static constexpr int maxCount = 32;
  std::vector<std::string> names;
  // For each layer, the bits of the layers before it in the file with which it collides.
  std::array<uint32_t, maxCount> collisionMask{};
  uint32_t searchedLayers = 0;  // the bits of all layers that are in the mask of a later layer

  Layers() {
    const std::string path = AssetPath("collision-layers.json");
    const std::unique_ptr<DataFile> file = DataFile::Load(path);
    if (!file || !file->Root()) return;
    for (const DataNode& row : *file->Root()) {
      if (names.size() == maxCount) {
        row.ReportError("there are too many layers");
        break;
      }
      for (const DataNode& other : row) {
        const int index = Find(other.text);
        if (index < 0) {
          other.ReportError("no layer with this name is defined above");
          continue;
        }
        collisionMask[names.size()] |= 1u << index;
        searchedLayers |= 1u << index;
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

// Two colliders that overlap. `first` has the smaller activationId_.
struct Overlap {
  uint64_t activationIds;  // the activationId_ of both colliders; overlaps are reported in this order
  Collider* first;
  Collider* second;
  // Whether the collider has emitted `entered` and must emit `exited` later.
  bool hasFirstEntered = false, hasSecondEntered = false;
  bool isContinuing = false;
  bool operator<(const Overlap& other) const { return activationIds < other.activationIds; }
};
}  // namespace

struct Overlaps::State {
  std::array<std::vector<Collider*>, Layers::maxCount> colliders;  // the detectable colliders of each layer
  std::vector<Body*> bodies;
  uint32_t lastActivationId = 0;
  uint64_t searchCount = 0;  // increased for each collider whose neighbours are searched

  std::vector<Overlap> activeOverlaps;       // all that have been reported and haven't ended
  std::vector<Overlap> found, begun, ended;  // the overlaps of the current step
  std::vector<int> overlapIndices;           // a hash table of indices in activeOverlaps, or -1

  // The grid has no borders: its cells are hashed, so distant cells may share a list. Each layer has its own cells, so
  // that layers that don't collide cost no time. Colliders that cover many cells are in `largeColliders` instead.
  struct Entry {
    Rect bounds;
    Collider* collider;
    int next;  // the index of the next entry in the same cell, or -1
  };
  static constexpr int cellCount = 4096, maxCellsPerCollider = 16;
  std::array<int, cellCount> cells;  // the index of the first entry in each cell, or -1
  std::vector<Entry> entries;
  std::array<int, Layers::maxCount> smallColliderCounts;  // the number of colliders in the cells of each layer
  std::array<std::vector<Collider*>, Layers::maxCount> largeColliders;
  WorldShape queryShape;

  // The cells that a rectangle covers.
  struct Area {
    int left, bottom, right, top;
    explicit Area(const Rect& r)
        : left(Cell(r.min.x)), bottom(Cell(r.min.y)), right(Cell(r.max.x)), top(Cell(r.max.y)) {}
    static int Cell(float v) {
      return v > -maxCoordinate ? v < maxCoordinate ? int(v + maxCoordinate) : 2 * maxCoordinate : 0;
    }
    static constexpr int maxCoordinate = 1 << 16;
    bool IsLarge() const { return int64_t(right - left + 1) * (top - bottom + 1) > maxCellsPerCollider; }
  };
  template <class Visit>
  void ForEachCell(const Area& area, int layer, Visit visit) {
    for (int y = area.bottom; y <= area.top; ++y)
      for (int x = area.left; x <= area.right; ++x)
        visit(cells[(uint32_t(x) * 73856093u ^ uint32_t(y) * 19349663u ^ uint32_t(layer) * 83492791u) % cellCount]);
  }

  void FindOverlaps();
  void AddIfTouching(Collider& collider, Collider& other);
  void CompareWithPreviousStep();
  void EmitExited();
  void EmitEntered();
  void FindTouchingQueryShape(uint32_t layers, std::vector<Collider*>& result);
};

// Adds an item to an unordered list, or removes it.
template <class T>
void Overlaps::SetListed(std::vector<T*>& list, T& item, bool isListed) {
  if (isListed == (item.index_ >= 0)) return;
  if (isListed) {
    item.index_ = int(list.size());
    list.push_back(&item);
  } else {
    list[item.index_] = list.back();
    list[item.index_]->index_ = item.index_;
    list.pop_back();
    item.index_ = -1;
  }
}

void Overlaps::State::AddIfTouching(Collider& collider, Collider& other) {
  if (std::exchange(other.lastSearch_, searchCount) == searchCount || !collider.worldShape_.Touches(other.worldShape_))
    return;
  Collider *first = &collider, *second = &other;
  if (first->activationId_ > second->activationId_) std::swap(first, second);
  found.push_back({uint64_t(first->activationId_) << 32 | second->activationId_, first, second});
}

void Overlaps::State::FindOverlaps() {
  const Layers& layers = Layers::Get();
  found.clear();
  cells.fill(-1);
  entries.clear();
  smallColliderCounts.fill(0);
  for (auto& list : largeColliders) list.clear();
  for (size_t layer = 0; layer < layers.names.size(); ++layer) {
    const uint32_t mask = layers.collisionMask[layer];
    const bool isSearched = layers.searchedLayers >> layer & 1;
    if (!mask && !isSearched) continue;
    for (Collider* collider : colliders[layer]) {
      const Rect bounds = collider->GetWorldShape().bounds;
      const Area area(bounds);
      ++searchCount;
      for (uint32_t remainingLayers = mask; remainingLayers; remainingLayers &= remainingLayers - 1) {
        const int otherLayer = std::countr_zero(remainingLayers);
        for (Collider* other : area.IsLarge() ? colliders[otherLayer] : largeColliders[otherLayer])
          AddIfTouching(*collider, *other);
        if (area.IsLarge() || smallColliderCounts[otherLayer] == 0) continue;
        ForEachCell(area, otherLayer, [&](int entry) {
          for (; entry >= 0; entry = entries[entry].next)
            if (AreNear(bounds, entries[entry].bounds)) AddIfTouching(*collider, *entries[entry].collider);
        });
      }
      if (!isSearched) continue;
      if (area.IsLarge()) {
        largeColliders[layer].push_back(collider);
      } else {
        ++smallColliderCounts[layer];
        ForEachCell(area, int(layer), [&](int& first) {
          entries.push_back({bounds, collider, first});
          first = int(entries.size()) - 1;
        });
      }
    }
  }
}

// Compares the overlaps of this step with the active ones, to find out which have begun and which have ended. A
// collider that was hidden and shown again has a new `activationId_`, so its old overlaps aren't found any more and
// end.
void Overlaps::State::CompareWithPreviousStep() {
  // Looks up the active overlaps in a hash table. This is five times as fast as sorting both lists.
  const int bits = std::bit_width(activeOverlaps.size()) + 1;
  overlapIndices.assign(size_t(1) << bits, -1);
  // Returns the table entry of an overlap, or the free entry (-1) where it belongs.
  const auto findEntry = [&](const Overlap& overlap) -> int& {
    size_t slot = overlap.activationIds * 0x9E3779B97F4A7C15u >> (64 - bits);
    while (overlapIndices[slot] >= 0 && activeOverlaps[overlapIndices[slot]].activationIds != overlap.activationIds)
      slot = (slot + 1) % overlapIndices.size();
    return overlapIndices[slot];
  };
  for (size_t i = 0; i < activeOverlaps.size(); ++i) {
    activeOverlaps[i].isContinuing = false;
    findEntry(activeOverlaps[i]) = int(i);
  }
  begun.clear();
  for (const Overlap& overlap : found) {
    const int index = findEntry(overlap);
    if (index >= 0)
      activeOverlaps[index].isContinuing = true;
    else
      begun.push_back(overlap);
  }
  ended.clear();
  std::erase_if(activeOverlaps, [this](const Overlap& overlap) {
    if (!overlap.isContinuing) ended.push_back(overlap);
    return !overlap.isContinuing;
  });
  std::sort(ended.begin(), ended.end());
  std::sort(begun.begin(), begun.end());
}

// The callbacks may hide, destroy, change and create colliders.
void Overlaps::State::EmitExited() {
  for (const Overlap& overlap : ended) {
    if (overlap.hasFirstEntered && !overlap.first->IsDestroyed()) overlap.first->exited.Emit(*overlap.second);
    if (overlap.hasSecondEntered && !overlap.second->IsDestroyed()) overlap.second->exited.Emit(*overlap.first);
  }
}

void Overlaps::State::EmitEntered() {
  for (const Overlap& overlap : begun) {
    const auto areBothUnchanged = [&] {
      return overlap.activationIds == (uint64_t(overlap.first->activationId_) << 32 | overlap.second->activationId_);
    };
    if (!areBothUnchanged()) continue;
    const size_t index = activeOverlaps.size();
    activeOverlaps.push_back(overlap);
    activeOverlaps[index].hasFirstEntered = true;
    overlap.first->entered.Emit(*overlap.second);
    if (!areBothUnchanged()) continue;
    activeOverlaps[index].hasSecondEntered = true;
    overlap.second->entered.Emit(*overlap.first);
  }
}

void Overlaps::State::FindTouchingQueryShape(uint32_t layers, std::vector<Collider*>& result) {
  result.clear();
  for (; layers; layers &= layers - 1)
    for (Collider* collider : colliders[std::countr_zero(layers)])
      if (queryShape.Touches(collider->GetWorldShape())) result.push_back(collider);
}

Overlaps::Overlaps() : state_(std::make_unique<State>()) {}
Overlaps::~Overlaps() = default;

uint32_t Overlaps::GetLayerMask(std::string_view layer) {
  const int index = Layers::Get().Find(layer);
  if (index >= 0) return 1u << index;
  LogError("there is no layer \"{}\"", layer);
  return 0;
}

void Overlaps::FindInCircle(Vec2 center, float radius, uint32_t layers, std::vector<Collider*>& found) {
  Shape circle;
  circle.radius = radius;
  FindInShape(circle, Matrix::Compose(center, 0, {1, 1}), layers, found);
}

void Overlaps::FindInShape(const Shape& shape, const Matrix& transform, uint32_t layers,
                           std::vector<Collider*>& found) {
  state_->queryShape.SetShape(shape, transform);
  state_->FindTouchingQueryShape(layers, found);
}

void Overlaps::Step(float seconds) {
  const Object* parent = nullptr;  // its matrix is kept, because most bodies have the same parent
  Matrix toParent;
  for (Body* body : state_->bodies) {
    if (body->isFrozen || body->velocity == Vec2() || !body->IsEnabled()) continue;
    Object& object = body->Owner();
    if (object.Parent() != parent) {
      parent = object.Parent();
      toParent = parent ? parent->WorldMatrix().Inverse() : Matrix();
    }
    object.SetPosition(object.Position() + toParent.TransformVector(body->velocity * seconds));
  }
  state_->FindOverlaps();
  state_->CompareWithPreviousStep();
  state_->EmitExited();
  state_->EmitEntered();
}

// ---- components ----

void Collider::OnCreated() { SetLayer(std::string(layer)); }

void Collider::SetLayer(std::string_view name) {
  SetDetectable(false);
  layer = name;
  layerIndex_ = Layers::Get().Find(name);
  if (layerIndex_ < 0 && !name.empty())
    LogError("the collider of \"{}\" is on an unknown layer: {}", Owner().Name(), name);
  UpdateDetectable();
}

void Collider::UpdateDetectable() { SetDetectable(IsRunning() && layerIndex_ >= 0); }

void Collider::SetDetectable(bool isDetectable) {
  if (isDetectable == (activationId_ != 0)) return;
  Overlaps::State& state = *GetWorld().GetOverlaps().state_;
  activationId_ = isDetectable ? ++state.lastActivationId : 0;
  Overlaps::SetListed(state.colliders[layerIndex_], *this, isDetectable);
}

// Emits `exited` for the other colliders while this one can still be read.
void Collider::OnDestroyed() {
  Overlaps::State& state = *GetWorld().GetOverlaps().state_;
  const auto isOfThisCollider = [this](const Overlap& overlap) {
    return overlap.first == this || overlap.second == this;
  };
  state.ended.clear();
  std::copy_if(state.activeOverlaps.begin(), state.activeOverlaps.end(), std::back_inserter(state.ended),
               isOfThisCollider);
  std::erase_if(state.activeOverlaps, isOfThisCollider);
  state.EmitExited();
}

Shape& Collider::EditShape() {
  worldShapeMoveCount_ = 0;
  return shape;
}

const WorldShape& Collider::GetWorldShape() const {
  const uint32_t moves = Owner().MoveCount();
  if (worldShapeMoveCount_ == moves) return worldShape_;
  if (worldShapeMoveCount_ == 0 && shape.kind == ShapeKind::Polygon && !IsConvex(shape.points))
    LogError("the polygon of \"{}\" is not convex: the convex hull of its points is used", Owner().Name());
  worldShapeMoveCount_ = moves;
  worldShape_.SetShape(shape, Owner().WorldMatrix());
  return worldShape_;
}

Vec2 Collider::ClosestPoint(Vec2 worldPoint) const {
  const WorldShape& worldShape = GetWorldShape();
  const size_t count = worldShape.points.size();
  if (count == 0) return worldPoint;
  Vec2 nearest, direction;
  float minDistance = std::numeric_limits<float>::infinity();
  const bool isOpen = worldShape.isChain || count <= 2;
  for (size_t i = 0; i < (isOpen ? std::max<size_t>(count - 1, 1) : count); ++i) {
    const Vec2 from = worldShape.points[i], to = worldShape.points[(i + 1) % count];
    const Vec2 point = FindNearestOnSegment(from, to, worldPoint);
    const float distance = (worldPoint - point).SquaredLength();
    if (distance < minDistance) minDistance = distance, nearest = point, direction = to - from;
  }
  if (worldShape.radius == 0) return nearest;
  Vec2 outwards = (worldPoint - nearest).Normalized();
  if (outwards == Vec2()) {  // from the center: to the right, or upwards if the line is horizontal
    outwards = direction == Vec2() ? Vec2{1, 0} : Vec2{direction.y, -direction.x}.Normalized();
    if (outwards.x < 0 || (outwards.x == 0 && outwards.y < 0)) outwards = -outwards;
  }
  return nearest + outwards * worldShape.radius;
}

std::vector<Collider*> Collider::GetOverlapping() const {
  std::vector<Collider*> others;
  for (const Overlap& overlap : GetWorld().GetOverlaps().state_->activeOverlaps) {
    if (overlap.first == this) others.push_back(overlap.second);
    if (overlap.second == this) others.push_back(overlap.first);
  }
  return others;
}

void Body::OnShown() { Overlaps::SetListed(GetWorld().GetOverlaps().state_->bodies, *this, true); }
void Body::OnHidden() { Overlaps::SetListed(GetWorld().GetOverlaps().state_->bodies, *this, false); }

COMPONENT(Collider)
COMPONENT(Body)
