#include "ui/frame/popup_manager.h"

#include <algorithm>

#include "engine/view/widgets/input.h"
#include "engine/world/world.h"
#include "foundation/runtime/session.h"
#include "media/sound_manager.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "ui/frame/dialogs.h"
#include "ui/frame/open_panel.h"

COMPONENT(UIPopupManager)

namespace {
// Must be called when the list of open popups has changed, because SoundManager mutes some sounds while popups are
// open.
void UpdateMutedSounds() {
  if (SoundManager::IsInstance()) SoundManager::Instance()->SetMuteSound();
}
}  // namespace

void UIPopupManager::Initialize() {
  UIRoot::Initialize();
  Listen(Input::Get().back, [this] { OnBackKey(); });
}

void UIPopupManager::Clear() {
  UIPopup_GeneralNotify* toast = UIPopup_GeneralNotify::Instance();
  if (toast && toast->IsWaiting()) toast->Dismiss();
  // A popup that closes may open another one, for example to show a reward. The number of rounds is limited, because
  // two popups could open each other endlessly.
  for (int round = 0; round < 10 && !openPopups_.empty(); ++round) AllPopupClose();
}

void UIPopupManager::AddOpenPopup(IUIPopup& popup) {
  std::erase(openPopups_, &popup);
  openPopups_.emplace_back(popup);
  UpdateMutedSounds();
}

// Moves the popup in front of all open popups, also those with a higher order, because one of them may have opened it.
// Popups with the order Always stay in front, and those with the order Background behind.
void UIPopupManager::BringToFront(IUIPopup& popup) {
  popup.layer_ = popup.order;
  for (const Handle<IUIPopup>& open : openPopups_)
    if (popup.order > PopupOrder::Background && open && open != &popup && open->layer_ < PopupOrder::Always)
      popup.layer_ = std::max(popup.layer_, open->layer_);
  Object& layer = GetPopupTransform(popup.layer_);
  if (popup.Owner().Parent() != &layer) popup.Owner().SetParent(layer);
  popup.Owner().SetIndex(-1);
}

void UIPopupManager::RemoveOpenPopup(IUIPopup& popup) {
  std::erase_if(openPopups_, [&](const Handle<IUIPopup>& open) { return !open || open == &popup; });
  UpdateMutedSounds();
}

bool UIPopupManager::HasOpenedSince(double time) const {
  return std::ranges::any_of(openPopups_,
                             [&](const Handle<IUIPopup>& popup) { return popup && popup->shownAt_ > time; });
}

void UIPopupManager::AllPopupClose() {
  const std::vector<Handle<IUIPopup>> closing = openPopups_;
  for (const Handle<IUIPopup>& popup : closing)
    if (popup) popup->Dismiss();
}

Object& UIPopupManager::GetPopupTransform(Order order) const {
  Object* layer = Owner().Find(Name(order));
  return layer ? *layer : *Owner().Find(Name(Order::Background));
}

void UIPopupManager::RequestVibration() {
  if (UserDataManager::UserOptionData.Haptic) haptic.Emit();
}

// Closes the popup or panel that was opened last. During a tutorial the back key does nothing, unless the tutorial is
// hidden because of another popup.
void UIPopupManager::OnBackKey() {
  const Session& session = Session::Current();
  if (session.IsLoading || (session.CurrentTutorial != TutorialType::None && !session.IsTutorialHidden)) return;
  IUIPopup* topPopup = nullptr;
  // Hidden popups are skipped. They are shown again later, and can't be closed before that.
  for (const Handle<IUIPopup>& popup : openPopups_)
    if (popup && popup->Owner().IsActive()) topPopup = popup.Get();
  UIOpenPanel* panel = UIOpenPanel::FindLatest(GetWorld());
  if (panel && (!topPopup || panel->OpenedAt() > topPopup->shownAt_)) {
    panel->back.Emit();
  } else if (topPopup) {
    constexpr double minVisibleTime = 0.25;  // seconds; the player can't have meant a popup that opened later
    const bool canClose = topPopup->EnableBackButton() && GetWorld().time.real - topPopup->shownAt_ >= minVisibleTime;
    if (canClose && !topPopup->TrySkipAnimations()) topPopup->Close();
  } else if (session.GameStep == GameStep::OutGame) {
    OpenPopup("UIPopup_Quit");
  } else if (session.GameStep == GameStep::InGame &&
             UserDataManager::IsClearTutorial(TutorialType::Tutorial_Restaurant_Welcome)) {
    OpenPopup("UIPopup_WarningExit");
  }
}
