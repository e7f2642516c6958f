// Shows a reward that the player gets in a battle for a new level or from a box: a hero, a passive skill or gold. Each
// type of reward has its own background colour.
#pragma once

#include "battle/stage/battle_data.h"
#include "ui/frame/ui_part.h"

class UIBattleReward : public UIPart {
 public:
  virtual void SetItem(const ::LevelUpDataInfo& info);
  ::LevelUpDataInfo LevelUpDataInfo;  // the shown reward

  // The prefix of the background pictures. The type of the reward is added to it, such as "ui/tile-hero".
  std::string background = "ui/tile-";
  FIELDS(background)

 protected:
  static constexpr int noStarRow = -1;
  void SetBackground(std::string_view nameEnd) { bgImage->SetPicture(background + std::string(nameEnd)); }
  void ShowStars(int starCount);  // the number of lit stars; `noStarRow` also hides the unlit stars
  WIDGET(Image, bgImage)
  WIDGET(Image, iconImage)
  WIDGET(Label, descText)
  WIDGETS(Image, starImages)
  WIDGET(Object, starImage_Ult)  // the large star for the highest level of a skill
};

std::string GetGoldText(const BigInteger& gold);  // such as "24 Gold"
