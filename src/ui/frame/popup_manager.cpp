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
void MuteSounds() {  // some of them, while popups are open
  if (SoundManager::IsInstance()) SoundManager::Instance()->SetMuteSound();
}
}  // namespace

void UIPopupManager::Initialize() {
  UIRoot::Initialize();
  Listen(Input::Get().back, [this] { Back(); });
}

void UIPopupManager::Clear() {
  UIPopup_GeneralNotify* notice = UIPopup_GeneralNotify::Instance();
  if (notice && notice->IsWaiting()) notice->Dismiss();
  // What closes may open another one, for what was won by it. Two that open each other would never end.
  for (int round = 0; round < 10 && !open_.empty(); ++round) AllPopupClose();
}

void UIPopupManager::AddOpenPopup(IUIPopup& popup) {
  std::erase(open_, &popup);
  open_.emplace_back(popup);
  MuteSounds();
}

// In front of all that are open, whatever their order: it may have been opened from one of them. Only those that are
// always in front stay there, and those of the background behind.
void UIPopupManager::BringToFront(IUIPopup& popup) {
  popup.layer_ = popup.order;
  for (const Handle<IUIPopup>& open : open_)
    if (popup.order > PopupOrder::Background && open && open != &popup && open->layer_ < PopupOrder::Always)
      popup.layer_ = std::max(popup.layer_, open->layer_);
  Object& layer = GetPopupTransform(popup.layer_);
  if (popup.Owner().Parent() != &layer) popup.Owner().SetParent(layer);
  popup.Owner().SetIndex(-1);
}

void UIPopupManager::RemoveOpenPopup(IUIPopup& popup) {
  std::erase_if(open_, [&](const Handle<IUIPopup>& open) { return !open || open == &popup; });
  MuteSounds();
}

bool UIPopupManager::HasOpenedSince(double time) const {
  return std::ranges::any_of(open_, [&](const Handle<IUIPopup>& popup) { return popup && popup->shownAt_ > time; });
}

void UIPopupManager::AllPopupClose() {
  const std::vector<Handle<IUIPopup>> closing = open_;
  for (const Handle<IUIPopup>& popup : closing)
    if (popup) popup->Dismiss();
}

Object& UIPopupManager::GetPopupTransform(Order order) const {
  Object* layer = Owner().Find(Name(order));
  return layer ? *layer : *Owner().Find(Name(Order::Background));
}

void UIPopupManager::Pulse() {
  if (UserDataManager::UserOptionData.Haptic) haptic.Emit();
}

// One at a time, from the front. A lesson can't be left, but for the popups before which it steps aside.
void UIPopupManager::Back() {
  const Session& session = Session::Current();
  if (session.IsLoading || (session.CurrentTutorial != TutorialType::None && !session.IsTutorialHidden)) return;
  IUIPopup* top = nullptr;
  for (const Handle<IUIPopup>& popup : open_)
    if (popup && popup->Owner().IsActive()) top = popup.Get();  // a hidden one waits until something else was seen
  UIOpenPanel* panel = UIOpenPanel::Latest(GetWorld());
  if (panel && (!top || panel->OpenedAt() > top->shownAt_)) {
    panel->back.Emit();
  } else if (top) {
    constexpr double untilSeen = 0.25;  // seconds; what opened since then wasn't meant
    const bool canClose = top->EnableBackButton() && GetWorld().time.real - top->shownAt_ >= untilSeen;
    if (canClose && !top->TrySkipAnimations()) top->Close();
  } else if (session.GameStep == GameStep::OutGame) {
    OpenPopup("UIPopup_Quit");
  } else if (session.GameStep == GameStep::InGame &&
             UserDataManager::IsClearTutorial(TutorialType::Tutorial_Restaurant_Welcome)) {
    OpenPopup("UIPopup_WarningExit");
  }
}
