#include "engine/view/widgets/list.h"

#include <algorithm>
#include <cmath>

COMPONENT(List)

namespace {
constexpr float centerAlignment = 0.5f;
}

// ---- positions of lines, from the beginning of the content ----

float List::GetLineStart(int line) const {
  return leadingSpace_ + (lineStarts_.empty() ? line * (uniformLineLength_ + OnMainAxis(spacing)) : lineStarts_[line]);
}

float List::GetLineLength(int line) const {
  return lineStarts_.empty() ? uniformLineLength_ : lineStarts_[line + 1] - lineStarts_[line] - OnMainAxis(spacing);
}

// Returns the line at `offset` from the beginning of the content. The space after a line belongs to the line.
int List::FindLineAt(float offset) const {
  int line = 0;
  const float offsetFromFirstLine = offset - leadingSpace_;
  if (!lineStarts_.empty()) {
    const auto nextLineStart = std::upper_bound(lineStarts_.begin(), lineStarts_.end(), offsetFromFirstLine);
    line = int(nextLineStart - lineStarts_.begin()) - 1;
  } else if (const float lineDistance = uniformLineLength_ + OnMainAxis(spacing); lineDistance > 0) {
    line = int(std::floor(offsetFromFirstLine / lineDistance));
  }
  return std::clamp(line, 0, std::max(0, GetLineCount() - 1));
}

Vec2 List::GetScrollOffsetToShow(int index, float alignment) const {
  if (entryCount_ == 0) return {};
  const int line = std::clamp(index, 0, entryCount_ - 1) / columns;
  const float offset = GetLineStart(line) - alignment * (GetViewLength() - GetLineLength(line));
  return vertical ? Vec2{0, offset} : Vec2{offset, 0};
}

int List::FindIndexAtCenter(float offset) const {
  const float center = offset + GetViewLength() / 2;
  // If the centre is between two lines, adding half of the spacing finds the nearer line.
  const int line = FindLineAt(center + OnMainAxis(spacing) / 2);
  return line * columns;
}

// ---- rows ----

List::Row* List::AddRow() {
  Box* content = Content();
  if (!content) return nullptr;
  Object* newRow = nullptr;
  if (!row.empty()) {
    newRow = &CreateObject(row, content->Owner());
  } else if (rows_.empty()) {
    if (content->Owner().Children().empty()) return nullptr;
    newRow = content->Owner().Children().front();
    newRow->SetActive(true);
  } else {
    newRow = &CopyObject(*rows_.front().object, content->Owner());
  }
  Box::GetOrAdd(*newRow);
  return &rows_.emplace_back(Row{newRow, -1});
}

void List::PlaceRow(Row& row, int index) {
  row.index = index;
  row.object->SetActive(true);
  Box& box = *Box::Find(*row.object);
  const int line = index / columns, column = index % columns;
  const float columnWidth = 1.f / columns, columnSpacing = vertical ? spacing.x : spacing.y;
  const float spaceBefore = columnSpacing * column * columnWidth,
              spaceBehind = columnSpacing * (columns - 1 - column) * columnWidth;
  if (vertical) {
    const bool isStretched = box.size.x <= 0;
    box.anchor = {{(column + (isStretched ? 0 : 0.5f)) * columnWidth, 1},
                  {(column + (isStretched ? 1 : 0.5f)) * columnWidth, 1}};
    box.pivot = {0.5f, 1};
    box.position = {isStretched ? 0 : (spaceBefore - spaceBehind) / 2, -GetLineStart(line)};
    box.margin = {{spaceBefore, 0}, {spaceBehind, 0}};
    box.size.y = GetLineLength(line);
  } else {
    const bool isStretched = box.size.y <= 0;
    box.anchor = {{0, 1 - (column + (isStretched ? 1 : 0.5f)) * columnWidth},
                  {0, 1 - (column + (isStretched ? 0 : 0.5f)) * columnWidth}};
    box.pivot = {0, 0.5f};
    box.position = {GetLineStart(line), isStretched ? 0 : (spaceBehind - spaceBefore) / 2};
    box.margin = {{0, spaceBehind}, {0, spaceBefore}};
    box.size.x = GetLineLength(line);
  }
  box.MarkLayoutDirty();
  if (fillRow_) fillRow_(*row.object, index);
}

// Shows a row object for each visible entry. Reuses the rows of entries that are no longer visible.
void List::UpdateRows() {
  const float offset = OnMainAxis(Offset());
  const int firstIndex = entryCount_ ? FindLineAt(offset) * columns : 0;
  const int endIndex = entryCount_ ? std::min(entryCount_, (FindLineAt(offset + GetViewLength()) + 1) * columns) : 0;
  const int previousFirst = std::exchange(firstVisibleIndex_, firstIndex),
            previousEnd = std::exchange(endVisibleIndex_, endIndex);
  if (firstIndex == previousFirst && endIndex == previousEnd) return;
  for (int index = firstIndex; index < endIndex; ++index) {
    const bool wasVisible = index >= previousFirst && index < previousEnd;
    if (wasVisible) continue;
    auto reusedRow = std::ranges::find(rows_, index, &Row::index);
    if (reusedRow == rows_.end())
      reusedRow =
          std::ranges::find_if(rows_, [&](const Row& row) { return row.index < firstIndex || row.index >= endIndex; });
    Row* row = reusedRow == rows_.end() ? AddRow() : &*reusedRow;
    if (!row) return;
    PlaceRow(*row, index);
  }
  for (const Row& row : rows_)
    if (row.index < 0) row.object->SetActive(false);
}

void List::Show(int count, Fill fill, const std::function<float(int)>& heightOf) {
  if (!Content()) Box::GetOrAdd(Owner().AddChild("Content"));
  entryCount_ = std::max(0, count);
  fillRow_ = std::move(fill);
  if (rows_.empty()) {
    const Row* first = AddRow();
    if (!first) return;
    const Box& box = *Box::Find(*first->object);
    uniformLineLength_ = OnMainAxis(box.size) > 0 ? OnMainAxis(box.size) : OnMainAxis(box.Area().Size());
  }
  lineStarts_.clear();
  if (heightOf) {
    float lineStart = 0;
    for (int line = 0; line < GetLineCount(); ++line) {
      lineStarts_.push_back(lineStart);
      lineStart += heightOf(line * columns) + OnMainAxis(spacing);
    }
    lineStarts_.push_back(lineStart);
  }
  for (Row& row : rows_) row.index = -1;
  firstVisibleIndex_ = endVisibleIndex_ = -1;
  OnResized();
}

void List::Refresh() {
  if (!fillRow_) return;
  for (size_t i = 0; i < rows_.size(); ++i)
    if (const Row row = rows_[i]; row.index >= firstVisibleIndex_ && row.index < endVisibleIndex_)
      fillRow_(*row.object, row.index);
}

void List::SetContentId(int contentId) {
  if (std::exchange(contentId_, contentId) != contentId) ScrollTo(0);
}

Object* List::FindRow(int index) const {
  for (const Row& row : rows_)
    if (row.index == index && index >= firstVisibleIndex_ && index < endVisibleIndex_) return row.object;
  return nullptr;
}

void List::ForEachRow(const Fill& visit) {
  for (int index = firstVisibleIndex_; index < endVisibleIndex_; ++index)
    if (Object* found = FindRow(index)) visit(*found, index);
}

// ---- moving ----

void List::OnResized() {
  Box* content = Content();
  if (!content || rows_.empty()) return;
  // If `snaps` is true, there is more space at both ends, so that the first and last rows can be in the centre.
  const float viewLength = GetViewLength();
  const bool needsSpaceForCentering = snaps && entryCount_;
  const float spaceBefore = needsSpaceForCentering ? (viewLength - GetLineLength(0)) / 2 : margins.x;
  if (std::exchange(leadingSpace_, spaceBefore) != spaceBefore) {  // all rows have moved
    for (Row& row : rows_) row.index = -1;
    firstVisibleIndex_ = endVisibleIndex_ = -1;
  }
  const int lastLine = GetLineCount() - 1;
  const float spaceBehind = needsSpaceForCentering ? (viewLength - GetLineLength(lastLine)) / 2 : margins.y;
  const float length = entryCount_ ? GetLineStart(lastLine) + GetLineLength(lastLine) + spaceBehind : 0;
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

void List::OnMoved() {
  UpdateRows();
  const int newCenteredIndex = FindIndexAtCenter(OnMainAxis(Offset()));
  if (newCenteredIndex == centeredIndex_) return;
  centeredIndex_ = newCenteredIndex;
  currentChanged.Emit(newCenteredIndex);
}

void List::ScrollTo(int index, float alignment) {
  const Vec2 maxOffset = GetMaxOffset(), offset = GetScrollOffsetToShow(index, alignment);
  SetPosition({maxOffset.x > 0 ? offset.x / maxOffset.x : 0, maxOffset.y > 0 ? 1 - offset.y / maxOffset.y : 1});
}

void List::ScrollSmoothlyTo(int index, float alignment) {
  ScrollSmoothlyToOffset(GetScrollOffsetToShow(index, alignment));
}

void List::OnReleased(bool wasDragged) {
  if (!snaps || entryCount_ == 0) return;
  if (!wasDragged) return ScrollSmoothlyTo(centeredIndex_, centerAlignment);  // the finger has stopped a glide
  mustReportStop_ = true;
  const float offset = OnMainAxis(Offset()), distance = offset - OnMainAxis(DragStartOffset());
  int targetIndex = FindIndexAtCenter(offset);
  // A fast swipe always moves the list to another entry, even if the swipe was short.
  const bool isSameEntry = targetIndex == FindIndexAtCenter(OnMainAxis(DragStartOffset()));
  constexpr double maxSwipeSeconds = 0.3, minUnitsPerSecond = 20;
  const bool isFastSwipe = DragSeconds() < maxSwipeSeconds && std::abs(distance) > minUnitsPerSecond * DragSeconds();
  if (isSameEntry && isFastSwipe) targetIndex += distance > 0 ? columns : -columns;
  ScrollSmoothlyTo(targetIndex, centerAlignment);
}

bool List::OnWheel(Vec2 steps) {
  if (!snaps) return Scroll::OnWheel(steps);
  if (!WantsDrag(steps)) return false;
  if (IsDragging()) return true;
  mustReportStop_ = true;
  const bool isForward = vertical ? steps.y < 0 : steps.x > 0;
  ScrollSmoothlyTo(centeredIndex_ + (isForward ? columns : -columns), centerAlignment);
  return true;
}

void List::OnArrived() {
  if (snaps && std::exchange(mustReportStop_, false)) stoppedAtEntry.Emit(centeredIndex_);
}
