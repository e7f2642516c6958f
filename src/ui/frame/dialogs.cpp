/*
 * Fills four popups when they open and decides when they close. The question and the update popup
 * move their callback out of the member, close, and only then call it, so one answer is reported
 * once. The toast and the waiting screen restart their clocks in OnEnter and count real seconds in
 * OnUpdate.
 */
#include "ui/frame/dialogs.h"

#include <algorithm>

#include "engine/view/widgets/text_field.h"
#include "foundation/runtime/localize_manager.h"
#include "platform/links.h"
#include "ui/frame/popup_manager.h"

POPUP(UIPopup_GeneralConfirm)
POPUP(UIPopup_GeneralNotify)
POPUP(UIPopup_NormalLoading)
POPUP(UIPopup_UpdateNotify)

namespace {
// Returns how many seconds the player needs to notice and read this text.
float GetReadSeconds(std::string_view text) {
  constexpr float secondsToNotice = 0.5f;
  const bool isKorean = LocalizeManager::CurrentLanguage() == LanguageType::KOR;
  const float lettersPerSecond = isKorean ? 10 : 17;
  // 34 units take 0.5 + 34 / 17 = 2.5 seconds, or 3.9 in Korean.
  return secondsToNotice + float(TextField::CountUtf16Units(text)) / lettersPerSecond;
}
}  // namespace

void UIPopup_GeneralConfirm::OnEnter(std::string text, std::function<void(bool)> callback) {
  text_Message->SetText(text);
  onAnswered_ = std::move(callback);
}

void UIPopup_GeneralConfirm::CloseWithAnswer(bool isConfirmed) {
  // The callback may open this popup again and set a new onAnswered_. So onAnswered_ is moved to a local variable
  // first.
  const auto onAnswered = std::move(onAnswered_);
  // Closing after the callback would close a popup that the callback has just opened again.
  Close();
  if (onAnswered) onAnswered(isConfirmed);
}

void UIPopup_GeneralNotify::OnEnter(std::string text, float anchorY) {
  text_Notify->SetText(text);
  BG->SetAnchor({{0.5f, anchorY}, {0.5f, anchorY}});
  BG->Owner().SetActive(true);
  openedAt_ = GetWorld().time.real;
  visibleSeconds_ = 0;
  neededReadSeconds_ = std::max(readTime, GetReadSeconds(text));
}

void UIPopup_GeneralNotify::OnUpdate(float) {
  // The toast is only hidden by popups that open at least `minVisibleSeconds` after it.
  const double ignorePopupsUntil = openedAt_ + double(minVisibleSeconds);
  const bool isHiddenByPopup = UIPopupManager::Instance()->HasPopupOpenedSince(ignorePopupsUntil);
  // An unread toast stays open while it is hidden, and its clock stands still until it is visible
  // again.
  if (isHiddenByPopup && WasVisibleLongEnoughToRead()) return ForceClose();
  BG->Owner().SetActive(!isHiddenByPopup);
  if (isHiddenByPopup) return;
  visibleSeconds_ += GetWorld().time.realFrameSeconds;
  // With the default of 5 seconds, a text of 102 units stays longer, because it needs 6.5.
  if (visibleSeconds_ > std::max(secondsUntilAutoClose, neededReadSeconds_)) Close();
}

void UIPopup_GeneralNotify::Close() {
  // Earlier calls are dropped, not postponed.
  if (visibleSeconds_ >= minVisibleSeconds) UIPopup::Close();
}

void UIPopup_GeneralNotify::CloseIfShowing(std::string_view text) {
  if (UIPopup_GeneralNotify* toast = Instance(); toast && toast->text_Notify->text == text) toast->ForceClose();
}

void UIPopup_NormalLoading::OnEnter(int maxSeconds) {
  maxSeconds_ = float(maxSeconds);
  visibleSeconds_ = 0;
}

void UIPopup_NormalLoading::OnUpdate(float) {
  visibleSeconds_ += GetWorld().time.realFrameSeconds;
  if (visibleSeconds_ > maxSeconds_) Close();
}

void UIPopup_UpdateNotify::OnEnter(int updateState) {
  const bool isUpdateRequired = updateState == 1;
  buttonStore->SetActive(true);
  buttonPlay->SetActive(!isUpdateRequired);
  txt_Desc->SetTranslationKey(isUpdateRequired ? "Desc_Update_Required" : "Desc_Update_Available");
}

void UIPopup_UpdateNotify::OnClickUpdate() {
  // If the link can't be opened, the player at least sees the address.
  if (!OpenLink(storeAddress)) ShowToast(storeAddress);
}

void UIPopup_UpdateNotify::OnClickUpdateLater() {
  constexpr int continueWithoutUpdate = 1;
  const auto onResult = std::move(onResult_);
  Close();
  if (onResult) onResult(continueWithoutUpdate);
}
