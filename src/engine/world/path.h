// Ways for those who walk around things (pathfinding with A*).
//
//   {"name": "Room", "PathGrid": {"area": [-5, -9, 5, 4]}, "children": [
//     {"name": "Table", "PathObstacle": {"size": [2, 1]}},
//     {"name": "Guest", "PathAgent": {"speed": 2}}]}
//
// Obstacles and agents heed the nearest grid above them. An obstacle that appears or goes changes the ways that are
// searched from then on. All places are in the world.
#pragma once

#include <vector>

#include "engine/world/object.h"

// Ground in square cells, each free or blocked.
class PathGrid : public Component {
 public:
  Rect area;
  float cell = 0.5f;  // the side of one
  FIELDS(area, cell)

  // The corners of a short way, from the first after `from` to `to`; if nobody can get there, to the free place that
  // comes nearest. Empty where no ground is free.
  std::vector<Vec2> FindPath(Vec2 from, Vec2 to);

  const std::vector<Vec2>& FreePlaces();  // the middles of all free cells
  void Refresh() { isKnown_ = false; }    // an obstacle has moved

 private:
  void Learn();
  int CellAt(Vec2 place) const;  // the nearest one
  Vec2 Middle(int cell) const;
  int NearestFree(Vec2 place) const;
  bool IsStraight(Vec2 from, Vec2 to) const;  // without touching a blocked cell

  bool isKnown_ = false;
  int columns_ = 0, rows_ = 0;
  std::vector<char> blocked_;
  std::vector<Vec2> free_;
};

class PathObstacle : public Component {
 public:
  Vec2 offset, size{1, 1};
  FIELDS(offset, size)

 protected:
  void Shown() override { Refresh(); }
  void Hidden() override { Refresh(); }

 private:
  void Refresh();
};

class PathAgent : public Component {
 public:
  float speed = 1;  // units a game second
  bool canMove = true;
  FIELDS(speed, canMove)

  void Go(Vec2 destination);  // searches a way and takes it
  void Skip(float share);     // of the way that is left: he is there at once, and goes on
  void Teleport(Vec2 place);  // anywhere, and has no way any more
  bool HasArrived() const { return next_ >= path_.size(); }
  const std::vector<Vec2>& Path() const { return path_; }  // the last one, whole

 protected:
  void Frame(float seconds) override;

 private:
  void Walk(float length);
  std::vector<Vec2> path_;
  size_t next_ = 0;
};
