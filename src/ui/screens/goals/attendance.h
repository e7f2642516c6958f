// The popup of the attendance rewards: one reward for each day on which the player opens the game. It shows the present
// week.
#pragma once

#include "engine/view/clip.h"
#include "engine/view/widgets/figure_image.h"
#include "foundation/ids/character_type.h"
#include "tables/table.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/currency_cell.h"

// The reward of one day. The layout has one version for claimed, claimable and future days, and each may show the
// reward's currencies. Layouts with go_Character can also show a hero.
class UIPopup_Attendance_NormalItem : public UIPart {
 public:
  void Initialize(int day);
  void SetState();

 private:
  void SetItem(const Rewards& rewards);
  void ShowCharacter(CharacterType hero);
  void OnClick_Claim();
  void OnClick_Slot();
  WIDGETS(Label, txt_Day)
  WIDGET(Object, go_Disabled)
  WIDGET(Object, go_Enabled)
  WIDGET(Object, go_Passed)
  WIDGET(ClipPlayer, Stamp)
  WIDGETS(UICurrency, uiCurrency1)
  OPTIONAL_WIDGETS(UICurrency, uiCurrency2)
  OPTIONAL_WIDGET(Object, go_Character)  // the widgets below exist only in layouts that have this one
  OPTIONAL_WIDGET(FigureImage, characterSlots)
  OPTIONAL_WIDGET(Label, txt_CharacterNames)
  OPTIONAL_WIDGET(Label, txt_Tier)
  OPTIONAL_WIDGET(Image, img_Gift)  // large picture of the reward; hidden if the reward is a hero
  CLICKS(OnClick_Claim, OnClick_Slot)
  int day_ = 0;
  CharacterType character_ = CharacterType::None;
};

class UIPopup_Attendance : public UIPopup<UIPopup_Attendance> {
 public:
  void Initialize() override;
  void OnEnter() {}
  UIPopup_Attendance_NormalItem* GetItem(int index) const;

 private:
  WIDGETS(UIPopup_Attendance_NormalItem, items)
};
