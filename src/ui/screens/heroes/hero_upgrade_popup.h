// The popups that upgrade a hero: its level, its awakening or its infusion. They show the present and the next values,
// the price, and one button. All three use the same class, with different layouts.
//
// The button also works during animations. Each upgrade plays the clip of the popup's root, and a tap on the background
// skips the clip. The upgrade is saved before its clip begins. The popup may show the result later, so that it appears
// together with an effect of the clip.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "playerdata/rules/hero_upgrade.h"
#include "ui/frame/components.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/value_change.h"
#include "ui/kit/cards/ability_row.h"

struct CharacterData;

#define HERO_UPGRADES(X) X(Level, 0) X(Awake, 1) X(Infusion, 2)
ENUM(HeroUpgrade, uint8_t, HERO_UPGRADES)

// A value, its next value and the difference: "980 > 1040", "+60".
class UIStatChange : public UIValueChange {
 public:
  void Show(float value, float next);  // shows only `value` if `next` is equal

  std::string unit;  // follows each number, such as "%"
  FIELDS(unit)

 private:
  WIDGET(Label, txt_Gain)
};

class HeroUpgradePopup : public IUIPopup {
 public:
  void Initialize() override;
  void OnEnter(::CharacterType hero);
  void OnExit() override { SetRewardPopupVisible(true); }

  ::CharacterType CharacterType = ::CharacterType::None;
  Object& UpgradeButton() const { return *go_EnableButton; }

  HeroUpgrade upgrade = HeroUpgrade::Level;
  float resultTime = 0;  // the time of the clip, in seconds, at which the result of an upgrade is shown
  FIELDS_AFTER(IUIPopup, upgrade, resultTime)

 protected:
  void LateFrame(float seconds) override;

 private:
  void Refresh();
  void UpdateUpgradeButton();
  void ShowLevel(const CharacterData& row, const HeroLevels& levels);
  void ShowAwakening(const CharacterData& row, const HeroLevels& levels);
  void ShowInfusion(const CharacterData& row, const HeroLevels& levels);
  void ShowResult();
  void ShowIdleState();
  void SetRewardPopupVisible(bool isVisible);
  void OnClick_Upgrade();
  void OnClick_Skip();

  OPTIONAL_WIDGET(Label, txt_Name)
  WIDGET(Label, txt_Desc)
  WIDGET(FigureImage, img_Hero)
  OPTIONAL_WIDGET(UIStatChange, level)  // each of the three layouts has some of the following widgets
  OPTIONAL_WIDGET(UIStatChange, power)
  OPTIONAL_WIDGET(UIStatChange, support)
  OPTIONAL_WIDGET(Label, txt_Cheer)
  OPTIONAL_WIDGET(Label, txt_Reached)  // visible during the animation of a new level
  OPTIONAL_WIDGET(Label, txt_PrevLevel)
  OPTIONAL_WIDGET(Label, txt_NextLevel)
  OPTIONAL_WIDGETS(Object, go_NextLevel)
  OPTIONAL_WIDGETS(UIAbilityRow, abilities)
  OPTIONAL_WIDGET(UICost, money)
  WIDGET(Object, go_LevelUp)
  WIDGET(Object, go_EnableButton)
  WIDGET(UICost, stones)
  CLICKS(OnClick_Upgrade, OnClick_Skip)
  Widget<ClipPlayer> figure_{this, "img_Hero"};
  bool isDirty_ = false;
  bool isRevealPending_ = false;  // whether the result of the last upgrade isn't shown yet
};

class UIPopup_HeroUpgrade_Level : public UIPopup<UIPopup_HeroUpgrade_Level, HeroUpgradePopup> {};
class UIPopup_HeroUpgrade_Awake : public UIPopup<UIPopup_HeroUpgrade_Awake, HeroUpgradePopup> {};
class UIPopup_HeroUpgrade_Infusion : public UIPopup<UIPopup_HeroUpgrade_Infusion, HeroUpgradePopup> {};
