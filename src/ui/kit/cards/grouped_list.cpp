/*
 * Flattens groups of cells into lines that a List can show: an optional title line, then lines
 * with a limited number of cells. Show computes the lines and gives the List callbacks that look
 * them up by index, so groups_, lines_ and showCell_ must stay in step until the next call.
 */
#include "ui/kit/cards/grouped_list.h"

#include "engine/world/template.h"

COMPONENT(UIGroupedList)

void UIGroupedList::Show(std::vector<Group> groups, ShowCell showCell) {
  groups_ = std::move(groups);
  showCell_ = std::move(showCell);
  lines_.clear();
  constexpr float cellWidth = 200, spacing = 16;  // the values of layouts/kit/group-line
  const float width = Box::Find(Owner())->Area().Size().x;
  // The last cell has no spacing after it, so one spacing is added to the width: 1064 fits (1064 +
  // 16) / (200 + 16) = 5 cells.
  const int cellsPerLine = columns > 0 ? columns : std::max(1, int((width + spacing) / (cellWidth + spacing)));
  for (int groupIndex = 0; groupIndex < int(groups_.size()); ++groupIndex) {
    const Group& group = groups_[size_t(groupIndex)];
    const Line titleLine{.groupIndex = groupIndex};
    if (!group.title.empty() && group.count > 0) lines_.push_back(titleLine);
    // With 12 cells and 5 per line, the lines start at 0, 5 and 10, and the last has 2 cells.
    for (int firstCellIndex = 0; firstCellIndex < group.count; firstCellIndex += cellsPerLine)
      lines_.push_back({groupIndex, firstCellIndex, std::min(cellsPerLine, group.count - firstCellIndex)});
  }
  Owner().Get<List>()->Show(
      int(lines_.size()),
      [this](Object& lineObject, int lineIndex) { ShowLine(lineObject, lines_[size_t(lineIndex)]); },
      [this](int lineIndex) { return lines_[size_t(lineIndex)].IsTitle() ? titleHeight : lineHeight; });
}

void UIGroupedList::ShowLine(Object& lineObject, const Line& line) {
  Object &title = *lineObject.Find("Title"), &cells = *lineObject.Find("Cells");
  title.SetActive(line.IsTitle());
  cells.SetActive(!line.IsTitle());
  if (line.IsTitle()) {
    const Group& group = groups_[size_t(line.groupIndex)];
    title.Find<Label>("txt_Title")->SetText(group.title);
    title.Find<Label>("txt_Note")->SetText(group.note);
    ApplyTierSkins(title, group.tier);
  }
  while (int(cells.Children().size()) < line.cellCount) CreateObject(cellLayout, cells);
  // Surplus cells are hidden, not destroyed, so the row can serve a longer line again.
  for (int i = 0; i < int(cells.Children().size()); ++i) {
    Object& cellObject = *cells.Children()[size_t(i)];
    const bool isCellUsed = i < line.cellCount;
    cellObject.SetActive(isCellUsed);
    if (isCellUsed) showCell_(cellObject, line.groupIndex, line.firstCellIndex + i);
  }
}
