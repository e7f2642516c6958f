// Collision detection without a physics solver: bodies move with their velocity, and colliders report which other
// colliders they overlap. A grid finds the pairs that are near enough to be compared (broad phase).
//
// Each overlap emits `entered` once when it begins, and `exited` once when it ends. For this, each fixed step compares
// the present overlaps with those of the previous step. So a shape that is changed or moved while it overlaps doesn't
// enter again. If a collider is hidden or disabled, its overlaps end, even if it is shown again before the next step:
// then `exited` is emitted first, and `entered` after it. `entered` isn't emitted if one of the two colliders was
// hidden earlier in the same step, but `exited` always is. When a collider is destroyed, the others get `exited` before
// it is freed.
//
// Layers have names, and assets/collision-layers.json defines which layers collide with each other. If the layer of a
// collider collides with no other layer, only queries (FindInCircle, FindInShape) find the collider. A collider without
// a layer is only a shape, which nothing finds.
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
  std::vector<Vec2> points;  // the corners of a convex polygon, or the points of an open line, which may have any form
  FIELDS(kind, offset, rotation, radius, size, points)
};

// A shape in world coordinates: the convex hull of its points or, for a line, all segments between them. The shape
// includes everything within `radius` of them.
struct WorldShape {
  void SetShape(const Shape& shape, const Matrix& transform);
  bool Touches(const WorldShape& other) const;

  Rect bounds;
  float radius = 0;
  bool isChain = false;
  std::vector<Vec2> points;
};

class Collider : public Component {
 public:
  const Shape& GetShape() const { return shape; }
  void SetShape(const Shape& newShape) { EditShape() = newShape; }  // doesn't end the overlaps
  Shape& EditShape();  // like SetShape, but without a copy; use the reference immediately and don't keep it
  void SetLayer(std::string_view name);  // ends all overlaps

  // These functions use the present position, even if the collider is hidden.
  const Rect& Bounds() const { return GetWorldShape().bounds; }
  // The nearest point on the outline of the shape, also for a point inside of it.
  Vec2 ClosestPoint(Vec2 worldPoint) const;
  bool Touches(const Collider& other) const { return GetWorldShape().Touches(other.GetWorldShape()); }
  // Returns all colliders with which an overlap has begun and not ended yet.
  std::vector<Collider*> GetOverlapping() const;

  Signal<Collider&> entered, exited;  // the parameter is the other collider

  // Settings. After the creation, change them only with the functions above.
  std::string layer;
  Shape shape;
  FIELDS(layer, shape)

 protected:
  void OnCreated() override;
  void OnShown() override { UpdateDetectable(); }
  void OnHidden() override { UpdateDetectable(); }
  void OnEnabledChanged() override { UpdateDetectable(); }
  void OnDestroyed() override;

 private:
  friend class Overlaps;
  const WorldShape& GetWorldShape() const;
  void UpdateDetectable();
  void SetDetectable(bool isDetectable);

  mutable WorldShape worldShape_;
  // The object's MoveCount for which worldShape_ was computed; 0 if `shape` has changed since.
  mutable uint32_t worldShapeMoveCount_ = 0;
  int layerIndex_ = -1;
  int index_ = -1;  // the index in the list of its layer's detectable colliders, or -1
  // A new number each time the collider is shown or enabled, and 0 while it isn't; overlaps end when it changes.
  uint32_t activationId_ = 0;
  uint64_t lastSearch_ =
      0;  // the number of the last search that tested this collider, so that no search tests it twice
};

// Moves its object with a velocity in each fixed step. While it is frozen, the object stays where it is, but its
// collider still works.
class Body : public Component {
 public:
  Vec2 velocity;  // in world units per game second
  bool isFrozen = false;
  FIELDS(velocity, isFrozen)

 protected:
  void OnShown() override;
  void OnHidden() override;

 private:
  friend class Overlaps;
  int index_ = -1;
};

class Overlaps {
 public:
  Overlaps();
  ~Overlaps();

  // Returns the bit of a layer. For queries, several layers can be combined with |. Logs an error and returns 0 if the
  // layer doesn't exist.
  uint32_t GetLayerMask(std::string_view layer);

  // Finds all colliders that overlap a circle or a shape now, also while the game is paused. Replaces the content of
  // `found`, in no specific order.
  void FindInCircle(Vec2 center, float radius, uint32_t layers, std::vector<Collider*>& found);
  void FindInShape(const Shape& shape, const Matrix& transform, uint32_t layers, std::vector<Collider*>& found);

  void Step(float seconds);  // moves all bodies, finds all overlaps, emits `exited` and then `entered`

 private:
  friend class Collider;
  friend class Body;
  struct State;
  template <class T>
  static void SetListed(std::vector<T*>& list, T& item, bool listed);
  std::unique_ptr<State> state_;
};
