// Pathfinding (A*) around obstacles.
//
//   {"name": "Room", "PathGrid": {"area": [-5, -9, 5, 4]}, "children": [
//     {"name": "Table", "PathObstacle": {"size": [2, 1]}},
//     {"name": "Guest", "PathAgent": {"speed": 2}}]}
//
// Obstacles and agents use the nearest PathGrid above them in the tree. New obstacles don't change existing paths. All
// positions are in world coordinates.
#pragma once

#include <vector>

#include "engine/world/object.h"

// Divides the floor into square cells. Each cell is either free or blocked by an obstacle.
class PathGrid : public Component {
 public:
  Rect area;
  float cellSize = 0.5f;  // the width and height of a cell
  FIELDS(area, cellSize)

  // Returns the corners and the end of a path from `start` to `destination`. If `destination` can't be reached, the
  // path ends in the reachable cell that is nearest to `destination`.
  std::vector<Vec2> FindPath(Vec2 start, Vec2 destination);

  const std::vector<Vec2>& FreePositions();        // the centers of all free cells
  void MarkDirty() { areCellsUpToDate_ = false; }  // must be called after an obstacle has moved

 private:
  void UpdateBlockedCells();
  // Returns the cell at `position`, or the nearest cell if `position` is outside of the grid.
  int GetCellIndexAt(Vec2 position) const;
  Vec2 GetCellCenter(int cell) const;
  int FindNearestFreeCellIndex(Vec2 position) const;
  bool IsLineFree(Vec2 from, Vec2 to) const;  // whether a straight line between the positions touches no blocked cell

  bool areCellsUpToDate_ = false;
  int columns_ = 0, rows_ = 0;
  std::vector<char> isCellBlocked_;  // for each cell
  std::vector<Vec2> freeCellCenters_;
};

class PathObstacle : public Component {
 public:
  Vec2 offset, size{1, 1};
  FIELDS(offset, size)

 protected:
  void OnShown() override { MarkGridDirty(); }
  void OnHidden() override { MarkGridDirty(); }

 private:
  void MarkGridDirty();
};

class PathAgent : public Component {
 public:
  float speed = 1;  // in world units per game second
  bool canMove = true;
  FIELDS(speed, canMove)

  void GoTo(Vec2 destination);                      // finds a path to the destination and starts walking
  void SkipPartOfPath(float ratioOfRemainingPath);  // jumps forward by a part of the remaining path, from 0 to 1
  void Teleport(Vec2 position);                     // moves the object to the position, and ends its path
  bool HasArrived() const { return nextCornerIndex_ >= path_.size(); }
  // Returns the corners of the agent's current path, or of his last path if he has arrived. Includes the corners that
  // he has already passed.
  const std::vector<Vec2>& Path() const { return path_; }

 protected:
  void OnUpdate(float seconds) override;

 private:
  void WalkAlongPath(float distance);
  std::vector<Vec2> path_;
  size_t nextCornerIndex_ = 0;  // an index in path_
};
