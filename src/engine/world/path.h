// Pathfinding (A*) around obstacles.
//
//   {"name": "Room", "PathGrid": {"area": [-5, -9, 5, 4]}, "children": [
//     {"name": "Table", "PathObstacle": {"size": [2, 1]}},
//     {"name": "Guest", "PathAgent": {"speed": 2}}]}
//
// Obstacles and agents belong to the PathGrid on their nearest parent that has one. When an obstacle appears or
// disappears, existing paths stay as they are: only later searches avoid it. All positions are in world coordinates.
#pragma once

#include <vector>

#include "engine/world/object.h"

// The floor, divided into square cells that are free or blocked by obstacles.
class PathGrid : public Component {
 public:
  Rect area;
  float cellSize = 0.5f;  // the width and height of a cell
  FIELDS(area, cellSize)

  // Returns the corners of a short path, without `from` and with `to`. If `to` can't be reached, the path ends in the
  // free cell that is nearest to it. Returns an empty path if no cell is free.
  std::vector<Vec2> FindPath(Vec2 from, Vec2 to);

  const std::vector<Vec2>& FreePositions();  // returns the centers of all free cells
  void MarkDirty() { isUpToDate_ = false; }  // must be called when an obstacle has moved

 private:
  void UpdateCells();
  int CellAt(Vec2 position) const;  // the nearest cell, also for a position outside of the area
  Vec2 CellCenter(int cell) const;
  int FindNearestFreeCell(Vec2 position) const;
  bool IsLineFree(Vec2 from, Vec2 to) const;  // whether a straight line between the positions touches no blocked cell

  bool isUpToDate_ = false;
  int columns_ = 0, rows_ = 0;
  std::vector<char> blocked_;
  std::vector<Vec2> freePositions_;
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
  float speed = 1;  // in world units per game second
  bool canMove = true;
  FIELDS(speed, canMove)

  void GoTo(Vec2 destination);   // finds a path to the destination and starts walking
  void SkipPath(float ratio);    // skips this ratio (0 to 1) of the remaining path, and continues from there
  void Teleport(Vec2 position);  // moves the object to the position, and ends its path
  bool HasArrived() const { return next_ >= path_.size(); }
  // The complete last path, with the part that was already walked.
  const std::vector<Vec2>& Path() const { return path_; }

 protected:
  void Frame(float seconds) override;

 private:
  void WalkAlongPath(float lengths);
  std::vector<Vec2> path_;
  size_t next_ = 0;
};
