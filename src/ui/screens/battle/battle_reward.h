// Shows a reward of a new level or a box: a hero, a passive skill or gold. Each type has its own background colour.
#pragma once

#include "battle/stage/battle_data.h"
#include "ui/frame/ui_part.h"

class UIBattleReward : public UIPart {
 public:
  virtual void SetItem(const ::LevelUpDataInfo& info);
  ::LevelUpDataInfo LevelUpDataInfo;  // the shown reward

  // The beginning of the background picture's name; the type is added: hero, skill, ult or gold.
  std::string background = "ui/tile-";
  FIELDS(background)

 protected:
  void SetBackground(std::string_view kind) { bgImage->SetPicture(background + std::string(kind)); }
  void ShowStars(int starCount);  // the number of lit stars; a negative number hides all stars
  WIDGET(Image, bgImage)
  WIDGET(Image, iconImage)
  WIDGET(Label, descText)
  WIDGETS(Image, starImages)
  WIDGET(Object, starImage_Ult)  // the large star for the highest level of a skill
};

std::string GetGoldText(const BigInteger& gold);  // such as "24 Gold"
