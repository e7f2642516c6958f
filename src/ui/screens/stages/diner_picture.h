// A chapter's diner as a picture: its room and guests, the player's team at the stoves, and its first dish.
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
