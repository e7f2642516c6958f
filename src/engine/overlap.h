// Who touches whom. There is no solver: bodies move by their velocity, and colliders tell what they overlap.
//
// An overlap is told once when it begins and once when it ends, at fixed steps, found by comparing with the step before:
// a shape that is resized or moved while it overlaps enters only once. Hiding a collider, or switching it off, ends its
// overlaps even if it comes back before the next step: first the exit, then a new enter. An enter whose side was hidden
// earlier in the same step is dropped; exits are not.
//
// Layers have names. Which of them meet stands in assets/layers.json; a collider on a layer that meets none is only found
// by queries.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/object.h"

#define SHAPE_KINDS(X) X(Circle, 0) X(Capsule, 1) X(Box, 2) X(Polygon, 3) X(Line, 4)
ENUM(ShapeKind, uint8_t, SHAPE_KINDS)

struct Shape {
  ShapeKind kind = ShapeKind::Circle;
  Vec2 offset;              // from the object's place
  float rotation = 0;
  float radius = 0.5f;      // of a circle; of a line: half its thickness
  Vec2 size{1, 1};          // of a box; of a capsule with its round ends along the longer side
  std::vector<Vec2> points; // of a convex polygon, or of an open line of any form
  FIELDS(kind, offset, rotation, radius, size, points)
};

class Collider : public Component {
 public:
  const Shape& GetShape() const { return shape; }
  void SetShape(const Shape& changed);     // keeps what it overlaps
  Shape& EditShape();                      // the same without a copy: change it now, don't keep the reference
  void SetLayer(std::string_view name);

  Rect Bounds() const;                     // in the world, now
  Vec2 ClosestPoint(Vec2 worldPoint) const;  // on or in the shape, also when it is hidden
  bool Touches(const Collider& other) const;
  std::vector<Collider*> Overlapping() const;  // as last told

  Signal<Collider&> entered, exited;       // with the other side

  // settings
  std::string layer;
  Shape shape;
  FIELDS(layer, shape)

 protected:
  void Created() override;
  void Shown() override;
  void Hidden() override;

 private:
  friend class Overlaps;
  int layerIndex_ = 0;
  int place_ = -1;           // among the world's colliders
  uint32_t shownCount_ = 0;  // changes with every hiding, which ends overlaps
};

// Moves its object at each fixed step. Frozen, it stays where it is and can still be touched.
class Body : public Component {
 public:
  Vec2 velocity;  // units a game second
  bool isFrozen = false;
  FIELDS(velocity, isFrozen)

 protected:
  void Shown() override;
  void Hidden() override;

 private:
  friend class Overlaps;
  int place_ = -1;
};

class Overlaps {
 public:
  explicit Overlaps(World& world);
  ~Overlaps();

  // Layers by name, in one mask for queries. "" and unknown names give 0 and a report.
  uint32_t Mask(std::string_view layer);

  // What is there at the time of the call, also in a pause; `found` is emptied first. In no particular order.
  void AtPoint(Vec2 point, uint32_t layers, std::vector<Collider*>& found);
  void InCircle(Vec2 center, float radius, uint32_t layers, std::vector<Collider*>& found);
  void InShape(const Shape& shape, const Matrix& place, uint32_t layers, std::vector<Collider*>& found);

  void Step(float seconds);  // moves bodies, compares, tells exits and then enters

 private:
  friend class Collider;
  friend class Body;
  struct State;
  std::unique_ptr<State> state_;
};
