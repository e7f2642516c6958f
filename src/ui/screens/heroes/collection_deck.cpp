/*
 * Numbers the deck tabs and keeps their names and selection in line with the player's data. A tap
 * only sets the current deck number and redraws nothing itself; Refresh runs on the deck signals
 * and whenever the tabs are shown.
 */
#include "ui/screens/heroes/collection_deck.h"

#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"

COMPONENT(UIOutGame_Collection_Deck)
COMPONENT(UIOutGame_Collection_DeckNo)

void UIOutGame_Collection_Deck::Initialize() {
  int deckNo = 0;
  // The first tab gets 1. The numbers must be set before Refresh, which looks up names by SlotNo.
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
  constexpr float nameFontSize = 31, numberFontSize = 56;  // a name may need two lines, so its letters are smaller
  const bool hasName = heroes.DeckNameDictionary.contains(SlotNo);
  for (Label* label : txt_SlotNos) {
    // Changes a copy of the label's own style, so everything but the size stays as it was.
    TextStyle style = label->style;
    style.size = hasName ? nameFontSize : numberFontSize;
    label->SetStyle(style);
    label->SetText(heroes.GetDeckName(SlotNo));
  }
}

void UIOutGame_Collection_DeckNo::SetState() {
  const int deckNo = SlotNo;
  const bool isSelected = deckNo == UserDataManager::UserHeroData.CurrentDeckNo;
  go_Selected->SetActive(isSelected);
  go_Deselected->SetActive(!isSelected);
}

void UIOutGame_Collection_DeckNo::OnClick_Select() {
  // A tap on the selected tab changes no data.
  if (SlotNo != UserDataManager::UserHeroData.CurrentDeckNo) UserDataManager::UserHeroData.SetCurrenctDeckNo(SlotNo);
}
