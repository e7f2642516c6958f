#include "ui/screens/heroes/collection_deck.h"

#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"

COMPONENT(UIOutGame_Collection_Deck)
COMPONENT(UIOutGame_Collection_DeckNo)

void UIOutGame_Collection_Deck::Initialize() {
  int deckNo = 0;
  for (UIOutGame_Collection_DeckNo* tab : collectionDeckSelects) tab->Initialize(++deckNo);
  Refresh();
  for (const PlayerTopic topic : {PlayerTopic::Deck, PlayerTopic::DeckName})
    Listen(PlayerDataChanged(topic), [this] { Refresh(); });
}

void UIOutGame_Collection_Deck::Refresh() {
  for (UIOutGame_Collection_DeckNo* tab : collectionDeckSelects) {
    tab->RefreshDeckName();
    tab->SetState();
  }
}

void UIOutGame_Collection_DeckNo::RefreshDeckName() {
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  for (Label* label : txt_SlotNos) {
    TextStyle style = label->style;
    // Uses a smaller font for names, because they may need two lines.
    style.size = heroes.DeckNameDictionary.contains(SlotNo) ? 31 : 56;
    label->SetStyle(style);
    label->SetText(heroes.GetDeckName(SlotNo));
  }
}

void UIOutGame_Collection_DeckNo::SetState() {
  const bool isSelected = SlotNo == UserDataManager::UserHeroData.CurrentDeckNo;
  go_Selected->SetActive(isSelected);
  go_Deselected->SetActive(!isSelected);
}

void UIOutGame_Collection_DeckNo::OnClick_Select() {
  if (SlotNo != UserDataManager::UserHeroData.CurrentDeckNo) UserDataManager::UserHeroData.SetCurrenctDeckNo(SlotNo);
}
