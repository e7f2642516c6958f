// Where the battle stands: who is on the board, which skills have grown, what was collected, who did how much.
#pragma once

#include "engine/view/widgets/list.h"
#include "ui/screens/battle/earned.h"
#include "ui/screens/battle/pausing.h"

// A hero of the board, or a passive skill, with its stars.
class UIPopup_StagePause_Item_SkillHero : public UIPart {
 public:
  void Set(CharacterType type, int lv);
  void Set(PassiveSkillType type, int lv);

 private:
  void Show(std::string_view ground, const std::string& icon, int stars);
  WIDGET(Image, img_BG)
  WIDGET(Image, img_Icon)
  WIDGETS(Image, img_Stars)
  WIDGET(Object, img_UltStar)
};

class UIPopup_StagePause : public UIPopup<UIPopup_StagePause, UIPausingPopup> {
 public:
  void OnEnter();

 private:
  void ShowHeroes();
  void ShowSkills();
  void OnClick_Exit();
  WIDGET(Label, txt_Stage)
  WIDGET(List, heroInfiniteScroll)
  WIDGET(List, skillInfiniteScroll)
  WIDGET(List, ingredientInfiniteScroll)
  WIDGET(UIPopup_Item_DamageMeter, itemDamageMeter)
  CLICKS(OnClick_Exit)
};
