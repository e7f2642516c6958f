// The heroes of the current deck, as figures. They are shown by the children "Hero1" to "Hero5", by their slots:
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
