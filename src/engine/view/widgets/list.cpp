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
int List::FindLineAt(float scrollOffset) const {
  int line = 0;
  const float offsetFromFirstLine = scrollOffset - leadingSpace_;
  if (!lineStarts_.empty()) {
    const auto nextLineStart = std::upper_bound(lineStarts_.begin(), lineStarts_.end(), offsetFromFirstLine);
    line = int(nextLineStart - lineStarts_.begin()) - 1;
  } else if (const float lineDistance = uniformLineLength_ + OnMainAxis(spacing); lineDistance > 0) {
    line = int(std::floor(offsetFromFirstLine / lineDistance));
  }
  return std::clamp(line, 0, std::max(0, GetLineCount() - 1));
}

Vec2 List::GetScrollOffsetToShow(int entryIndex, float alignment) const {
  if (entryCount_ == 0) return {};
  const int line = std::clamp(entryIndex, 0, entryCount_ - 1) / columns;
  const float offset = GetLineStart(line) - alignment * (GetViewLength() - GetLineLength(line));
  return vertical ? Vec2{0, offset} : Vec2{offset, 0};
}

int List::FindCenteredEntryIndex(float scrollOffset) const {
  const float center = scrollOffset + GetViewLength() / 2;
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
  } else if (pooledRows_.empty()) {
    if (content->Owner().Children().empty()) return nullptr;
    newRow = content->Owner().Children().front();
    newRow->SetActive(true);
  } else {
    newRow = &CopyObject(*pooledRows_.front().object, content->Owner());
  }
  Box::GetOrAdd(*newRow);
  return &pooledRows_.emplace_back(Row{.object = newRow, .index = noEntry});
}

void List::PlaceRow(Row& pooledRow, int entryIndex) {
  pooledRow.index = entryIndex;
  pooledRow.object->SetActive(true);
  Box& box = *Box::Find(*pooledRow.object);
  const int line = entryIndex / columns, column = entryIndex % columns;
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
  if (fillRow_) fillRow_(*pooledRow.object, entryIndex);
}

// Shows a row object for each visible entry. Reuses the rows of entries that are no longer visible.
void List::UpdateVisibleRows() {
  const float offset = OnMainAxis(Offset());
  const int firstIndex = entryCount_ ? FindLineAt(offset) * columns : 0;
  const int endIndex = entryCount_ ? std::min(entryCount_, (FindLineAt(offset + GetViewLength()) + 1) * columns) : 0;
  const int previousFirst = std::exchange(firstVisibleIndex_, firstIndex),
            previousEnd = std::exchange(endVisibleIndex_, endIndex);
  if (firstIndex == previousFirst && endIndex == previousEnd) return;
  for (int index = firstIndex; index < endIndex; ++index) {
    const bool wasVisible = index >= previousFirst && index < previousEnd;
    if (wasVisible) continue;
    auto reusedRow = std::ranges::find(pooledRows_, index, &Row::index);
    if (reusedRow == pooledRows_.end())
      reusedRow = std::ranges::find_if(pooledRows_, [&](const Row& pooledRow) {
        return pooledRow.index < firstIndex || pooledRow.index >= endIndex;
      });
    Row* pooledRow = reusedRow == pooledRows_.end() ? AddRow() : &*reusedRow;
    if (!pooledRow) return;
    PlaceRow(*pooledRow, index);
  }
  for (const Row& pooledRow : pooledRows_)
    if (pooledRow.index == noEntry) pooledRow.object->SetActive(false);
}

void List::Show(int count, Fill fill, const std::function<float(int)>& heightOf) {
  if (!Content()) Box::GetOrAdd(Owner().AddChild("Content"));
  entryCount_ = std::max(0, count);
  fillRow_ = std::move(fill);
  if (pooledRows_.empty()) {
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
  for (Row& pooledRow : pooledRows_) pooledRow.index = noEntry;
  firstVisibleIndex_ = endVisibleIndex_ = -1;
  OnResized();
}

void List::Refresh() {
  if (!fillRow_) return;
  for (size_t i = 0; i < pooledRows_.size(); ++i)
    if (const Row pooledRow = pooledRows_[i];
        pooledRow.index >= firstVisibleIndex_ && pooledRow.index < endVisibleIndex_)
      fillRow_(*pooledRow.object, pooledRow.index);
}

void List::ScrollToStartIfContentChanged(int contentId) {
  if (std::exchange(contentId_, contentId) != contentId) ScrollTo(0);
}

Object* List::FindRow(int index) const {
  for (const Row& pooledRow : pooledRows_)
    if (pooledRow.index == index && index >= firstVisibleIndex_ && index < endVisibleIndex_) return pooledRow.object;
  return nullptr;
}

void List::ForEachRow(const Fill& visit) {
  for (int index = firstVisibleIndex_; index < endVisibleIndex_; ++index)
    if (Object* found = FindRow(index)) visit(*found, index);
}

// ---- moving ----

void List::OnResized() {
  Box* content = Content();
  if (!content || pooledRows_.empty()) return;
  // If `snaps` is true, there is more space at both ends, so that the first and last rows can be in the centre.
  const float viewLength = GetViewLength();
  const bool needsSpaceForCentering = snaps && entryCount_;
  const float spaceBefore = needsSpaceForCentering ? (viewLength - GetLineLength(0)) / 2 : margins.x;
  if (std::exchange(leadingSpace_, spaceBefore) != spaceBefore) {  // all rows have moved
    for (Row& pooledRow : pooledRows_) pooledRow.index = noEntry;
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

void List::OnScrolled() {
  UpdateVisibleRows();
  const int newCenteredIndex = FindCenteredEntryIndex(OnMainAxis(Offset()));
  if (newCenteredIndex == centeredIndex_) return;
  centeredIndex_ = newCenteredIndex;
  centeredEntryChanged.Emit(newCenteredIndex);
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
  int targetIndex = FindCenteredEntryIndex(offset);
  // A fast swipe always moves the list to another entry, even if the swipe was short.
  const bool isSameEntry = targetIndex == FindCenteredEntryIndex(OnMainAxis(DragStartOffset()));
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
