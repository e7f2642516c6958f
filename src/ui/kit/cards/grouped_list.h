// A list of groups, each with a title line. It needs a List beside it, whose row is layouts/kit/group-line, or another
// layout with the same parts:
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
    int count = 0;             // a group with 0 isn't shown
    std::string note;          // a text at the other end of the title line
    Tier tier = Tier::Normal;  // for title lines in the tier's colour
  };
  using Fill = std::function<void(Object& cell, int group, int index)>;
  void Show(std::vector<Group> groups, Fill fill);  // call it again after changes; the scroll position stays
  void Refresh() { Owner().Get<List>()->Refresh(); }

  // settings
  std::string cell;
  int columns = 0;  // per line; 0: as many as fit
  float titleHeight = 76, lineHeight = 232;
  FIELDS(cell, columns, titleHeight, lineHeight)

 private:
  struct Line {
    int group, first, count;  // `count` 0: the title line
  };
  void ShowLine(Object& row, const Line& line);
  std::vector<Group> groups_;
  std::vector<Line> lines_;
  Fill fill_;
};
