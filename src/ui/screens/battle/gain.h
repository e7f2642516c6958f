// What a level-up or a box brings: a hero, a passive skill or gold, each on the colour of its kind.
#pragma once

#include "battle/stage/battle_records.h"
#include "ui/frame/ui_part.h"

class UIBattleReward : public UIPart {
 public:
  virtual void SetItem(const ::LevelUpDataInfo& info);
  ::LevelUpDataInfo LevelUpDataInfo;  // that it shows

  std::string background = "ui/tile-";  // the picture behind it but for its kind: hero, skill, ult or gold
  FIELDS(background)

 protected:
  void SetBackground(std::string_view kind) { bgImage->SetPicture(background + std::string(kind)); }
  void ShowStars(int lit);  // of three; a negative number hides them
  WIDGET(Image, bgImage)
  WIDGET(Image, iconImage)
  WIDGET(Label, descText)
  WIDGETS(Image, starImages)
  WIDGET(Object, starImage_Ult)  // the only one of a skill's highest level
};

std::string GoldText(const BigInteger& gold);  // "24 Gold"
