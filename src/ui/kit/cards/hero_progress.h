// Shows a hero's level and stars. A progress bar shows how many of the cards for the next star the player has. The
// widget is hidden if the player doesn't own the hero.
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
