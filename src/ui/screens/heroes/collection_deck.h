// The tabs of the five decks, with their names. A tap on a tab makes its deck the current one.
#pragma once

#include "ui/frame/ui_part.h"

class UIOutGame_Collection_DeckNo : public UIPart {
 public:
  void Initialize(int slotNo) { SlotNo = slotNo; }
  void RefreshDeckName();
  void SetState();  // updates whether the tab is selected

  int SlotNo = 0;

 private:
  void OnClick_Select();
  WIDGETS(Label, txt_SlotNos)
  WIDGET(Object, go_Selected)
  WIDGET(Object, go_Deselected)
  CLICKS(OnClick_Select)
};

class UIOutGame_Collection_Deck : public UIPart {
 public:
  void Initialize();

 protected:
  void OnShown() override { Refresh(); }

 private:
  void Refresh();
  WIDGETS(UIOutGame_Collection_DeckNo, collectionDeckSelects)
};
