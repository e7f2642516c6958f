// The popup with the details of a hero, and the buttons that upgrade him or put him into the deck.
#pragma once

#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/screens/heroes/hero_panel.h"

class UIPopup_HeroInfo : public UIPopup<UIPopup_HeroInfo> {
 public:
  void Initialize() override;
  // If `hasButtonsToOtherHeroes` is true, the popup has buttons that switch to the other heroes of the deck.
  void OnEnter(::CharacterType hero, bool hasButtonsToOtherHeroes = false);

  ::CharacterType CharacterType = ::CharacterType::None;
  Object& EquipButton() const { return *go_Equip; }
  Object& UpgradeButton() const { return *go_Upgrade; }
  Object& AwakeButton() const { return *go_Awake; }

 protected:
  void OnLateUpdate(float seconds) override;

 private:
  void Refresh();
  void ShowUpgradeCosts(const HeroLevels& levels);
  void OnClick_Equip();
  void OnClick_Upgrade();
  void OnClick_Awake();
  void OnClick_Infusion();
  void OnClick_Step(int direction);  // -1: previous hero of the deck, 1: next hero

  Widget<UIPopup_HeroInfo_Item> heroPanel_{this, "item"};
  WIDGET(Object, go_Bottom)
  WIDGET(Object, go_Equip)
  WIDGET(Object, go_Upgrade)
  WIDGET(Object, go_Awake)
  WIDGET(Object, go_Infusion)
  WIDGET(Object, go_MaxLevel)
  WIDGET(Object, go_Noti_Awake)
  WIDGETS(Object, go_Noti_Upgrade)
  WIDGET(Object, go_Button_Prev)
  WIDGET(Object, go_Button_Next)
  WIDGET(Object, go_IngdList)
  WIDGET(UICost, go_Card)
  WIDGETS(UICost, go_Stone)  // [0] for the next level, [1] for the next infusion
  WIDGET(UICost, go_Currency)
  CLICKS(OnClick_Equip, OnClick_Upgrade, OnClick_Awake, OnClick_Infusion, OnClick_Step)
  bool needsRefresh_ = false;  // whether the popup has to be refreshed at the end of this frame
};

// The popup with the details of another player's hero. It has no buttons for upgrades.
class UIPopup_HeroInfo_Default : public UIPopup<UIPopup_HeroInfo_Default> {
 public:
  void OnEnter(CharacterType hero, int level, int awakening, int infusion) {
    heroPanel_->Set({hero, level, awakening, infusion});
  }

 private:
  Widget<UIPopup_HeroInfo_Item> heroPanel_{this, "item"};
};
