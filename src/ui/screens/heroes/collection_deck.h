// The tabs of the five decks, each with its deck's name. A tap on another one makes it the player's deck.
#pragma once

#include "ui/frame/ui_part.h"

class UIOutGame_Collection_DeckNo : public UIPart {
 public:
  void Initialize(int slotNo) { SlotNo = slotNo; }
  void RefreshDeckName();
  void SetState();  // whether it is the present one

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
  void Initialize();  // from then on it follows the player's decks

 protected:
  void OnShown() override { Refresh(); }

 private:
  void Refresh();
  WIDGETS(UIOutGame_Collection_DeckNo, collectionDeckSelects)
};
