#include "engine/world/overlap.h"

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
struct Segment {
  Vec2 start, end;
};

// A point, a segment or a convex polygon. The shape is enlarged by `radius` on all sides.
struct ConvexShape {
  const Vec2* points;
  int pointCount;
  float radius;

  int GetEdgeCount() const { return pointCount > 2 ? pointCount : 1; }  // a point counts as an edge without length
  Segment GetEdge(int index) const { return {points[index], points[(index + 1) % pointCount]}; }
};

// Returns the point of the segment that is nearest to `point`.
Vec2 FindNearestOnSegment(Vec2 start, Vec2 end, Vec2 point) {
  const Vec2 segment = end - start;
  const float squaredLength = segment.SquaredLength();
  const bool hasLength = squaredLength > 0;
  if (!hasLength) return start;
  const float ratio = std::clamp((point - start).Dot(segment) / squaredLength, 0.f, 1.f);
  return start + segment * ratio;
}

// Returns the square of the distance between two segments.
float GetSquaredDistance(const Segment& a, const Segment& b) {
  const auto areEndsOnDifferentSides = [](const Segment& segment, const Segment& line) {
    const Vec2 direction = line.end - line.start;
    return direction.Cross(segment.start - line.start) * direction.Cross(segment.end - line.start) < 0;
  };
  const bool areCrossing = areEndsOnDifferentSides(b, a) && areEndsOnDifferentSides(a, b);
  if (areCrossing) return 0;
  const auto squaredDistance = [](Vec2 point, const Segment& segment) {
    return (point - FindNearestOnSegment(segment.start, segment.end, point)).SquaredLength();
  };
  return std::min(
      {squaredDistance(b.start, a), squaredDistance(b.end, a), squaredDistance(a.start, b), squaredDistance(a.end, b)});
}

// Whether the point is inside a polygon. A point or a segment has no inside.
bool IsInside(const ConvexShape& shape, Vec2 point) {
  if (shape.pointCount < 3) return false;
  // The point is inside if it is on the same side of all edges. Edges whose line goes through the point don't count.
  bool isLeftOfAnEdge = false, isRightOfAnEdge = false;
  Vec2 previousCorner = shape.points[shape.pointCount - 1];
  for (int i = 0; i < shape.pointCount; ++i) {
    const Vec2 corner = shape.points[i];
    const float side = (corner - previousCorner).Cross(point - previousCorner);
    isLeftOfAnEdge |= side > 0;
    isRightOfAnEdge |= side < 0;
    if (isLeftOfAnEdge && isRightOfAnEdge) return false;
    previousCorner = corner;
  }
  return isLeftOfAnEdge || isRightOfAnEdge;
}

bool AreTouching(const ConvexShape& a, const ConvexShape& b) {
  if (IsInside(a, b.points[0]) || IsInside(b, a.points[0])) return true;
  const float maxDistance = a.radius + b.radius;
  for (int i = 0; i < a.GetEdgeCount(); ++i)
    for (int j = 0; j < b.GetEdgeCount(); ++j)
      if (GetSquaredDistance(a.GetEdge(i), b.GetEdge(j)) <= maxDistance * maxDistance) return true;
  return false;
}

bool AreOverlapping(const Rect& a, const Rect& b) {
  return a.min.x <= b.max.x && b.min.x <= a.max.x && a.min.y <= b.max.y && b.min.y <= a.max.y;
}

// Divides the shape into convex parts, and returns whether `test` is true for at least one part. The parts of a line
// are its segments. Skips segments outside of `searchedArea`.
template <class Test>
bool AnyPartPassesTest(const WorldShape& shape, const Rect& searchedArea, Test test) {
  const Vec2* points = shape.points.data();
  const int pointCount = int(shape.points.size());
  if (pointCount == 0) return false;
  const bool hasSegments = shape.isChain && pointCount > 1;
  if (!hasSegments) return test(ConvexShape{points, pointCount, shape.radius});
  for (int i = 0; i + 1 < pointCount; ++i) {
    const auto [minX, maxX] = std::minmax(points[i].x, points[i + 1].x);
    const auto [minY, maxY] = std::minmax(points[i].y, points[i + 1].y);
    const Rect segmentBounds{{minX - shape.radius, minY - shape.radius}, {maxX + shape.radius, maxY + shape.radius}};
    if (AreOverlapping(segmentBounds, searchedArea) && test(ConvexShape{points + i, 2, shape.radius})) return true;
  }
  return false;
}

bool IsConvex(const std::vector<Vec2>& points) {
  constexpr float minTurnSine = 1e-4f;
  bool hasLeftTurn = false, hasRightTurn = false;
  for (size_t i = 0, count = points.size(); i < count; ++i) {
    const Vec2 corner = points[i], nextCorner = points[(i + 1) % count], cornerAfterNext = points[(i + 2) % count];
    const float turnSine = (nextCorner - corner).Normalized().Cross((cornerAfterNext - nextCorner).Normalized());
    hasLeftTurn |= turnSine > minTurnSine;
    hasRightTurn |= turnSine < -minTurnSine;
  }
  return hasLeftTurn != hasRightTurn;
}
}  // namespace

void WorldShape::SetShape(const Shape& shape, const Matrix& transform) {
  Matrix matrix = transform;
  if (shape.rotation != 0)
    matrix = transform * Matrix::Compose(shape.offset, shape.rotation, {1, 1});
  else
    matrix.translation = transform.TransformPoint(shape.offset);
  const Vec2 x{matrix.a, matrix.b}, y{matrix.c, matrix.d};
  const auto length = [](Vec2 axis) {  // faster than Length(), because most shapes aren't rotated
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
  if (!AreOverlapping(bounds, other.bounds)) return false;
  return AnyPartPassesTest(*this, other.bounds, [&](const ConvexShape& part) {
    return AnyPartPassesTest(other, bounds, [&](const ConvexShape& otherPart) { return AreTouching(part, otherPart); });
  });
}

// ---- finding overlaps ----

namespace {
// The collision layers, which are loaded once from assets/collision-layers.json.
struct Layers {
  static constexpr int maxCount = 32;
  std::vector<std::string> names;
  // For each layer, a bit mask of the layers that collision-layers.json lists for it. Colliders on two layers can only
  // overlap if one of the layers lists the other.
  std::array<uint32_t, maxCount> collisionMasks{};
  uint32_t allCollisionMasks = 0;  // all `collisionMasks`, combined with |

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
        collisionMasks[names.size()] |= 1u << index;
        allCollisionMasks |= 1u << index;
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

// Two colliders that overlap.
struct Overlap {
  uint64_t pairId;  // the layerMembershipId_ of `first` in the upper 32 bits, and of `second` in the lower 32 bits
  Collider* first;  // the collider with the smaller layerMembershipId_
  Collider* second;
  bool hasFirstEmittedEntered = false, hasSecondEmittedEntered = false;
  bool isContinuing = false;  // whether the colliders still overlap in the current step
  bool operator<(const Overlap& other) const { return pairId < other.pairId; }
};
}  // namespace

struct CollisionSystem::State {
  // The members of each layer: all colliders on the layer that are shown and enabled.
  std::array<std::vector<Collider*>, Layers::maxCount> colliders;
  std::vector<Body*> bodies;
  uint32_t lastLayerMembershipId = 0;
  uint64_t currentSearchId = 0;  // changes for each collider whose overlaps are searched

  std::vector<Overlap> activeOverlaps;  // the overlaps that have emitted `entered` and not yet `exited`
  // All overlaps in the current step, those that have begun in this step, and those that have ended in this step.
  std::vector<Overlap> foundOverlaps, begunOverlaps, endedOverlaps;
  std::vector<int> overlapIndices;  // a hash table of indices in activeOverlaps, or -1

  // A grid to find nearby colliders quickly (spatial hashing). Very large colliders are in `largeColliders` instead.
  struct Entry {
    Rect bounds;
    Collider* collider;
    int next;  // the index of the next entry in the same cell, or -1
  };
  static constexpr int cellCount = 4096, maxCellsPerCollider = 16;
  std::array<int, cellCount> cells;  // the index of the first entry in each cell, or -1
  std::vector<Entry> entries;
  std::array<int, Layers::maxCount> smallColliderCounts;  // for each layer, the number of its colliders in the grid
  std::array<std::vector<Collider*>, Layers::maxCount> largeColliders;
  WorldShape queryShape;

  // The cells that a rectangle covers. Each cell is 1 world unit wide and high.
  struct Area {
    int left, bottom, right, top;
    explicit Area(const Rect& r)
        : left(ToCell(r.min.x)), bottom(ToCell(r.min.y)), right(ToCell(r.max.x)), top(ToCell(r.max.y)) {}
    static int ToCell(float coordinate) {
      if (!(coordinate > -maxCoordinate)) return 0;  // also for NaN
      return coordinate < maxCoordinate ? int(coordinate + maxCoordinate) : 2 * maxCoordinate;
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
  void AddOverlapIfTouching(Collider& collider, Collider& other);
  void FindBegunAndEndedOverlaps();
  void EmitExitSignals();
  void EmitEnterSignals();
  static uint64_t GetPairId(const Collider& first, const Collider& second) {
    return uint64_t(first.layerMembershipId_) << 32 | second.layerMembershipId_;
  }
  void FindCollidersTouchingQueryShape(uint32_t layerMask, std::vector<Collider*>& result);
};

template <class T>
void CollisionSystem::AddToList(std::vector<T*>& list, T& item) {
  const bool isInList = item.listIndex_ >= 0;
  if (isInList) return;
  item.listIndex_ = int(list.size());
  list.push_back(&item);
}

// Removes an item, and moves the last item of the list to its place. This changes the order of the list, but is fast.
template <class T>
void CollisionSystem::RemoveFromList(std::vector<T*>& list, T& item) {
  const bool isInList = item.listIndex_ >= 0;
  if (!isInList) return;
  list[item.listIndex_] = list.back();
  list[item.listIndex_]->listIndex_ = item.listIndex_;
  list.pop_back();
  item.listIndex_ = -1;
}

void CollisionSystem::State::AddOverlapIfTouching(Collider& collider, Collider& other) {
  const bool wasAlreadyTested = other.lastSearchId_ == currentSearchId;  // `other` may be in several cells of the grid
  other.lastSearchId_ = currentSearchId;
  if (wasAlreadyTested || !collider.worldShape_.Touches(other.worldShape_)) return;
  Collider *first = &collider, *second = &other;
  if (first->layerMembershipId_ > second->layerMembershipId_) std::swap(first, second);
  foundOverlaps.push_back({GetPairId(*first, *second), first, second});
}

void CollisionSystem::State::FindOverlaps() {
  const Layers& layers = Layers::Get();
  foundOverlaps.clear();
  cells.fill(-1);
  entries.clear();
  smallColliderCounts.fill(0);
  for (auto& list : largeColliders) list.clear();
  for (size_t layer = 0; layer < layers.names.size(); ++layer) {
    const uint32_t collisionMask = layers.collisionMasks[layer];
    const bool isSearchedByLaterLayers = layers.allCollisionMasks >> layer & 1;
    if (collisionMask == 0 && !isSearchedByLaterLayers) continue;
    for (Collider* collider : colliders[layer]) {
      const Rect bounds = collider->GetWorldShape().bounds;
      const Area area(bounds);
      ++currentSearchId;
      for (int otherLayer = 0; otherLayer < int(layer); ++otherLayer) {
        if (!(collisionMask >> otherLayer & 1)) continue;
        for (Collider* other : area.IsLarge() ? colliders[otherLayer] : largeColliders[otherLayer])
          AddOverlapIfTouching(*collider, *other);
        if (area.IsLarge() || smallColliderCounts[otherLayer] == 0) continue;
        ForEachCell(area, otherLayer, [&](int entry) {
          for (; entry >= 0; entry = entries[entry].next)
            if (AreOverlapping(bounds, entries[entry].bounds))
              AddOverlapIfTouching(*collider, *entries[entry].collider);
        });
      }
      if (!isSearchedByLaterLayers) continue;
      if (area.IsLarge()) {
        largeColliders[layer].push_back(collider);
      } else {
        ++smallColliderCounts[layer];
        ForEachCell(area, int(layer), [&](int& firstEntry) {
          entries.push_back({.bounds = bounds, .collider = collider, .next = firstEntry});
          firstEntry = int(entries.size()) - 1;
        });
      }
    }
  }
}

// Finds out which overlaps have begun and which have ended in this step.
void CollisionSystem::State::FindBegunAndEndedOverlaps() {
  // Uses a hash table to find the overlaps of the previous step. This is five times as fast as sorting the overlaps.
  const int bits = std::bit_width(activeOverlaps.size()) + 1;
  overlapIndices.assign(size_t(1) << bits, -1);
  // Returns the overlap's entry in the hash table: its index in activeOverlaps, or -1.
  const auto findEntry = [&](const Overlap& overlap) -> int& {
    size_t slot = overlap.pairId * 0x9E3779B97F4A7C15u >> (64 - bits);
    while (overlapIndices[slot] >= 0 && activeOverlaps[overlapIndices[slot]].pairId != overlap.pairId)
      slot = (slot + 1) % overlapIndices.size();
    return overlapIndices[slot];
  };
  for (size_t i = 0; i < activeOverlaps.size(); ++i) {
    activeOverlaps[i].isContinuing = false;
    findEntry(activeOverlaps[i]) = int(i);
  }
  begunOverlaps.clear();
  for (const Overlap& overlap : foundOverlaps) {
    const int index = findEntry(overlap);
    if (index >= 0)
      activeOverlaps[index].isContinuing = true;
    else
      begunOverlaps.push_back(overlap);
  }
  endedOverlaps.clear();
  std::erase_if(activeOverlaps, [this](const Overlap& overlap) {
    if (!overlap.isContinuing) endedOverlaps.push_back(overlap);
    return !overlap.isContinuing;
  });
  std::sort(endedOverlaps.begin(), endedOverlaps.end());
  std::sort(begunOverlaps.begin(), begunOverlaps.end());
}

void CollisionSystem::State::EmitExitSignals() {
  // Calls IsDestroyed() again before each signal, because the previous listeners may have destroyed colliders.
  for (const Overlap& overlap : endedOverlaps) {
    if (overlap.hasFirstEmittedEntered && !overlap.first->IsDestroyed()) overlap.first->exited.Emit(*overlap.second);
    if (overlap.hasSecondEmittedEntered && !overlap.second->IsDestroyed()) overlap.second->exited.Emit(*overlap.first);
  }
}

void CollisionSystem::State::EmitEnterSignals() {
  for (const Overlap& overlap : begunOverlaps) {
    // Must be called before each signal, because a listener of the last signal may have hidden one of the colliders.
    const auto areBothStillInTheirLayers = [&] { return overlap.pairId == GetPairId(*overlap.first, *overlap.second); };
    if (!areBothStillInTheirLayers()) continue;
    const size_t index = activeOverlaps.size();
    activeOverlaps.push_back(overlap);
    activeOverlaps[index].hasFirstEmittedEntered = true;
    overlap.first->entered.Emit(*overlap.second);
    if (!areBothStillInTheirLayers()) continue;
    activeOverlaps[index].hasSecondEmittedEntered = true;
    overlap.second->entered.Emit(*overlap.first);
  }
}

void CollisionSystem::State::FindCollidersTouchingQueryShape(uint32_t layerMask, std::vector<Collider*>& result) {
  result.clear();
  for (int layer = 0; layer < Layers::maxCount; ++layer) {
    const bool isSearched = layerMask >> layer & 1;
    if (!isSearched) continue;
    for (Collider* collider : colliders[layer])
      if (queryShape.Touches(collider->GetWorldShape())) result.push_back(collider);
  }
}

CollisionSystem::CollisionSystem() : state_(std::make_unique<State>()) {}
CollisionSystem::~CollisionSystem() = default;

uint32_t CollisionSystem::GetLayerMask(std::string_view layer) {
  const int index = Layers::Get().Find(layer);
  if (index >= 0) return 1u << index;
  LogError("there is no layer \"{}\"", layer);
  return 0;
}

void CollisionSystem::FindInCircle(Vec2 center, float radius, uint32_t layerMask,
                                   std::vector<Collider*>& foundColliders) {
  Shape circle;
  circle.radius = radius;
  FindInShape(circle, Matrix::Compose(center, 0, {1, 1}), layerMask, foundColliders);
}

void CollisionSystem::FindInShape(const Shape& shape, const Matrix& transform, uint32_t layerMask,
                                  std::vector<Collider*>& foundColliders) {
  state_->queryShape.SetShape(shape, transform);
  state_->FindCollidersTouchingQueryShape(layerMask, foundColliders);
}

void CollisionSystem::MoveBodiesAndFindOverlaps(float seconds) {
  // Successive bodies often have the same parent. So worldToParent is only computed if a body has another parent than
  // the previous body.
  const Object* parent = nullptr;
  Matrix worldToParent;
  for (Body* body : state_->bodies) {
    const bool isMoving = !body->isFrozen && body->velocity != Vec2() && body->IsEnabled();
    if (!isMoving) continue;
    Object& object = body->Owner();
    if (object.Parent() != parent) {
      parent = object.Parent();
      worldToParent = parent ? parent->WorldMatrix().Inverse() : Matrix();
    }
    object.SetPosition(object.Position() + worldToParent.TransformVector(body->velocity * seconds));
  }
  state_->FindOverlaps();
  state_->FindBegunAndEndedOverlaps();
  state_->EmitExitSignals();
  state_->EmitEnterSignals();
}

// ---- components ----

void Collider::OnCreated() { SetLayer(std::string(layer)); }

void Collider::SetLayer(std::string_view name) {
  SetLayerMembership(false);
  layer = name;
  layerIndex_ = Layers::Get().Find(name);
  if (layerIndex_ < 0 && !name.empty())
    LogError("the collider of \"{}\" is on an unknown layer: {}", Owner().Name(), name);
  UpdateLayerMembership();
}

void Collider::UpdateLayerMembership() { SetLayerMembership(IsRunning() && layerIndex_ >= 0); }

void Collider::SetLayerMembership(bool isMember) {
  const bool wasMember = layerMembershipId_ != 0;
  if (isMember == wasMember) return;
  CollisionSystem::State& state = *GetWorld().GetCollisionSystem().state_;
  std::vector<Collider*>& layerMembers = state.colliders[layerIndex_];
  if (isMember) {
    layerMembershipId_ = ++state.lastLayerMembershipId;
    CollisionSystem::AddToList(layerMembers, *this);
  } else {
    layerMembershipId_ = 0;
    CollisionSystem::RemoveFromList(layerMembers, *this);
  }
}

void Collider::OnDestroyed() {
  // Emits `exited` now, because this collider won't exist in the next fixed step.
  CollisionSystem::State& state = *GetWorld().GetCollisionSystem().state_;
  const auto involvesThisCollider = [this](const Overlap& overlap) {
    return overlap.first == this || overlap.second == this;
  };
  state.endedOverlaps.clear();
  std::copy_if(state.activeOverlaps.begin(), state.activeOverlaps.end(), std::back_inserter(state.endedOverlaps),
               involvesThisCollider);
  std::erase_if(state.activeOverlaps, involvesThisCollider);
  state.EmitExitSignals();
}

Shape& Collider::EditShape() {
  worldShapeVersion_ = 0;
  return shape;
}

const WorldShape& Collider::GetWorldShape() const {
  const uint32_t currentVersion = Owner().WorldTransformVersion();
  if (worldShapeVersion_ == currentVersion) return worldShape_;
  const bool hasShapeChanged = worldShapeVersion_ == 0;
  if (hasShapeChanged && shape.kind == ShapeKind::Polygon && !IsConvex(shape.points))
    LogError("the polygon of \"{}\" is not convex: it may miss colliders that are inside it", Owner().Name());
  worldShapeVersion_ = currentVersion;
  worldShape_.SetShape(shape, Owner().WorldMatrix());
  return worldShape_;
}

Vec2 Collider::ClosestPoint(Vec2 worldPoint) const {
  const WorldShape& worldShape = GetWorldShape();
  const size_t pointCount = worldShape.points.size();
  if (pointCount == 0) return worldPoint;
  const bool isClosed = !worldShape.isChain && pointCount > 2;
  const size_t segmentCount = isClosed ? pointCount : std::max<size_t>(pointCount - 1, 1);
  Vec2 nearest, nearestSegment;
  float minSquaredDistance = std::numeric_limits<float>::infinity();
  for (size_t i = 0; i < segmentCount; ++i) {
    const Vec2 start = worldShape.points[i], end = worldShape.points[(i + 1) % pointCount];
    const Vec2 point = FindNearestOnSegment(start, end, worldPoint);
    const float squaredDistance = (worldPoint - point).SquaredLength();
    if (squaredDistance < minSquaredDistance)
      minSquaredDistance = squaredDistance, nearest = point, nearestSegment = end - start;
  }
  if (worldShape.radius == 0) return nearest;
  Vec2 outwards = (worldPoint - nearest).Normalized();
  const bool isOnSegment = outwards == Vec2();
  if (isOnSegment) {  // both sides are equally near: chooses the right side, or the upper side of a horizontal segment
    const Vec2 normal{nearestSegment.y, -nearestSegment.x};
    outwards = nearestSegment == Vec2() ? Vec2{1, 0} : normal.Normalized();
    if (outwards.x < 0 || (outwards.x == 0 && outwards.y < 0)) outwards = -outwards;
  }
  return nearest + outwards * worldShape.radius;
}

std::vector<Collider*> Collider::GetOverlappingColliders() const {
  std::vector<Collider*> others;
  for (const Overlap& overlap : GetWorld().GetCollisionSystem().state_->activeOverlaps) {
    if (overlap.first == this) others.push_back(overlap.second);
    if (overlap.second == this) others.push_back(overlap.first);
  }
  return others;
}

void Body::OnShown() { CollisionSystem::AddToList(GetWorld().GetCollisionSystem().state_->bodies, *this); }
void Body::OnHidden() { CollisionSystem::RemoveFromList(GetWorld().GetCollisionSystem().state_->bodies, *this); }

COMPONENT(Collider)
COMPONENT(Body)
