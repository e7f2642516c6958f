#include "engine/world/path.h"

#include <array>
#include <limits>
#include <queue>

COMPONENT(PathGrid)
COMPONENT(PathObstacle)
COMPONENT(PathAgent)

// ---- the grid ----

void PathGrid::UpdateCells() {
  if (isUpToDate_) return;
  isUpToDate_ = true;
  const Vec2 size = area.Size() / cellSize;
  columns_ = std::max(0, int(std::lround(size.x)));
  rows_ = std::max(0, int(std::lround(size.y)));
  blocked_.assign(size_t(columns_) * rows_, false);
  for (const PathObstacle* obstacle : Owner().GetAllInTree<PathObstacle>()) {
    const Vec2 center = obstacle->Owner().WorldMatrix().TransformPoint(obstacle->offset);
    const Rect blockedArea{center - obstacle->size / 2, center + obstacle->size / 2};
    for (int i = 0; i < int(blocked_.size()); ++i)
      if (blockedArea.Contains(CellCenter(i))) blocked_[i] = true;
  }
  freePositions_.clear();
  for (int i = 0; i < int(blocked_.size()); ++i)
    if (!blocked_[i]) freePositions_.push_back(CellCenter(i));
}

int PathGrid::CellAt(Vec2 position) const {
  const Vec2 at = (position - area.min) / cellSize;
  const auto index = [](float at, int count) { return int(std::clamp(std::floor(at), 0.f, float(count - 1))); };
  return index(at.y, rows_) * columns_ + index(at.x, columns_);
}

Vec2 PathGrid::CellCenter(int index) const {
  return area.min + Vec2{index % columns_ + 0.5f, index / columns_ + 0.5f} * cellSize;
}

int PathGrid::FindNearestFreeCell(Vec2 position) const {
  if (const int at = CellAt(position); !blocked_[at]) return at;
  const auto isNearer = [&](Vec2 a, Vec2 b) { return (a - position).SquaredLength() < (b - position).SquaredLength(); };
  return CellAt(*std::min_element(freePositions_.begin(), freePositions_.end(), isNearer));
}

bool PathGrid::IsLineFree(Vec2 from, Vec2 to) const {
  const int steps = int((to - from).Length() / cellSize * 4) + 1;
  for (int i = 0; i <= steps; ++i)
    if (blocked_[CellAt(Lerp(from, to, float(i) / float(steps)))]) return false;
  return true;
}

const std::vector<Vec2>& PathGrid::FreePositions() {
  UpdateCells();
  return freePositions_;
}

std::vector<Vec2> PathGrid::FindPath(Vec2 from, Vec2 to) {
  UpdateCells();
  if (freePositions_.empty()) return {};
  const int start = FindNearestFreeCell(from), targetCell = FindNearestFreeCell(to);
  const Vec2 target = CellAt(to) == targetCell && area.Contains(to) ? to : CellCenter(targetCell);

  constexpr float infinity = std::numeric_limits<float>::infinity();
  std::vector<float> lengths(blocked_.size(), infinity);
  std::vector<int> previousCells(blocked_.size(), -1);
  const auto estimateRemaining = [&](int at) { return (CellCenter(at) - CellCenter(targetCell)).Length() / cellSize; };
  using Entry = std::pair<float, int>;  // the minimum length of a path through a cell, and this cell
  std::priority_queue<Entry, std::vector<Entry>, std::greater<>> openCells;
  lengths[start] = 0;
  openCells.push({estimateRemaining(start), start});
  int nearestCell = start;
  while (!openCells.empty() && nearestCell != targetCell) {
    const auto [minLength, at] = openCells.top();
    openCells.pop();
    // A shorter path to this cell was found since the entry was added.
    if (minLength > lengths[at] + estimateRemaining(at) + 1e-3f) continue;
    if (estimateRemaining(at) < estimateRemaining(nearestCell)) nearestCell = at;
    const int column = at % columns_, row = at / columns_;
    for (int y = -1; y <= 1; ++y)
      for (int x = -1; x <= 1; ++x) {
        if (column + x < 0 || column + x >= columns_ || row + y < 0 || row + y >= rows_) continue;
        const int next = at + y * columns_ + x;
        // Diagonal steps must not cut the corner of a blocked cell.
        if (blocked_[next] || blocked_[at + x] || blocked_[at + y * columns_]) continue;
        const float newLength = lengths[at] + (x != 0 && y != 0 ? 1.4142136f : 1);
        if (newLength >= lengths[next]) continue;
        lengths[next] = newLength;
        previousCells[next] = at;
        openCells.push({newLength + estimateRemaining(next), next});
      }
  }

  std::vector<Vec2> cells{nearestCell == targetCell ? target : CellCenter(nearestCell)};
  for (int at = previousCells[nearestCell]; at >= 0; at = previousCells[at]) cells.push_back(CellCenter(at));
  std::reverse(cells.begin(), cells.end());

  // Leaves out cells that a straight line can skip.
  std::vector<Vec2> corners;
  Vec2 lastCorner = blocked_[CellAt(from)] ? cells.front() : from;
  if (lastCorner != from) corners.push_back(lastCorner);
  for (size_t i = 0; i + 1 < cells.size(); ++i)
    if (!IsLineFree(lastCorner, cells[i + 1])) corners.push_back(lastCorner = cells[i]);
  corners.push_back(cells.back());
  return corners;
}

void PathObstacle::Refresh() {
  if (PathGrid* grid = Owner().GetInParents<PathGrid>()) grid->MarkDirty();
}

// ---- agents ----

void PathAgent::GoTo(Vec2 destination) {
  PathGrid* grid = Owner().GetInParents<PathGrid>();
  path_ = grid ? grid->FindPath(Owner().WorldPosition(), destination) : std::vector{destination};
  next_ = 0;
}

void PathAgent::SkipPath(float ratio) {
  float remainingLength = 0;
  Vec2 previous = Owner().WorldPosition();
  for (size_t i = next_; i < path_.size(); previous = path_[i++]) remainingLength += (path_[i] - previous).Length();
  WalkAlongPath(remainingLength * ratio);
}

void PathAgent::Teleport(Vec2 position) {
  Owner().SetWorldPosition(position);
  path_.clear();
  next_ = 0;
}

void PathAgent::Frame(float seconds) {
  if (canMove) WalkAlongPath(speed * seconds);
}

void PathAgent::WalkAlongPath(float distance) {
  Vec2 position = Owner().WorldPosition();
  while (distance > 0 && next_ < path_.size()) {
    const Vec2 offset = path_[next_] - position;
    const float length = offset.Length();
    if (length <= distance)
      position = path_[next_++];
    else
      position += offset * (distance / length);
    distance -= length;
  }
  if (position != Owner().WorldPosition()) Owner().SetWorldPosition(position);
}
