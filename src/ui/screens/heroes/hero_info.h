// The card of a hero: who it is, what it can do, and the ways to make it stronger or put it into the team.
#pragma once

#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/screens/heroes/hero_panel.h"

class UIPopup_HeroInfo : public UIPopup<UIPopup_HeroInfo> {
 public:
  void Initialize() override;
  void OnEnter(::CharacterType hero, bool arrows = false);  // with arrows to the others of the deck

  ::CharacterType CharacterType = ::CharacterType::None;
  Object& EquipButton() const { return *go_Equip; }
  Object& UpgradeButton() const { return *go_Upgrade; }
  Object& AwakeButton() const { return *go_Awake; }

 protected:
  void LateFrame(float seconds) override;

 private:
  void Refresh();
  void ShowCosts(const HeroLevels& levels);
  void OnClick_Equip();
  void OnClick_Upgrade();
  void OnClick_Awake();
  void OnClick_Infusion();
  void OnClick_Step(int way);  // -1 or 1, around the deck

  WIDGET(UIPopup_HeroInfo_Item, item)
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
  WIDGETS(UICost, go_Stone)  // of training, then of infusion
  WIDGET(UICost, go_Currency)
  CLICKS(OnClick_Equip, OnClick_Upgrade, OnClick_Awake, OnClick_Infusion, OnClick_Step)
  bool isStale_ = false;  // something changed that it shows: it draws itself anew once, at the end of the frame
};

// Another player's hero: only what it is.
class UIPopup_HeroInfo_Default : public UIPopup<UIPopup_HeroInfo_Default> {
 public:
  void OnEnter(CharacterType hero, int level, int awakening, int infusion) {
    item->Set({hero, level, awakening, infusion});
  }

 private:
  WIDGET(UIPopup_HeroInfo_Item, item)
};
