#include "ui/kit/cards/grouped_list.h"

#include "engine/world/template.h"

COMPONENT(UIGroupedList)

void UIGroupedList::Show(std::vector<Group> groups, Fill fill) {
  groups_ = std::move(groups);
  fill_ = std::move(fill);
  lines_.clear();
  constexpr float cellWidth = 200, spacing = 16;  // of a group-line
  const float width = Box::Find(Owner())->Area().Size().x;
  const int across = columns > 0 ? columns : std::max(1, int((width + spacing) / (cellWidth + spacing)));
  for (int group = 0; group < int(groups_.size()); ++group) {
    const Group& shown = groups_[size_t(group)];
    if (!shown.title.empty() && shown.count > 0) lines_.push_back({group, 0, 0});
    for (int first = 0; first < shown.count; first += across)
      lines_.push_back({group, first, std::min(across, shown.count - first)});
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
    SetTier(title, groups_[size_t(line.group)].tier);
  }
  while (int(cells.Children().size()) < line.count) Make(cell, cells);
  for (int i = 0; i < int(cells.Children().size()); ++i) {
    Object& thing = *cells.Children()[size_t(i)];
    thing.SetActive(i < line.count);
    if (i < line.count) fill_(thing, line.group, line.first + i);
  }
}
