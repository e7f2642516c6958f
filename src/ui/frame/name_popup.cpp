#include "ui/frame/name_popup.h"

#include <algorithm>

#include "foundation/values/player_names.h"
#include "tables/language.h"

void NamePopup::Initialize() {
  txt_InputField->filter = CleanTypedPlayerName;
  Listen(txt_InputField->refused,
         [] { ShowNotice(Table_Language::Instance()->GetLanguage("Desc_ChangeName_Caution_02")); });
  Listen(txt_InputField->ended, [this] { isTyped_ = true; });
}

void NamePopup::LateFrame(float) {
  if (!isTyped_ || go_Change->IsPressed()) return;
  isTyped_ = false;
  Clean();
}

void NamePopup::Clean() {
  const std::string clean = CleanPlayerName(txt_InputField->Text());
  if (clean == txt_InputField->Text()) return;
  const int caret = txt_InputField->Caret();
  txt_InputField->SetText(clean);
  txt_InputField->SetCaret(std::min(caret, TextField::Length(clean)));
}

bool NamePopup::IsValidName(const std::string& name) {
  if (name.empty() || IsPlayerName(name)) return !name.empty();
  const bool isTooLong = TextField::Length(name) > longestPlayerName;
  ShowNotice(
      Table_Language::Instance()->GetLanguage(isTooLong ? "Desc_ChangeName_Caution_01" : "Desc_ChangeName_Caution_02"));
  return false;
}
