#include "engine/world/path.h"

#include <gmock/gmock.h>

#include "engine/world/template.h"
#include "engine/world/world.h"

using testing::IsEmpty;

namespace {
struct PathTest : testing::Test {
  // A room of 10 x 6 units. A wall divides it, but leaves a gap at the top.
  World world;
  Object& room = Template::Parse(R"({"PathGrid": {"area": [0, 0, 10, 6]}, "children": [
      {"name": "Wall", "position": [5, 2.5], "PathObstacle": {"size": [1, 5]}},
      {"name": "Guest", "position": [1, 1], "PathAgent": {"speed": 2}}]})",
                                 "room")
                     ->CreateObject(world.Root());
  PathGrid& grid = *room.Get<PathGrid>();
  PathAgent& guest = *room.Find<PathAgent>("Guest");

  bool IsInWall(Vec2 p) { return p.x > 4.6f && p.x < 5.4f && p.y < 4.9f; }
  void ExpectPathAvoidsWall(Vec2 from, const std::vector<Vec2>& path) {
    for (const Vec2 corner : path) {
      for (int i = 0; i <= 50; ++i) EXPECT_FALSE(IsInWall(Lerp(from, corner, i / 50.f)));
      from = corner;
    }
  }
};
}  // namespace

TEST_F(PathTest, APathLeadsAroundObstacles) {
  const std::vector<Vec2> path = grid.FindPath({1, 1}, {9, 1});
  EXPECT_EQ(path.back(), (Vec2{9, 1}));
  EXPECT_GE(path.size(), 2u);
  ExpectPathAvoidsWall({1, 1}, path);
  EXPECT_EQ(grid.FindPath({1, 1}, {4, 4}), std::vector({Vec2{4, 4}}));  // no obstacle: a straight line

  room.Find("Wall")->SetActive(false);
  EXPECT_EQ(grid.FindPath({1, 1}, {9, 1}).size(), 1u);
  EXPECT_EQ(grid.FreePositions().size(), 20u * 12);
}

TEST_F(PathTest, APathToABlockedPositionEndsInTheNearestFreeCell) {
  EXPECT_FALSE(IsInWall(grid.FindPath({1, 1}, {5, 1}).back()));    // a target inside the wall
  EXPECT_LE(grid.FindPath({1, 1}, {99, 1}).back().x, 10);          // a target outside of the grid
  ExpectPathAvoidsWall({4.4f, 1}, grid.FindPath({5, 1}, {1, 1}));  // a start inside the wall

  Object& gapObstacle = room.AddChild("GapObstacle");
  gapObstacle.SetPosition({5, 5.5f});
  gapObstacle.Add<PathObstacle>();
  const std::vector<Vec2> blockedPath = grid.FindPath({1, 1}, {9, 1});
  EXPECT_LT(blockedPath.back().x, 4.6f);
  gapObstacle.Get<PathObstacle>()->size = {100, 100};
  grid.MarkDirty();
  EXPECT_THAT(grid.FindPath({1, 1}, {9, 1}), IsEmpty());
}

TEST_F(PathTest, AnAgentWalksAtItsSpeedUntilItHasArrived) {
  EXPECT_TRUE(guest.HasArrived());
  guest.GoTo({3, 1});
  world.PlayFor(0.5);
  EXPECT_NEAR(guest.Owner().WorldPosition().x, 2, 0.05);
  guest.canMove = false;
  world.PlayFor(1);
  EXPECT_FALSE(guest.HasArrived());
  guest.canMove = true;
  world.PlayFor(1);
  EXPECT_TRUE(guest.HasArrived());
  EXPECT_EQ(guest.Owner().WorldPosition(), (Vec2{3, 1}));

  guest.GoTo({9, 1});
  guest.Teleport({1, 1});
  EXPECT_TRUE(guest.HasArrived());
}

TEST_F(PathTest, AnAgentThatSkipsAPartOfItsPathContinuesFromThere) {
  for (const float ratio : {0.f, 0.3f, 0.6f, 0.95f}) {
    guest.Teleport({1, 1});
    guest.GoTo({9, 1});
    guest.SkipPartOfPath(ratio);
    const auto getRemainingDistance = [&] {
      float distance = 0;
      Vec2 from = guest.Owner().WorldPosition();
      for (const Vec2 corner : grid.FindPath(from, {9, 1})) distance += (corner - from).Length(), from = corner;
      return distance;
    };
    const float initialDistance = getRemainingDistance();
    while (!guest.HasArrived()) {
      world.PlayFrame(0.05);
      EXPECT_FALSE(IsInWall(guest.Owner().WorldPosition()));
      // The length of a path isn't exact, because it depends on the cells.
      EXPECT_LT(getRemainingDistance(), initialDistance + 0.2f) << ratio;
    }
  }
}
