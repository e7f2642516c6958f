// Collision detection without a physics solver. A Body moves its object with a velocity. A Collider reports which other
// colliders it overlaps.
//
// When two colliders begin to overlap, both emit `entered` in the next fixed step. When they don't overlap any more,
// both emit `exited` in the next fixed step. When a collider is hidden or disabled, all its overlaps end. This is also
// true if the collider is shown again before the next fixed step: then both colliders emit `exited` first, and
// `entered` after it. When a collider is destroyed, only the others emit `exited`. Their listeners can still use the
// destroyed collider.
//
// Each collider has a layer. The file assets/collision-layers.json defines which layers collide with each other. The
// functions FindInCircle and FindInShape can search in all layers. They don't find colliders without a layer.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/world/object.h"

#define SHAPE_KINDS(X) X(Circle, 0) X(Capsule, 1) X(Box, 2) X(Polygon, 3) X(Line, 4)
ENUM(ShapeKind, uint8_t, SHAPE_KINDS)

struct Shape {
  ShapeKind kind = ShapeKind::Circle;
  Vec2 offset;  // relative to the object's position
  float rotation = 0;
  float radius = 0.5f;       // the radius of a circle, or half the thickness of a line
  Vec2 size{1, 1};           // the size of a box or a capsule; a capsule has its round ends at its short sides
  std::vector<Vec2> points;  // the corners of a convex polygon, or the points of a line
  FIELDS(kind, offset, rotation, radius, size, points)
};

// A shape in world coordinates: a point, a segment, a convex polygon, or the segments of a line. The shape is enlarged
// by `radius` on all sides.
struct WorldShape {
  void SetShape(const Shape& shape, const Matrix& transform);
  bool Touches(const WorldShape& other) const;

  Rect bounds;
  float radius = 0;
  bool isChain = false;  // whether the shape is a line
  std::vector<Vec2> points;
};

class Collider : public Component {
 public:
  const Shape& GetShape() const { return shape; }
  void SetShape(const Shape& newShape) { EditShape() = newShape; }  // doesn't end the overlaps
  Shape& EditShape();  // returns the shape so that you can change it now; call EditShape again for later changes
  void SetLayer(std::string_view name);  // ends all overlaps

  // Bounds, ClosestPoint and Touches use the collider's current position. They also work if the collider is hidden.
  const Rect& Bounds() const { return GetWorldShape().bounds; }
  // Returns the point on the collider's outline that is nearest to `worldPoint`.
  Vec2 ClosestPoint(Vec2 worldPoint) const;
  bool Touches(const Collider& other) const { return GetWorldShape().Touches(other.GetWorldShape()); }
  // Returns all colliders that this collider overlapped in the last fixed step.
  std::vector<Collider*> GetOverlappingColliders() const;

  Signal<Collider&> entered, exited;  // the parameter is the other collider

  // Settings. After OnCreated, change them only with SetLayer, SetShape and EditShape.
  std::string layer;
  Shape shape;
  FIELDS(layer, shape)

 protected:
  void OnCreated() override;
  void OnShown() override { UpdateLayerMembership(); }
  void OnHidden() override { UpdateLayerMembership(); }
  void OnEnabledChanged() override { UpdateLayerMembership(); }
  void OnDestroyed() override;

 private:
  friend class CollisionSystem;
  const WorldShape& GetWorldShape() const;
  void UpdateLayerMembership();
  void SetLayerMembership(bool isMember);

  mutable WorldShape worldShape_;
  // The WorldTransformVersion() for which worldShape_ was computed. 0 if worldShape_ must be computed again.
  mutable uint32_t worldShapeVersion_ = 0;
  int layerIndex_ = -1;
  int listIndex_ = -1;  // the index in the layer's list of members, or -1
  // The collider is a member of its layer while it is shown and enabled. Each time it becomes a member, it gets a new
  // id. The id is 0 while the collider isn't a member.
  uint32_t layerMembershipId_ = 0;
  uint64_t lastSearchId_ = 0;  // the number of the last search that has tested this collider
};

// Moves its object with `velocity` in each fixed step. While `isFrozen` is true, the object doesn't move.
class Body : public Component {
 public:
  Vec2 velocity;  // in world units per game second
  bool isFrozen = false;
  FIELDS(velocity, isFrozen)

 protected:
  void OnShown() override;
  void OnHidden() override;

 private:
  friend class CollisionSystem;
  int listIndex_ = -1;  // the index in the list of all shown bodies, or -1
};

class CollisionSystem {
 public:
  CollisionSystem();
  ~CollisionSystem();

  // Returns the bit of a layer for FindInCircle and FindInShape. Use | to combine several layers. If the layer doesn't
  // exist, logs an error and returns 0.
  uint32_t GetLayerMask(std::string_view layer);

  // Sets `found` to all colliders that touch the circle or the shape now and are on a layer in `layerMask`. `found`
  // isn't sorted.
  void FindInCircle(Vec2 center, float radius, uint32_t layerMask, std::vector<Collider*>& found);
  void FindInShape(const Shape& shape, const Matrix& transform, uint32_t layerMask, std::vector<Collider*>& found);

  void MoveBodiesAndFindOverlaps(float seconds);  // then emits `exited` and `entered`

 private:
  friend class Collider;
  friend class Body;
  struct State;
  template <class T>
  static void AddToList(std::vector<T*>& list, T& item);
  template <class T>
  static void RemoveFromList(std::vector<T*>& list, T& item);
  std::unique_ptr<State> state_;
};
