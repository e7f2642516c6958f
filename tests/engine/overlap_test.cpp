/*
 * Tests the geometry of the shapes, the events of overlapping colliders and the search for
 * colliders. The fixture builds a small world in which Add creates an object with a collider, and
 * Step moves the bodies by a tenth of a second before it looks for overlaps. Listeners write each
 * event into a common list, which Step returns and empties. The geometry tests call the colliders
 * directly, while the event tests compare the list after each step, usually including its order.
 */
#include "engine/world/overlap.h"

#include <gmock/gmock.h>

#include <functional>

#include "engine/world/world.h"
#include "logged_errors.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {
Shape Circle(float radius) { return {.radius = radius}; }
// The size includes the round ends. A capsule of {4, 1} reaches 2 to each side, so a circle with
// radius 1 touches it up to a distance of 3.
Shape Capsule(Vec2 size) { return {.kind = ShapeKind::Capsule, .size = size}; }
Shape Box(Vec2 size) { return {.kind = ShapeKind::Box, .size = size}; }
Shape Polygon(std::vector<Vec2> points) { return {.kind = ShapeKind::Polygon, .points = std::move(points)}; }
Shape Line(float radius, std::vector<Vec2> points) {
  return {.kind = ShapeKind::Line, .radius = radius, .points = std::move(points)};
}

// The world is declared first and is therefore destroyed after the events and subscriptions.
struct OverlapTest : testing::Test {
  World world;
  std::vector<std::string> events;
  std::vector<Subscription> subscriptions;

  Collider& Add(std::string name, std::string layer, Vec2 position, Shape shape = Circle(0.5f)) {
    Object& object = world.Root().AddChild(std::move(name));
    object.SetPosition(position);
    return object.Add<Collider>([&](Collider& c) { c.layer = layer, c.shape = shape; });
  }
  void RecordEvents(Collider& collider) {
    // Events look like "shot+monster" for an entry and "shot-monster" for an exit, with the
    // listening collider on the left. The listeners refer to the name in the owner instead of
    // copying it, so the owner must exist as long as events can come.
    const std::string& name = collider.Owner().Name();
    subscriptions.push_back(
        collider.entered.Listen([&](Collider& c) { events.push_back(name + "+" + c.Owner().Name()); }));
    subscriptions.push_back(
        collider.exited.Listen([&](Collider& c) { events.push_back(name + "-" + c.Owner().Name()); }));
  }
  std::vector<std::string> Step() {
    world.GetCollisionSystem().MoveBodiesAndFindOverlaps(0.1f);
    // Also returns what was recorded since the last step, for example during PlayFrame.
    return std::exchange(events, {});
  }
};
}  // namespace

// Each row has two shapes, the rotation and scale of the right one, and the distance up to which they touch.
TEST_F(OverlapTest, ShapesTouchUpToTheSumOfTheirRadii) {
  // Half the diagonal of a square with side 1, about 0.707. The box of {2, 2} on its corner
  // reaches twice as far, 1.414, and the other box reaches 1, so they touch up to 2.414.
  const float halfDiagonal = std::sqrt(0.5f);
  struct Row {
    const char* what;
    Shape left, right;
    float rotation, scale, maxDistance;
  };
  // The limit is the sum of what both shapes extend along the x axis. The scaled circle gives 1 +
  // 0.5 * 3 = 2.5, and the two capsules give 0.5 + 4 / 2 * 0.5 = 1.5. The mirrored triangle has
  // its tip at 2, which the scale of -1 moves to -2, so the limit is 1 + 2 = 3.
  const std::vector<Row> rows = {
      {"circles", Circle(1), Circle(0.5f), 0, 1, 1.5f},
      {"a scaled circle", Circle(1), Circle(0.5f), 0, 3, 2.5f},
      {"a standing capsule", Circle(1), Capsule({1, 4}), 0, 1, 1.5f},
      {"a lying capsule", Circle(1), Capsule({4, 1}), 0, 1, 3},
      {"a rotated capsule", Circle(1), Capsule({1, 4}), 90, 1, 3},
      {"two capsules", Capsule({1, 4}), Capsule({4, 2}), 180, 0.5f, 1.5f},
      {"a cross", Capsule({0.2f, 8}), Capsule({8, 0.2f}), 0, 1, 4.1f},
      {"a box", Circle(1), Box({2, 6}), 0, 1, 2},
      {"a box on its corner", Box({2, 2}), Box({2, 2}), 45, 1, 1 + 2 * halfDiagonal},
      {"a triangle's tip", Circle(1), Polygon({{-2, 0}, {1, -1}, {1, 1}}), 0, 1, 3},
      {"a mirrored triangle", Circle(1), Polygon({{2, 0}, {-1, -1}, {-1, 1}}), 0, -1, 3},
      {"a bent line", Circle(1), Line(0.25f, {{5, 5}, {-2, 0}, {5, -5}}), 0, 1, 3.25f},
      {"two lines", Line(0.5f, {{0, -9}, {0, 9}}), Line(0.25f, {{-2, -1}, {0, 1}, {0, 9}}), 0, 1, 2.75f},
      {"a shape inside a field", Box({40, 40}), Capsule({1, 2}), 0, 1, 20.5f},
      {"a box inside a field", Box({40, 40}), Box({2, 2}), 0, 1, 21},
      {"a corner that is listed twice", Circle(1), Polygon({{-9, -9}, {9, -9}, {9, -9}, {9, 9}, {-9, 9}}), 0, 1, 10},
  };
  Collider& left = Add("left", "Enemy", {3, 4});
  Collider& right = Add("right", "Skill", {});
  for (const Row& row : rows) {
    left.SetShape(row.left);
    right.SetShape(row.right);
    right.Owner().SetRotation(row.rotation);
    right.Owner().SetScale(row.scale);
    // Just inside the limit, just outside it, and with both origins at the same point. There a
    // small shape can lie wholly inside a large one, so their outlines don't cross, but they still
    // touch.
    for (const float distance : {row.maxDistance - 0.01f, row.maxDistance + 0.01f, 0.f}) {
      right.Owner().SetPosition(left.Owner().Position() + Vec2{distance, 0});
      EXPECT_EQ(left.Touches(right), distance < row.maxDistance) << row.what << " at " << distance;
      // The result must not depend on which of the two shapes asks.
      EXPECT_EQ(right.Touches(left), distance < row.maxDistance) << row.what << " at " << distance;
    }
  }
}

TEST_F(OverlapTest, TheClosestPointIsOnTheOutline) {
  struct Row {
    Shape shape;
    Vec2 from, closest;
  };
  // Points inside a shape are moved outwards to the nearest edge, so {0.9, 0} in the box gives {1,
  // 0}. At a center several points are equally near, and the rows fix which one is returned: {2,
  // 0} for the circle.
  const std::vector<Row> rows = {
      {Circle(2), {5, 0}, {2, 0}},          {Circle(2), {0, 0.1f}, {0, 2}},
      {Circle(2), {0, 0}, {2, 0}},          {Capsule({1, 3}), {5, 0}, {0.5f, 0}},
      {Capsule({1, 3}), {0, 5}, {0, 1.5f}}, {Capsule({1, 3}), {0, 0}, {0.5f, 0}},
      {Capsule({3, 1}), {0, 0}, {0, 0.5f}}, {Box({2, 2}), {0.5f, 5}, {0.5f, 1}},
      {Box({2, 2}), {0.9f, 0}, {1, 0}},     {Line(0.5f, {{0, 0}, {4, 0}, {4, 4}}), {2, 1}, {2, 0.5f}},
  };
  Collider& collider = Add("collider", "Enemy", {10, 20});
  collider.Owner().SetActive(false);  // ClosestPoint also works for hidden colliders
  collider.Owner().SetScale(2);
  for (const Row& row : rows) {
    collider.SetShape(row.shape);
    // Converts between the units of the rows and the world. {5, 0} becomes {20, 20}, the closest
    // point of the circle is {14, 20}, and this gives ({14, 20} - {10, 20}) / 2 = {2, 0}.
    const Vec2 closest = (collider.ClosestPoint(Vec2{10, 20} + row.from * 2) - Vec2{10, 20}) / 2;
    EXPECT_NEAR(closest.x, row.closest.x, 1e-5f) << row.from.x << " " << row.from.y;
    EXPECT_NEAR(closest.y, row.closest.y, 1e-5f) << row.from.x << " " << row.from.y;
  }
}

TEST_F(OverlapTest, BothCollidersReportEachOverlapOnce) {
  Collider& shot = Add("shot", "Skill", {-2.5f, 0});
  Collider& monster = Add("monster", "Enemy", {});
  Add("other shot", "Skill", {-1, 0});  // skills don't collide with each other
  RecordEvents(shot), RecordEvents(monster);
  Body& body = shot.Owner().Add<Body>();
  body.velocity = {10, 0};
  // The shot moves by 1 in each step and is now at -1.5, too far away for two radii of 0.5. The
  // other shot is exactly 1 away from the monster, and this already counts as an overlap.
  EXPECT_THAT(Step(), ElementsAre("monster+other shot"));
  // At -0.5 the shot overlaps the monster, and each of them reports the other.
  EXPECT_THAT(Step(), ElementsAre("shot+monster", "monster+shot"));
  EXPECT_THAT(shot.GetOverlappingColliders(), ElementsAre(&monster));
  body.isFrozen = true;
  // The distance stays 0.5. Even the smallest radius is enough, because 0.2 + 0.5 = 0.7.
  for (const float radius : {0.2f, 5.f, 0.5f}) {  // a change of size doesn't begin a new overlap
    shot.EditShape().radius = radius;
    EXPECT_THAT(Step(), IsEmpty());
  }
  body.isFrozen = false;
  // The shot reaches 0.5 and still overlaps. Only the next step takes it to 1.5 and ends the
  // overlap.
  Step();
  EXPECT_THAT(Step(), ElementsAre("shot-monster", "monster-shot"));
  EXPECT_THAT(shot.GetOverlappingColliders(), IsEmpty());
}

TEST_F(OverlapTest, BodiesMoveInWorldUnitsWhateverTheirParentsScale) {
  Object& parent = world.Root().AddChild("parent");
  parent.SetRotation(90);
  parent.SetScale({2, -4});
  Object& child = parent.AddChild("child");
  // The movement of {0.3, 0.1} is meant in the world. Added to the local position, it would be
  // stretched to {0.6, -0.4} and turned by the parent.
  child.Add<Body>().velocity = {3, 1};
  world.Root().AddChild("other").Add<Body>().velocity = {1, 0};
  Step();
  EXPECT_LT((child.WorldPosition() - Vec2{0.3f, 0.1f}).Length(), 1e-5f);
  EXPECT_LT((world.Root().Find("other")->Position() - Vec2{0.1f, 0}).Length(), 1e-5f);
}

TEST_F(OverlapTest, AnOverlapEndsWhenOneColliderIsHiddenOrChangesItsLayer) {
  Collider& wall = Add("wall", "Wall", {}, Box({9, 1}));
  Collider& monster = Add("monster", "Enemy", {});
  RecordEvents(wall);
  EXPECT_THAT(Step(), ElementsAre("wall+monster"));
  struct Row {
    const char* what;
    std::function<void()> change;
    std::vector<std::string> expectedEvents;
  };
  // The rows build on each other: each change starts from the state that the last one left.
  // "destroyed" must stay the last row, because the monster can't be used after it. The first row
  // shows that a collider which was hidden between two steps begins a new overlap, although it is
  // visible again at the next step.
  const std::vector<Row> rows = {
      {"hidden and shown",
       [&] { monster.Owner().SetActive(false), monster.Owner().SetActive(true); },
       {"wall-monster", "wall+monster"}},
      {"disabled", [&] { monster.SetEnabled(false); }, {"wall-monster"}},
      {"enabled", [&] { monster.SetEnabled(true); }, {"wall+monster"}},
      {"a layer that doesn't collide", [&] { monster.SetLayer("Slot"); }, {"wall-monster"}},
      {"back on its layer", [&] { monster.SetLayer("Enemy"); }, {"wall+monster"}},
      {"destroyed", [&] { monster.Owner().Destroy(); }, {"wall-monster"}},
  };
  for (const Row& row : rows) {
    row.change();
    EXPECT_EQ(Step(), row.expectedEvents) << row.what;
    EXPECT_THAT(Step(), IsEmpty()) << row.what;
  }
  // While the game is paused, there are no fixed steps. But `exited` is emitted before the object is freed.
  Collider& second = Add("second", "Enemy", {});
  EXPECT_THAT(Step(), ElementsAre("wall+second"));
  // Stops the time of the world, so PlayFrame makes no fixed steps.
  world.time.scale = 0;
  second.Owner().Destroy();
  world.PlayFrame(0.1);
  EXPECT_THAT(Step(), ElementsAre("wall-second"));
}

TEST_F(OverlapTest, AColliderThatHidesAtItsFirstHitReportsOnlyThisHit) {
  Add("a", "Enemy", {0, 0.1f});
  Collider& shot = Add("shot", "Skill", {});
  Add("b", "Enemy", {0, -0.1f});
  RecordEvents(shot);
  subscriptions.push_back(shot.entered.Listen([&](Collider&) { shot.Owner().SetActive(false); }));
  // The shot overlaps both enemies, but the listener hides it during the first event. The overlap
  // with "b" must then not be reported, although it belongs to the same step.
  EXPECT_THAT(Step(), ElementsAre("shot+a"));
  shot.Owner().SetActive(true);
  EXPECT_THAT(Step(), ElementsAre("shot-a", "shot+a"));  // first the end of the old overlap, then a new one
}

TEST_F(OverlapTest, ListenersMayCreateAndDestroyColliders) {
  Collider& field = Add("field", "Detection", {}, Box({30, 30}));
  RecordEvents(field);
  int createdCount = 0;
  subscriptions.push_back(field.entered.Listen([&](Collider& other) {
    // Ends the chain of new objects, so the last ten children stay.
    if (createdCount == 100) return;
    // Each collider that enters is replaced by a child at the same place, so the number of living
    // colliders stays at ten while the step is still reporting overlaps.
    Add("child " + std::to_string(createdCount++), "Enemy", other.Owner().Position());
    other.Owner().Destroy();
    // Changes the listening collider itself during its event. Its size only grows, so no child is
    // left outside.
    field.EditShape().size *= 1.01f;
  }));
  for (int i = 0; i < 10; ++i) Add("first", "Enemy", {float(i), 0});
  // If each step replaces ten colliders, 100 children need ten steps, and one more step lets the
  // last ten enter. PlayFrame(0) plays a frame between them without letting time pass.
  for (int i = 0; i < 12; ++i) Step(), world.PlayFrame(0);
  EXPECT_EQ(createdCount, 100);
  EXPECT_EQ(field.GetOverlappingColliders().size(), 10);
}

TEST_F(OverlapTest, QueriesUseThePresentPositions) {
  CollisionSystem& collisionSystem = world.GetCollisionSystem();
  const uint32_t enemies = collisionSystem.GetLayerMask("Enemy"), slots = collisionSystem.GetLayerMask("Slot");
  Collider& monster = Add("monster", "Enemy", {});
  Collider& slot = Add("slot", "Slot", {3, 0}, Box({2, 1}));
  std::vector<Collider*> found;
  // A circle with radius 0 looks for colliders at one point. The slot covers x from 2 to 4 and
  // contains 2.2, while the monster ends at 0.5. No step is made in this test, so the search can't
  // rely on one.
  collisionSystem.FindInCircle({2.2f, 0}, 0, enemies | slots, found);
  EXPECT_THAT(found, ElementsAre(&slot));
  monster.Owner().SetPosition({2, 0});
  collisionSystem.FindInCircle({2.2f, 0}, 0, enemies | slots, found);
  EXPECT_THAT(found, UnorderedElementsAre(&slot, &monster));
  // The monster begins at 1.5 and the slot at 2, so a radius of 1.4 reaches neither and 1.6 only
  // the monster. The empty result also shows that each search replaces the old content of the
  // list.
  collisionSystem.FindInCircle({0, 0}, 1.4f, enemies | slots, found);
  EXPECT_THAT(found, IsEmpty());
  collisionSystem.FindInCircle({0, 0}, 1.6f, enemies | slots, found);
  EXPECT_THAT(found, ElementsAre(&monster));
  // The capsule reaches from -5 to 3 and touches both colliders, but the mask admits only the
  // slot.
  collisionSystem.FindInShape(Capsule({8, 0.2f}), Matrix::Compose({-1, 0}, 0, {1, 1}), slots, found);
  EXPECT_THAT(found, ElementsAre(&slot));
  slot.Owner().SetActive(false);
  collisionSystem.FindInShape(Capsule({8, 0.2f}), Matrix::Compose({-1, 0}, 0, {1, 1}), slots, found);
  EXPECT_THAT(found, IsEmpty());
}

// With many colliders of different sizes, the grid finds the same overlaps as a comparison of all pairs.
TEST_F(OverlapTest, TheGridFindsAllOverlaps) {
  std::vector<Collider*> skills, enemies;
  // The fixed seed gives the same positions in each run, so a failure can be repeated.
  Random random(7);
  const auto getRandomPosition = [&] { return Vec2{random.Float(-9, 9), random.Float(-9, 9)}; };
  for (int i = 0; i < 80; ++i) {
    enemies.push_back(
        &Add("enemy", "Enemy", getRandomPosition(), Capsule({random.Float(0.1f, 1), random.Float(0.1f, 9)})));
    // Every tenth skill has a radius of 4, so small and very large shapes meet.
    skills.push_back(&Add("skill", "Skill", getRandomPosition(), Circle(i % 10 ? random.Float(0.1f, 1) : 4)));
  }
  for (int step = 0; step < 5; ++step) {
    Step();
    for (Collider* skill : skills) {
      std::vector<Collider*> expected;
      for (Collider* enemy : enemies)
        if (enemy->Touches(*skill)) expected.push_back(enemy);
      EXPECT_THAT(skill->GetOverlappingColliders(), testing::UnorderedElementsAreArray(expected));
      // Moved only after its own comparison. The enemies stay where they are, so the skills that
      // follow are still compared with the positions of this step.
      skill->Owner().SetPosition(getRandomPosition());
    }
  }
}

TEST_F(OverlapTest, WrongSettingsAreReported) {
  LoggedErrors reports;
  // The corner {1, 1} points inwards. Calling Bounds is enough to have the shape checked, without
  // a step.
  Add("arrow", "Skill", {}, Polygon({{0, 0}, {2, 1}, {0, 2}, {1, 1}})).Bounds();
  std::vector<Vec2> ellipse;
  // A hundred corners, 3.6 degrees apart on a tiny ellipse, give very short edges. Rounding errors
  // must not make this shape count as not convex.
  for (int i = 0; i < 100; ++i) ellipse.push_back(DirectionOf(3.6f * float(i)).Times({0.15f, 0.1f}));
  Add("ellipse", "Skill", {}, Polygon(ellipse)).Bounds();
  Add("ghost", "Nowhere", {});
  Add("only a shape", "", {});
  // An unknown layer gives an empty mask, which matches no collider, and a report.
  EXPECT_EQ(world.GetCollisionSystem().GetLayerMask("Nobody"), 0);
  EXPECT_THAT(reports, ElementsAre(HasSubstr("\"arrow\" is not convex"), HasSubstr("Nowhere"), HasSubstr("Nobody")));
}
