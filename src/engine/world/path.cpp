/*
 * Finds walkable paths on a grid of cells and moves agents along them. An agent asks the nearest
 * grid above it for a path, keeps the returned corners, and walks towards the next one on each
 * update. Obstacles only mark the grid as dirty, and the next query rebuilds its cells. The const
 * helpers read the cells without a rebuild, so UpdateBlockedCells must run before them.
 */
#include "engine/world/path.h"

#include <array>
#include <limits>
#include <queue>

COMPONENT(PathGrid)
COMPONENT(PathObstacle)
COMPONENT(PathAgent)

// ---- the grid ----

void PathGrid::UpdateBlockedCells() {
  if (areCellsUpToDate_) return;
  areCellsUpToDate_ = true;
  const Vec2 sizeInCells = area.Size() / cellSize;
  // Rounds to whole cells: a width of 10.2 with cells of 0.5 gives 20.4, so 20 columns. A negative
  // size gives no cells.
  columns_ = std::max(0, int(std::lround(sizeInCells.x)));
  rows_ = std::max(0, int(std::lround(sizeInCells.y)));
  isCellBlocked_.assign(size_t(columns_) * rows_, false);
  for (const PathObstacle* obstacle : Owner().GetAllInTree<PathObstacle>()) {
    const Vec2 center = obstacle->Owner().WorldMatrix().TransformPoint(obstacle->offset);
    const Rect blockedArea{center - obstacle->size / 2, center + obstacle->size / 2};
    // A cell is blocked only if its center is inside the obstacle, so a partly covered cell can
    // stay free.
    for (int i = 0; i < int(isCellBlocked_.size()); ++i)
      if (blockedArea.Contains(GetCellCenter(i))) isCellBlocked_[i] = true;
  }
  freeCellCenters_.clear();
  for (int i = 0; i < int(isCellBlocked_.size()); ++i)
    if (!isCellBlocked_[i]) freeCellCenters_.push_back(GetCellCenter(i));
}

int PathGrid::GetCellIndexAt(Vec2 position) const {
  const Vec2 positionInCells = (position - area.min) / cellSize;
  const auto toIndex = [](float value, int count) { return int(std::clamp(std::floor(value), 0.f, float(count - 1))); };
  const int column = toIndex(positionInCells.x, columns_), row = toIndex(positionInCells.y, rows_);
  return row * columns_ + column;
}

Vec2 PathGrid::GetCellCenter(int cell) const {
  const int column = cell % columns_, row = cell / columns_;
  return area.min + Vec2{column + 0.5f, row + 0.5f} * cellSize;
}

int PathGrid::FindNearestFreeCellIndex(Vec2 position) const {
  if (const int cell = GetCellIndexAt(position); !isCellBlocked_[cell]) return cell;
  const auto isNearer = [&](Vec2 a, Vec2 b) { return (a - position).SquaredLength() < (b - position).SquaredLength(); };
  // Needs at least one free cell, because the result of min_element is dereferenced. FindPath
  // checks this first.
  return GetCellIndexAt(*std::min_element(freeCellCenters_.begin(), freeCellCenters_.end(), isNearer));
}

bool PathGrid::IsLineFree(Vec2 from, Vec2 to) const {
  constexpr int testedPointsPerCell = 4;
  // Adding 1 prevents a division by zero if both positions are equal. A line of 2 cells gets 9
  // intervals, so 10 tested points.
  const int intervalCount = int((to - from).Length() / cellSize * testedPointsPerCell) + 1;
  for (int i = 0; i <= intervalCount; ++i)
    if (isCellBlocked_[GetCellIndexAt(Lerp(from, to, float(i) / float(intervalCount)))]) return false;
  return true;
}

const std::vector<Vec2>& PathGrid::FreePositions() {
  UpdateBlockedCells();
  return freeCellCenters_;
}

std::vector<Vec2> PathGrid::FindPath(Vec2 start, Vec2 destination) {
  UpdateBlockedCells();
  if (freeCellCenters_.empty()) return {};
  const int startCell = FindNearestFreeCellIndex(start), targetCell = FindNearestFreeCellIndex(destination);
  // GetCellIndexAt maps positions outside of the grid to an edge cell, so equal cells alone don't
  // prove that the destination is inside.
  const bool isDestinationFree = GetCellIndexAt(destination) == targetCell && area.Contains(destination);
  const Vec2 target = isDestinationFree ? destination : GetCellCenter(targetCell);

  // The A* algorithm. All lengths are in cells.
  constexpr float infinity = std::numeric_limits<float>::infinity();
  std::vector<float> lengthsFromStart(isCellBlocked_.size(), infinity);
  std::vector<int> previousCells(isCellBlocked_.size(), -1);
  const auto estimateRemaining = [&](int cell) {
    // The straight distance is never longer than a path of grid steps. The search relies on this
    // to find a shortest path.
    return (GetCellCenter(cell) - GetCellCenter(targetCell)).Length() / cellSize;
  };
  using OpenCell = std::pair<float, int>;  // the minimum length of a path through a cell, and the index of this cell
  std::priority_queue<OpenCell, std::vector<OpenCell>, std::greater<>> openCells;
  lengthsFromStart[startCell] = 0;
  openCells.push({estimateRemaining(startCell), startCell});
  int nearestCell = startCell;  // the reachable cell that is nearest to the target
  while (!openCells.empty() && nearestCell != targetCell) {
    const auto [minLength, cell] = openCells.top();
    openCells.pop();
    // A cell is pushed again when a shorter path to it is found, and its old entries stay in the
    // queue. The tolerance keeps rounding errors from discarding the current entry.
    const bool hasShorterPath = minLength > lengthsFromStart[cell] + estimateRemaining(cell) + 1e-3f;
    if (hasShorterPath) continue;  // the queue has a better entry for the same cell
    if (estimateRemaining(cell) < estimateRemaining(nearestCell)) nearestCell = cell;
    const int column = cell % columns_, row = cell / columns_;
    for (int y = -1; y <= 1; ++y)
      for (int x = -1; x <= 1; ++x) {
        // Without the column check, a step to the right of the last column would land in the next
        // row.
        if (column + x < 0 || column + x >= columns_ || row + y < 0 || row + y >= rows_) continue;
        const int neighbour = cell + y * columns_ + x;
        // A diagonal step is only allowed if both cells beside it are free.
        if (isCellBlocked_[neighbour] || isCellBlocked_[cell + x] || isCellBlocked_[cell + y * columns_]) continue;
        const bool isDiagonal = x != 0 && y != 0;
        const float newLength = lengthsFromStart[cell] + (isDiagonal ? 1.4142136f : 1);
        // Also skips the cell itself, where x and y are 0. The start cell has length 0, so its
        // previous cell stays -1, which ends the loop that collects the path below.
        if (newLength >= lengthsFromStart[neighbour]) continue;
        lengthsFromStart[neighbour] = newLength;
        previousCells[neighbour] = cell;
        openCells.push({newLength + estimateRemaining(neighbour), neighbour});
      }
  }

  std::vector<Vec2> positions{nearestCell == targetCell ? target : GetCellCenter(nearestCell)};
  for (int cell = previousCells[nearestCell]; cell >= 0; cell = previousCells[cell])
    positions.push_back(GetCellCenter(cell));
  std::reverse(positions.begin(), positions.end());

  // Keeps only the corners of the path. Between two corners, the agent can walk in a straight line.
  std::vector<Vec2> corners;
  // If the start is blocked, no straight line from it is free. The path then begins with its first
  // free position, which becomes a corner.
  Vec2 lastCorner = isCellBlocked_[GetCellIndexAt(start)] ? positions.front() : start;
  if (lastCorner != start) corners.push_back(lastCorner);
  for (size_t i = 0; i + 1 < positions.size(); ++i)
    if (!IsLineFree(lastCorner, positions[i + 1])) corners.push_back(lastCorner = positions[i]);
  corners.push_back(positions.back());
  return corners;
}

void PathObstacle::MarkGridDirty() {
  // Only sets a flag, so many obstacles that appear together cost a single rebuild at the next
  // query.
  if (PathGrid* grid = Owner().GetInSelfOrParents<PathGrid>()) grid->MarkDirty();
}

// ---- agents ----

void PathAgent::GoTo(Vec2 destination) {
  PathGrid* grid = Owner().GetInSelfOrParents<PathGrid>();
  // Without a grid, the agent walks straight to the destination. If the grid has no free cell, the
  // path is empty and HasArrived is true at once.
  path_ = grid ? grid->FindPath(Owner().WorldPosition(), destination) : std::vector{destination};
  nextCornerIndex_ = 0;
}

void PathAgent::SkipPartOfPath(float ratioOfRemainingPath) {
  float remainingLength = 0;
  Vec2 previous = Owner().WorldPosition();
  for (size_t i = nextCornerIndex_; i < path_.size(); ++i) {
    remainingLength += (path_[i] - previous).Length();
    previous = path_[i];
  }
  WalkAlongPath(remainingLength * ratioOfRemainingPath);
}

void PathAgent::Teleport(Vec2 position) {
  Owner().SetWorldPosition(position);
  path_.clear();
  nextCornerIndex_ = 0;
}

void PathAgent::OnUpdate(float seconds) {
  if (canMove) WalkAlongPath(speed * seconds);
}

void PathAgent::WalkAlongPath(float distance) {
  Vec2 position = Owner().WorldPosition();
  // Distance that is left after a corner is used for the next one. With distance 3 and corners 2
  // and then 5 units away, the agent passes the first and moves 1/5 of the way to the second.
  while (distance > 0 && nextCornerIndex_ < path_.size()) {
    const Vec2 offsetToCorner = path_[nextCornerIndex_] - position;
    const float distanceToCorner = offsetToCorner.Length();
    // A corner at the current position counts as reached, so the division below never divides by
    // 0.
    const bool reachesCorner = distanceToCorner <= distance;
    if (reachesCorner)
      position = path_[nextCornerIndex_++];
    else
      position += offsetToCorner * (distance / distanceToCorner);
    // After a partial step this is negative, which ends the loop.
    distance -= distanceToCorner;
  }
  if (position != Owner().WorldPosition()) Owner().SetWorldPosition(position);
}
