// The pause popup. It shows the heroes on the board, the passive skills, the rewards and the damage of each hero.
#pragma once

#include "engine/view/widgets/list.h"
#include "ui/screens/battle/battle_summary.h"
#include "ui/screens/battle/pausing_popup.h"

// Shows one passive skill, or one hero from the board. The stars show the hero's merge step or the skill's level.
class UIPopup_StagePause_Item_SkillHero : public UIPart {
 public:
  void Set(CharacterType type, int mergeStep);
  void Set(PassiveSkillType type, int level);

 private:
  static constexpr int largeStarForMaxLevel = -1;  // a value for `starCount`
  void Show(std::string_view background, const std::string& icon, int starCount);
  WIDGET(Image, img_BG)
  WIDGET(Image, img_Icon)
  WIDGETS(Image, img_Stars)
  WIDGET(Object, img_UltStar)
};

class UIPopup_StagePause : public UIPopup<UIPopup_StagePause, UIPausingPopup> {
 public:
  void OnEnter();

 private:
  void ShowHeroesOnBoard();
  void ShowPassiveSkills();
  void OnClick_Exit();
  WIDGET(Label, txt_Stage)
  WIDGET(List, heroInfiniteScroll)
  WIDGET(List, skillInfiniteScroll)
  WIDGET(List, ingredientInfiniteScroll)
  WIDGET(UIPopup_Item_DamageMeter, itemDamageMeter)
  CLICKS(OnClick_Exit)
};
