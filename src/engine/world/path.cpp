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
  const Vec2 size = area.Size() / cell;
  columns_ = std::max(0, int(std::lround(size.x)));
  rows_ = std::max(0, int(std::lround(size.y)));
  blocked_.assign(size_t(columns_) * rows_, false);
  for (const PathObstacle* obstacle : Owner().All<PathObstacle>()) {
    const Vec2 middle = obstacle->Owner().WorldMatrix().Point(obstacle->offset);
    const Rect taken{middle - obstacle->size / 2, middle + obstacle->size / 2};
    for (int i = 0; i < int(blocked_.size()); ++i)
      if (taken.Contains(CellCenter(i))) blocked_[i] = true;
  }
  free_.clear();
  for (int i = 0; i < int(blocked_.size()); ++i)
    if (!blocked_[i]) free_.push_back(CellCenter(i));
}

int PathGrid::CellAt(Vec2 place) const {
  const Vec2 at = (place - area.min) / cell;
  const auto index = [](float at, int count) { return int(std::clamp(std::floor(at), 0.f, float(count - 1))); };
  return index(at.y, rows_) * columns_ + index(at.x, columns_);
}

Vec2 PathGrid::CellCenter(int index) const {
  return area.min + Vec2{index % columns_ + 0.5f, index / columns_ + 0.5f} * cell;
}

int PathGrid::NearestFree(Vec2 place) const {
  if (const int at = CellAt(place); !blocked_[at]) return at;
  const auto nearer = [&](Vec2 a, Vec2 b) { return (a - place).SquaredLength() < (b - place).SquaredLength(); };
  return CellAt(*std::min_element(free_.begin(), free_.end(), nearer));
}

bool PathGrid::IsStraight(Vec2 from, Vec2 to) const {
  const int steps = int((to - from).Length() / cell * 4) + 1;
  for (int i = 0; i <= steps; ++i)
    if (blocked_[CellAt(Lerp(from, to, float(i) / float(steps)))]) return false;
  return true;
}

const std::vector<Vec2>& PathGrid::FreePositions() {
  UpdateCells();
  return free_;
}

std::vector<Vec2> PathGrid::FindPath(Vec2 from, Vec2 to) {
  UpdateCells();
  if (free_.empty()) return {};
  const int start = NearestFree(from), wanted = NearestFree(to);
  const Vec2 target = CellAt(to) == wanted && area.Contains(to) ? to : CellCenter(wanted);

  constexpr float unknown = std::numeric_limits<float>::infinity();
  std::vector<float> length(blocked_.size(), unknown);
  std::vector<int> before(blocked_.size(), -1);
  const auto left = [&](int at) { return (CellCenter(at) - CellCenter(wanted)).Length() / cell; };
  using Entry = std::pair<float, int>;  // the least possible length of a path through a cell, and the cell
  std::priority_queue<Entry, std::vector<Entry>, std::greater<>> open;
  length[start] = 0;
  open.push({left(start), start});
  int nearest = start;
  while (!open.empty() && nearest != wanted) {
    const auto [least, at] = open.top();
    open.pop();
    if (least > length[at] + left(at) + 1e-3f) continue;  // a shorter way was found meanwhile
    if (left(at) < left(nearest)) nearest = at;
    const int column = at % columns_, row = at / columns_;
    for (int y = -1; y <= 1; ++y)
      for (int x = -1; x <= 1; ++x) {
        if (column + x < 0 || column + x >= columns_ || row + y < 0 || row + y >= rows_) continue;
        const int next = at + y * columns_ + x;
        // No diagonal steps past the corner of a blocked cell.
        if (blocked_[next] || blocked_[at + x] || blocked_[at + y * columns_]) continue;
        const float sum = length[at] + (x != 0 && y != 0 ? 1.4142136f : 1);
        if (sum >= length[next]) continue;
        length[next] = sum;
        before[next] = at;
        open.push({sum + left(next), next});
      }
  }

  std::vector<Vec2> way{nearest == wanted ? target : CellCenter(nearest)};
  for (int at = before[nearest]; at >= 0; at = before[at]) way.push_back(CellCenter(at));
  std::reverse(way.begin(), way.end());

  // Leaves out corners that a straight line can skip.
  std::vector<Vec2> corners;
  Vec2 last = blocked_[CellAt(from)] ? way.front() : from;
  if (last != from) corners.push_back(last);
  for (size_t i = 0; i + 1 < way.size(); ++i)
    if (!IsStraight(last, way[i + 1])) corners.push_back(last = way[i]);
  corners.push_back(way.back());
  return corners;
}

void PathObstacle::Refresh() {
  if (PathGrid* grid = Owner().GetInParents<PathGrid>()) grid->Refresh();
}

// ---- agents ----

void PathAgent::Go(Vec2 destination) {
  PathGrid* grid = Owner().GetInParents<PathGrid>();
  path_ = grid ? grid->FindPath(Owner().WorldPosition(), destination) : std::vector{destination};
  next_ = 0;
}

void PathAgent::Skip(float share) {
  float length = 0;
  Vec2 last = Owner().WorldPosition();
  for (size_t i = next_; i < path_.size(); last = path_[i++]) length += (path_[i] - last).Length();
  Walk(length * share);
}

void PathAgent::Teleport(Vec2 place) {
  Owner().SetWorldPosition(place);
  path_.clear();
  next_ = 0;
}

void PathAgent::Frame(float seconds) {
  if (canMove) Walk(speed * seconds);
}

void PathAgent::Walk(float rest) {
  Vec2 place = Owner().WorldPosition();
  while (rest > 0 && next_ < path_.size()) {
    const Vec2 way = path_[next_] - place;
    const float length = way.Length();
    if (length <= rest)
      place = path_[next_++];
    else
      place += way * (rest / length);
    rest -= length;
  }
  if (place != Owner().WorldPosition()) Owner().SetWorldPosition(place);
}
