// The popup that puts a relic into the current deck. A deck can't contain two relics of the same kind.
#pragma once

#include "ui/frame/popup.h"
#include "ui/screens/relics/relic_parts.h"

// Shows one relic slot of the deck. An arrow marks the slot if the player can put the new relic there.
class UIDeckRelicSlot : public UIPart {
 public:
  void Show(int slotNo, const UserRelicInfo* relic, bool canPutRelicHere, UIItem_Slot::TapCallback onclick);

 private:
  WIDGET(UIItem_Slot_Relic, Slot)
  WIDGET(Object, go_Locked)
  WIDGET(Label, txt_UnlockLevel)
  WIDGET(Object, go_Free)
  WIDGET(Object, go_Arrow)
  WIDGET(Object, go_Power)
  WIDGET(Label, txt_Power)
};

class UIPopup_RelicChange : public UIPopup<UIPopup_RelicChange> {
 public:
  void Initialize() override;
  void OnEnter(int relicKey);

 private:
  // Shows the relic slots of the deck, and marks those that can take `relic`.
  void SetDeckSlot(const UserRelicInfo& relic);
  void OnClick_Slot(int tappedSlotNo);
  bool CanPutRelicInSlot(int slotNo, const UserRelicInfo& relic) const;

  WIDGET(UIRelicHeader, RelicHeader)
  WIDGET(Label, txt_ChangeLevel)
  WIDGET(Object, go_ChangePower)
  WIDGET(Label, txt_ChangePower)
  WIDGET(Object, go_DuplicateWarning)
  WIDGET(Object, go_Question)
  WIDGETS(UIDeckRelicSlot, RelicSlots)

  int relicKey_ = 0;
};
