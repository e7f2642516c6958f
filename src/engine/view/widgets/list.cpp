#include "engine/view/widgets/list.h"

#include <algorithm>
#include <cmath>

COMPONENT(List)

// ---- where the lines are, from the content's beginning ----

float List::StartOf(int line) const {
  return leadingSpace_ + (starts_.empty() ? line * (rowLength_ + OnMainAxis(spacing)) : starts_[line]);
}

float List::LengthOf(int line) const {
  return starts_.empty() ? rowLength_ : starts_[line + 1] - starts_[line] - OnMainAxis(spacing);
}

// The last line that begins at or before a place; the first one for places before it.
int List::LineAt(float offset) const {
  int line = 0;
  if (!starts_.empty())
    line = int(std::upper_bound(starts_.begin(), starts_.end(), offset - leadingSpace_) - starts_.begin()) - 1;
  else if (const float step = rowLength_ + OnMainAxis(spacing); step > 0)
    line = int(std::floor((offset - leadingSpace_) / step));
  return std::clamp(line, 0, std::max(0, Lines() - 1));
}

Vec2 List::OffsetOf(int index, float place) const {
  if (count_ == 0) return {};
  const int line = std::clamp(index, 0, count_ - 1) / columns;
  const float offset = StartOf(line) - place * (ViewLength() - LengthOf(line));
  return vertical ? Vec2{0, offset} : Vec2{offset, 0};
}

int List::IndexAtCenter(float offset) const {
  const float middle = offset + ViewLength() / 2;
  const int line = LineAt(middle + OnMainAxis(spacing) / 2);  // half of the gap belongs to the next one
  return line * columns;
}

// ---- rows ----

List::Row* List::NewRow() {
  Box* content = Content();
  if (!content) return nullptr;
  Object* made = nullptr;
  if (!row.empty()) {
    made = &Make(row, content->Owner());
  } else if (rows_.empty()) {
    if (content->Owner().Children().empty()) return nullptr;
    made = content->Owner().Children().front();
    made->SetActive(true);
  } else {
    made = &Copy(*rows_.front().object, content->Owner());
  }
  Box::GetOrAdd(*made);
  return &rows_.emplace_back(Row{made, -1});
}

void List::Put(Row& row, int index) {
  row.index = index;
  row.object->SetActive(true);
  Box& box = *Box::Find(*row.object);
  const int line = index / columns, column = index % columns;
  const float share = 1.f / columns, gap = vertical ? spacing.x : spacing.y;
  const float before = gap * column * share, behind = gap * (columns - 1 - column) * share;
  if (vertical) {
    const bool fills = box.size.x <= 0;
    box.anchor = {{(column + (fills ? 0 : 0.5f)) * share, 1}, {(column + (fills ? 1 : 0.5f)) * share, 1}};
    box.pivot = {0.5f, 1};
    box.position = {fills ? 0 : (before - behind) / 2, -StartOf(line)};
    box.margin = {{before, 0}, {behind, 0}};
    box.size.y = LengthOf(line);
  } else {
    const bool fills = box.size.y <= 0;
    box.anchor = {{0, 1 - (column + (fills ? 1 : 0.5f)) * share}, {0, 1 - (column + (fills ? 0 : 0.5f)) * share}};
    box.pivot = {0, 0.5f};
    box.position = {StartOf(line), fills ? 0 : (behind - before) / 2};
    box.margin = {{0, behind}, {0, before}};
    box.size.x = LengthOf(line);
  }
  box.MarkLayoutDirty();
  if (fill_) fill_(*row.object, index);
}

// Gives every entry in view a row. One that went out of view stands by; whatever enters is filled, so that it shows
// what holds now.
void List::Arrange() {
  const float offset = OnMainAxis(Offset());
  const int first = count_ ? LineAt(offset) * columns : 0;
  const int end = count_ ? std::min(count_, (LineAt(offset + ViewLength()) + 1) * columns) : 0;
  const int firstBefore = std::exchange(first_, first), endBefore = std::exchange(end_, end);
  if (first == firstBefore && end == endBefore) return;
  for (int index = first; index < end; ++index) {
    if (index >= firstBefore && index < endBefore) continue;
    auto taken = std::ranges::find(rows_, index, &Row::index);
    if (taken == rows_.end())
      taken = std::ranges::find_if(rows_, [&](const Row& row) { return row.index < first || row.index >= end; });
    Row* entering = taken == rows_.end() ? NewRow() : &*taken;
    if (!entering) return;
    Put(*entering, index);
  }
  for (const Row& row : rows_)
    if (row.index < 0) row.object->SetActive(false);
}

void List::Show(int count, Fill fill, const std::function<float(int)>& heightOf) {
  if (!Content()) Box::GetOrAdd(Owner().AddChild("Content"));
  count_ = std::max(0, count);
  fill_ = std::move(fill);
  if (rows_.empty()) {
    const Row* first = NewRow();
    if (!first) return;
    const Box& box = *Box::Find(*first->object);
    rowLength_ = OnMainAxis(box.size) > 0 ? OnMainAxis(box.size) : OnMainAxis(box.Area().Size());
  }
  starts_.clear();
  if (heightOf) {
    float at = 0;
    for (int line = 0; line < Lines(); ++line) {
      starts_.push_back(at);
      at += heightOf(line * columns) + OnMainAxis(spacing);
    }
    starts_.push_back(at);
  }
  for (Row& row : rows_) row.index = -1;
  first_ = end_ = -1;
  OnResized();
}

void List::Refresh() {
  if (!fill_) return;
  for (size_t i = 0; i < rows_.size(); ++i)
    if (const Row row = rows_[i]; row.index >= first_ && row.index < end_) fill_(*row.object, row.index);
}

void List::ShowsFor(int subject) {
  if (std::exchange(subject_, subject) != subject) ScrollTo(0);
}

Object* List::RowOf(int index) const {
  for (const Row& row : rows_)
    if (row.index == index && index >= first_ && index < end_) return row.object;
  return nullptr;
}

void List::EachRow(const Fill& visit) {
  for (int index = first_; index < end_; ++index)
    if (Object* found = RowOf(index)) visit(*found, index);
}

// ---- moving ----

void List::OnResized() {
  Box* content = Content();
  if (!content || rows_.empty()) return;
  // The content is as long as all rows; with `snaps` the first and the last one can stand in the middle.
  const float room = ViewLength();
  const float before = snaps && count_ ? (room - LengthOf(0)) / 2 : margins.x;
  if (std::exchange(leadingSpace_, before) != before) {  // the rows stand elsewhere
    for (Row& row : rows_) row.index = -1;
    first_ = end_ = -1;
  }
  const float behind = snaps && count_ ? (room - LengthOf(Lines() - 1)) / 2 : margins.y;
  const float length = count_ ? StartOf(Lines() - 1) + LengthOf(Lines() - 1) + behind : 0;
  const Anchor anchor = vertical ? Anchor{{0, 1}, {1, 1}} : Anchor{{0, 0}, {0, 1}};
  const Vec2 size = vertical ? Vec2{0, length} : Vec2{length, 0};
  if (content->anchor != anchor || content->size != size) {
    content->anchor = anchor;
    content->pivot = vertical ? Vec2{0.5f, 1} : Vec2{0, 0.5f};
    content->size = size;
    content->MarkLayoutDirty();
  }
  Scroll::OnResized();
}

void List::Moved() {
  Arrange();
  const int middle = IndexAtCenter(OnMainAxis(Offset()));
  if (middle == current_) return;
  current_ = middle;
  currentChanged.Emit(middle);
}

void List::ScrollTo(int index, float place) {
  const Vec2 range = Range(), offset = OffsetOf(index, place);
  SetPosition({range.x > 0 ? offset.x / range.x : 0, range.y > 0 ? 1 - offset.y / range.y : 1});
}

void List::GlideTo(int index, float place) { GlideToOffset(OffsetOf(index, place)); }

void List::Released(bool wasDragged) {
  if (!snaps || count_ == 0) return;
  if (!wasDragged) return GlideTo(current_, 0.5f);  // its glide was stopped
  owesSettled_ = true;
  const float offset = OnMainAxis(Offset()), way = offset - OnMainAxis(DragStart());
  int target = IndexAtCenter(offset);
  // A quick swipe goes one further, even if it was short.
  const double seconds = DragSeconds();
  if (target == IndexAtCenter(OnMainAxis(DragStart())) && seconds < 0.3 && std::abs(way) > 20 * seconds)
    target += way > 0 ? columns : -columns;
  GlideTo(target, 0.5f);
}

bool List::OnWheel(Vec2 notches) {
  if (!snaps) return Scroll::OnWheel(notches);
  if (!WantsDrag(notches)) return false;
  if (IsDragging()) return true;
  owesSettled_ = true;
  const bool isForward = vertical ? notches.y < 0 : notches.x > 0;
  GlideTo(current_ + (isForward ? columns : -columns), 0.5f);
  return true;
}

void List::Arrived() {
  if (snaps && std::exchange(owesSettled_, false)) settled.Emit(current_);
}
