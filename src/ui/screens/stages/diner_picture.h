// A picture of a chapter's diner: the room with guests, the player's deck as cooks, and the first dish of the chapter.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "ui/frame/ui_part.h"

class UIDinerPicture : public UIPart {
 public:
  void Show(int chapter);

 private:
  WIDGETS(FigureImage, img_Cooks)
  WIDGET(Image, img_Dish)
};
