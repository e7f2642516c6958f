// Where a hero grows, as often as the player can pay: what it is, what it becomes, the price, and one button. Levels,
// awakenings and infusions are one class; what each shows and how it celebrates stands in its layout.
//
// The button works all the time. Each step is celebrated by the clip of the popup's root, and a tap on the ground ends
// that. What the step gives is the player's before it begins; where a flash belongs to the clip, it is shown with that.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "playerdata/rules/hero_upgrade.h"
#include "ui/frame/components.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/change.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/cards/ability_row.h"

struct CharacterData;

#define HERO_UPGRADES(X) X(Level, 0) X(Awake, 1) X(Infusion, 2)
ENUM(HeroUpgrade, uint8_t, HERO_UPGRADES)

// A number that grows: "980 > 1040", and "+60" beside it.
class UIStatChange : public UIChange {
 public:
  void Show(float now, float next);  // the same twice: it doesn't grow

  std::string unit;  // behind each number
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
  float secret = 0;  // seconds of the clip until one sees what has become of the hero
  FIELDS_AFTER(IUIPopup, upgrade, secret)

 protected:
  void LateFrame(float seconds) override;

 private:
  void Refresh();
  void ShowIfPaid();
  void ShowLevel(const CharacterData& row, const HeroLevels& levels);
  void ShowAwakening(const CharacterData& row, const HeroLevels& levels);
  void ShowInfusion(const CharacterData& row, const HeroLevels& levels);
  void Reveal();
  void Rest();
  void SetRewardPopupVisible(bool isShown);
  void OnClick_Upgrade();
  void OnClick_Skip();

  OPTIONAL_WIDGET(Label, txt_Name)
  WIDGET(Label, txt_Desc)
  WIDGET(FigureImage, img_Hero)
  OPTIONAL_WIDGET(UIStatChange, level)  // each kind of upgrade has some of these
  OPTIONAL_WIDGET(UIStatChange, power)
  OPTIONAL_WIDGET(UIStatChange, support)
  OPTIONAL_WIDGET(Label, txt_Cheer)
  OPTIONAL_WIDGET(Label, txt_Reached)  // while a level is celebrated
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
  bool isStale_ = false;
  bool isSecret_ = false;
};

class UIPopup_HeroUpgrade_Level : public UIPopup<UIPopup_HeroUpgrade_Level, HeroUpgradePopup> {};
class UIPopup_HeroUpgrade_Awake : public UIPopup<UIPopup_HeroUpgrade_Awake, HeroUpgradePopup> {};
class UIPopup_HeroUpgrade_Infusion : public UIPopup<UIPopup_HeroUpgrade_Infusion, HeroUpgradePopup> {};
