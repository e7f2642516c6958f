// Five tabs with the names of the player's decks. A tap on a tab selects its deck.
#pragma once

#include "ui/frame/ui_part.h"

class UIOutGame_Collection_DeckNo : public UIPart {
 public:
  void Initialize(int deckNo) { SlotNo = deckNo; }
  void RefreshDeckName();
  void SetState();  // shows whether the deck of this tab is selected

  int SlotNo = 0;  // the number of the deck, from 1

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
