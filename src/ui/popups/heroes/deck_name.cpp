#include "ui/popups/heroes/deck_name.h"

#include <algorithm>

#include "foundation/player_names.h"
#include "foundation/text_format.h"
#include "playerdata/hero_data.h"
#include "playerdata/user_data_manager.h"
#include "tables/language.h"

POPUP(UIPopup_DeckNameChange)

void UIPopup_DeckNameChange::Initialize() {
  Listen(txt_InputField->ended, [this] { isTyped_ = true; });
}

void UIPopup_DeckNameChange::OnEnter() {
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  txt_PrevDeckName->SetText(FormatText(Table_Language::Instance()->GetLanguage("Desc_ChangeDeckName_Caution_03"),
                                       heroes.GetDeckName(heroes.CurrentDeckNo)));
}

// The field is cleaned once the player has left it. Who leaves it for the button is told first.
void UIPopup_DeckNameChange::LateFrame(float) {
  if (!isTyped_ || go_Change->IsPressed()) return;
  isTyped_ = false;
  Clean();
}

void UIPopup_DeckNameChange::Clean() {
  const std::string clean = CleanPlayerName(txt_InputField->Text());
  if (clean == txt_InputField->Text()) return;
  const int caret = txt_InputField->Caret();
  txt_InputField->SetText(clean);
  txt_InputField->SetCaret(std::min(caret, TextField::Length(clean)));
}

void UIPopup_DeckNameChange::OnClick_Change() {
  const std::string name = txt_InputField->Text();
  Clean();
  const auto warn = [](const char* key) { ShowNotice(Table_Language::Instance()->GetLanguage(key)); };
  if (name.empty()) return;
  if (TextField::Length(name) > longestPlayerName) return warn("Desc_ChangeName_Caution_01");
  if (name != txt_InputField->Text()) return warn("Desc_ChangeName_Caution_02");
  UserDataManager::UserHeroData.SetDeckName(name);
  Close();
}
