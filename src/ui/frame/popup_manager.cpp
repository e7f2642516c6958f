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
// Some sounds, such as the sound of earned gold, are muted while a popup is open. So this function must be called after
// each change of openPopups_.
void UpdateMutedSounds() {
  if (SoundManager::IsInstance()) SoundManager::Instance()->SetMuteSound();
}
}  // namespace

void UIPopupManager::Initialize() {
  UIRoot::Initialize();
  Listen(Input::Get().backPressed, [this] { OnBackKey(); });
}

void UIPopupManager::Clear() {
  UIPopup_GeneralNotify* toast = UIPopup_GeneralNotify::Instance();
  const bool isToastHidden = toast && toast->IsHiddenByPopup();
  if (isToastHidden) toast->ForceClose();
  // A popup that closes may open another popup, which must be closed, too. The limit prevents an endless loop.
  constexpr int maxRounds = 10;
  for (int round = 0; round < maxRounds && !openPopups_.empty(); ++round) AllPopupClose();
}

void UIPopupManager::AddOpenPopup(IUIPopup& popup) {
  std::erase(openPopups_, &popup);
  openPopups_.emplace_back(popup);
  UpdateMutedSounds();
}

// Moves `popup` in front of the other open popups. But popups with PopupOrder::Background stay behind all others, and
// popups with PopupOrder::Always stay in front of all others.
void UIPopupManager::BringToFront(IUIPopup& popup) {
  popup.layer_ = popup.order;
  const bool staysBehind = popup.order == PopupOrder::Background;
  for (const Handle<IUIPopup>& other : openPopups_) {
    if (staysBehind || !other || other == &popup) continue;
    const bool otherStaysInFront = other->layer_ == PopupOrder::Always;
    if (!otherStaysInFront) popup.layer_ = std::max(popup.layer_, other->layer_);
  }
  Object& layerObject = GetPopupTransform(popup.layer_);
  if (popup.Owner().Parent() != &layerObject) popup.Owner().SetParent(layerObject);
  constexpr int lastIndex = -1;
  popup.Owner().SetSiblingIndex(lastIndex);
}

void UIPopupManager::RemoveOpenPopup(IUIPopup& popup) {
  std::erase_if(openPopups_, [&](const Handle<IUIPopup>& open) { return !open || open == &popup; });
  UpdateMutedSounds();
}

bool UIPopupManager::HasPopupOpenedSince(double realSeconds) const {
  return std::ranges::any_of(openPopups_,
                             [&](const Handle<IUIPopup>& popup) { return popup && popup->shownAt_ > realSeconds; });
}

void UIPopupManager::AllPopupClose() {
  const std::vector<Handle<IUIPopup>> popupsToClose = openPopups_;  // a copy, because ForceClose changes openPopups_
  for (const Handle<IUIPopup>& popup : popupsToClose)
    if (popup) popup->ForceClose();
}

Object& UIPopupManager::GetPopupTransform(Order order) const {
  Object* layer = Owner().Find(Name(order));
  return layer ? *layer : *Owner().Find(Name(Order::Background));
}

void UIPopupManager::RequestVibration() {
  if (UserDataManager::UserOptionData.Haptic) haptic.Emit();
}

// Closes the popup or panel that was opened last. The back key does nothing while a tutorial is visible.
void UIPopupManager::OnBackKey() {
  const Session& session = Session::Current();
  const bool isTutorialVisible = session.CurrentTutorial != TutorialType::None && !session.IsTutorialHidden;
  if (session.IsLoading || isTutorialVisible) return;
  IUIPopup* topPopup = nullptr;
  // Ignores hidden popups, because the player doesn't see them.
  for (const Handle<IUIPopup>& popup : openPopups_)
    if (popup && popup->Owner().IsActive()) topPopup = popup.Get();
  UIOpenPanel* panel = UIOpenPanel::FindLastOpened(GetWorld());
  const bool wasPanelOpenedLast = panel && (!topPopup || panel->OpenedAt() > topPopup->shownAt_);
  if (wasPanelOpenedLast) {
    panel->backKeyPressed.Emit();
  } else if (topPopup) {
    constexpr double minVisibleTime = 0.25;  // seconds, so that the player doesn't close a popup that has just appeared
    constexpr double minTimeAfterSkip = 0.45;  // seconds, so that the player sees what the skipped animations reveal
    const double now = GetWorld().time.real;
    const bool canClose = topPopup->EnableBackButton() && now - topPopup->shownAt_ >= minVisibleTime;
    if (!canClose) return;
    if (topPopup->TrySkipAnimations())
      animationsSkippedAt_ = now;
    else if (now - animationsSkippedAt_ >= minTimeAfterSkip)
      topPopup->Close();
  } else if (session.GameStep == GameStep::OutGame) {
    OpenPopup("UIPopup_Quit");
  } else if (session.GameStep == GameStep::InGame &&
             UserDataManager::IsClearTutorial(TutorialType::Tutorial_Restaurant_Welcome)) {
    OpenPopup("UIPopup_WarningExit");
  }
}
