// Pathfinding (A*) around obstacles.
//
//   {"name": "Room", "PathGrid": {"area": [-5, -9, 5, 4]}, "children": [
//     {"name": "Table", "PathObstacle": {"size": [2, 1]}},
//     {"name": "Guest", "PathAgent": {"speed": 2}}]}
//
// Obstacles and agents belong to the nearest grid among their parents. When an obstacle appears or disappears, only
// paths that are searched later take it into account. All positions are in world space.
#pragma once

#include <vector>

#include "engine/world/object.h"

// The ground, divided into square cells. Each is free or blocked.
class PathGrid : public Component {
 public:
  Rect area;
  float cell = 0.5f;  // side length of a cell
  FIELDS(area, cell)

  // The corners of a short path, without `from` itself and with `to`. If `to` can't be reached, the path ends at the
  // free place nearest to it. Empty if no cell is free.
  std::vector<Vec2> FindPath(Vec2 from, Vec2 to);

  const std::vector<Vec2>& FreePositions();  // the centres of all free cells
  void Refresh() { isUpToDate_ = false; }    // call it when an obstacle has moved

 private:
  void UpdateCells();
  int CellAt(Vec2 place) const;  // the nearest cell
  Vec2 CellCenter(int cell) const;
  int NearestFree(Vec2 place) const;
  bool IsStraight(Vec2 from, Vec2 to) const;  // whether the straight line touches no blocked cell

  bool isUpToDate_ = false;
  int columns_ = 0, rows_ = 0;
  std::vector<char> blocked_;
  std::vector<Vec2> free_;
};

class PathObstacle : public Component {
 public:
  Vec2 offset, size{1, 1};
  FIELDS(offset, size)

 protected:
  void OnShown() override { Refresh(); }
  void OnHidden() override { Refresh(); }

 private:
  void Refresh();
};

class PathAgent : public Component {
 public:
  float speed = 1;  // units per game second
  bool canMove = true;
  FIELDS(speed, canMove)

  void Go(Vec2 destination);  // finds a path and starts walking
  void Skip(float share);     // jumps over this share of the remaining path, and goes on
  void Teleport(Vec2 place);  // jumps to any place, and ends the path
  bool HasArrived() const { return next_ >= path_.size(); }
  const std::vector<Vec2>& Path() const { return path_; }  // the whole last path, with the part already walked

 protected:
  void Frame(float seconds) override;

 private:
  void Walk(float length);
  std::vector<Vec2> path_;
  size_t next_ = 0;
};
