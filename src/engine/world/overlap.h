// Collision detection. There is no physics solver: bodies move by their velocity, and colliders report what they
// overlap. A grid finds the pairs that are near enough to be compared (broad phase).
//
// Each overlap is reported once when it begins (`entered`) and once when it ends (`exited`). This happens at fixed
// steps, by comparing with the step before: a shape that is resized or moved while it overlaps does not enter again.
// Hiding a collider or switching it off ends its overlaps, even if it is back before the next step: then an exit comes
// first, and a new enter after it. An enter is dropped if one of the two was hidden earlier in the same step; an exit
// never is. When a collider is destroyed, the others get their exit before it is freed.
//
// Layers have names, and assets/meeting.json says which layers collide with each other. A collider on a layer that
// collides with none is only found by queries. A collider without a layer is only a shape: nothing finds it.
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
  Vec2 offset;  // relative to the object
  float rotation = 0;
  float radius = 0.5f;       // of a circle; of a line: half its thickness
  Vec2 size{1, 1};           // of a box, or of a capsule, whose round ends are at its short sides
  std::vector<Vec2> points;  // of a convex polygon, or of an open line, which may have any form
  FIELDS(kind, offset, rotation, radius, size, points)
};

// A shape at its place in the world: the convex hull of its points or, for a line, the chain of them. `rim` is added
// all around as a radius.
struct WorldShape {
  void Place(const Shape& shape, const Matrix& place);
  bool Touches(const WorldShape& other) const;

  Rect bounds;
  float radius = 0;
  bool isChain = false;
  std::vector<Vec2> points;
};

class Collider : public Component {
 public:
  const Shape& GetShape() const { return shape; }
  void SetShape(const Shape& changed) { EditShape() = changed; }  // its overlaps go on
  Shape& EditShape();                                             // the same without a copy; don't keep the reference
  void SetLayer(std::string_view name);                           // ends its overlaps

  // At its present place, also while it is hidden.
  const Rect& Bounds() const { return GetWorldShape().bounds; }
  Vec2 ClosestPoint(Vec2 worldPoint) const;  // on its outline, also for a point inside
  bool Touches(const Collider& other) const { return GetWorldShape().Touches(other.GetWorldShape()); }
  std::vector<Collider*> Overlapping() const;  // those reported and not ended. Nothing uses it yet

  Signal<Collider&> entered, exited;  // the argument is the other collider

  // settings; after the start, change them only by the functions above
  std::string layer;
  Shape shape;
  FIELDS(layer, shape)

 protected:
  void OnCreated() override;
  void OnShown() override { Update(); }
  void OnHidden() override { Update(); }
  void OnEnabledChanged() override { Update(); }
  void OnDestroyed() override;

 private:
  friend class Overlaps;
  const WorldShape& GetWorldShape() const;
  void Update();
  void SetInPlay(bool inPlay);

  mutable WorldShape placed_;
  mutable uint32_t placedAt_ = 0;  // the object's MoveCount at that time; 0 when the shape has changed
  int layerIndex_ = -1;
  int index_ = -1;       // in the list of shown colliders of its layer
  uint32_t life_ = 0;    // new each time it is shown or switched on, else 0; an overlap ends with it
  uint64_t seenBy_ = 0;  // the last search that found it, so that no search tests it twice
};

// Moves its object at each fixed step. A frozen one stays where it is and can still be touched.
class Body : public Component {
 public:
  Vec2 velocity;  // units per game second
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

  // The bit of a layer; join several with | for queries. An unknown name gives 0 and is reported.
  uint32_t Mask(std::string_view layer);

  // The colliders there at the time of the call, also while the game is paused. `found` is emptied first. The order is
  // arbitrary.
  void InCircle(Vec2 center, float radius, uint32_t layers, std::vector<Collider*>& found);
  void InShape(const Shape& shape, const Matrix& place, uint32_t layers, std::vector<Collider*>& found);

  void Step(float seconds);  // moves bodies, finds overlaps, reports exits and then enters

 private:
  friend class Collider;
  friend class Body;
  struct State;
  template <class T>
  static void SetListed(std::vector<T*>& list, T& item, bool listed);
  std::unique_ptr<State> state_;
};
