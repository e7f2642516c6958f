// A list of groups of cells, each with a title line. It needs a List on the same object, with the row layout
// layouts/kit/group-line or another layout with the same widgets:
//
//   {"name": "Heroes", "List": {"row": "layouts/kit/group-line"}, "UIGroupedList": {"cell": "layouts/cells/hero-slot"}}
//   Heroes->Show({{"My heroes", 12, "12/33"}, {"Still out there", 21}}, [&](Object& cell, int group, int index) { ...
//   });
#pragma once

#include "engine/view/widgets/list.h"
#include "ui/frame/ui_part.h"
#include "ui/kit/cards/tier_skin.h"

class UIGroupedList : public UIPart {
 public:
  struct Group {
    std::string title;         // an empty title has no line
    int count = 0;             // the number of cells; a group without cells isn't shown
    std::string note;          // a text at the right end of the title line
    Tier tier = Tier::Normal;  // only for title lines that have the colour of a tier
  };
  using ShowCell = std::function<void(Object& cell, int group, int index)>;
  // Must be called again after changes; the scroll position stays.
  void Show(std::vector<Group> groups, ShowCell showCell);
  void Refresh() { Owner().Get<List>()->Refresh(); }

  // settings
  std::string cell;  // the layout of a cell
  int columns = 0;   // cells per line; 0: as many as fit
  float titleHeight = 76, lineHeight = 232;
  FIELDS(cell, columns, titleHeight, lineHeight)

 private:
  struct Line {
    int group, first, count;  // the first cell of the line and the number of cells; `count` is 0 for a title line
  };
  void ShowLine(Object& row, const Line& line);
  std::vector<Group> groups_;
  std::vector<Line> lines_;
  ShowCell showCell_;
};
