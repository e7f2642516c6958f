// The buttons at the sides of the battle screen: items and active skills on the left; pause, speed and auto-collect on
// the right.
#pragma once

#include <map>

#include "ui/screens/battle/battle.h"

class UIInGame_LeftTabController : public UIBattleController<UIInGame_LeftTabController> {
 public:
  void OnEnter() override;
  void OnExit() override;
  void RefreshButton();
  void CreateActiveSkillButton(CharacterType hero);  // does nothing for a hero without an active skill
  void SetActiveSkillButtonState(CharacterType hero, bool isReady);

 protected:
  void OnUpdate(float seconds) override;

 private:
  void OnClick_Revive();
  void OnClick_Recovery();
  void OnClick_DamageBuff();
  void OnClickActiveSkillButton(CharacterType hero);
  WIDGET(Object, go_Revive_Tooltip)
  WIDGETS(Object, go_Item_Revive)  // two versions of the button: for a usable item, and after the last allowed use
  WIDGETS(Object, go_Item_Recovery)
  WIDGETS(Object, go_Item_DamageBuff)
  WIDGETS(Label, txt_Item_Revive)
  WIDGETS(Label, txt_Item_Recovery)
  WIDGETS(Label, txt_Item_DamageBuff)
  WIDGET(Object, go_Fx_DamageBuff)
  WIDGET(Object, ActiveSkills)
  CLICKS(OnClick_Revive, OnClick_Recovery, OnClick_DamageBuff, OnClickActiveSkillButton)
  std::map<CharacterType, Handle<Object>> activeSkillButtons_;
  float reviveTooltipSecondsLeft_ = 0;  // game seconds until the tooltip of the revive item is hidden
  static constexpr int noBerserkSeconds = -1;
  int shownBerserkSeconds_ = noBerserkSeconds;  // the remaining seconds of the berserk effect, as the button shows them
};

class UIInGame_RightTabController : public UIBattleController<UIInGame_RightTabController> {
 public:
  void OnEnter() override;
  void Refresh();  // also applies the player's auto-collect setting to the battle

 protected:
  void OnUpdate(float seconds) override;

 private:
  void OnClick_Pause();
  void OnClick_TimeScale();
  void OnClick_AutoCollect();
  WIDGET(Object, go_PauseButton)
  WIDGET(Object, go_SpeedButton)
  WIDGET(Object, go_AutoCollectButton)
  WIDGET(Object, go_AutoCollectButton_Enable)
  WIDGET(Object, go_AutoCollectButton_Disable)
  WIDGETS(Label, txt_TimeScale)
  WIDGET(Object, go_UnlockSpeed)
  WIDGET(Label, txt_UnlockSpeed)
  CLICKS(OnClick_Pause, OnClick_TimeScale, OnClick_AutoCollect)
  float unlockTooltipSecondsLeft_ = 0;  // game seconds until go_UnlockSpeed is hidden
};
