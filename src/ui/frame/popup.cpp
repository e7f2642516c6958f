#include "ui/frame/popup.h"

#include <map>

#include "engine/base/log.h"
#include "engine/view/tween.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "ui/frame/farewell.h"
#include "ui/frame/popup_manager.h"

namespace {
std::map<std::string_view, PopupKind>& Kinds() {
  static std::map<std::string_view, PopupKind> kinds;
  return kinds;
}
IUIPopup* InstanceOf(std::string_view name) {
  const auto kind = Kinds().find(name);
  return kind == Kinds().end() ? nullptr : kind->second.instance();
}

void OpenWith(std::string_view popup, PopupArguments arguments) {
  if (!UIPopupManager::Instance()) return;
  const auto kind = Kinds().find(popup);
  if (kind == Kinds().end())
    LogError("there is no popup \"{}\"", popup);
  else if (!kind->second.open(arguments))
    LogError("{} can't be opened with these {} arguments", popup, arguments.size());
}

const bool answers = [] {
  Popups& popups = Popups::Get();
  popups.open = OpenWith;
  popups.close = [](std::string_view popup) {
    if (IUIPopup* instance = InstanceOf(popup)) instance->Dismiss();
  };
  popups.isOpen = [](std::string_view popup) { return InstanceOf(popup) != nullptr; };
  popups.count = [] {
    const UIPopupManager* manager = UIPopupManager::Instance();
    return manager ? manager->OpenPopupCount() : 0;
  };
  return true;
}();
}  // namespace

bool PopupKind::Register(const PopupKind& kind) { return Kinds().emplace(kind.name, kind).second; }

std::vector<std::string_view> PopupKind::Names() {
  std::vector<std::string_view> names;
  for (const auto& [name, kind] : Kinds()) names.push_back(name);
  return names;
}

IUIPopup* IUIPopup::Build(std::string_view name) {
  UIPopupManager* manager = UIPopupManager::Instance();
  if (!manager) return LogError("{} can't be opened without a UIManager", name), nullptr;
  const Template* layout = Template::Load("layouts/popups/" + std::string(name));
  if (!layout) return nullptr;
  Object& made = layout->Make(manager->GetPopupTransform(PopupOrder::Background));
  made.SetName(std::string(name));
  IUIPopup* popup = made.Get<IUIPopup>();
  if (!popup || popup->Type().name != name) {
    LogError("the layout of {0} doesn't carry the component {0}", name);
    made.Destroy();
    return nullptr;
  }
  return popup;
}

void IUIPopup::Enter() {
  UIPopupManager* manager = UIPopupManager::Instance();
  manager->BringToFront(*this);
  if (addOpenPopupList) manager->AddOpenPopup(*this);
  Owner().SetActive(true);
  if (!std::exchange(isOpen_, true) && !destroy)  // one that was kept grows again
    for (Tween* tween : Owner().All<Tween>())
      if (tween->onPlayStart) tween->Stop(), tween->Play();
  if (playOpenHaptic) manager->Pulse();
}

void IUIPopup::OnShown() { shownAt_ = GetWorld().time.real; }

void IUIPopup::Dismiss() {
  if (!std::exchange(isOpen_, false)) return;
  UIPopupManager* manager = UIPopupManager::Instance();
  if (addOpenPopupList && manager) manager->RemoveOpenPopup(*this);
  if (playCloseHaptic && manager) manager->Pulse();
  OnExit();
  if (std::exchange(isOpen_, false) && addOpenPopupList) manager->RemoveOpenPopup(*this);  // it was opened once more
  PlayClosingAnimation(Owner());
  Owner().SetActive(false);
  if (destroy) Owner().Destroy();
  Destroy();
  if (addOpenPopupList && OpenPopupCount() == 0) PopupsClosed().Emit();
}

bool IUIPopup::HandleClick(std::string_view click, const int* argument) {
  if (UIPart::HandleClick(click, argument)) return true;
  if (click != "Close") return false;
  if (argument) Close();
  return true;
}
