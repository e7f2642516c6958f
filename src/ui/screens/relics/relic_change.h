// Puts a relic on one of the shelves of the present team. There can be only one of a kind: a second one replaces it.
#pragma once

#include "ui/frame/popup.h"
#include "ui/screens/relics/relic_parts.h"

// A place of the deck.
class UIRelicShelf : public UIPart {
 public:
  void Show(int slotNo, const UserRelicInfo* relic, bool isOpen, UIItem_Slot::Callback onclick);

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
  void SetDeckSlot(const UserRelicInfo& relic);
  void OnClick_Slot(int slotNo);
  bool Accepts(int slotNo, const UserRelicInfo& relic) const;

  WIDGET(UIRelicHead, Head)
  WIDGET(Label, txt_ChangeLevel)
  WIDGET(Object, go_ChangePower)
  WIDGET(Label, txt_ChangePower)
  WIDGET(Object, go_DuplicateWarning)
  WIDGET(Object, go_Question)
  WIDGETS(UIRelicShelf, Shelves)

  int relicKey_ = 0;
};
