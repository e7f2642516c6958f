/*
 * Keeps a register of popup classes by name, and takes popups through opening and closing.
 * MakeFromLayout builds the object, ShowInFront puts it into the manager's layers and list, and
 * ForceClose undoes this in a fixed order. A static initializer hands functions to Popups, through
 * which other code reaches popups by name.
 */
#include "ui/frame/popup.h"

#include <map>

#include "engine/base/log.h"
#include "engine/view/tween.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "ui/frame/closing_animation.h"
#include "ui/frame/popup_manager.h"

namespace {
// A local static is made on first use. POPUP registers classes during static initialization, whose
// order across source files isn't defined.
std::map<std::string_view, PopupKind>& PopupKinds() {
  static std::map<std::string_view, PopupKind> kinds;
  return kinds;
}
IUIPopup* FindInstance(std::string_view name) {
  const PopupKind* kind = PopupKind::Find(name);
  return kind ? kind->instance() : nullptr;
}

void OpenPopupByName(std::string_view popupName, std::any arguments) {
  if (!UIPopupManager::Instance()) return;
  const PopupKind* kind = PopupKind::Find(popupName);
  if (!kind)
    LogError("there is no popup \"{}\"", popupName);
  else if (kind->needsArguments && !arguments.has_value())
    LogError("{} can't be opened without arguments", popupName);
  else
    kind->open(std::move(arguments));
}

// Code outside the user interface can open and close popups only with the functions of foundation/runtime/popups.h.
// The following code connects these functions to the popups.
const bool isConnected = [] {
  Popups& popups = Popups::Get();
  popups.open = OpenPopupByName;
  popups.close = [](std::string_view popup) {
    if (IUIPopup* instance = FindInstance(popup)) instance->ForceClose();
  };
  popups.isOpen = [](std::string_view popup) { return FindInstance(popup) != nullptr; };
  popups.count = [] {
    const UIPopupManager* manager = UIPopupManager::Instance();
    return manager ? manager->OpenPopupCount() : 0;
  };
  return true;
}();
}  // namespace

// Returns false and keeps the first entry if the name is already taken. The map stores only a view
// of the name, so the text must outlive it, as the literal from POPUP does.
bool PopupKind::Register(const PopupKind& kind) { return PopupKinds().emplace(kind.name, kind).second; }

const PopupKind* PopupKind::Find(std::string_view name) {
  const auto kind = PopupKinds().find(name);
  return kind == PopupKinds().end() ? nullptr : &kind->second;
}

std::vector<std::string_view> PopupKind::Names() {
  std::vector<std::string_view> names;
  for (const auto& [name, kind] : PopupKinds()) names.push_back(name);
  return names;
}

IUIPopup* IUIPopup::MakeFromLayout(std::string_view popupName) {
  UIPopupManager* manager = UIPopupManager::Instance();
  if (!manager) return LogError("{} can't be opened without a UIManager", popupName), nullptr;
  const Template* layout = Template::Load("layouts/popups/" + std::string(popupName));
  if (!layout) return nullptr;
  // The layer is provisional, because BringToFront moves the popup to its proper one.
  Object& object = layout->CreateObject(manager->GetPopupTransform(PopupOrder::Background));
  object.SetName(std::string(popupName));
  IUIPopup* popup = object.Get<IUIPopup>();
  // UIPopup::Open casts the result to its own class with static_cast, so a component of another
  // popup class must be refused here.
  if (!popup || popup->Type().name != popupName) {
    LogError("the layout of {0} has no component {0}", popupName);
    object.Destroy();
    return nullptr;
  }
  return popup;
}

void IUIPopup::ShowInFront() {
  UIPopupManager* manager = UIPopupManager::Instance();
  manager->BringToFront(*this);
  if (addOpenPopupList) manager->AddOpenPopup(*this);
  Owner().SetActive(true);
  // The old value shows whether this is a real opening. A second Open of a visible popup doesn't
  // restart its animations, and a popup with `destroy` is newly made, so it needs no restart.
  const bool wasOpen = std::exchange(isOpen_, true), isObjectReused = !destroy;
  if (!wasOpen && isObjectReused)  // starts the opening animations again
    for (Tween* tween : Owner().GetAllInTree<Tween>())
      if (tween->playsOnStart) tween->Stop(), tween->Play();
  if (playOpenHaptic) manager->RequestVibration();
}

void IUIPopup::OnShown() { shownAt_ = GetWorld().time.real; }

void IUIPopup::ForceClose() {
  // Cleared before anything else, so that a ForceClose from within OnExit returns at once.
  const bool wasOpen = std::exchange(isOpen_, false);
  if (!wasOpen) return;
  UIPopupManager* manager = UIPopupManager::Instance();
  if (addOpenPopupList && manager) manager->RemoveOpenPopup(*this);
  if (playCloseHaptic && manager) manager->RequestVibration();
  OnExit();
  // OnExit may have opened this same popup again, which sets isOpen_ and puts it back into the
  // list. Closing goes on regardless, so both are undone.
  const bool wasReopenedByOnExit = std::exchange(isOpen_, false);
  if (wasReopenedByOnExit && addOpenPopupList) manager->RemoveOpenPopup(*this);
  // Must come before the object is hidden, because a hidden object gets no closing animation.
  PlayClosingAnimation(Owner());
  Owner().SetActive(false);
  const bool isObjectReused = !destroy;
  if (!isObjectReused) Owner().Destroy();
  Destroy();
  // Checked after Destroy: if that opens another listed popup, the count isn't 0 and no signal is
  // sent.
  if (addOpenPopupList && OpenPopupCount() == 0) PopupsClosed().Emit();
}

bool IUIPopup::CallOrFindClickFunction(std::string_view functionName, const int* argumentIfCalled) {
  // The popup's own click functions come first, so a class can handle "Close" itself.
  if (UIPart::CallOrFindClickFunction(functionName, argumentIfCalled)) return true;
  // With withoutCall the caller only asks whether the function exists: "Close" then gives true,
  // but the popup stays open.
  const bool isCloseClick = functionName == "Close", isCallWanted = argumentIfCalled != withoutCall;
  if (isCloseClick && isCallWanted) Close();
  return isCloseClick;
}
