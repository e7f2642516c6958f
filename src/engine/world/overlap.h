// Who touches whom (collision detection). There is no physics solver: bodies move by their velocity, and colliders tell
// what they overlap. A grid finds who is near enough to be compared (broad phase).
//
// An overlap is told once when it begins and once when it ends, at fixed steps, found by comparing with the step
// before: a shape that is resized or moved while it overlaps enters only once. Hiding a collider, or switching it off,
// ends its overlaps even if it comes back before the next step: first the exit, then a new enter. An enter whose side
// was hidden earlier in the same step is dropped; exits are not. Whoever overlaps a collider that is destroyed hears of
// the end before it is freed.
//
// Layers have names, and assets/meeting.json says which of them meet. A collider on a layer that meets none is only
// found by queries; one without a layer is a mere shape, which nobody finds.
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
  Vec2 offset;  // from the object's place
  float rotation = 0;
  float radius = 0.5f;       // of a circle; of a line: half its thickness
  Vec2 size{1, 1};           // of a box; of a capsule with its round ends along the longer side
  std::vector<Vec2> points;  // of a convex polygon, or of an open line of any form
  FIELDS(kind, offset, rotation, radius, size, points)
};

// A shape as it stands in the world: the hull of its points or, for a line, the chain of them, with a rim around.
struct PlacedShape {
  void Place(const Shape& shape, const Matrix& place);
  bool Touches(const PlacedShape& other) const;

  Rect bounds;
  float rim = 0;
  bool isChain = false;
  std::vector<Vec2> points;
};

class Collider : public Component {
 public:
  const Shape& GetShape() const { return shape; }
  void SetShape(const Shape& changed) { EditShape() = changed; }  // keeps what it overlaps
  Shape& EditShape();                    // the same without a copy: change it now, don't keep the reference
  void SetLayer(std::string_view name);  // ends what it overlaps

  // Where it is now, also while it is hidden.
  const Rect& Bounds() const { return Placed().bounds; }
  Vec2 ClosestPoint(Vec2 worldPoint) const;  // of its outline, also to a point inside
  bool Touches(const Collider& other) const { return Placed().Touches(other.Placed()); }
  std::vector<Collider*> Overlapping() const;  // as last told

  Signal<Collider&> entered, exited;  // with the other side

  // settings; later changes go through the functions above
  std::string layer;
  Shape shape;
  FIELDS(layer, shape)

 protected:
  void Created() override;
  void Shown() override { Update(); }
  void Hidden() override { Update(); }
  void Switched() override { Update(); }
  void Destroyed() override;

 private:
  friend class Overlaps;
  const PlacedShape& Placed() const;
  void Update();
  void SetInPlay(bool inPlay);

  mutable PlacedShape placed_;
  mutable uint32_t placedAt_ = 0;  // the object's MoveCount then; 0 when the shape has changed
  int layerIndex_ = -1;
  int index_ = -1;       // among the shown ones of its layer
  uint32_t life_ = 0;    // a new number whenever it comes into play, 0 out of play: overlaps end with it
  uint64_t seenBy_ = 0;  // by whose search for neighbours it was last met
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
  int index_ = -1;
};

class Overlaps {
 public:
  Overlaps();
  ~Overlaps();

  // A layer by its name; join several with | for queries. An unknown name gives 0 and a report.
  uint32_t Mask(std::string_view layer);

  // What is there at the time of the call, also in a pause; `found` is emptied first. In no particular order.
  void InCircle(Vec2 center, float radius, uint32_t layers, std::vector<Collider*>& found);
  void InShape(const Shape& shape, const Matrix& place, uint32_t layers, std::vector<Collider*>& found);

  void Step(float seconds);  // moves bodies, compares, tells exits and then enters

 private:
  friend class Collider;
  friend class Body;
  struct State;
  template <class T>
  static void SetListed(std::vector<T*>& list, T& item, bool listed);
  std::unique_ptr<State> state_;
};
