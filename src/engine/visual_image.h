// Things of the world inside of a canvas: sparks around a counter, a boss on a card. The visuals on its own object and
// below are drawn in the widget's place. What is 1 in the world is 100 wide in a canvas, so give the object that scale:
//
//   {"name": "Sparks", "Box": {}, "scale": 100, "WorldImage": {}, "Particles": {"recipe": "gain"}}
#pragma once

#include "engine/visual.h"
#include "engine/widget.h"

class WorldImage : public WidgetVisual {
 public:
  void Draw(Painter& painter, const PaintStyle& style) const override;
};
