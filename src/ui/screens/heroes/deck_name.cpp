/*
 * Renames the current deck: shows its present name in a caution text and stores the typed name
 * after a check.
 */
#include "ui/screens/heroes/deck_name.h"

#include "foundation/values/text_format.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/language.h"

POPUP(UIPopup_DeckNameChange)

void UIPopup_DeckNameChange::OnEnter() {
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  txt_PrevDeckName->SetText(
      FormatText(Translate("Desc_ChangeDeckName_Caution_03"), heroes.GetDeckName(heroes.CurrentDeckNo)));
}

void UIPopup_DeckNameChange::OnClick_Change() {
  const std::string name = txt_InputField->Text();
  // An invalid name leaves the popup open, so the player can correct it.
  if (!IsValidName(name)) return;
  UserDataManager::UserHeroData.SetDeckName(name);
  Close();
}
