// The heroes of the present deck in person. They stand in the figures "Hero1" to "Hero5" below it, by their slots:
//
//   {"name": "Team", "UITeam": {}, "children": [{"name": "Hero1", "Box": {...}, "FigureImage": {}, "ClipPlayer":
//   {...}}]}
#pragma once

#include "ui/frame/ui_part.h"

class UITeam : public UIPart {
 protected:
  void Created() override;
  void Shown() override { Refresh(); }

 private:
  void Refresh();
};
