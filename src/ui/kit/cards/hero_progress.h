// Shows a hero's level, his number of stars, and a gauge with the player's cards for the next star. The widget is
// hidden if the player doesn't own the hero.
#pragma once

#include "foundation/ids/character_type.h"
#include "ui/frame/ui_part.h"

class UIHeroProgress : public UIPart {
 public:
  void Show(CharacterType hero);

 private:
  WIDGET(Image, img_Progress)
  WIDGET(Label, txt_Level)
  WIDGET(Object, go_Stars)
  WIDGET(Label, txt_Stars)
};
