// Shows a hero's level and stars. The next star costs a number of cards, and a progress bar shows how many of them the
// player already has. The widget is hidden if the player doesn't own the hero.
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
