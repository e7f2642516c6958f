#include "ui/frame/name_popup.h"

#include <algorithm>

#include "foundation/values/player_names.h"
#include "tables/language.h"
#include "ui/frame/dialogs.h"

void NamePopup::Initialize() {
  txt_InputField->filter = CleanTypedPlayerName;
  Listen(txt_InputField->refused, [this] { ShowToast("Desc_ChangeName_Caution_02"); });
  Listen(txt_InputField->ended, [this] { isTyped_ = true; });
}

void NamePopup::LateFrame(float) {
  if (go_Change->IsPressed()) return;
  if (std::exchange(isTyped_, false)) Clean();
  if (std::exchange(isRefused_, false)) txt_InputField->StartTyping();
}

void NamePopup::Clean() {
  const std::string clean = CleanPlayerName(txt_InputField->Text());
  if (clean == txt_InputField->Text()) return;
  const int caret = txt_InputField->Caret();
  txt_InputField->SetText(clean);
  txt_InputField->SetCaret(std::min(caret, TextField::Length(clean)));
}

bool NamePopup::IsValidName(const std::string& name) {
  isRefused_ = !IsPlayerName(name);
  if (name.empty() || !isRefused_) return !isRefused_;
  const bool isTooLong = TextField::Length(name) > maxPlayerNameLength;
  ShowToast(isTooLong ? "Desc_ChangeName_Caution_01" : "Desc_ChangeName_Caution_02");
  return false;
}

// Below the button: what was asked, and what he types, are to be seen.
void NamePopup::ShowToast(std::string_view reason) const {
  constexpr float halfANotice = 67;
  const float height = Box::Find(go_Change->Owner())->CanvasArea().min.y - halfANotice;
  UIPopup_GeneralNotify::Open(Translate(reason), 0.5f + height / Canvas::Size().y);
}
