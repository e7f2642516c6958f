#include "ui/frame/dialogs.h"

#include "platform/links.h"
#include "ui/frame/popup_manager.h"

POPUP(UIPopup_GeneralConfirm)
POPUP(UIPopup_GeneralNotify)
POPUP(UIPopup_NormalLoading)
POPUP(UIPopup_UpdateNotify)

void UIPopup_GeneralConfirm::OnEnter(std::string text, std::function<void(bool)> callback) {
  text_Message->SetText(text);
  callback_ = std::move(callback);
}

void UIPopup_GeneralConfirm::CloseWithAnswer(bool yes) {
  const auto callback = std::move(callback_);  // moved away first, because the callback may open this popup again
  Close();
  if (callback) callback(yes);
}

void UIPopup_GeneralNotify::OnEnter(std::string text, float height) {
  text_Notify->SetText(text);
  BG->SetAnchor({{0.5f, height}, {0.5f, height}});
  BG->Owner().SetActive(true);
  openedAt_ = GetWorld().time.real;
  visibleTime_ = 0;
}

void UIPopup_GeneralNotify::Frame(float) {
  // Popups that open within `enableCloseTime` after the message don't hide it, because it is about them, for example
  // about a battle's result.
  const bool isCovered = UIPopupManager::Instance()->HasOpenedSince(openedAt_ + double(enableCloseTime));
  if (isCovered && WasRead()) return Dismiss();
  BG->Owner().SetActive(!isCovered);
  if (isCovered) return;
  visibleTime_ += GetWorld().time.realFrameSeconds;
  if (visibleTime_ > autoCloseTime) Close();
}

void UIPopup_GeneralNotify::Close() {
  if (visibleTime_ >= enableCloseTime) UIPopup::Close();
}

void UIPopup_GeneralNotify::CloseIfShowing(std::string_view text) {
  if (UIPopup_GeneralNotify* toast = Instance(); toast && toast->text_Notify->text == text) toast->Dismiss();
}

void UIPopup_NormalLoading::OnEnter(int seconds) {
  waitTime_ = float(seconds);
  timer_ = 0;
}

void UIPopup_NormalLoading::Frame(float) {
  timer_ += GetWorld().time.realFrameSeconds;
  if (timer_ > waitTime_) Close();
}

void UIPopup_UpdateNotify::OnEnter(int updateState) {
  buttonStore->SetActive(true);
  buttonPlay->SetActive(updateState != 1);
  txt_Desc->SetKey(updateState == 1 ? "Desc_Update_Required" : "Desc_Update_Available");
}

void UIPopup_UpdateNotify::OnClickUpdate() {
  if (!OpenLink(storeAddress)) ShowToast(storeAddress);
}

void UIPopup_UpdateNotify::OnClickUpdateLater() {
  const auto callback = std::move(resultCallback_);
  Close();
  if (callback) callback(1);
}
