// The popup with the attendance rewards. The player gets one reward for each day on which he opens the game. The popup
// shows the seven rewards of the present week.
#pragma once

#include "engine/view/clip.h"
#include "engine/view/widgets/figure_image.h"
#include "foundation/ids/character_type.h"
#include "tables/table.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/currency_cell.h"

// Shows the reward of one day. go_Passed is visible if the reward was claimed, go_Enabled if it can be claimed, and
// go_Disabled for a future day.
class UIPopup_Attendance_NormalItem : public UIPart {
 public:
  void Initialize(int day);  // from 1; only days on which the player opens the game are counted
  void SetState();           // shows the version for a claimed, claimable or future reward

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
  OPTIONAL_WIDGET(Object, go_Character)  // the next three widgets exist only in layouts with go_Character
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
