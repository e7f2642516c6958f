/*
 * Shows a long list with few row objects by working out from the scroll offset which lines are in
 * view. Show stores the count and the fill function, measures the first row and forgets which
 * entry each row held, and OnResized sizes the content for all lines. OnScrolled then moves rows
 * to the entries that have come into view. With `snaps`, a release or a wheel step chooses an
 * entry to centre, and OnArrived reports it.
 */
#include "engine/view/widgets/list.h"

#include <algorithm>
#include <cmath>

COMPONENT(List)

namespace {
constexpr float centerAlignment = 0.5f;
}

// ---- positions of lines, from the beginning of the content ----

float List::GetLineStart(int line) const {
  return leadingSpace_ +
         (lineStarts_.empty() ? line * (uniformLineThickness_ + GetScrollAxisValue(spacing)) : lineStarts_[line]);
}

// Each start includes the spacing after the line before it, so the spacing is subtracted again.
// `lineStarts_` has one value more than there are lines, so `line + 1` also exists for the last
// line.
float List::GetLineThickness(int line) const {
  return lineStarts_.empty() ? uniformLineThickness_
                             : lineStarts_[line + 1] - lineStarts_[line] - GetScrollAxisValue(spacing);
}

// Returns the index of the line that is `scrollOffset` units behind the beginning of the content. The space after a
// line belongs to the line.
int List::FindLineAt(float scrollOffset) const {
  int line = 0;
  const float offsetFromFirstLine = scrollOffset - leadingSpace_;
  if (!lineStarts_.empty()) {
    const auto nextLineStart = std::upper_bound(lineStarts_.begin(), lineStarts_.end(), offsetFromFirstLine);
    line = int(nextLineStart - lineStarts_.begin()) - 1;
  } else if (const float lineDistance = uniformLineThickness_ + GetScrollAxisValue(spacing); lineDistance > 0) {
    line = int(std::floor(offsetFromFirstLine / lineDistance));
  }
  return std::clamp(line, 0, std::max(0, GetLineCount() - 1));
}

// Clamps the index, so callers may go past either end. With a view of 600, a line of 80 and an
// alignment of 0.5, the line starts 260 behind the beginning of the view.
Vec2 List::GetScrollOffsetToShow(int entryIndex, float alignment) const {
  if (entryCount_ == 0) return {};
  const int line = std::clamp(entryIndex, 0, entryCount_ - 1) / entriesPerLine;
  const float offset = GetLineStart(line) - alignment * (GetViewLength() - GetLineThickness(line));
  return vertical ? Vec2{0, offset} : Vec2{offset, 0};
}

int List::FindCenteredEntryIndex(float scrollOffset) const {
  const float center = scrollOffset + GetViewLength() / 2;
  // FindLineAt counts the space after a line as a part of the line. Adding half of this space to `center` moves the
  // border between two lines to the middle of the space.
  const int line = FindLineAt(center + GetScrollAxisValue(spacing) / 2);
  return line * entriesPerLine;
}

// ---- rows ----

List::RowWidget* List::AddRow() {
  // Without a template, the first row is the content's first child, and later rows are copies of
  // it. The returned pointer points into `rowWidgets_`, so it is only valid until another row is
  // added.
  Box* content = Content();
  if (!content) return nullptr;
  Object* newRow = nullptr;
  if (!rowTemplate.empty()) {
    newRow = &CreateObject(rowTemplate, content->Owner());
  } else if (rowWidgets_.empty()) {
    if (content->Owner().Children().empty()) return nullptr;
    newRow = content->Owner().Children().front();
    newRow->SetActive(true);
  } else {
    newRow = &CopyObject(*rowWidgets_.front().object, content->Owner());
  }
  Box::GetOrAdd(*newRow);
  return &rowWidgets_.emplace_back(RowWidget{.object = newRow, .index = noEntry});
}

// A reused row still has what `fillRow_` set for its former entry, so `fillRow_` must set
// everything that differs between entries.
void List::PlaceRow(RowWidget& rowWidget, int entryIndex) {
  rowWidget.index = entryIndex;
  rowWidget.object->SetActive(true);
  Box& box = *Box::Find(*rowWidget.object);
  const int line = entryIndex / entriesPerLine, column = entryIndex % entriesPerLine;
  const float columnWidth = 1.f / entriesPerLine, columnSpacing = vertical ? spacing.x : spacing.y;
  // Shares out the spacing so that all columns stay equally wide. With 3 columns and a spacing of
  // 12, the spaces before and behind are 0 and 8, 4 and 4, then 8 and 0. Each column gives up 8,
  // and neighbours are 12 apart.
  const float spaceBefore = columnSpacing * column * columnWidth,
              spaceBehind = columnSpacing * (entriesPerLine - 1 - column) * columnWidth;
  if (vertical) {
    const bool isStretched = box.size.x <= 0;
    box.anchor = {{(column + (isStretched ? 0 : 0.5f)) * columnWidth, 1},
                  {(column + (isStretched ? 1 : 0.5f)) * columnWidth, 1}};
    box.pivot = {0.5f, 1};
    // Lines go down while y grows upwards, so the start is negated. For the same reason, the
    // horizontal case below swaps the spaces before and behind.
    box.position = {isStretched ? 0 : (spaceBefore - spaceBehind) / 2, -GetLineStart(line)};
    box.margin = {{spaceBefore, 0}, {spaceBehind, 0}};
    box.size.y = GetLineThickness(line);
  } else {
    const bool isStretched = box.size.y <= 0;
    box.anchor = {{0, 1 - (column + (isStretched ? 1 : 0.5f)) * columnWidth},
                  {0, 1 - (column + (isStretched ? 0 : 0.5f)) * columnWidth}};
    box.pivot = {0, 0.5f};
    box.position = {GetLineStart(line), isStretched ? 0 : (spaceBehind - spaceBefore) / 2};
    box.margin = {{0, spaceBehind}, {0, spaceBefore}};
    box.size.x = GetLineThickness(line);
  }
  box.MarkLayoutDirty();
  if (fillRow_) fillRow_(*rowWidget.object, entryIndex);
}

// Shows a row object for each visible entry. Reuses the rows of entries that are no longer visible.
void List::UpdateVisibleRows() {
  const float offset = GetScrollAxisValue(Offset());
  const int firstIndex = entryCount_ ? FindLineAt(offset) * entriesPerLine : 0;
  const int endIndex =
      entryCount_ ? std::min(entryCount_, (FindLineAt(offset + GetViewLength()) + 1) * entriesPerLine) : 0;
  const int previousFirst = std::exchange(firstVisibleIndex_, firstIndex),
            previousEnd = std::exchange(endVisibleIndex_, endIndex);
  // Show and OnResized set both ends to -1 to get past this check. An empty list gives 0 and 0,
  // which still differs, so its old rows are hidden below.
  if (firstIndex == previousFirst && endIndex == previousEnd) return;
  for (int index = firstIndex; index < endIndex; ++index) {
    const bool wasVisible = index >= previousFirst && index < previousEnd;
    if (wasVisible) continue;
    // A row that has left the view stays active and keeps its index, so it is preferred when its
    // entry returns. Otherwise, only a row outside the new range is taken, so no visible entry
    // loses its row.
    auto reusedRow = std::ranges::find(rowWidgets_, index, &RowWidget::index);
    if (reusedRow == rowWidgets_.end())
      reusedRow = std::ranges::find_if(rowWidgets_, [&](const RowWidget& rowWidget) {
        return rowWidget.index < firstIndex || rowWidget.index >= endIndex;
      });
    RowWidget* rowWidget = reusedRow == rowWidgets_.end() ? AddRow() : &*reusedRow;
    if (!rowWidget) return;
    PlaceRow(*rowWidget, index);
  }
  for (const RowWidget& rowWidget : rowWidgets_)
    if (rowWidget.index == noEntry) rowWidget.object->SetActive(false);
}

void List::Show(int count, Fill fill, const std::function<float(int)>& heightOf) {
  if (!Content()) Box::GetOrAdd(Owner().AddChild("Content"));
  entryCount_ = std::max(0, count);
  fillRow_ = std::move(fill);
  if (rowWidgets_.empty()) {
    const RowWidget* first = AddRow();
    if (!first) return;
    // Must be measured before PlaceRow overwrites the size. If the Box has no size along the
    // scroll axis, the area from its layout is used.
    const Box& box = *Box::Find(*first->object);
    uniformLineThickness_ =
        GetScrollAxisValue(box.size) > 0 ? GetScrollAxisValue(box.size) : GetScrollAxisValue(box.Area().Size());
  }
  lineStarts_.clear();
  if (heightOf) {
    // With heights of 50 and 80 and a spacing of 10, this stores 0, 60 and 150. Only the first
    // entry of each line is asked for its height.
    float lineStart = 0;
    for (int line = 0; line < GetLineCount(); ++line) {
      lineStarts_.push_back(lineStart);
      lineStart += heightOf(line * entriesPerLine) + GetScrollAxisValue(spacing);
    }
    lineStarts_.push_back(lineStart);
  }
  for (RowWidget& rowWidget : rowWidgets_) rowWidget.index = noEntry;
  firstVisibleIndex_ = endVisibleIndex_ = -1;
  OnResized();
}

void List::Refresh() {
  if (!fillRow_) return;
  // The index and the copy stay valid even if `fillRow_` causes rows to be added, which can move
  // the vector's elements.
  for (size_t i = 0; i < rowWidgets_.size(); ++i)
    if (const RowWidget rowWidget = rowWidgets_[i];
        rowWidget.index >= firstVisibleIndex_ && rowWidget.index < endVisibleIndex_)
      fillRow_(*rowWidget.object, rowWidget.index);
}

void List::ScrollToStartIfContentChanged(int contentId) {
  if (std::exchange(contentId_, contentId) != contentId) ScrollTo(0);
}

// Rows outside the view keep their old index, so the visible range must be checked too.
Object* List::FindRow(int index) const {
  for (const RowWidget& rowWidget : rowWidgets_)
    if (rowWidget.index == index && index >= firstVisibleIndex_ && index < endVisibleIndex_) return rowWidget.object;
  return nullptr;
}

void List::ForEachRow(const Fill& visit) {
  for (int index = firstVisibleIndex_; index < endVisibleIndex_; ++index)
    if (Object* found = FindRow(index)) visit(*found, index);
}

// ---- moving ----

void List::OnResized() {
  Box* content = Content();
  if (!content || rowWidgets_.empty()) return;
  // If `snaps` is true, there is more space at both ends, so that the first and last rows can be in the centre.
  const float viewLength = GetViewLength();
  const bool needsSpaceForCentering = snaps && entryCount_;
  // With a view of 600 and a first line of 80, this is 260, so the first line is centred at offset
  // 0.
  const float spaceBefore = needsSpaceForCentering ? (viewLength - GetLineThickness(0)) / 2 : margins.x;
  if (std::exchange(leadingSpace_, spaceBefore) != spaceBefore) {  // all rows have moved
    for (RowWidget& rowWidget : rowWidgets_) rowWidget.index = noEntry;
    firstVisibleIndex_ = endVisibleIndex_ = -1;
  }
  const int lastLine = GetLineCount() - 1;
  const float spaceBehind = needsSpaceForCentering ? (viewLength - GetLineThickness(lastLine)) / 2 : margins.y;
  const float length = entryCount_ ? GetLineStart(lastLine) + GetLineThickness(lastLine) + spaceBehind : 0;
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

// Updates the rows before sending the signal, so that a listener can already find the new row with
// FindRow.
void List::OnScrolled() {
  UpdateVisibleRows();
  const int newCenteredIndex = FindCenteredEntryIndex(GetScrollAxisValue(Offset()));
  if (newCenteredIndex == centeredIndex_) return;
  centeredIndex_ = newCenteredIndex;
  centeredEntryChanged.Emit(newCenteredIndex);
}

void List::ScrollTo(int index, float alignment) {
  const Vec2 maxOffset = GetMaxOffset(), offset = GetScrollOffsetToShow(index, alignment);
  // The position is a fraction of the largest offset, and y is 1 at the top: an offset of 300 out
  // of 900 gives 2/3. If nothing can scroll, the fixed values avoid a division by 0.
  SetPosition({maxOffset.x > 0 ? offset.x / maxOffset.x : 0, maxOffset.y > 0 ? 1 - offset.y / maxOffset.y : 1});
}

void List::ScrollSmoothlyTo(int index, float alignment) {
  ScrollSmoothlyToOffset(GetScrollOffsetToShow(index, alignment));
}

void List::OnReleased(bool wasDragged) {
  if (!snaps || entryCount_ == 0) return;
  if (!wasDragged) return ScrollSmoothlyTo(centeredIndex_, centerAlignment);  // a tap has stopped the moving list
  mustEmitStoppedAtEntry_ = true;
  const float offset = GetScrollAxisValue(Offset()), distance = offset - GetScrollAxisValue(DragStartOffset());
  int targetIndex = FindCenteredEntryIndex(offset);
  // A fast swipe always moves the list to another entry, even if the swipe was short.
  const bool isSameEntry = targetIndex == FindCenteredEntryIndex(GetScrollAxisValue(DragStartOffset()));
  constexpr double maxSwipeSeconds = 0.3, minUnitsPerSecond = 20;
  // A drag of 0.2 seconds must cover more than 4 units. The next line may go past either end,
  // because GetScrollOffsetToShow clamps the index.
  const bool isFastSwipe = DragSeconds() < maxSwipeSeconds && std::abs(distance) > minUnitsPerSecond * DragSeconds();
  if (isSameEntry && isFastSwipe) targetIndex += distance > 0 ? entriesPerLine : -entriesPerLine;
  ScrollSmoothlyTo(targetIndex, centerAlignment);
}

bool List::OnWheel(Vec2 steps) {
  if (!snaps) return Scroll::OnWheel(steps);
  if (!WantsDrag(steps)) return false;
  if (IsDragging()) return true;
  mustEmitStoppedAtEntry_ = true;
  // Wheel steps are positive upwards, but later entries are further down.
  const bool isForward = vertical ? steps.y < 0 : steps.x > 0;
  const int targetIndex = centeredIndex_ + (isForward ? entriesPerLine : -entriesPerLine);
  ScrollByWheelToOffset(GetScrollOffsetToShow(targetIndex, centerAlignment));
  return true;
}

// Clearing the flag reports each movement once. If a tap stops the list before it arrives, the
// flag stays set, and the report follows when the list has settled.
void List::OnArrived() {
  if (snaps && std::exchange(mustEmitStoppedAtEntry_, false)) stoppedAtEntry.Emit(centeredIndex_);
}
