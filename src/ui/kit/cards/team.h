// Shows the heroes of the current deck as figures. The children "Hero1" to "Hero5" show the heroes of the slots 1 to 5:
//
//   {"name": "Team", "UITeam": {}, "children": [{"name": "Hero1", "Box": {...}, "FigureImage": {}, "ClipPlayer":
//   {...}}]}
#pragma once

#include "ui/frame/ui_part.h"

class UITeam : public UIPart {
 protected:
  void OnCreated() override;
  void OnShown() override { Refresh(); }

 private:
  void Refresh();
};
