// A list in which things stand in groups, each below a title line. Beside a List whose row is layouts/kit/group-line,
// or one that looks different and has the same parts:
//
//   {"name": "Heroes", "List": {"row": "layouts/kit/group-line"}, "UIGroupedList": {"cell": "layouts/cells/hero-slot"}}
//   Heroes->Show({{"My heroes", 12, "12/33"}, {"Still out there", 21}}, [&](Object& cell, int group, int index) { ...
//   });
#pragma once

#include "engine/view/widgets/list.h"
#include "ui/frame/ui_part.h"
#include "ui/kit/cards/tier_look.h"

class UIGroupedList : public UIPart {
 public:
  struct Group {
    std::string title;         // "": none
    int count = 0;             // a group without things isn't shown
    std::string note;          // at the other end of the title line
    Tier tier = Tier::Normal;  // for a title line that wears its colour
  };
  using Fill = std::function<void(Object& cell, int group, int index)>;
  void Show(std::vector<Group> groups, Fill fill);  // again when some come or go; it stays where it was scrolled to
  void Refresh() { Owner().Get<List>()->Refresh(); }

  // settings
  std::string cell;
  int columns = 0;  // in a line; 0: as many as fit
  float titleHeight = 76, lineHeight = 232;
  FIELDS(cell, columns, titleHeight, lineHeight)

 private:
  struct Line {
    int group, first, count;  // 0 things: the title
  };
  void ShowLine(Object& row, const Line& line);
  std::vector<Group> groups_;
  std::vector<Line> lines_;
  Fill fill_;
};
