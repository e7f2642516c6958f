#include "ui/frame/name_popup.h"

#include <algorithm>

#include "foundation/values/player_names.h"
#include "tables/language.h"
#include "ui/frame/dialogs.h"

void NamePopup::Initialize() {
  txt_InputField->filter = CleanTypedPlayerName;
  Listen(txt_InputField->refused, [this] { ShowErrorToast("Desc_ChangeName_Caution_02"); });
  Listen(txt_InputField->ended, [this] { hasEndedTyping_ = true; });
}

void NamePopup::LateFrame(float) {
  if (go_Change->IsPressed()) return;
  if (std::exchange(hasEndedTyping_, false)) CleanEnteredName();
  if (std::exchange(isNameInvalid_, false)) txt_InputField->StartTyping();
}

void NamePopup::CleanEnteredName() {
  const std::string clean = CleanPlayerName(txt_InputField->Text());
  if (clean == txt_InputField->Text()) return;
  const int caret = txt_InputField->Caret();
  txt_InputField->SetText(clean);
  txt_InputField->SetCaret(std::min(caret, TextField::Length(clean)));
}

bool NamePopup::IsValidName(const std::string& name) {
  isNameInvalid_ = !IsValidPlayerName(name);
  if (name.empty() || !isNameInvalid_) return !isNameInvalid_;
  const bool isTooLong = TextField::Length(name) > maxPlayerNameLength;
  ShowErrorToast(isTooLong ? "Desc_ChangeName_Caution_01" : "Desc_ChangeName_Caution_02");
  return false;
}

// Shows the toast below the button, so that it covers neither the question nor the text field.
void NamePopup::ShowErrorToast(std::string_view textKey) const {
  constexpr float halfToastHeight = 67;
  const float height = Box::Find(go_Change->Owner())->CanvasArea().min.y - halfToastHeight;
  UIPopup_GeneralNotify::Open(Translate(textKey), 0.5f + height / Canvas::Size().y);
}
