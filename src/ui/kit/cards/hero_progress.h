// Shows the player's progress with a hero in one line: the level, the number of stars, and how many of the cards for
// the next star he has. Hidden for a hero that the player doesn't own.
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
