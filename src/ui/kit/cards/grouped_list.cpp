#include "ui/kit/cards/grouped_list.h"

#include "engine/world/template.h"

COMPONENT(UIGroupedList)

void UIGroupedList::Show(std::vector<Group> groups, ShowCell showCell) {
  groups_ = std::move(groups);
  showCell_ = std::move(showCell);
  lines_.clear();
  constexpr float cellWidth = 200, spacing = 16;  // the values of layouts/kit/group-line
  const float width = Box::Find(Owner())->Area().Size().x;
  const int cellsPerLine = columns > 0 ? columns : std::max(1, int((width + spacing) / (cellWidth + spacing)));
  for (int groupIndex = 0; groupIndex < int(groups_.size()); ++groupIndex) {
    const Group& group = groups_[size_t(groupIndex)];
    if (!group.title.empty() && group.count > 0) lines_.push_back({groupIndex, 0, 0});
    for (int first = 0; first < group.count; first += cellsPerLine)
      lines_.push_back({groupIndex, first, std::min(cellsPerLine, group.count - first)});
  }
  Owner().Get<List>()->Show(
      int(lines_.size()), [this](Object& row, int index) { ShowLine(row, lines_[size_t(index)]); },
      [this](int index) { return lines_[size_t(index)].count > 0 ? lineHeight : titleHeight; });
}

void UIGroupedList::ShowLine(Object& row, const Line& line) {
  Object &title = *row.Find("Title"), &cells = *row.Find("Cells");
  title.SetActive(line.count == 0);
  cells.SetActive(line.count > 0);
  if (line.count == 0) {
    title.Find<Label>("txt_Title")->SetText(groups_[size_t(line.group)].title);
    title.Find<Label>("txt_Note")->SetText(groups_[size_t(line.group)].note);
    ApplyTierSkins(title, groups_[size_t(line.group)].tier);
  }
  while (int(cells.Children().size()) < line.count) CreateObject(cell, cells);
  for (int i = 0; i < int(cells.Children().size()); ++i) {
    Object& cellObject = *cells.Children()[size_t(i)];
    cellObject.SetActive(i < line.count);
    if (i < line.count) showCell_(cellObject, line.group, line.first + i);
  }
}
