// How far the player has brought a hero, in one line: the level, the number of his stars, and behind them the cards
// that he has for the next star. Of a hero who isn't his it shows nothing.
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
