/*
 * Cleans and checks a typed name. The text field's signals only show a toast or set a flag, and
 * OnLateUpdate later cleans the text. IsValidName also sets a flag if the name is refused, and
 * OnLateUpdate then lets the player type again.
 */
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

void NamePopup::OnLateUpdate(float) {
  // Both flags stay set while the button is pressed, so a later update handles them.
  if (go_Change->IsPressed()) return;  // the click must check the name as the player has typed it
  const bool hasJustEndedTyping = std::exchange(hasEndedTyping_, false);
  if (hasJustEndedTyping) CleanEnteredName();
  const bool mustCorrectName = std::exchange(mustCorrectName_, false);
  if (mustCorrectName) txt_InputField->StartTyping();
}

void NamePopup::CleanEnteredName() {
  const std::string cleanName = RemoveForbiddenNameCharacters(txt_InputField->Text());
  if (cleanName == txt_InputField->Text()) return;
  const int caret = txt_InputField->Caret();
  txt_InputField->SetText(cleanName);
  // The text may have become shorter: a caret at 5 moves to 4 if only 4 units are left.
  txt_InputField->SetCaret(std::min(caret, TextField::CountUtf16Units(cleanName)));
}

bool NamePopup::IsValidName(const std::string& name) {
  const bool isValid = IsValidPlayerName(name);
  mustCorrectName_ = !isValid;
  const bool isTooLong = TextField::CountUtf16Units(name) > maxPlayerNameLength;
  const char* reasonKey = isTooLong ? "Desc_ChangeName_Caution_01" : "Desc_ChangeName_Caution_02";
  // An invalid empty name gets no toast, but typing still starts again.
  if (!isValid && !name.empty()) ShowErrorToast(reasonKey);
  return isValid;
}

// Shows the toast below the button, so that the text field stays visible.
void NamePopup::ShowErrorToast(std::string_view textKey) const {
  constexpr float halfToastHeight = 67;
  const float lowerEdgeOfButton = Box::Find(go_Change->Owner())->CanvasArea().min.y;
  // With the button's edge at -133, the toast's center is at -200. On a canvas 1000 high, the
  // anchor is 0.5 - 0.2 = 0.3.
  const float toastY = lowerEdgeOfButton - halfToastHeight;  // 0 is the center of the canvas
  const float anchorY = 0.5f + toastY / Canvas::Size().y;
  UIPopup_GeneralNotify::Open(Translate(textKey), anchorY);
}
