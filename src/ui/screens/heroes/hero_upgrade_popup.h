// The popups that upgrade a hero: its level, its awakening or its infusion. They show the present and the next values,
// the price, and one button. All three use the same class, with different layouts.
//
// Each upgrade plays a clip. The upgrade is saved before the clip begins, but the popup may show the result later,
// together with an effect of the clip. A tap on the background skips the clip. The upgrade button also works during the
// clip.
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

// Shows how an upgrade changes a value: "980 > 1040" and "+60".
class UIStatChange : public UIValueChange {
 public:
  void Show(float value, float nextValue);  // if both are equal, shows only `value`

  std::string unit;  // follows each number, such as "%"
  FIELDS(unit)

 private:
  WIDGET(Label, txt_Gain)
};

class HeroUpgradePopup : public IUIPopup {
 public:
  void Initialize() override;
  void OnEnter(::CharacterType hero);
  void OnExit() override { SetUpgradeRewardPopupVisible(true); }

  ::CharacterType CharacterType = ::CharacterType::None;
  Object& UpgradeButton() const { return *go_EnableButton; }

  HeroUpgrade upgrade = HeroUpgrade::Level;
  float resultTimeInClip = 0;  // the result of an upgrade appears this many seconds after the start of the clip
  FIELDS_AFTER(IUIPopup, upgrade, resultTimeInClip)

 protected:
  void OnLateUpdate(float seconds) override;

 private:
  void Refresh();
  void DimUpgradeButtonIfTooExpensive();
  void ShowLevelUpgrade(const CharacterData& heroData, const HeroLevels& levels);
  void ShowAwakeningUpgrade(const CharacterData& heroData, const HeroLevels& levels);
  void ShowInfusionUpgrade(const CharacterData& heroData, const HeroLevels& levels);
  void ShowUpgradeResult();
  void ResetForNextUpgrade();
  void SetUpgradeRewardPopupVisible(bool isVisible);
  void OnClick_Upgrade();
  void OnClick_Skip();

  OPTIONAL_WIDGET(Label, txt_Name)
  WIDGET(Label, txt_Desc)
  WIDGET(FigureImage, img_Hero)
  // Each of the three layouts has some of the following widgets.
  OptionalWidget<UIStatChange> levelChange_{this, "level"};
  OptionalWidget<UIStatChange> powerChange_{this, "power"};
  OptionalWidget<UIStatChange> supportChange_{this, "support"};
  OPTIONAL_WIDGET(Label, txt_Cheer)
  OPTIONAL_WIDGET(Label, txt_Reached)  // visible during the animation of a new level
  OPTIONAL_WIDGET(Label, txt_PrevLevel)
  OPTIONAL_WIDGET(Label, txt_NextLevel)
  OPTIONAL_WIDGETS(Object, go_NextLevel)
  OPTIONAL_WIDGETS(UIAbilityRow, abilities)
  OPTIONAL_WIDGET(UICost, money)
  WIDGET(Object, go_LevelUp)
  WIDGET(Object, go_EnableButton)
  WIDGET(UICost, materialCost)
  CLICKS(OnClick_Upgrade, OnClick_Skip)
  Widget<ClipPlayer> heroAnimation_{this, "img_Hero"};
  bool needsRefresh_ = false;
  bool isResultPending_ = false;  // whether the popup still has to show the result of the last upgrade
};

class UIPopup_HeroUpgrade_Level : public UIPopup<UIPopup_HeroUpgrade_Level, HeroUpgradePopup> {};
class UIPopup_HeroUpgrade_Awake : public UIPopup<UIPopup_HeroUpgrade_Awake, HeroUpgradePopup> {};
class UIPopup_HeroUpgrade_Infusion : public UIPopup<UIPopup_HeroUpgrade_Infusion, HeroUpgradePopup> {};
