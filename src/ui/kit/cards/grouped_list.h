// A list of groups of cells, each with a title line. It needs a List on the same object, with the row layout
// layouts/kit/group-line or another layout with the same widgets:
//
//   {"name": "Heroes", "List": {"rowTemplate": "layouts/kit/group-line"},
//     "UIGroupedList": {"cellLayout": "layouts/cells/hero-slot"}}
//
//   Heroes->Show({{"My heroes", 12, "12/33"}, {"Still out there", 21}},
//                [&](Object& cell, int group, int index) { ... });
#pragma once

#include "engine/view/widgets/list.h"
#include "ui/frame/ui_part.h"
#include "ui/kit/cards/tier_skin.h"

class UIGroupedList : public UIPart {
 public:
  struct Group {
    std::string title;         // if empty, the group has no title line
    int count = 0;             // the number of cells; a group without cells isn't shown
    std::string note;          // a text at the right end of the title line
    Tier tier = Tier::Normal;  // only for title lines that have the colour of a tier
  };
  using ShowCell = std::function<void(Object& cell, int group, int index)>;
  // Shows the groups. `showCell` is called for each cell that becomes visible, and must fill the cell. If the number of
  // cells has changed, call Show again. The list keeps its scroll position.
  void Show(std::vector<Group> groups, ShowCell showCell);
  void Refresh() { Owner().Get<List>()->Refresh(); }

  // settings
  std::string cellLayout;
  int columns = 0;  // cells per line; 0: as many as fit
  float titleHeight = 76, lineHeight = 232;
  FIELDS(cellLayout, columns, titleHeight, lineHeight)

 private:
  struct Line {
    int groupIndex = 0, firstCellIndex = 0, cellCount = 0;
    bool IsTitle() const { return cellCount == 0; }
  };
  void ShowLine(Object& row, const Line& line);
  std::vector<Group> groups_;
  std::vector<Line> lines_;
  ShowCell showCell_;
};
